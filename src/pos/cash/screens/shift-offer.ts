/*
 * Gives a function to call with the id of a person just added. It fetches the offer, shows it as a
 * question, and changes the cash mode to SHIFT only on a yes.
 */
import { askConfirmation } from '../../../ui/confirm'
import { useAction } from '../../../ui/core'
import { rupiahText } from '../../../values/money'

/** After adding a person: asks the owner, once, whether to count everybody's cash by shifts. */
export function useShiftOffer() {
  const find = useAction((core) => core.cash.offerShiftsAfterNewStaff)
  const change = useAction(
    (core) => core.cash.changeCashMode,
    ({ suggestedOpening }) =>
      `Sekarang Dengan shift. Kasir buka shift sebelum menerima uang. Modal awal yang disarankan ${rupiahText(suggestedOpening)}.`,
  )
  return async (newUserId: string) => {
    // Fetching the offer already records it as made, so a "no" needs no saving.
    const offer = (await find.run(newUserId))?.value
    if (!offer) return
    const wantsShifts = await askConfirmation({
      ...offer,
      yes: 'Pakai shift',
      no: 'Tetap tanpa shift',
      testId: 'cash-staff-offer-shift',
      noTestId: 'cash-staff-offer-keep',
    })
    if (wantsShifts) await change.run('SHIFT')
  }
}
