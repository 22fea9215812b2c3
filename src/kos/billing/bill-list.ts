import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { monthYearText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { compareFloorThenCode } from '../rooms/rooms'
import { invoiceStatusLabels } from './bill-status-labels'
import { type InvoiceReviewItem, invoiceCard, invoiceReviewItemOf } from './invoice-review-item'
import { KOS } from './kos-billing-app'
import { type KosInvoiceRow, listKosInvoices } from './kos-invoices'

export type BillCard = ReturnType<typeof invoiceCard>
export type BillList = ReturnType<typeof billList>

/** The bills of a month; without one, of the newest or the last, where there is more to do. */
export function billList(store: StoreService, chosen?: Month) {
  store.requirePermission('services.operate')
  const months = kosBillingPeriods(store.db)
  const { month, items } = chosen ? monthlyItems(store, chosen) : newestItems(store, months)
  const idsOf = (status: InvoiceReviewItem['status']) =>
    items.filter((item) => item.status === status).map(({ id }) => id)
  const billed = items.filter(({ status }) => status !== 'VOID')
  return {
    month,
    months: months.map((value) => ({ value, label: `Tagihan ${monthYearText(value)}` })),
    billedText: rupiahText(sumOf(billed, ({ subtotalIdr }) => subtotalIdr)),
    paidText: rupiahText(sumOf(items, ({ paidIdr }) => paidIdr)),
    statuses: statusCounts(items),
    cards: items.map((item) => invoiceCard(item)),
    readyIds: store.hasPermission('services.manage') ? idsOf('READY') : [],
    unsentIds: idsOf('ISSUED'),
    canReceive: store.hasPermission('sales.checkout'),
    emptyText: `Belum ada tagihan ${monthYearText(month)}. Draf dibuat otomatis 5 hari sebelum jatuh tempo.`,
  }
}

const monthlyItems = (store: StoreService, month: Month) => ({
  month,
  items: kosPeriodInvoices(store, month).map((row) => invoiceReviewItemOf(store.db, row)),
})

/** On the first days of a month it has none yet, or those of the last one still have to go out. */
function newestItems(store: StoreService, [newest, last]: readonly Month[]) {
  const isReady = ({ status }: InvoiceReviewItem) => status === 'READY'
  const shown = monthlyItems(store, newest!)
  if (!last || shown.items.some(isReady)) return shown
  const earlier = monthlyItems(store, last)
  return shown.items.length === 0 || earlier.items.some(isReady) ? earlier : shown
}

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

const sumOf = <Item>(items: readonly Item[], amountOf: (item: Item) => number) =>
  items.reduce((total, item) => total + amountOf(item), 0)
