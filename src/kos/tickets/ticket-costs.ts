import { nextEntryAt } from '../../db/entry-time'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { rupiahText } from '../../values/money'
import { cleanPublicText } from '../../values/texts'
import { refreshLeaseInvoices } from '../billing/refresh-invoices'
import { billedLines, isBilledIn } from '../charges/billed-lines'
import { maySpend, recordKosCost } from '../costs/kos-costs'
import { type KosLease, loadKosLease, loadRenewalOf } from '../tenancies/lease-records'
import { addTicketLog } from './ticket-logs'
import { loadTicket, type TicketView, updateTicketRow } from './ticket-records'
import { categoryLabel, chargeNote, ticketPlaceText } from './ticket-words'

const MAX_REASON = 400

export interface TicketCost {
  amountIdr: number
  /** PENGHUNI: the tenant pays it with the next bill. Any other: the house pays it now. */
  mode: string
  /** Why the tenant pays; they read it. */
  reason: string
}

/** Gives the id of the expense, where the house pays. */
export function addTicketCost(
  store: StoreService,
  ticketId: string,
  { amountIdr, mode, reason }: TicketCost,
): string | undefined {
  store.requirePermission('services.operate')
  if (!(amountIdr >= 1)) throw new AppError('INVALID', 'Isi biaya lebih dari 0').at('amountIdr')
  if (!Number.isSafeInteger(amountIdr)) throw new AppError('INVALID', 'Nominal tidak valid')
  const ticket = loadTicket(store.db, ticketId)
  if (mode === 'PENGHUNI') {
    chargeTenant(store, ticket, amountIdr, reason)
    return undefined
  }
  return payRepair(store, ticket, amountIdr)
}

function payRepair(store: StoreService, ticket: TicketView, amountIdr: number) {
  const { db } = store
  const { id, number, category, status, location_id, unit_id, vendor_name } = ticket
  return db.transaction(() => {
    const expense = recordKosCost(
      store,
      {
        amount: amountIdr,
        category: 'Perbaikan',
        note: `${number} ${categoryLabel(category)} ${ticketPlaceText(ticket)}`,
        payee: vendor_name,
      },
      { location_id, unit_id, ticket_id: id },
    )
    // Once a tenant is charged, the column is what stands on the bill.
    if (ticket.charge_to_tenant !== 1) {
      updateTicketRow(db, id, { cost_idr: (ticket.cost_idr ?? 0) + amountIdr })
    }
    addTicketLog(store, id, {
      from: status,
      to: status,
      internalNote: `Biaya ${rupiahText(amountIdr)} (${expense.number})`,
    })
    return expense.id
  })
}

function chargeTenant(store: StoreService, ticket: TicketView, amountIdr: number, typed: string) {
  store.requirePermission('services.manage')
  const { db } = store
  const reason = cleanPublicText(typed, MAX_REASON)
  if (!reason || reason.length < 3) {
    throw new AppError('INVALID', 'Tulis alasan biaya untuk penghuni').at('reason')
  }
  const leases = leasesToBill(db, ticket)
  const bill = billOfTicket(db, ticket.id)
  if (bill) {
    throw new AppError('INVALID', `Biaya ini sudah ada di tagihan ${bill.number}. Ubah di sana.`)
  }
  const charge = { amount: amountIdr, reason }
  const tenant_note = chargeNote(charge)
  db.transaction(() => {
    updateTicketRow(db, ticket.id, { cost_idr: amountIdr, charge_to_tenant: 1, tenant_note })
    const at = nextEntryAt(db, 'kos_ticket_logs', ticket.id)
    writeChargeLog(store, ticket, tenant_note, at)
    writeAudit(store, 'KOS_TICKET_CHARGE', 'kos_tickets', ticket.id, charge, { at })
    for (const { id } of leases) refreshLeaseInvoices(store, id)
  })
}

/** The lease of the ticket and those that renewed it, whose bills take over what its own no longer can. */
function leasesToBill(db: LocalDb, { lease_id }: TicketView): KosLease[] {
  if (!lease_id) {
    throw new AppError('INVALID', 'Laporan ini tidak terhubung ke kontrak penghuni')
  }
  const leases: KosLease[] = []
  let lease: KosLease | undefined = loadKosLease(db, lease_id)
  while (lease && !leases.some(({ id }) => id === lease?.id)) {
    leases.push(lease)
    lease = loadRenewalOf(db, lease.id)
  }
  const open = leases.filter(({ status }) => status !== 'SELESAI' && status !== 'BATAL')
  if (open.length === 0) {
    throw new AppError('INVALID', 'Kontrak penghuni sudah selesai, tidak ada tagihan berikutnya')
  }
  return open
}

/** One row for each ticket, of which the last charge is told: its time says on which bill it comes. */
function writeChargeLog(
  store: StoreService,
  { id, status }: TicketView,
  tenantNote: string,
  at: string,
) {
  const { db, session } = store
  const logId = sharedIds.ticketCharge(id)
  const earlier = findRow(db, 'kos_ticket_logs', logId)
  if (!earlier)
    return addTicketLog(store, id, { id: logId, from: status, to: status, tenantNote, at })
  changeRow(db, 'kos_ticket_logs', earlier, {
    from_status: status,
    to_status: status,
    tenant_note: tenantNote,
    user_id: session.userId,
    device_code: syncDeviceCode(db),
    at,
    deleted_at: null,
  })
}

/** The bill that a tenant has already got with this repair on it. */
export const billOfTicket = (db: LocalDb, ticketId: string) =>
  db.selectOne<{ id: string; number: string }>(
    `SELECT i.id, i.number FROM ${billedLines} WHERE b.ref_id = ? AND ${isBilledIn('FIXED')}`,
    [ticketId],
  )

export type TicketCosts = ReturnType<typeof ticketCosts>

/** What a repair cost so far, and who may still be asked to pay for it. */
export function ticketCosts(store: StoreService, ticket: TicketView) {
  const { db } = store
  const isCharged = ticket.charge_to_tenant === 1
  const { paid } = db.selectOne<{ paid: number | null }>(
    `SELECT sum(iif(e.voided_at IS NULL, e.amount, 0)) AS paid
     FROM kos_cost_links c JOIN expenses e ON e.id = c.expense_id
     WHERE c.ticket_id = ? AND c.deleted_at IS NULL`,
    [ticket.id],
  )!
  // The expenses may still be on their way from another phone.
  const houseIdr = paid ?? (isCharged ? 0 : (ticket.cost_idr ?? 0))
  const text = [
    isCharged && `${rupiahText(ticket.cost_idr ?? 0)} · ditagihkan ke penghuni`,
    houseIdr > 0 && `${rupiahText(houseIdr)} · biaya gedung`,
  ]
  const canCharge = ticket.lease_id !== null && store.hasPermission('services.manage')
  return {
    text: text.filter(Boolean).join('\n') || 'Belum ada',
    /** Otherwise every amount would be refused. */
    canAdd: canCharge || maySpend(store),
    canCharge,
    bill: isCharged ? billOfTicket(db, ticket.id) : undefined,
  }
}

/** Two phones may each have paid for one repair: each added to what it knew of. */
export function recountRepairs(db: LocalDb) {
  const low = db.select<{ id: string; paid: number }>(
    `SELECT t.id, p.paid FROM kos_tickets t JOIN (
       SELECT c.ticket_id, sum(e.amount) AS paid
       FROM kos_cost_links c JOIN expenses e ON e.id = c.expense_id
       WHERE c.deleted_at IS NULL AND e.voided_at IS NULL GROUP BY c.ticket_id) p ON p.ticket_id = t.id
     WHERE t.charge_to_tenant = 0 AND coalesce(t.cost_idr, 0) < p.paid`,
  )
  for (const { id, paid } of low) updateTicketRow(db, id, { cost_idr: paid })
}
