import { insertAccountTransaction } from '../../backoffice/accounts/account-transactions'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import { isoUtc, laterThan, nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { refreshSaleDue } from '../sale-records/sale-debt'
import { kosEnsureCashShift } from './kos-cash'
import { requireOpenShift } from './open-shifts'
import { cashDrawerAccountOf, paymentAccountIdForMethod } from './payment-accounts'

type Receivable = Row<'receivables'>

/** What a customer still owes for sales, the oldest first. */
export const openReceivables = (db: LocalDb, customerId: string) =>
  db.select<Receivable>(
    `SELECT * FROM receivables WHERE customer_id IN (SELECT value FROM json_each(?))
       AND status = 'OPEN' AND amount > paid_amount ORDER BY at, id`,
    [JSON.stringify(allMergedCustomerIds(db, customerId))],
  )

export const sumOwed = (receivables: readonly Receivable[]) =>
  receivables.reduce((sum, { amount, paid_amount }) => sum + amount - paid_amount, 0)

interface DebtPayment {
  /** At most what is owed. */
  amount: number
  /** As sales have it; STORE_CREDIT spends what the customer has with the store. */
  method: string
}

/** Takes money for what a customer owes, the oldest debt first; in the transaction that looked it up. */
export function payReceivables(
  store: StoreService,
  receivables: readonly Receivable[],
  { amount, method }: DebtPayment,
) {
  const { accountId, at } = whereItGoes(store, method)
  let leftIdr = amount
  for (const receivable of receivables) {
    const share = Math.min(leftIdr, receivable.amount - receivable.paid_amount)
    if (share < 1) return
    leftIdr -= share
    payReceivable(store, receivable, { amount: share, method, accountId, at })
  }
}

/**
 * The shift counts what its person collected into a drawer, and needs no cash movement. Yesterday's may
 * have been closed in this moment: the money came after that.
 */
function whereItGoes(store: StoreService, method: string) {
  const { db } = store
  const now = nowIso()
  if (method === 'STORE_CREDIT') return { accountId: null, at: now }
  if (method !== 'CASH') return { accountId: paymentAccountIdForMethod(db, method), at: now }
  kosEnsureCashShift(store)
  const message = 'Buka shift terlebih dahulu untuk menerima uang tunai'
  const { location_id, opened_at } = requireOpenShift(store, 'SHIFT_REQUIRED', message)
  return {
    accountId: cashDrawerAccountOf(db, location_id || resolveCurrentLocationId(db)),
    at: [now, isoUtc(new Date(Date.parse(opened_at) + 1))].sort()[1]!,
  }
}

function payReceivable(
  store: StoreService,
  receivable: Receivable,
  { amount, method, accountId, at }: DebtPayment & { accountId: string | null; at: string },
) {
  const { db, session } = store
  const id = newId()
  const [refType, note] = ['receivable_payment', `Pelunasan ${receivable.number ?? 'piutang'}`]
  insertRow(db, 'receivable_payments', {
    id,
    at,
    amount,
    receivable_id: receivable.id,
    account_id: accountId,
    user_id: session.userId,
    created_at: at,
  })
  if (accountId) {
    const money = { accountId, amount, at, direction: 'IN', category: 'OTHER_IN' } as const
    const document = { refType, refId: id, userId: session.userId }
    insertAccountTransaction(db, { ...money, ...document, note: `${note} (${method})` })
  } else {
    const credit = {
      customerId: receivable.customer_id ?? '',
      amount: -amount,
      kind: 'PAYMENT',
    } as const
    postCustomerCredit(store, { ...credit, note, refType, refId: id, at })
  }
  settleReceivable(db, receivable, receivable.paid_amount + amount)
}

function settleReceivable(db: LocalDb, receivable: Receivable, paid_amount: number) {
  const status = paid_amount < receivable.amount ? 'OPEN' : 'PAID'
  const changes = { paid_amount, status, updated_at: laterThan(receivable.updated_at) }
  updateRow(db, 'receivables', changes, 'id = ?', [receivable.id])
  if (receivable.sale_id) refreshSaleDue(db, receivable.sale_id)
}

/** What was taken beyond a debt: on two phones, or after its sale was cancelled elsewhere. */
export const overpaidReceivables = (db: LocalDb, customerId: string) =>
  db.select<Receivable & { excess: number }>(
    `SELECT r.*, sum(p.amount) - iif(r.status = 'CANCELLED', 0, r.amount) AS excess
     FROM receivables r JOIN receivable_payments p ON p.receivable_id = r.id
     WHERE r.customer_id IN (SELECT value FROM json_each(?))
     GROUP BY r.id HAVING excess > 0 ORDER BY r.at, r.id`,
    [JSON.stringify(allMergedCustomerIds(db, customerId))],
  )

/** Makes it the customer's credit; the debt keeps only what paid it. */
export function creditOverpaidReceivables(store: StoreService, customerId: string) {
  const { db, session } = store
  for (const { excess, ...receivable } of overpaidReceivables(db, customerId)) {
    const [id, at] = [newId(), nowIso()]
    const payment = { id, at, created_at: at, receivable_id: receivable.id, amount: -excess }
    insertRow(db, 'receivable_payments', { ...payment, user_id: session.userId })
    const credit = { customerId, amount: excess, kind: 'ADJUST', at } as const
    const note = `Kelebihan bayar ${receivable.number ?? 'piutang'}`
    postCustomerCredit(store, { ...credit, note, refType: 'receivable_payment', refId: id })
    if (receivable.status !== 'CANCELLED') {
      settleReceivable(db, receivable, receivable.paid_amount - excess)
    }
  }
}

/** Two phones may each have taken a part of one debt, counting only what they knew of. */
export function recountReceivables(db: LocalDb) {
  const behind = db.select<Receivable & { paid: number }>(
    `SELECT r.*, p.paid
     FROM (SELECT receivable_id, sum(amount) AS paid, min(amount) AS least
       FROM receivable_payments GROUP BY receivable_id) p
     JOIN receivables r ON r.id = p.receivable_id
     WHERE (r.paid_amount < p.paid OR (p.least < 0 AND r.paid_amount > p.paid))
       AND r.status <> 'CANCELLED'`,
  )
  if (behind.length === 0) return
  db.transaction(() => {
    for (const { paid, ...receivable } of behind) settleReceivable(db, receivable, paid)
  })
}
