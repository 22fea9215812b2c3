/*
 * Builds the lists from which somebody taking money picks a tenant, and the note on why a tenant
 * may be missing there. Payable bills are grouped by tenant, with merged customers counted as one;
 * whoever has such a bill is in the first list and is kept out of the list for early money. Bills
 * that can't go out yet give early payers their detail text, and are counted in the note where
 * their tenant can't pay early either.
 */
import { headsOf } from '../../backoffice/customers/merged-customers'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { type Day, shortDateText } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { sumOf } from '../../values/sum-of'
import { invoiceStatusLabels } from './bill-status-labels'
import { creditOf, listEarlyPayers } from './early-rent'
import { dueNow, type KosInvoiceRow } from './kos-invoices'
import { listUnissuedKosInvoices } from './ready-bills'
import { listPayableKosInvoices, type PayableBill } from './unpaid-bills'

/** A tenant who owes money, or brings it early. */
export interface Payer {
  customerId: string
  /** Of their first bill. */
  number: string
  title: string
  details: string
  isLate: boolean
  /** What a search finds them by. */
  search: string
}

/** Whoever is latest stands first. */
export function payers(store: StoreService): Payer[] {
  const today = businessToday(store.db)
  return [...billsByPayer(store)].map(([customerId, rows]) => {
    // A group exists only because a bill is in it, so the first row is there. Nothing is sorted
    // here: which bill comes first, and so the title and lateness, follows from the order of the
    // payable bills.
    const [first] = rows as [PayableBill]
    const title = `${first.unitCode} · ${first.tenantName}`
    const coveredIdr = sumOf(rows, (row) => row.coveredIdr)
    const { due_on } = first.invoice
    // A bill that hasn't gone out has passed its time once its due day is before today, even with
    // no late days counted. Due today is not late.
    return {
      customerId,
      number: first.invoice.number,
      title,
      details: joined(
        `${rows.length} tagihan`,
        rupiahText(sumOf(rows, dueNow)),
        coveredIdr > 0 && `saldo ${rupiahText(coveredIdr)}`,
        !rows.some(isIssued) && dueText(due_on),
        first.daysLate > 0 && `telat ${first.daysLate} hari`,
      ),
      isLate: first.daysLate > 0 || (!isIssued(first) && due_on < today),
      search: searchText(title, first.tenantPhone),
    }
  })
}

const dueText = (day: Day) => `jatuh tempo ${shortDateText(day)}`

/**
 * The keys are the ids that merged customers lead to. Resolve an id before looking it up, as
 * payForm does, or the bills of a merged tenant are not found.
 */
export function billsByPayer(store: StoreService) {
  const rows = listPayableKosInvoices(store)
  const heads = headsOf(
    store.db,
    rows.map(({ invoice }) => invoice.customer_id),
  )
  return groupBy(rows, ({ invoice }) => heads(invoice.customer_id))
}

/** Who owes nothing that can be paid, and may bring money for the next bill, by room. */
export function earlyPayers(store: StoreService): Payer[] {
  const owing = billsByPayer(store)
  const rows = listEarlyPayers(store).filter(({ customerId }) => !owing.has(customerId))
  const credit = creditOf(
    store.db,
    rows.map(({ customerId }) => customerId),
  )
  const heldUp = heldUpBills(store)
  return rows.map(({ customerId, number, title, phone }) => ({
    customerId,
    number,
    title,
    details: joined(
      heldUp(customerId) ?? 'Lunas',
      credit(customerId) > 0 && `saldo ${rupiahText(credit(customerId))}`,
    ),
    isLate: false,
    search: searchText(title, phone),
  }))
}

/** "Menunggu meteran · jatuh tempo 14 Des 2026" for a tenant whose next bill can't go out yet. */
export function heldUpBills(store: StoreService): (customerId: string) => string | undefined {
  // Latest due first, because the map below keeps the last text set for a tenant. With bills due
  // 14 January and 14 December before it, December is set last and is the one shown.
  const rows = listUnissuedKosInvoices(store)
    .filter(({ displayStatus }) => displayStatus !== 'READY')
    .sort((a, b) => (a.invoice.due_on < b.invoice.due_on ? 1 : -1))
  const heads = headsOf(
    store.db,
    rows.map(({ invoice }) => invoice.customer_id),
  )
  const texts = new Map(
    rows.map(({ invoice, displayStatus }) => [
      heads(invoice.customer_id),
      joined(invoiceStatusLabels[displayStatus], dueText(invoice.due_on)),
    ]),
  )
  return (customerId) => texts.get(customerId)
}

/**
 * Only the digits of a phone are kept, so 0812-3456 is found as 08123456.
 */
const searchText = (title: string, phone: string | null) =>
  `${title} ${phone?.replace(/\D/g, '') ?? ''}`.toLowerCase()

/** Why somebody who wants to pay may be missing in the lists; null: nobody is. */
export function unpayableNote(store: StoreService): string | null {
  store.requirePermission('services.operate')
  const waiting = listUnissuedKosInvoices(store).filter(
    ({ displayStatus }) => displayStatus !== 'READY',
  )
  if (waiting.length === 0) return null
  const heads = headsOf(
    store.db,
    waiting.map(({ invoice }) => invoice.customer_id),
  )
  const early = new Set(listEarlyPayers(store).map(({ customerId }) => customerId))
  // Counts bills, not tenants: two held-up bills of one tenant make 2. Tenants who can pay early
  // are left out, since one of the two lists has them.
  const missing = waiting.filter(({ invoice }) => !early.has(heads(invoice.customer_id))).length
  if (missing === 0) return null
  return store.hasPermission('services.manage')
    ? `${missing} tagihan belum bisa dibayar: isi meteran atau cek dulu di Tagihan.`
    : `${missing} tagihan belum bisa dibayar: menunggu meteran, atau dicek dulu oleh pengelola.`
}

/**
 * Ask this of payable bills only. Among unissued bills, a status other than READY means held up,
 * not issued.
 */
export const isIssued = ({ displayStatus }: KosInvoiceRow) => displayStatus !== 'READY'

/**
 * Dropping false and empty parts lets callers write a condition before a text without leaving a
 * stray separator.
 */
export const joined = (...parts: (string | false)[]) => parts.filter(Boolean).join(' · ')
