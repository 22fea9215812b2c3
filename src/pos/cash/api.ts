/*
 * Gathers cash operations into one object through `signedIn`. Functions such as `changeCashMode`
 * take the store as their first argument, and callers of this object leave it out.
 */
import { signedIn } from '../../store/calls'
import { changeCashMode, checkCashModeChange } from './cash-mode'
import { mayTakeCash } from './kos-cash'
import { offerShiftsAfterNewStaff } from './shift-advice'
import { deliverShiftRecap } from './shift-recap'
import { shiftView } from './shift-view'
import { closeShift, openShift, recordShiftCash } from './shifts'

export const cashApi = signedIn({
  shift: shiftView,
  openShift,
  recordShiftCash,
  closeShift,
  deliverShiftRecap,
  mayTakeCash,
  checkCashModeChange,
  changeCashMode,
  offerShiftsAfterNewStaff,
})
