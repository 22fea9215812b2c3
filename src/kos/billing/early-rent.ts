import { freeCustomerCredits } from '../../backoffice/customers/customer-credit'
import {
  allMergedCustomerIds,
  headsOf,
  resolveMergedCustomerId,
} from '../../backoffice/customers/merged-customers'
import { loadScheduleTerms, termsInEffect } from '../../billing/terms/schedule-terms'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day } from '../../values/days'
import { rupiahText } from '../../values/money'
import { RUNNING } from '../tenancies/lease-statuses'
import { BILLED_TO, latestBill } from './billed-to'

interface EarlyPayer {
  customerId: string
  title: string
  phone: string | null
  /** The last bill that was paid: the money stands there until the next one goes out. */
  billId: string
  number: string
  /** What that one came to, or what the next one will, as far as it is known. */
  usualIdr: number
}

const GETS_BILLS = `l.status IN ${RUNNING} AND l.deleted_at IS NULL
  AND coalesce(l.move_out_on, l.end_on, '9999') > coalesce(${BILLED_TO}, '')`

/**
 * Tenants who have paid their bills and will get more of them: whoever leaves before that brings no rent
 * any more. Right after a renewal the last bill is still that of the lease before.
 */
export function listEarlyPayers(store: StoreService, customerId?: string): EarlyPayer[] {
  const { db } = store
  const phone = store.hasPermission('customers.contact') ? 'c.phone' : 'NULL'
  const rows = db.select<EarlyPayer>(
    `SELECT l.customer_id AS customerId, u.code || ' · ' || c.name AS title, ${phone} AS phone,
       paid.id AS billId, paid.number,
       coalesce((SELECT subtotal_idr FROM bill_invoices WHERE schedule_id = l.schedule_id
           AND deleted_at IS NULL AND status IN ('DRAFT', 'READY', 'WAITING_METER')
           ORDER BY period LIMIT 1), paid.subtotal_idr - coalesce(paid.late_fee_idr, 0)) AS usualIdr
     FROM kos_leases l LEFT JOIN kos_leases before ON before.id = l.prev_lease_id
       JOIN kos_units u ON u.id = l.unit_id JOIN customers c ON c.id = l.customer_id
       JOIN bill_invoices paid ON paid.id = coalesce(
         ${latestBill('l.schedule_id', "'PAID'")}, ${latestBill('before.schedule_id', "'PAID'")})
     WHERE ${GETS_BILLS}
     ORDER BY length(u.code), u.code, l.start_on, l.id`,
  )
  const heads = headsOf(
    db,
    rows.map((row) => row.customerId),
  )
  const byPayer = new Map<string, EarlyPayer>()
  for (const row of rows) {
    const head = heads(row.customerId)
    if (!byPayer.has(head)) byPayer.set(head, { ...row, customerId: head })
  }
  return [...byPayer.values()].filter((payer) => !customerId || payer.customerId === customerId)
}

/** Whether rent for the time before that day is still to be billed to the tenant. */
export const getsRentBefore = (db: LocalDb, customerId: string, day: Day) =>
  db
    .select<{ scheduleId: string; startOn: Day; months: number; billedTo: Day | null }>(
      `SELECT s.id AS scheduleId, s.start_on AS startOn, l.period_months AS months,
         ${BILLED_TO} AS billedTo
       FROM kos_leases l JOIN bill_schedules s ON s.id = l.schedule_id
       WHERE l.customer_id IN (SELECT value FROM json_each(?)) AND ${GETS_BILLS}`,
      [JSON.stringify(allMergedCustomerIds(db, customerId))],
    )
    .some(({ scheduleId, startOn, months, billedTo }) => {
      if (months < 2) return (billedTo ? addDays(billedTo, 1) : startOn) < day
      return !billedTo && startOn < day && firstBillHasRent(db, scheduleId, startOn)
    })

/** Rent of several months stands only there, unless it was paid before the app was in use. */
const firstBillHasRent = (db: LocalDb, scheduleId: string, startOn: Day) =>
  termsInEffect(loadScheduleTerms(db, scheduleId), startOn)?.rent.periodPriceIdr !== 0

export function creditOf(db: LocalDb, customerIds: readonly string[]) {
  const credits = freeCustomerCredits(db, customerIds, moduleCatalog.kos.heldCreditRefs)
  return (id: string) => credits.get(id) ?? 0
}

export type EarlyRent = NonNullable<ReturnType<typeof earlyRent>>

/** What taking money for the next bill starts from; undefined: this tenant gets none. */
export function earlyRent(store: StoreService, customerId: string) {
  const head = resolveMergedCustomerId(store.db, customerId)
  const [payer] = listEarlyPayers(store, head)
  if (!payer) return undefined
  const creditIdr = creditOf(store.db, [head])(head)
  return {
    billId: payer.billId,
    title: payer.title,
    creditText: creditIdr > 0 ? rupiahText(creditIdr) : undefined,
    amountIdr: Math.max(0, payer.usualIdr - creditIdr),
  }
}
