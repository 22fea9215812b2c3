import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isText } from '../../values/json'
import { closeShiftCounted } from '../cash/close-shift'
import { openShifts, type Shift } from '../cash/open-shifts'
import type { CountedShift } from '../cash/shifts'

/** Everybody may hand over what they hold, also who may not open or close shifts. */
export function handOverCash(
  store: StoreService,
  { shiftId, countedCash, note }: CountedShift,
): Shift {
  if (countedCash < 0) throw new AppError('INVALID', 'Uang dihitung tidak boleh negatif')
  return store.db.transaction(() => {
    // What was counted belongs to that shift, never to another one that a second phone left open.
    const shift = openShifts(store.db, store.session.userId).find(({ id }) => id === shiftId)
    if (!shift) throw new AppError('NO_OPEN_SHIFT', 'Tidak ada tunai yang dipegang')
    return closeShiftCounted(store, shift, {
      action: 'KOS_CASH_HANDOVER',
      countedCash,
      note: ['Setor ke pemilik', note.trim()].filter(isText).join('\n'),
      differenceName: 'Selisih setoran',
    })
  })
}
