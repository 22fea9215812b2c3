import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { Actor } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { groupDigits } from '../../values/money'
import { headsOf, mergedCustomerIds, resolveMergedCustomerId } from './merged-customers'

/** What a customer has with the store: deposits, overpayments and top-ups, less what was used. */
export const customerCreditBalance = (db: LocalDb, customerId: string) =>
  creditSum(db, customerId, '', [])

/** One whose id every phone makes alike may have been posted elsewhere. */
export const isCreditPosted = (db: LocalDb, id: string) =>
  db.selectOne('SELECT 1 FROM customer_credits WHERE id = ?', [id]) !== undefined

/** What the customer could spend at that moment, with what was booked in it. A deposit is none of it. */
export function customerCreditBalanceAt(db: LocalDb, customerId: string, at: string) {
  const { heldCreditRefs } = moduleCatalog.kos
  const held = creditSum(db, customerId, `AND at <= ? AND ${ofRefTypes}`, [
    at,
    JSON.stringify(heldCreditRefs),
  ])
  return creditSum(db, customerId, 'AND at <= ?', [at]) - Math.max(0, held)
}

const ofRefTypes = 'ref_type IN (SELECT value FROM json_each(?))'

/** The part of the balance that is held for something, such as a deposit; never below 0. */
export function customerCreditByRefTypes(
  db: LocalDb,
  customerId: string,
  refTypes: readonly string[],
) {
  if (refTypes.length === 0) return 0
  const held = [JSON.stringify(refTypes)]
  return Math.max(0, creditSum(db, customerId, `AND ${ofRefTypes}`, held))
}

/** What may be spent: the balance without what is held. */
export const freeCustomerCredit = (db: LocalDb, customerId: string, heldRefs: readonly string[]) =>
  Math.max(
    0,
    customerCreditBalance(db, customerId) - customerCreditByRefTypes(db, customerId, heldRefs),
  )

/** The same for many at once; who has none is left out. */
export const freeCustomerCredits = (
  db: LocalDb,
  customerIds: readonly string[],
  heldRefs: readonly string[],
): ReadonlyMap<string, number> =>
  new Map([...freeBalances(db, customerIds, heldRefs)].filter(([, amount]) => amount > 0))

/** Below 0 where more was spent than there was, on phones that had not heard of each other. */
export function freeBalances(
  db: LocalDb,
  customerIds: readonly string[],
  heldRefs: readonly string[],
): ReadonlyMap<string, number> {
  const now = headsOf(db, customerIds)
  const rows = db.select<{ id: string; sum: number; held: number }>(
    `SELECT coalesce(c.merged_into, c.id) AS id, sum(cc.amount) AS sum,
       sum(iif(cc.ref_type IN (SELECT value FROM json_each(?2)), cc.amount, 0)) AS held
     FROM customers c JOIN customer_credits cc ON cc.customer_id = c.id
     WHERE c.id IN (SELECT value FROM json_each(?1))
       OR c.merged_into IN (SELECT value FROM json_each(?1)) GROUP BY 1`,
    [JSON.stringify(customerIds.map(now)), JSON.stringify(heldRefs)],
  )
  const free = new Map(rows.map(({ id, sum, held }) => [id, sum - Math.max(0, held)]))
  return new Map(customerIds.map((id) => [id, free.get(now(id)) ?? 0]))
}

const creditSum = (db: LocalDb, customerId: string, condition: string, values: string[]) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits
     WHERE customer_id IN (SELECT value FROM json_each(?)) ${condition}`,
    [JSON.stringify(mergedCustomerIds(db, customerId)), ...values],
  )?.sum ?? 0

export interface CreditMovement {
  /** A shared id, for what two phones may book at once. */
  id?: string
  customerId: string
  /** Positive adds to the balance, negative uses it. */
  amount: number
  kind: 'TOPUP' | 'DEPOSIT' | 'ADJUST' | 'PAYMENT' | 'REFUND'
  note: string | null
  refType?: string | null
  refId?: string | null
  at?: string
  /** It never was theirs: what they have spent of it is owed. */
  mayOwe?: boolean
}

/** What money is held for; empty when it is free. */
type CreditRef = Pick<CreditMovement, 'refType' | 'refId'>

/** Belongs in the transaction of what it pays for; gives the new balance. */
export function postCustomerCredit(store: Actor, movement: CreditMovement): number {
  const { db } = store
  const { amount } = movement
  if (amount === 0 || !Number.isSafeInteger(amount)) {
    throw new AppError('INVALID', 'Nominal saldo tidak valid')
  }
  const customerId = resolveMergedCustomerId(db, movement.customerId)
  const balance = customerCreditBalance(db, customerId)
  // Money that comes in is always welcome, also while other phones have spent more than there was.
  if (amount < 0 && balance + amount < 0 && !movement.mayOwe) throw insufficientCredit(balance)
  insertMovement(store, { ...movement, customerId })
  return balance + amount
}

/** What the money is held for changes, the balance does not: it may be below 0 and the money spent. */
export function moveCustomerCredit(
  store: StoreService,
  movement: Omit<CreditMovement, 'refType' | 'refId'>,
  from: CreditRef,
  to: CreditRef,
) {
  const customerId = resolveMergedCustomerId(store.db, movement.customerId)
  insertMovement(store, { ...movement, customerId, ...from, amount: -movement.amount })
  insertMovement(store, { ...movement, customerId, ...to })
}

function insertMovement({ db, session }: Actor, movement: CreditMovement) {
  const { customerId, amount, kind, note, refType = null, refId = null } = movement
  const part = ['credit', refType, refId, Math.sign(amount)].join('|')
  const { id, created_at } = withIdsOfPart(part, newRow)
  insertRow(db, 'customer_credits', {
    id: movement.id ?? id,
    customer_id: customerId,
    at: movement.at ?? created_at,
    amount,
    kind,
    ref_type: refType,
    ref_id: refId,
    note,
    user_id: session?.userId ?? null,
    created_at,
  })
}

export const insufficientCredit = (balance: number) =>
  new AppError(
    'INSUFFICIENT_CREDIT',
    `Saldo pelanggan tidak cukup (sisa Rp ${groupDigits(balance)})`,
  )
