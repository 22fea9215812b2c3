import { signedIn } from '../../store/calls'
import { intakeForm, takeInPackage } from './intake-form'
import { packageList } from './parcel-list'
import { parcelSettings, saveParcelSetting, switchPackages } from './parcel-settings'
import { suggestPackageRecipients } from './recipients'

export const parcelsApi = signedIn({
  list: packageList,
  intakeForm,
  takeIn: takeInPackage,
  settings: parcelSettings,
  saveSetting: saveParcelSetting,
  switchPackages,
  suggestRecipients: suggestPackageRecipients,
})
