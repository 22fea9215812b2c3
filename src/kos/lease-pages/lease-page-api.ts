import { addLeaseDeposit } from '../leases/lease-money'
import { addVehicle, stopVehicle } from '../leases/lease-vehicles'
import { welcomeWaText } from '../leases/welcome-text'
import { validateMoveOutCancel, validateMoveOutNotice } from '../move-out/move-out-notice'
import { leasePage } from './lease-page'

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
