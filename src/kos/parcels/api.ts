/*
 * Gathers what can be done with a parcel, from intake to hand-out, discard and claims, into one
 * table for signed-in callers. The permission checks sit in the functions and not here:
 * recordClaim asks for services.operate, resolveClaim for services.manage. A function added to
 * this table therefore has to bring its own check.
 */
import { signedIn } from '../../store/calls'
import { changePackageRecipient } from './change-recipient'
import { recordPackageClaim, resolvePackageClaim } from './claims'
import { discardPackage } from './discard'
import { handOutPackage } from './hand-out'
import { intakeForm, takeInPackage } from './intake-form'
import { packageList } from './parcel-list'
import { parcelPage, readPackagePhoto } from './parcel-page'
import { parcelSettings, saveParcelSetting, switchPackages } from './parcel-settings'
import { unlockPackage } from './pickup-code'
import { suggestPackageRecipients } from './recipients'
import { remindOfPackage } from './tenant-notice'

export const parcelsApi = signedIn({
  list: packageList,
  intakeForm,
  takeIn: takeInPackage,
  settings: parcelSettings,
  saveSetting: saveParcelSetting,
  switchPackages,
  suggestRecipients: suggestPackageRecipients,
  page: parcelPage,
  photo: readPackagePhoto,
  handOut: handOutPackage,
  discard: discardPackage,
  unlock: unlockPackage,
  changeRecipient: changePackageRecipient,
  recordClaim: recordPackageClaim,
  resolveClaim: resolvePackageClaim,
  notice: remindOfPackage,
})
