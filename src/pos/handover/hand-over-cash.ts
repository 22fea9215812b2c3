import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isText } from '../../values/json'
import { closeShiftCounted } from '../cash/close-shift'
import { openShifts, type Shift } from '../cash/open-shifts'
import type { CountedShift } from '../cash/shifts'

/** Everybody may hand over what they hold, also who may not open or close shifts. */
export const handOverCash = (store: StoreService, counted: CountedShift): Shift =>
  closeHandedOver(store, counted, { from: store.session.userId, note: 'Setor ke pemilik' })

/** The owner counts what somebody left behind, or whose shift is in the way. */
export function receiveStaffCash(store: StoreService, counted: CountedShift): Shift {
  if (store.session.systemRole !== 'OWNER') {
    throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa menghitung kas petugas')
  }
  return closeHandedOver(store, counted, { note: 'Dihitung pemilik' })
}

function closeHandedOver(
  store: StoreService,
  { shiftId, countedCash, note: typed }: CountedShift,
  { from, note }: { from?: string; note: string },
): Shift {
  if (countedCash < 0) throw new AppError('INVALID', 'Uang dihitung tidak boleh negatif')
  return store.db.transaction(() => {
    // What was counted belongs to that shift, never to another one that a second phone left open.
    const shift = openShifts(store.db, from).find(({ id }) => id === shiftId)
    if (!shift) throw new AppError('NO_OPEN_SHIFT', 'Tidak ada tunai yang dipegang')
    return closeShiftCounted(store, shift, {
      action: 'KOS_CASH_HANDOVER',
      countedCash,
      note: [note, typed.trim()].filter(isText).join('\n'),
      differenceName: 'Selisih setoran',
    })
  })
}
