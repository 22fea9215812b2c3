import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { nowIso } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { rupiahText } from '../../values/money'
import { closeShiftCounted } from './close-shift'
import { isDayOfOwner } from './kos-cash'
import {
  addCashMovement,
  type CashMovement,
  currentOpenShift,
  insertShift,
  openShifts,
  requireOpenShift,
  type Shift,
} from './open-shifts'
import { refuseOnOwnerDevice } from './owner-device'
import { paymentAccountIdForMethod } from './payment-accounts'
import { shiftSummary } from './shift-summary'

export function openShift(store: StoreService, openingCash: number): Shift {
  store.requirePermission('shift.manage')
  if (openingCash < 0) throw new AppError('INVALID', 'Modal awal tidak boleh negatif')
  if (!Number.isSafeInteger(openingCash)) throw new AppError('INVALID', 'Nominal tidak valid')
  return store.db.transaction(() => {
    refuseOnOwnerDevice(store.db)
    if (currentOpenShift(store)) {
      throw new AppError(
        'SHIFT_ALREADY_OPEN',
        'Anda masih memiliki shift yang terbuka. Tutup shift tersebut terlebih dahulu.',
      )
    }
    return insertShift(store, { action: 'OPEN', openingCash, note: null })
  })
}

/** Cash put into the drawer or taken out of it outside of a sale. */
export function recordShiftCash(
  store: StoreService,
  { type, amount, reason: typed }: Pick<CashMovement, 'type' | 'amount'> & { reason: string },
) {
  store.requireRoleAllows('shift.manage')
  const { db } = store
  const reason = typed.trim()
  if (!(amount >= 1)) throw new AppError('INVALID', 'Nominal harus lebih dari 0')
  if (!reason) throw new AppError('INVALID', 'Alasan wajib diisi')
  return db.transaction(() => {
    const shift = requireOpenShift(store, 'NO_OPEN_SHIFT', 'Buka shift terlebih dahulu')
    // The cash of the days before lies there as well, though the day of an owner doesn't know of it.
    const isLimited = type === 'OUT' && !isDayOfOwner(store, shift)
    if (isLimited && shiftSummary(db, shift).expectedCash < amount) {
      throw new AppError('INVALID', 'Nominal kas keluar melebihi saldo kas di laci')
    }
    const id = moveShiftCash(store, { shiftId: shift.id, type, amount, at: nowIso(), reason })
    const note = `${rupiahText(amount)} · ${reason}`
    writeAudit(store, `CASH_${type}`, 'cash_movements', id, { type, amount, reason }, { note })
    return id
  })
}

/** The movement in the drawer and in its account; in the transaction of what it is for. */
export function moveShiftCash(store: StoreService, movement: CashMovement) {
  const { type, amount, at, reason } = movement
  const id = addCashMovement(store, movement)
  insertAccountTransaction(store.db, {
    accountId: paymentAccountIdForMethod(store.db, 'CASH'),
    amount,
    at,
    direction: type,
    category: `CASH_${type}`,
    note: reason,
    refType: 'cash_movement',
    refId: id,
    userId: store.session.userId,
  })
  return id
}

export interface CountedShift {
  /** The shift whose drawer was counted: a person may have another one from a second phone. */
  shiftId: string
  countedCash: number
  note: string
}

export function closeShift(
  store: StoreService,
  { shiftId, countedCash, note }: CountedShift,
): Shift {
  store.requirePermission('shift.manage')
  if (countedCash < 0) throw new AppError('INVALID', 'Uang dihitung tidak boleh negatif')
  return store.db.transaction(() => {
    const shift = openShifts(store.db, store.session.userId).find(({ id }) => id === shiftId)
    if (!shift) throw new AppError('NO_OPEN_SHIFT', 'Tidak ada shift yang terbuka')
    if (!Number.isSafeInteger(countedCash)) throw new AppError('INVALID', 'Nominal tidak valid')
    const counted = withCashFromBefore(store, shift, countedCash)
    return closeShiftCounted(store, counted, { action: 'CLOSE', countedCash, note })
  })
}

/**
 * Who counts a drawer counts all that lies in it. For the day of an owner, which begins with nothing, what is
 * more than the day brought lay there before and is in the accounts already.
 */
function withCashFromBefore(store: StoreService, shift: Shift, countedCash: number): Shift {
  const before = countedCash - shiftSummary(store.db, shift).expectedCash
  if (before <= 0 || !isDayOfOwner(store, shift)) return shift
  const opening_cash = shift.opening_cash + before
  updateRow(store.db, 'shifts', { opening_cash }, 'id = ?', [shift.id])
  return { ...shift, opening_cash }
}
