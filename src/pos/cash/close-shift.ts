/*
 * Closes a shift: works out what should be in the drawer, compares it with what was counted, and
 * records the result in the shift, the accounts and the activity log. The automatic closing in
 * `kosEnsureCashShift` comes through here with no count, which makes the difference zero.
 * `closeShiftCounted` opens no transaction of its own, so the caller's must hold all of its writes
 * together.
 */
import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { laterThan, nowIso } from '../../db/clock'
import { withIdsFrom } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { updateRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { isText } from '../../values/json'
import { rupiahText } from '../../values/money'
import type { Shift } from './open-shifts'
import { paymentAccountIdForMethod } from './payment-accounts'
import { shiftSummary } from './shift-summary'

interface ShiftClose {
  /** Of the activity log. */
  action: string
  /** undefined: nobody counted, and what should be there is taken to be there. */
  countedCash: number | undefined
  /**
   * Added on a new line below the note the shift already has. `isAutomaticShift` looks at how the
   * note begins, so the opening note has to stay in front.
   */
  note: string
  /** Under which money that is missing or too much stands in the accounts. */
  differenceName?: string
}

/** For an open shift that was found in the same transaction. */
export function closeShiftCounted(
  store: StoreService,
  shift: Shift,
  { action, countedCash, note, differenceName = 'Selisih kas' }: ShiftClose,
): Shift {
  const { db } = store
  const now = nowIso()
  const expected = shiftSummary(db, shift).expectedCash
  // `??` replaces only a missing count. A counted 0 stays 0, and all the expected cash is then
  // missing.
  const counted = countedCash ?? expected
  // `cash_diff` is negative when money is missing: 600.000 counted where 737.000 is expected gives
  // -137.000.
  const closed = {
    status: 'CLOSED' as const,
    closed_at: now,
    expected_cash: expected,
    counted_cash: counted,
    cash_diff: counted - expected,
    note: [shift.note, note.trim()].filter(isText).join('\n') || null,
    updated_at: laterThan(shift.updated_at, now),
  }
  updateRow(db, 'shifts', closed, 'id = ?', [shift.id])
  // A drawer that is right, or that nobody counted, puts nothing into the accounts.
  if (closed.cash_diff !== 0) {
    withIdsFrom(`shift-close|${shift.id}|${closed.cash_diff}`, () =>
      bookDifference(store, shift, { name: differenceName, diff: closed.cash_diff, at: now }),
    )
  }
  writeAudit(store, action, 'shifts', shift.id, closed, {
    before: { status: 'OPEN' },
    note: countedCash === undefined ? null : countedText(closed, takenOut(db, shift.id)),
  })
  // Merged by hand rather than read again, so the caller gets the closed state while the `shift`
  // it passed in stays as it was.
  return { ...shift, ...closed }
}

/** "Rp600.000, kas keluar Rp400.000, kurang Rp137.000" */
function countedText(closed: { counted_cash: number; cash_diff: number }, outIdr: number) {
  // A difference of 0 also picks 'lebih' here, but the last part is then left out, as is cash
  // taken out when there is none.
  const { counted_cash, cash_diff } = closed
  const difference = cash_diff < 0 ? 'kurang' : 'lebih'
  return [
    rupiahText(counted_cash),
    outIdr > 0 && `kas keluar ${rupiahText(outIdr)}`,
    cash_diff !== 0 && `${difference} ${rupiahText(Math.abs(cash_diff))}`,
  ]
    .filter(Boolean)
    .join(', ')
}

/** For whatever it was. A payment that never was only leaves the books again. */
const takenOut = (db: LocalDb, shiftId: string) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM cash_movements
     WHERE shift_id = ? AND type = 'OUT' AND coalesce(reason, '') NOT LIKE 'Batal %bayar %'`,
    [shiftId],
  )!.sum

function bookDifference(
  { db, session }: StoreService,
  shift: Shift,
  { name, diff, at }: { name: string; diff: number; at: string },
) {
  // The sign moves into direction and category, and the amount is booked without it: -5.000
  // becomes OUT with 5.000.
  const isShort = diff < 0
  insertAccountTransaction(db, {
    accountId: paymentAccountIdForMethod(db, 'CASH'),
    amount: Math.abs(diff),
    at,
    direction: isShort ? 'OUT' : 'IN',
    category: isShort ? 'OTHER_OUT' : 'OTHER_IN',
    note: `${name} ${shift.number} (${isShort ? 'kurang' : 'lebih'})`,
    refType: 'shift_close',
    refId: shift.id,
    userId: session.userId,
  })
}
