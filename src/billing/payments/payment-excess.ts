/*
 * Brings the excess of a payment into the accounts and takes it out again when the payment is
 * cancelled. Both directions are told apart by their ref type and tied to the payment by its id,
 * so a second call for the same payment finds the earlier row and does nothing. The reversal
 * copies account and amount from the booked row, so it undoes what was posted and not what the
 * settings would give now. Cash also moves through a shift's drawer.
 */
import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { addCashMovement, currentOpenShift, requireOpenShift } from '../../pos/cash/open-shifts'
import { paymentAccountIdForMethod } from '../../pos/cash/payment-accounts'
import type { StoreService } from '../../store/store-service'
import { isCreditMethod, paymentMethodByCode } from './payment-methods'

const BOOKED = 'kos_titipan'
const TAKEN_BACK = 'kos_titipan_void'

type Payment = { id: string; number: string; method: string }

/**
 * The earliest posting wins, with the id settling a tie, so the answer stays the same if more than
 * one row exists.
 */
const postingOf = (db: LocalDb, refType: string, paymentId: string) =>
  db.selectOne<Row<'account_transactions'>>(
    'SELECT * FROM account_transactions WHERE ref_type = ? AND ref_id = ? ORDER BY at, id LIMIT 1',
    [refType, paymentId],
  )

/**
 * No sale covers what a tenant paid too much: this brings it into the accounts, and cash into the
 * drawer. An old one was counted into a drawer that was closed long ago.
 */
export function postKosPaymentExcess(
  store: StoreService,
  { id, number, method }: Payment,
  amount: number,
  { isOld = false } = {},
) {
  const { db, session } = store
  // Credit methods bring in no money, so there is nothing to book for them.
  if (amount < 1 || isCreditMethod(method) || postingOf(db, BOOKED, id)) return
  const saleMethod = paymentMethodByCode(method)
  const at = nowIso()
  const note = `Kelebihan bayar ${number}${isOld ? ' (lama)' : ''}`
  insertAccountTransaction(db, {
    accountId: paymentAccountIdForMethod(db, saleMethod),
    amount,
    at,
    direction: 'IN',
    category: 'OTHER_IN',
    note,
    refType: BOOKED,
    refId: id,
    userId: session.userId,
  })
  // Without an open shift the cash still reaches the account, but no drawer movement is written.
  const shift = saleMethod === 'CASH' && !isOld ? currentOpenShift(store) : undefined
  if (shift) addCashMovement(store, { shiftId: shift.id, type: 'IN', amount, at, reason: note })
}

/** For a payment that is cancelled. Cash leaves that open drawer, or else the one of who cancels it. */
export function reverseHeldExcessPosting(
  store: StoreService,
  { id, number, method }: Payment,
  drawerId: string | undefined,
) {
  const { db, session } = store
  const booked = postingOf(db, BOOKED, id)
  if (!booked || postingOf(db, TAKEN_BACK, id)) return
  const { account_id: accountId, amount } = booked
  const at = nowIso()
  const note = `Batal kelebihan bayar ${number}`
  insertAccountTransaction(db, {
    accountId,
    amount,
    at,
    direction: 'OUT',
    category: 'OTHER_OUT',
    note,
    refType: TAKEN_BACK,
    refId: id,
    userId: session.userId,
  })
  if (method !== 'CASH') return
  // The refund has to come out of some drawer: if the caller names none, it is that of an open
  // shift.
  const shiftId = drawerId ?? ownDrawerId(store)
  addCashMovement(store, { shiftId, type: 'OUT', amount, at, reason: note })
}

function ownDrawerId(store: StoreService) {
  kosEnsureCashShift(store)
  return requireOpenShift(store, 'SHIFT_REQUIRED', 'Refund tunai memerlukan shift yang terbuka').id
}
