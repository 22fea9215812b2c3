import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { appClock, isoUtc, nowIso } from '../../db/clock'
import { isBegun } from '../../db/deeds'
import { withIdsFrom } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { addCashMovement, currentOpenShift, type Shift } from '../../pos/cash/open-shifts'
import { paymentAccountIdForMethod } from '../../pos/cash/payment-accounts'
import { shiftSummary } from '../../pos/cash/shift-summary'
import { DAY } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import { type CancelledCash, cashCancelledSince } from './noted-cash'

/** Of the money that was missing at a count and never came in. */
const NEVER_CAME_IN = 'shift_close_void'

const DAYS = 60

/** Of what was before, every phone has heard. */
export const sinceAllHeard = () => isoUtc(new Date(appClock().getTime() - DAYS * DAY))

/**
 * A drawer was counted, and payments that had been noted into it were cancelled: what was missing at the
 * count never came in, the rest is with who cancelled. Worked out from the rows each time, as a phone may
 * hear of the count later. Each person's own phone sees to what they cancelled.
 */
export function settleCountedDrawers(store: StoreService) {
  const { db, session } = store
  const ownIds = cashCancelledSince(db, sinceAllHeard()).flatMap(({ userId, notedIn }) =>
    userId === session.userId && notedIn ? notedIn : [],
  )
  if (ownIds.length === 0) return
  const counted = db.select<Shift>(
    `SELECT * FROM shifts WHERE status = 'CLOSED' AND counted_cash NOT NULL
       AND id IN (SELECT value FROM json_each(?)) ORDER BY closed_at, id`,
    [JSON.stringify(ownIds)],
  )
  if (counted.length === 0) return
  db.transaction(() => {
    for (const shift of counted) settleDrawer(store, shift)
  })
}

function settleDrawer(store: StoreService, shift: Shift) {
  const { db, session } = store
  const cancelled = cashCancelledSince(db, shift.opened_at).filter(
    ({ notedIn }) => notedIn === shift.id,
  )
  for (const cash of cancelled.toReversed()) {
    if (cash.userId === session.userId && isUnknownToCount(db, shift, cash)) {
      takeOverFrom(store, shift, cash)
    }
  }
  // One phone books it, or each would.
  if (cancelled.at(-1)?.userId !== session.userId) return
  const afterCount = cancelled.filter((cash) => cash.leftFrom !== shift.id || isTakenOver(db, cash))
  bookNeverCameIn(
    store,
    shift,
    afterCount.reduce((sum, { amountIdr }) => sum + amountIdr, 0),
  )
}

const takeOverKey = ({ paymentId }: CancelledCash) => `drawer-counted|${paymentId}`
const isTakenOver = (db: LocalDb, cash: CancelledCash) => isBegun(db, takeOverKey(cash))

/** It left the drawer on one phone while it was counted on another: what was expected tells so. */
function isUnknownToCount(db: LocalDb, shift: Shift, cash: CancelledCash) {
  if (cash.leftFrom !== shift.id || isTakenOver(db, cash)) return false
  const missing = (shift.expected_cash ?? 0) - shiftSummary(db, shift).expectedCash
  return Math.abs(missing - cash.amountIdr) < Math.abs(missing)
}

/** A counted drawer stays as it was: the cash leaves that of who cancelled the payment. */
function takeOverFrom(store: StoreService, shift: Shift, cash: CancelledCash) {
  const drawer = drawerNow(store)
  if (!drawer) return
  const movement = { amount: cash.amountIdr, at: nowIso(), reason: `Batal bayar ${cash.number}` }
  withIdsFrom(takeOverKey(cash), () => {
    addCashMovement(store, { ...movement, shiftId: shift.id, type: 'IN' })
    addCashMovement(store, { ...movement, shiftId: drawer.id, type: 'OUT' })
  })
}

/** undefined: they keep cash by shifts and have none open; it is asked again. */
function drawerNow(store: StoreService) {
  kosEnsureCashShift(store)
  return currentOpenShift(store)
}

/** Brings back as much of the booked shortage as was cancelled after the count. */
function bookNeverCameIn(
  store: StoreService,
  { id, number, cash_diff }: Shift,
  cancelledIdr: number,
) {
  const { db, session } = store
  const { count, sum, account } = bookedFor(db, id)
  const amount = Math.min(cancelledIdr, Math.max(0, -(cash_diff ?? 0))) - sum
  const drawer = amount !== 0 && drawerNow(store)
  if (!drawer) return
  const [at, note] = [nowIso(), `Selisih ${number} ternyata salah catat`]
  const isBack = amount > 0
  withIdsFrom(`drawer-never-in|${id}|${count}|${amount}`, () => {
    const moved = { amount: Math.abs(amount), at }
    insertAccountTransaction(db, {
      ...moved,
      accountId: account ?? paymentAccountIdForMethod(db, 'CASH'),
      direction: isBack ? 'IN' : 'OUT',
      category: isBack ? 'OTHER_IN' : 'OTHER_OUT',
      note,
      refType: NEVER_CAME_IN,
      refId: id,
      userId: session.userId,
    })
    addCashMovement(store, {
      ...moved,
      shiftId: drawer.id,
      type: isBack ? 'IN' : 'OUT',
      reason: note,
    })
  })
}

const bookedFor = (db: LocalDb, shiftId: string) =>
  db.selectOne<{ count: number; sum: number; account: string | null }>(
    `SELECT count(*) AS count, coalesce(sum(iif(direction = 'IN', amount, -amount)), 0) AS sum,
       (SELECT account_id FROM account_transactions WHERE ref_type = 'shift_close' AND ref_id = ?2
        ORDER BY id LIMIT 1) AS account
     FROM account_transactions WHERE ref_type = ?1 AND ref_id = ?2`,
    [NEVER_CAME_IN, shiftId],
  )!
