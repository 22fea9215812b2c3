import { isCancelled } from '../../billing/invoices/payment-record'
import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { monthYearText } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { sumOf } from '../../values/sum-of'
import { compareFloorThenCode } from '../rooms/rooms'
import { invoiceStatusLabels } from './bill-status-labels'
import { type InvoiceReviewItem, invoiceCard, invoiceReviewItemOf } from './invoice-review-item'
import { KOS } from './kos-billing-app'
import { type KosInvoiceRow, listKosInvoices } from './kos-invoices'
import { begunMonths, billsToIssue, listUnissuedKosInvoices } from './ready-bills'

export type BillCard = ReturnType<typeof invoiceCard>
export type BillList = ReturnType<typeof billList>

/** The bills of a month; without one, of the newest or the last, where there is more to do. */
export function billList(store: StoreService, chosen?: Month) {
  store.requirePermission('services.operate')
  const { db } = store
  const months = kosBillingPeriods(db)
  const canIssue = store.hasPermission('services.manage')
  const toIssue = groupBy(
    billsToIssue(db, listUnissuedKosInvoices(store)),
    ({ invoice }) => invoice.period,
  )
  const month = chosen ?? monthToOpen(db, months, toIssue)
  const items = kosPeriodInvoices(store, month).map((row) => invoiceReviewItemOf(db, row))
  const billed = items.filter(({ status }) => status !== 'VOID')
  const ready = new Set(toIssue.get(month)?.map(({ invoice }) => invoice.id))
  const early = items.filter(({ id, status }) => status === 'READY' && !ready.has(id)).length
  return {
    month,
    monthText: monthYearText(month),
    isPast: month < businessToday(db).slice(0, 7),
    months: months.map((value) => ({ value, label: `Tagihan ${monthYearText(value)}` })),
    billedText: rupiahText(sumOf(billed, ({ subtotalIdr }) => subtotalIdr)),
    paidText: rupiahText(sumOf(items, ({ paidIdr }) => paidIdr)),
    statuses: statusCounts(items),
    cards: items.map((item) => invoiceCard(item)),
    readyIds: canIssue ? items.filter(({ id }) => ready.has(id)).map(({ id }) => id) : [],
    readyText:
      !canIssue && ready.size > 0
        ? `${ready.size} tagihan siap, dikirim oleh pengelola.`
        : undefined,
    earlyText:
      canIssue && early > 0
        ? `${early} tagihan dibuat lebih awal, belum waktunya dikirim.`
        : undefined,
    readyElsewhere: months
      .filter((value) => value !== month && toIssue.has(value))
      .map((value) => ({
        month: value,
        label: `Siap kirim ${toIssue.get(value)!.length} · ${monthText(value, month)}`,
      })),
    unsentIds: unsentBills(db, items).map(({ id }) => id),
    canReceive: store.hasPermission('sales.checkout'),
    emptyText: `Belum ada tagihan ${monthYearText(month)}. Draf dibuat otomatis 5 hari sebelum jatuh tempo.`,
  }
}

/** Also those that credit has paid: who brought money for a bill has a receipt, and nobody else heard of it. */
function unsentBills(db: LocalDb, items: readonly InvoiceReviewItem[]) {
  const unsent = items.filter(
    ({ status, sentText }) => ['ISSUED', 'PART', 'PAID'].includes(status) && !sentText,
  )
  const paid = db.select<{ id: string }>(
    `SELECT invoice_id AS id FROM bill_payments p
     WHERE invoice_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
       AND amount_idr > 0 AND method <> 'SALDO' AND sale_id NOT NULL AND NOT ${isCancelled('p')}`,
    [JSON.stringify(unsent.map(({ id }) => id))],
  )
  const hasReceipt = new Set(paid.map(({ id }) => id))
  return unsent.filter(({ id }) => !hasReceipt.has(id))
}

/** On the first days of a month it has none yet, or those of the last one still have to go out. */
function monthToOpen(db: LocalDb, months: readonly Month[], toIssue: ReadonlyMap<Month, unknown>) {
  const current = businessToday(db).slice(0, 7)
  const begun = begunMonths(db)
  const [newest, last] = months.filter((month) => month <= current || begun.has(month))
  if (!last || toIssue.has(newest!)) return newest!
  return toIssue.has(last) || !hasBills(db, newest!) ? last : newest!
}

const hasBills = (db: LocalDb, month: Month) =>
  db.selectOne(
    'SELECT 1 FROM bill_invoices WHERE app = ? AND period = ? AND deleted_at IS NULL LIMIT 1',
    [KOS, month],
  ) !== undefined

/** "Februari"; with its year where that is another one than beside it. */
const monthText = (month: Month, beside: Month) =>
  month.slice(0, 4) === beside.slice(0, 4)
    ? monthYearText(month).split(' ')[0]
    : monthYearText(month)

/** This month and all that have bills, newest first. */
export function kosBillingPeriods(db: LocalDb): Month[] {
  // From one month to the next, without a look at each bill.
  const billed = db.select<{ period: Month }>(
    `WITH RECURSIVE months(period) AS (
       VALUES ('') UNION ALL
       SELECT (SELECT period FROM bill_invoices
               WHERE period > months.period AND app = ? AND deleted_at IS NULL
               ORDER BY period LIMIT 1)
       FROM months WHERE period IS NOT NULL)
     SELECT period FROM months WHERE period > ''`,
    [KOS],
  )
  const months = new Set([businessToday(db).slice(0, 7), ...billed.map(({ period }) => period)])
  return [...months].sort().reverse()
}

/** In the order in which one walks through the house. */
export const kosPeriodInvoices = (store: StoreService, period: Month): KosInvoiceRow[] =>
  listKosInvoices(store, { period }).sort(
    (a, b) =>
      compareFloorThenCode(placeOf(a), placeOf(b)) ||
      (a.invoice.number < b.invoice.number ? -1 : 1),
  )

const placeOf = ({ unitFloor, unitCode }: KosInvoiceRow) => ({ floor: unitFloor, code: unitCode })

/** Only those that are there, in the order in which a bill goes through them. */
const statusCounts = (items: readonly InvoiceReviewItem[]) =>
  Object.entries(invoiceStatusLabels)
    .map(([status, label]) => ({
      status,
      label,
      count: items.filter((item) => item.status === status).length,
    }))
    .filter(({ count }) => count > 0)
