import type { SystemRole } from '../../catalog/access-catalog'
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { requireRow } from '../../db/rows'
import { staffJobMap, staffJobOf } from '../../store/staff-job'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { staffJobLabel } from '../staff-jobs/staff-jobs'
import { listActiveVendors } from '../vendors/vendors'
import { addTicketLog } from './ticket-logs'
import { loadTicket, type TicketView, updateTicketRow } from './ticket-records'
import { categoryLabel, urgencyLabel } from './ticket-words'

/** One of both, or neither for nobody. */
export interface Assignee {
  userId?: string
  vendorId?: string
}

export function assignTicket(store: StoreService, ticketId: string, assignee: Assignee) {
  store.requirePermission('services.operate')
  const { db } = store
  const { userId, vendorId } = assignee
  if (userId && vendorId) throw new AppError('INVALID', 'Pilih satu: petugas atau teknisi')
  db.transaction(() => {
    const { status } = loadTicket(db, ticketId)
    const name = nameOf(db, assignee)
    updateTicketRow(db, ticketId, {
      assignee_user_id: userId ?? null,
      vendor_id: vendorId ?? null,
    })
    addTicketLog(store, ticketId, {
      from: status,
      to: status,
      internalNote: name ? `Ditugaskan ke ${name}` : 'Tidak ditugaskan',
    })
  })
}

function nameOf(db: LocalDb, { userId, vendorId }: Assignee) {
  if (userId) return requireRow(db, 'users', userId, 'Petugas').name
  if (vendorId) return requireRow(db, 'kos_vendors', vendorId, 'Teknisi').name
  return undefined
}

/** "Budi", "Pak Lanu (teknisi tanpa aplikasi)" */
export const assigneeText = ({ assignee_name, vendor_name }: TicketView) =>
  assignee_name ?? (vendor_name ? `${vendor_name} (teknisi tanpa aplikasi)` : 'Belum ditugaskan')

/** Who can be asked to repair something: everybody with the app, and the others. */
export const ticketAssignees = ({ db }: StoreService) => ({
  users: usersWithJobs(db),
  vendors: listActiveVendors(db).map(({ id, name }) => ({ id, name })),
})

/** In a house with many staff the names alone don't say who repairs things. */
function usersWithJobs(db: LocalDb) {
  const jobs = staffJobMap(db)
  return db
    .select<{ id: string; name: string; systemRole: SystemRole | null }>(
      `SELECT u.id, u.name, r.system_role AS systemRole
       FROM users u LEFT JOIN roles r ON r.id = u.role_id
       WHERE u.active = 1 AND u.deleted_at IS NULL ORDER BY u.name, u.id`,
    )
    .map(({ id, name, systemRole }) => {
      const job = staffJobOf(db, { userId: id, systemRole }, jobs)
      return { id, name, job: job && staffJobLabel(job) }
    })
}

/**
 * The job as somebody outside the house reads it: what was reported, and nothing that staff noted
 * later or that tells who the tenant is.
 */
export function technicianTaskText({ db }: StoreService, ticketId: string): string {
  const { number, category, urgency, unit_code, area, location_name } = loadTicket(db, ticketId)
  const details = [
    categoryLabel(category),
    reportNote(db, ticketId),
    urgency !== 'BIASA' && `tingkat ${urgencyLabel(urgency)}`,
  ]
  const room = unit_code ?? labelOf(moduleCatalog.kos.ticketAreas, area || 'LAIN')
  const values: Record<string, string> = {
    kamar: location_name ? `${room} (${location_name})` : room,
    rincian: details.filter(Boolean).join(', '),
  }
  const task = moduleCatalog.kos.waTexts.technicianTask.replace(
    /\{(\w+)\}/g,
    (place, name: string) => values[name] ?? place,
  )
  return `${task}\nNomor laporan ${number}.`
}

/** Staff write it for each other, a tenant on the link for the house. */
const reportNote = (db: LocalDb, ticketId: string) =>
  db.selectOne<{ note: string | null }>(
    `SELECT coalesce(internal_note, tenant_note) AS note FROM kos_ticket_logs
     WHERE ticket_id = ? AND from_status IS NULL AND deleted_at IS NULL ORDER BY at, id LIMIT 1`,
    [ticketId],
  )?.note
