import {
  amountsBeforeLateFee,
  type BillInvoice,
  linesByInvoice,
  paymentsByInvoice,
} from '../../billing/invoices/invoice-rows'
import { isIssuedStatus } from '../../billing/invoices/invoice-status'
import {
  type InvoiceCheck,
  type InvoiceDisplayStatus,
  invoiceChecks,
  invoiceDisplayStatus,
} from '../../billing/invoices/invoice-view'
import { lateFeeQuote, parseLateFeeRule } from '../../billing/invoices/late-fee'
import { openFine } from '../../billing/payments/next-rent'
import { businessToday, businessZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { addDays, type Day, isDay } from '../../values/days'
import { ENDED } from '../tenancies/lease-statuses'
import { KOS } from './kos-billing-app'

/** A bill with its room and tenant, as every screen of the kos shows it. */
export interface KosInvoiceRow {
  invoice: BillInvoice
  unitId: string
  unitCode: string
  unitFloor: number | null
  leaseId: string
  /** null: nobody has given notice, or it is settled what is owed for the time after. */
  leavesOn: Day | null
  tenantName: string
  /** null: none, or not for this person to see. */
  tenantPhone: string | null
  /** Of a bill that isn't issued yet. */
  checks: InvoiceCheck[]
  displayStatus: InvoiceDisplayStatus
  /** Without the late fee that is still to come. */
  balanceIdr: number
  pendingLateFeeIdr: number
  daysLate: number
}

/** All that are given must hold. */
export interface KosInvoiceFilter {
  ids?: readonly string[]
  leaseId?: string
  period?: string
  statuses?: readonly string[]
}

type ListedRow = BillInvoice &
  Pick<
    KosInvoiceRow,
    'unitId' | 'unitCode' | 'unitFloor' | 'leaseId' | 'leavesOn' | 'tenantName' | 'tenantPhone'
  >

/** In no order; a few queries however many there are. */
export function listKosInvoices(
  store: StoreService,
  filter: KosInvoiceFilter,
  asOf: Day = businessToday(store.db),
): KosInvoiceRow[] {
  const rows = selectInvoices(store, filter)
  const checks = checksOf(store, rows)
  const lateness = latenessOf(store, rows, asOf)
  return rows.map((row) => {
    const found = checks(row)
    return {
      invoice: row,
      unitId: row.unitId,
      unitCode: row.unitCode,
      unitFloor: row.unitFloor,
      leaseId: row.leaseId,
      leavesOn: row.leavesOn,
      tenantName: row.tenantName,
      tenantPhone: row.tenantPhone,
      checks: found,
      displayStatus: invoiceDisplayStatus(row, found),
      balanceIdr: row.subtotal_idr - row.paid_idr,
      ...lateness(row),
    }
  })
}

export function kosInvoiceById(store: StoreService, id: string, asOf?: Day): KosInvoiceRow {
  const [row] = listKosInvoices(store, { ids: [id] }, asOf)
  if (!row) throw notFound('Tagihan')
  return row
}

/** What the tenant would have to pay today. */
export const dueNow = ({ balanceIdr, pendingLateFeeIdr }: KosInvoiceRow) =>
  balanceIdr + pendingLateFeeIdr

/** undefined: the bill lacks more than its late fee, or nothing. */
export const openFineOf = ({ invoice, pendingLateFeeIdr }: KosInvoiceRow) =>
  openFine(invoice, pendingLateFeeIdr)

/** As they are paid: the one that was due first before the others, mere fines last. */
export function inTurn(rows: readonly KosInvoiceRow[]) {
  const turnOf = (row: KosInvoiceRow) => `${openFineOf(row) ? 1 : 0} ${row.invoice.due_on}`
  return rows.toSorted((a, b) => (turnOf(a) < turnOf(b) ? -1 : Number(turnOf(a) > turnOf(b))))
}

function selectInvoices(
  store: StoreService,
  { ids, leaseId, period, statuses }: KosInvoiceFilter,
): ListedRow[] {
  const conditions: [string, string | undefined][] = [
    ['i.id IN (SELECT value FROM json_each(?))', ids && JSON.stringify(ids)],
    // Asked of the lease itself, SQLite would look through the bills of the whole house.
    ['i.schedule_id IN (SELECT id FROM bill_schedules WHERE ref_id = ?)', leaseId],
    ['i.period = ?', period],
    ['i.status IN (SELECT value FROM json_each(?))', statuses && JSON.stringify(statuses)],
  ]
  const given = conditions.filter((entry): entry is [string, string] => entry[1] !== undefined)
  const phone = store.hasPermission('customers.contact') ? 'c.phone' : 'NULL'
  const rows = store.db.select<ListedRow>(
    `SELECT i.*, u.id AS unitId, u.code AS unitCode, u.floor AS unitFloor, l.id AS leaseId,
       iif(l.status IN ${ENDED}, NULL, l.move_out_on) AS leavesOn, c.name AS tenantName, ${phone} AS tenantPhone
     FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
       JOIN kos_leases l ON l.id = s.ref_id JOIN kos_units u ON u.id = l.unit_id
       JOIN customers c ON c.id = i.customer_id
     WHERE i.app = ? AND i.deleted_at IS NULL ${given.map(([sql]) => `AND ${sql}`).join(' ')}`,
    [KOS, ...given.map(([, value]) => value)],
  )
  for (const row of rows) {
    // One damaged bill, as in an old copy, must not hide the others.
    if (!isDay(row.due_on))
      row.due_on = isDay(row.period_to) ? row.period_to : businessToday(store.db)
    if (!(Number(row.grace_days) < 1000)) row.grace_days = 0
  }
  return rows
}

function checksOf({ db }: StoreService, invoices: readonly BillInvoice[]) {
  const unissued = invoices.filter(({ status }) => !isIssuedStatus(status))
  const lines = linesByInvoice(
    db,
    unissued.map(({ id }) => id),
  )
  return (invoice: BillInvoice) =>
    isIssuedStatus(invoice.status) ? [] : invoiceChecks(invoice, lines.get(invoice.id) ?? [])
}

const inTime = { pendingLateFeeIdr: 0, daysLate: 0 }

function latenessOf({ db }: StoreService, invoices: readonly BillInvoice[], asOf: Day) {
  const late = invoices.filter(
    ({ status, due_on, grace_days }) =>
      (status === 'ISSUED' || status === 'PART') &&
      due_on < asOf &&
      addDays(due_on, grace_days ?? 0) < asOf,
  )
  const payments = paymentsByInvoice(
    db,
    late.map(({ id }) => id),
  )
  // Without a payment most rules ask only for the days, and the lines of all bills are many.
  const measured = late.filter(
    (invoice) => payments.has(invoice.id) || parseLateFeeRule(invoice).mode === 'PERCENT',
  )
  const amounts = amountsBeforeLateFee(
    db,
    measured.map(({ id }) => id),
  )
  const zone = businessZone(db)
  const quotes = new Map(
    late.map((invoice) => {
      const { id, late_fee_idr } = invoice
      const parts = { baseIdr: amounts.get(id) ?? 0, payments: payments.get(id) ?? [], asOf, zone }
      const { amountIdr, days } = lateFeeQuote(invoice, parts)
      const pendingLateFeeIdr = Math.max(0, amountIdr - (late_fee_idr ?? 0))
      return [id, { pendingLateFeeIdr, daysLate: days }]
    }),
  )
  return ({ id }: BillInvoice) => quotes.get(id) ?? inTime
}
