import { isBeforeIssueDisplayStatus } from '../../billing/invoices/invoice-view'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { type Day, daysBetween } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { sumOf } from '../../values/sum-of'
import { invoiceCard, invoiceReviewItemOf } from './invoice-review-item'
import { dueNow, type KosInvoiceRow, listKosInvoices } from './kos-invoices'
import { leftOwing } from './left-owing'
import { lateUnissued, lessCredit, listUnissuedKosInvoices } from './ready-bills'

export type UnpaidBills = ReturnType<typeof unpaidBills>

/** Issued bills that lack money, the latest first, then by their due date. */
export function listUnpaidKosInvoices(store: StoreService, asOf?: Day): KosInvoiceRow[] {
  store.requirePermission('services.operate')
  return listKosInvoices(store, { statuses: ['ISSUED', 'PART'] }, asOf).sort(latestFirst)
}

const latestFirst = (a: KosInvoiceRow, b: KosInvoiceRow) =>
  b.daysLate - a.daysLate ||
  (a.invoice.due_on < b.invoice.due_on ? -1 : a.invoice.due_on > b.invoice.due_on ? 1 : 0)

export interface PayableBill extends KosInvoiceRow {
  /** What the tenant's credit pays of it by itself. */
  coveredIdr: number
}

/**
 * What a tenant can pay: also bills that are ready, since rent is often paid before its bill went out. Those
 * that their credit covers are not asked for again.
 */
export function listPayableKosInvoices(store: StoreService): PayableBill[] {
  const open = [...listUnpaidKosInvoices(store), ...listUnissuedKosInvoices(store)]
  return lessCredit(store.db, open)
    .filter(
      ({ row: { displayStatus }, owedIdr }) =>
        !isBeforeIssueDisplayStatus(displayStatus) || (displayStatus === 'READY' && owedIdr > 0),
    )
    .map(({ row, owedIdr }) => ({ ...row, coveredIdr: dueNow(row) - owedIdr }))
    .sort(latestFirst)
}

export const ageLabels = {
  CURRENT: 'Belum jatuh tempo',
  D1_30: 'Lewat 1–30 hari',
  D31_60: 'Lewat 31–60 hari',
  D60_PLUS: 'Lewat > 60 hari',
}

type Age = keyof typeof ageLabels

/** By the due date alone: days of grace don't make a bill younger. */
export function agingBucket(dueOn: Day, today: Day): Age {
  const days = daysBetween(dueOn, today)
  if (days <= 0) return 'CURRENT'
  if (days <= 30) return 'D1_30'
  return days <= 60 ? 'D31_60' : 'D60_PLUS'
}

/** Who still owes money, by how long it has been due. */
export function unpaidBills(store: StoreService) {
  const today = businessToday(store.db)
  const rows = listUnpaidKosInvoices(store, today)
  const unissued = lateUnissued(store.db, listUnissuedKosInvoices(store))
  const byAge = groupBy(rows, ({ invoice }) => agingBucket(invoice.due_on, today))
  return {
    unissued: unissued[0] && {
      text: `${unissued.length} tagihan lewat jatuh tempo belum terbit · ${rupiahText(sumOf(unissued, ({ owedIdr }) => owedIdr))}`,
      month: unissued[0].row.invoice.period,
    },
    /** What people still owe beside their bills after they have left; only some may see their page. */
    left: leftOwing(store.db).map(({ customerId, name, owedIdr }) => ({
      customerId,
      title: `Sisa hitung keluar: ${name}`,
      details: rupiahText(owedIdr),
      path: store.hasPermission('customers.view') ? `/penghuni/${customerId}` : undefined,
    })),
    totalText: rupiahText(sumOf(rows, dueNow)),
    ages: (Object.keys(ageLabels) as Age[]).flatMap((age) => {
      const group = byAge.get(age)
      if (!group) return []
      return {
        age,
        label: `${ageLabels[age]} (${group.length})`,
        cards: group.map((row) => unpaidCard(store.db, row)),
      }
    }),
  }
}

/** With today's late fee, which the total above the list counts as well. */
function unpaidCard(db: LocalDb, row: KosInvoiceRow) {
  const card = invoiceCard(invoiceReviewItemOf(db, row), { withPeriod: true })
  const fee = row.pendingLateFeeIdr
  return fee > 0 ? { ...card, lateText: `${card.lateText} · denda ${rupiahText(fee)}` } : card
}
