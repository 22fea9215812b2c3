import {
  customerCreditBalance,
  moveCustomerCredit,
  postCustomerCredit,
} from '../../backoffice/customers/customer-credit'
import {
  allMergedCustomerIds,
  resolveMergedCustomerId,
} from '../../backoffice/customers/merged-customers'
import { isCreditMethod, paymentMethodByCode } from '../../billing/payments/payment-methods'
import { nowIso } from '../../db/clock'
import { withIdsOnce } from '../../db/deeds'
import { withIdsOfVersion } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import {
  creditOverpaidReceivables,
  openReceivables,
  overpaidReceivables,
  payReceivables,
  sumOwed,
} from '../../pos/cash/receivable-payments'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { allowedBillPayMethods } from '../billing/payments/pay-kos-bills'
import { freeKosCredit } from '../billing/payments/pay-methods'
import { confirmedByPin } from '../billing/payments/with-own-pin'
import { kosCashIn, kosCashOut } from '../leases/lease-money'
import type { HeldRef } from '../tenancies/held-money'
import { hasOpenBills, hasRunningLease } from './erase-refusal'

/** What is between the house and a tenant beside the bills. */
export interface TenantBalance {
  /** For sales, such as what a deposit did not cover. */
  debtIdr: number
  /** Two phones may each have spent the same credit; while a lease runs, what comes in fills it up. */
  overspentIdr: number
  /** What may pay the debt. */
  creditIdr: number
  /** Once nothing runs or is owed any more; 0: nothing is to be paid back. */
  returnableIdr: number
}

export function tenantBalance(db: LocalDb, customerId: string): TenantBalance {
  const debtIdr = sumOwed(openReceivables(db, customerId))
  if (hasRunningLease(db, customerId)) {
    const creditIdr = freeKosCredit(db, customerId)
    return { debtIdr, overspentIdr: 0, creditIdr, returnableIdr: 0 }
  }
  // Nothing is held for a lease that is over, and what was paid too much for a debt is theirs, too.
  const balanceIdr = overpaidReceivables(db, customerId).reduce(
    (sum, { excess }) => sum + excess,
    customerCreditBalance(db, customerId),
  )
  const creditIdr = Math.max(0, balanceIdr)
  return {
    debtIdr,
    overspentIdr: Math.max(0, -balanceIdr),
    creditIdr,
    returnableIdr: debtIdr > 0 || hasOpenBills(db, customerId) ? 0 : creditIdr,
  }
}

export interface BalancePayment {
  amountIdr: number
  /** As bills are paid. */
  method: string
  /** What the page said: whoever taps twice, or hasn't heard of another phone, pays nothing twice. */
  shownIdr: number
}

export const returnBalance = (
  store: StoreService,
  customerId: string,
  { pin, ...payment }: Omit<BalancePayment, 'amountIdr'> & { pin: string },
) => confirmedByPin(store, pin, () => payBackBalance(store, customerId, payment))

/** Gives back all that somebody who has left still has with the house. */
export function payBackBalance(
  store: StoreService,
  customerId: string,
  { method, shownIdr }: Omit<BalancePayment, 'amountIdr'>,
) {
  const { db } = store
  store.requirePermission('services.manage')
  store.requirePermission('sales.checkout')
  if (isCreditMethod(method)) throw new AppError('INVALID', 'Cara pengembalian tidak valid')
  db.transaction(() => {
    const { returnableIdr: amount } = tenantBalance(db, customerId)
    requireShown(shownIdr, amount)
    if (amount < 1) throw new AppError('INVALID', 'Tidak ada saldo yang bisa dikembalikan')
    const { refId, number } = lastLease(db, customerId)
    const note = `Saldo dikembalikan ${number}`.trim()
    const [at, saleMethod] = [nowIso(), paymentMethodByCode(method)]
    // Two phones that do it before they hear of each other have given the money back once.
    withIdsOnce(db, `kos-balance|${lastMovementId(db, customerId)}`, () => {
      gatherCredit(store, customerId)
      withIdsOfVersion([amount, saleMethod], () => {
        const credit = { customerId, amount: -amount, kind: 'ADJUST', note, at } as const
        postCustomerCredit(store, { ...credit, refType: 'kos_moveout', refId })
        kosCashOut(store, { amount, at, method: saleMethod, note, refType: 'kos_deposit', refId })
      })
    })
    const id = resolveMergedCustomerId(db, customerId)
    writeAudit(store, 'KOS_BALANCE_RETURN', 'customers', id, { amount, method: saleMethod })
  })
}

/** Takes money for what a tenant owes beside their bills, all or a part of it. */
export function takeDebt(
  store: StoreService,
  customerId: string,
  { amountIdr: amount, method, shownIdr }: BalancePayment,
) {
  const { db } = store
  store.requirePermission('services.operate')
  store.requirePermission('sales.checkout')
  if (!allowedBillPayMethods(store).includes(method) || method === 'DEPOSIT') {
    throw new AppError('FORBIDDEN', 'Cara bayar ini tidak bisa dipakai di sini')
  }
  db.transaction(() => {
    const { debtIdr, overspentIdr, creditIdr } = tenantBalance(db, customerId)
    requireShown(shownIdr, debtIdr + overspentIdr)
    if (!Number.isSafeInteger(amount) || amount < 1 || amount > shownIdr) {
      throw new AppError('INVALID', 'Nominal tidak valid').at('amountIdr')
    }
    const saleMethod = paymentMethodByCode(method)
    if (isCreditMethod(method) && amount > creditIdr) {
      throw new AppError('INSUFFICIENT_CREDIT', 'Saldo penghuni tidak cukup')
    }
    if (!hasRunningLease(db, customerId)) gatherCredit(store, customerId)
    const refilled = Math.min(amount, overspentIdr)
    if (refilled > 0) refillCredit(store, customerId, refilled, saleMethod)
    const paid = { amount: amount - refilled, method: saleMethod }
    if (paid.amount > 0) payReceivables(store, openReceivables(db, customerId), paid)
    const id = resolveMergedCustomerId(db, customerId)
    writeAudit(store, 'KOS_DEBT_IN', 'customers', id, { amount, method: saleMethod })
  })
}

function requireShown(shownIdr: number, nowIdr: number) {
  if (shownIdr !== nowIdr) {
    throw new AppError('INVALID', 'Jumlahnya sudah berubah. Tutup, lalu periksa lagi.')
  }
}

function refillCredit(store: StoreService, customerId: string, amount: number, method: string) {
  const { refId, number } = lastLease(store.db, customerId)
  const [at, note] = [nowIso(), `Saldo kurang dilunasi ${number}`.trim()]
  kosCashIn(store, { amount, at, method, note, refType: 'kos_deposit', refId })
  const credit = { customerId, amount, kind: 'DEPOSIT', note, at } as const
  postCustomerCredit(store, { ...credit, refType: 'kos_moveout', refId })
}

/** A deposit may come from another phone after its lease was settled, and a debt be paid on both. */
function gatherCredit(store: StoreService, customerId: string) {
  const { db } = store
  creditOverpaidReceivables(store, customerId)
  const held = db.select<{ refType: HeldRef; refId: string; amount: number; number: string }>(
    `SELECT c.ref_type AS refType, c.ref_id AS refId, sum(c.amount) AS amount,
       coalesce(l.number, '') AS number
     FROM customer_credits c LEFT JOIN kos_leases l ON l.id = c.ref_id
     WHERE c.customer_id IN (SELECT value FROM json_each(?))
       AND c.ref_type IN ('kos_deposit', 'kos_booking')
     GROUP BY c.ref_type, c.ref_id HAVING sum(c.amount) > 0`,
    [JSON.stringify(allMergedCustomerIds(db, customerId))],
  )
  for (const { refType, refId, amount, number } of held) {
    const note = `Kelebihan deposit jadi saldo ${number}`.trim()
    const movement = { customerId, amount, kind: 'ADJUST', note, at: nowIso() } as const
    moveCustomerCredit(store, movement, { refType, refId }, {})
  }
}

/** Under which the money stands in the accounts, as that of a settlement does. */
const lastLease = (db: LocalDb, customerId: string) =>
  db.selectOne<{ refId: string; number: string }>(
    `SELECT id AS refId, coalesce(number, '') AS number FROM kos_leases
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
     ORDER BY start_on DESC, id DESC LIMIT 1`,
    [JSON.stringify(allMergedCustomerIds(db, customerId))],
  ) ?? { refId: customerId, number: '' }

const lastMovementId = (db: LocalDb, customerId: string) =>
  db.selectOne<{ id: string }>(
    `SELECT id FROM customer_credits WHERE customer_id IN (SELECT value FROM json_each(?))
     ORDER BY at DESC, id DESC LIMIT 1`,
    [JSON.stringify(allMergedCustomerIds(db, customerId))],
  )?.id ?? customerId
