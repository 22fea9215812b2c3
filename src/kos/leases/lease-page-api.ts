import { addLeaseDeposit } from './lease-money'
import { leasePage } from './lease-page'
import { addVehicle, stopVehicle } from './lease-vehicles'
import { validateMoveOutCancel, validateMoveOutNotice } from './move-out-notice'
import { welcomeWaText } from './welcome-text'

/** What the page of a lease asks, among the calls for leases. */
export const leasePageCalls = {
  page: leasePage,
  welcomeText: welcomeWaText,
  addDeposit: addLeaseDeposit,
  addVehicle,
  stopVehicle,
  giveNotice: validateMoveOutNotice,
  takeNoticeBack: validateMoveOutCancel,
}
