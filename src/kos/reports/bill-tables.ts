/*
 * Builds the report tables about bills: billed against received, what is still unpaid, and fees by
 * kind. Billed amounts and fees share billsOfSpan, so that both count the same bills. The unpaid
 * table takes no span, as it looks at today, and gives its total beside the table for use
 * elsewhere.
 */
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { groupBy } from '../../values/group-by'
import { sumOf } from '../../values/sum-of'
import { KOS } from '../billing/kos-billing-app'
import { dueNow } from '../billing/kos-invoices'
import { leftOwing } from '../billing/left-owing'
import { ageLabels, agingBucket, listUnpaidKosInvoices } from '../billing/unpaid-bills'
import type { ReportSpan } from './report-span'
import type { ReportTable } from './report-table'

/** Bills that tenants have got, for periods that began in these days; the query calls them `i`. */
const billsOfSpan = `FROM bill_invoices i
  WHERE i.period_from BETWEEN ? AND ? AND i.app = ? AND i.deleted_at IS NULL
    AND i.status NOT IN ('DRAFT', 'WAITING_METER', 'READY', 'VOID')`

/**
 * The two amounts go by different dates. Billed takes the day on which a period began, with both
 * from and to included; received takes the moment of payment, from start up to but not including
 * end. A bill for February that is paid in March is billed in February and received in March.
 */
export function billedAndReceived(db: LocalDb, { from, to, start, end }: ReportSpan): ReportTable {
  // The values must follow the order of the marks in billsOfSpan: from, to, app. An aggregate
  // without GROUP BY gives one row even when no bill matches, and coalesce turns its null into 0.
  const billed = db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(i.subtotal_idr), 0) AS sum ${billsOfSpan}`,
    [from, to, KOS],
  )!.sum
  // A payment that was cancelled has its correction beside it, on the day of the cancellation.
  const received = db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(p.amount_idr), 0) AS sum
     FROM bill_payments p CROSS JOIN bill_invoices i ON i.id = p.invoice_id
     WHERE p.at >= ? AND p.at < ? AND p.deleted_at IS NULL AND i.app = ?`,
    [start, end, KOS],
  )!.sum
  return {
    title: 'Ditagih dan diterima',
    headers: ['', { money: 'Jumlah' }],
    rows: [
      ['Ditagih (periode di rentang ini)', billed],
      ['Diterima (bayar tagihan)', received],
    ],
  }
}

/** What tenants owe today, by how long it has been due. */
export function unpaidTable(store: StoreService) {
  const today = businessToday(store.db)
  const byAge = groupBy(listUnpaidKosInvoices(store, today), ({ invoice }) =>
    agingBucket(invoice.due_on, today),
  )
  // Goes through ageLabels and not through the groups, so that the order is fixed and an age
  // without bills still gets its row, with 0 bills and 0 owed.
  const ages = (Object.keys(ageLabels) as (keyof typeof ageLabels)[]).map((age) => {
    const bills = byAge.get(age) ?? []
    const owed = sumOf(bills, dueNow)
    return { label: ageLabels[age], count: bills.length, owed }
  })
  // Owed outside the unpaid bills above. It gets a row only when it is more than 0, and that row
  // has no count of bills.
  const leftOver = sumOf(leftOwing(store.db), ({ owedIdr }) => owedIdr)
  const table: ReportTable = {
    title: 'Belum bayar',
    headers: ['Umur', 'Tagihan', { money: 'Jumlah' }],
    rows: [
      ...ages.map(({ label, count, owed }) => [label, count, owed]),
      ...(leftOver > 0 ? [['Sisa hitung keluar', '', leftOver]] : []),
    ],
  }
  // The sum starts from leftOver: ages of 500,000 and 200,000 with 50,000 left over make 750,000,
  // the same as the rows of the table.
  return { unpaid: ages.reduce((sum, { owed }) => sum + owed, leftOver), table }
}

export function billedFees(db: LocalDb, { from, to }: ReportSpan): ReportTable {
  // The prefix makes the keys match the codes on bill lines. Should a code occur twice, the row
  // with the later id gives the label, as a Map keeps the last value set.
  const catalogue = new Map(
    db
      .select<{ code: string; label: string }>(
        'SELECT code, label FROM kos_fee_catalog WHERE deleted_at IS NULL ORDER BY id',
      )
      .map(({ code, label }) => [`FEE:${code}`, label]),
  )
  // Grouped by code alone, since the label written on bills may differ between them; max picks
  // one, so that a fee stays on one row.
  const fees = db.select<{ code: string; label: string; amount: number }>(
    `SELECT bl.code, max(bl.label) AS label, sum(bl.amount_idr) AS amount
     FROM (SELECT i.id ${billsOfSpan}) bill
       CROSS JOIN bill_invoice_lines bl ON bl.invoice_id = bill.id
     WHERE bl.kind = 'FEE' AND bl.deleted_at IS NULL
     GROUP BY bl.code ORDER BY amount DESC, bl.code`,
    [from, to, KOS],
  )
  // The catalogue's present name goes first, then the fixed one for overnight guests. For other
  // codes the caller falls back to the label from the bills.
  const labelOf = (code: string) =>
    catalogue.get(code) ?? (code === 'FEE:tamu_menginap' ? 'Tamu menginap' : undefined)
  return {
    title: 'Biaya lain ditagih',
    headers: ['Biaya', { money: 'Jumlah' }],
    rows: fees.map(({ code, label, amount }) => [labelOf(code) ?? label, amount]),
  }
}
