import { billingSettings } from '../../billing/billing-settings'
import { invoiceDueDateText } from '../../billing/invoices/invoice-view'
import { cancelledToday } from '../../billing/payments/cancelled-today'
import { laterThan, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { businessToday, startOfToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day, daysBetween } from '../../values/days'
import { rupiahText } from '../../values/money'
import { undecidedRequests } from '../link-requests/undecided-requests'
import { leaseTenantLink } from '../messages/tenant-link'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { type EndingLease, listLeasesToRenew } from '../tenancies/ending-leases'
import { loadKosLease } from '../tenancies/lease-records'
import { invoiceTemplateValues } from './invoice-texts'
import { dueNow, type KosInvoiceRow, kosInvoiceById, openFineOf } from './kos-invoices'
import type { TenantMessage } from './payments/payment-texts'
import { listUnpaidKosInvoices } from './unpaid-bills'

/** What is to be reminded of: a bill that reached a step, or a lease that ends. */
export type ReminderSubject =
  | { kind: 'KOS_BILL'; refId: string /** Days from the due date. */; step: number }
  | { kind: 'KOS_LEASE_END'; refId: string }

/** Each kind has its text, and a row that tells all phones it was sent. */
interface ReminderKind<Subject> {
  id: (subject: Subject) => string
  message: (store: StoreService, subject: Subject) => TenantMessage
  about: (store: StoreService, subject: Subject) => ReminderRow
}

type ReminderRow = Pick<
  NewRow<'customer_reminders'>,
  'customer_id' | 'due_at' | 'ref_type' | 'ref_id'
>

const kinds: {
  [Kind in ReminderSubject['kind']]: ReminderKind<Extract<ReminderSubject, { kind: Kind }>>
} = {
  KOS_BILL: {
    id: ({ refId, step }) => sharedIds.billReminder(refId, step),
    message: billMessage,
    about: billRow,
  },
  KOS_LEASE_END: {
    id: ({ refId }) => sharedIds.leaseEndReminder(refId),
    message: leaseEndMessage,
    about: leaseEndRow,
  },
}

/** The compiler can't tell that a subject and its kind belong together. */
const kindOf = <Subject extends ReminderSubject>({ kind }: Subject) =>
  kinds[kind] as unknown as ReminderKind<Subject>

export interface KosReminder {
  /** Also of the row that says it was sent, on all phones. */
  id: string
  subject: ReminderSubject
  /** "A1 · Sari Wijaya" */
  title: string
  details: string
}

/** Whom to write to today: what any phone has sent is left out. */
export const kosReminders = (store: StoreService) =>
  remindersOf(store, listUnpaidKosInvoices(store))

/** The same for whoever has read the unpaid bills already. */
export function remindersOf(store: StoreService, unpaid: readonly KosInvoiceRow[]): KosReminder[] {
  store.requirePermission('services.operate')
  const today = businessToday(store.db)
  const { reminderSteps, leaseEndReminderDays } = billingSettings(store.db)
  const isLeftAlone = cancelledToday(store.db)
  const isBeingChecked = billsWithProof(store.db)
  const since = startOfToday(store.db)
  // Whoever got the bill today is not told on the same day that its money is missing.
  const isSentToday = ({ invoice: { sent_at } }: KosInvoiceRow) => sent_at && sent_at >= since
  const bills = unpaid
    .filter(
      (row) =>
        !isLeftAlone.has(row.invoice.id) &&
        !isBeingChecked.has(row.invoice.id) &&
        !isSentToday(row) &&
        !beginsAfterLeaving(row),
    )
    .sort((a, b) => (placeInTime(a) < placeInTime(b) ? -1 : 1))
    .flatMap((row) => {
      const step = reachedStep(row.invoice.due_on, reminderSteps, today)
      return step === undefined ? [] : billReminder(row, step, today)
    })
  const leases = listLeasesToRenew(store.db, leaseEndReminderDays, today)
    .filter((lease) => isHalfOver(lease, today))
    .map(({ id, unitCode, tenantName }) =>
      reminder(
        { kind: 'KOS_LEASE_END', refId: id },
        { unitCode, tenantName, details: 'Kontrak akan habis, tanya perpanjang' },
      ),
    )
  return withoutSent(store, [...bills, ...leases])
}

/** Their tenants say that they have paid, and nobody has looked at it yet. */
const billsWithProof = (db: LocalDb) =>
  new Set(undecidedRequests(db, 'BUKTI').map(({ payload }) => payload.invoiceId))

/** Who has just come for a month, or renewed, is not asked on the same day whether they stay longer. */
const isHalfOver = ({ start_on, endsOn }: EndingLease, today: Day) =>
  !start_on || 2 * daysBetween(today, endsOn) <= daysBetween(start_on, endsOn)

/** Nobody owes rent for the time after they have left: the settlement takes it off. */
const beginsAfterLeaving = ({ invoice, leavesOn }: KosInvoiceRow) =>
  leavesOn !== null && invoice.period_from > leavesOn

const placeInTime = ({ invoice }: KosInvoiceRow) => `${invoice.due_on} ${invoice.number}`

/** The latest step whose day has come: what was missed before it is not made up for. */
export function reachedStep(dueOn: Day, steps: readonly number[], today: Day) {
  const days = daysBetween(dueOn, today)
  return steps.filter((step) => step <= days).sort((a, b) => b - a)[0]
}

const billReminder = (row: KosInvoiceRow, step: number, today: Day) =>
  reminder(
    { kind: 'KOS_BILL', refId: row.invoice.id, step },
    {
      ...row,
      details: `Tagihan ${rupiahText(dueNow(row))}, ${sinceDueText(daysSinceDue(row, today))}`,
    },
  )

const reminder = (
  subject: ReminderSubject,
  { unitCode, tenantName, details }: { unitCode: string; tenantName: string; details: string },
): KosReminder => ({
  id: kindOf(subject).id(subject),
  subject,
  title: `${unitCode} · ${tenantName}`,
  details,
})

/** Nobody may have opened the app on the very day of a step. */
const daysSinceDue = ({ invoice }: KosInvoiceRow, today: Day) => daysBetween(invoice.due_on, today)

function sinceDueText(days: number) {
  if (days === 0) return 'hari jatuh tempo'
  return days < 0 ? `${-days} hari sebelum jatuh tempo` : `${days} hari lewat jatuh tempo`
}

function withoutSent({ db }: StoreService, reminders: readonly KosReminder[]) {
  const sent = db.select<{ id: string }>(
    `SELECT id FROM customer_reminders
     WHERE id IN (SELECT value FROM json_each(?)) AND status = 'SENT'`,
    [JSON.stringify(reminders.map(({ id }) => id))],
  )
  const sentIds = new Set(sent.map(({ id }) => id))
  return reminders.filter(({ id }) => !sentIds.has(id))
}

/** The message with the tenant's number, if this person may see it. */
export function reminderMessage(store: StoreService, subject: ReminderSubject) {
  store.requirePermission('services.operate')
  return kindOf(subject).message(store, subject)
}

function billMessage(store: StoreService, { refId }: { refId: string }): TenantMessage {
  const row = kosInvoiceById(store, refId)
  // What the bill has of it already was added with a payment.
  const fee = (row.invoice.late_fee_idr ?? 0) + row.pendingLateFeeIdr
  const days = daysSinceDue(row, businessToday(store.db))
  const template = billingWaTemplate(
    store.db,
    days < 0 ? 'reminderBefore' : days === 0 ? 'reminderDue' : 'reminderLate',
  )
  // Where nothing else is open, the text may name its sum already.
  const isNamed = openFineOf(row) && template.includes('{sisa}')
  const fineText = isNamed
    ? 'Itu denda keterlambatan.'
    : `Denda sampai hari ini ${rupiahText(fee)}.`
  const fine = fee >= 1 ? fineText : ''
  // A sentence of its own before any is left out for want of a link.
  const withFine = template.replaceAll('{denda}', fine)
  const text = fillWaTemplate(withFine, invoiceTemplateValues(store, row))
  // Without a fine its place leaves two spaces.
  return { phone: row.tenantPhone, text: text.replaceAll('  ', ' ') }
}

function leaseEndMessage(
  store: StoreService,
  { refId: leaseId }: { refId: string },
): TenantMessage {
  const { db } = store
  const { customer_id, unit_id, move_out_on, end_on } = loadKosLease(db, leaseId)
  const tenant = findRow(db, 'customers', customer_id)
  const text = fillWaTemplate(billingWaTemplate(db, 'leaseEnding'), {
    nama: tenant?.name,
    kamar: findRow(db, 'kos_units', unit_id)?.code,
    jatuh_tempo: invoiceDueDateText(move_out_on ?? end_on),
    tautan: leaseTenantLink(store, leaseId),
  })
  return { phone: store.hasPermission('customers.contact') ? (tenant?.phone ?? null) : null, text }
}

/** Every phone leaves the reminder out from now on. */
export function markReminderSent(store: StoreService, subject: ReminderSubject, message: string) {
  store.requirePermission('services.operate')
  const { db, session } = store
  const kind = kindOf(subject)
  const id = kind.id(subject)
  const now = nowIso()
  const row = {
    ...kind.about(store, subject),
    kind: subject.kind,
    message,
    status: 'SENT',
    sent_at: now,
    channel: 'WHATSAPP',
    user_id: session.userId,
  }
  db.transaction(() => {
    const old = db.selectOne<{ updated_at: string }>(
      'SELECT updated_at FROM customer_reminders WHERE id = ?',
      [id],
    )
    if (!old) insertRow(db, 'customer_reminders', { id, ...row, created_at: now, updated_at: now })
    else {
      const updated_at = laterThan(old.updated_at, now)
      updateRow(db, 'customer_reminders', { ...row, updated_at }, 'id = ?', [id])
    }
  })
}

function billRow(store: StoreService, { refId, step }: { refId: string; step: number }) {
  const { invoice } = kosInvoiceById(store, refId)
  return {
    customer_id: invoice.customer_id,
    due_at: addDays(invoice.due_on, step),
    ref_type: 'bill_invoice',
    ref_id: refId,
  }
}

function leaseEndRow({ db }: StoreService, { refId }: { refId: string }) {
  const { customer_id, move_out_on, end_on } = loadKosLease(db, refId)
  return { customer_id, due_at: move_out_on ?? end_on, ref_type: 'kos_lease', ref_id: refId }
}
