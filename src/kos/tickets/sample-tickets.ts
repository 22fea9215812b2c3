import { appClock, isoUtc } from '../../db/clock'
import { updateRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { saveVendor } from '../vendors/vendors'
import { assignTicket } from './assign-ticket'
import { writeTicketStatus } from './change-status'
import { writeTicketReport } from './report-ticket'

/** One that somebody works on, and one that waits. */
export function seedSampleTickets(store: StoreService, unitId: string) {
  const tap = writeTicketReport(store, {
    unitId,
    area: 'KAMAR',
    category: 'AIR',
    urgency: 'BIASA',
    note: 'Keran kamar mandi menetes terus',
  })
  // Nobody has this number.
  const vendorId = saveVendor(store, { name: 'Pak Darto', phone: '081200000099' })
  assignTicket(store, tap, { vendorId })
  writeTicketStatus(store, tap, 'DIKERJAKAN', { tenantNote: 'Tukang datang sore ini' })
  const bin = writeTicketReport(store, {
    unitId: null,
    area: 'DAPUR',
    category: 'KEBERSIHAN',
    urgency: 'BIASA',
    note: 'Tempat sampah dapur penuh',
  })
  reportedHoursAgo(store, tap, 5)
  reportedHoursAgo(store, bin, 2)
}

function reportedHoursAgo({ db }: StoreService, id: string, hours: number) {
  const at = isoUtc(new Date(appClock().getTime() - hours * 60 * 60 * 1000))
  updateRow(db, 'kos_tickets', { created_at: at }, 'id = ?', [id])
  updateRow(db, 'kos_ticket_logs', { at }, 'ticket_id = ? AND from_status IS NULL', [id])
}
