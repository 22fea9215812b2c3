/*
 * Fills a store with three tickets by calling the functions that write reports, status changes and
 * costs. All steps but the vendor and the cost are wrapped in hoursAgo, and the hours shrink
 * within each ticket so that its history reads in order. The vendor is saved first, since the
 * second ticket is assigned to it.
 */
import { hoursAgo } from '../../db/clock'
import type { StoreService } from '../../store/store-service'
import { saveVendor } from '../vendors/vendors'
import { assignTicket } from './assign-ticket'
import { writeTicketStatus } from './change-status'
import { writeTicketReport } from './report-ticket'
import { addTicketCost } from './ticket-costs'
import { updateTicketRow } from './ticket-records'

/** One that somebody works on, one that waits, and one with which the tenant was happy. */
export function seedSampleTickets(store: StoreService, tapUnitId: string, lampUnitId: string) {
  // Nobody has this number.
  const vendorId = saveVendor(store, { name: 'Pak Darto', phone: '081200000099' })
  // Gives the new id, which the later steps of this ticket need.
  const lamp = hoursAgo(53, () =>
    writeTicketReport(store, {
      unitId: lampUnitId,
      area: 'KAMAR',
      category: 'LAMPU',
      urgency: 'BIASA',
      note: 'Lampu kamar mati',
    }),
  )
  hoursAgo(50, () => writeTicketStatus(store, lamp, 'DIKERJAKAN', {}))
  hoursAgo(49, () => writeTicketStatus(store, lamp, 'SELESAI', { tenantNote: 'Lampu diganti' }))
  hoursAgo(46, () => {
    writeTicketStatus(store, lamp, 'BERES', {})
    // As it arrives from the tenant's page.
    updateTicketRow(store.db, lamp, { rating: 5 })
  })
  addTicketCost(store, lamp, { amountIdr: 85_000, mode: 'GEDUNG', reason: '' })

  const tap = hoursAgo(5, () =>
    writeTicketReport(store, {
      unitId: tapUnitId,
      area: 'KAMAR',
      category: 'AIR',
      urgency: 'BIASA',
      note: 'Keran kamar mandi menetes terus',
    }),
  )
  // DIKERJAKAN ends the wait for an answer, so this ticket does not turn late.
  hoursAgo(4, () => {
    assignTicket(store, tap, { vendorId })
    writeTicketStatus(store, tap, 'DIKERJAKAN', { tenantNote: 'Tukang datang sore ini' })
  })
  // Without a room it gets the first active building and no lease. It keeps its first status, and
  // its id is not needed.
  hoursAgo(2, () =>
    writeTicketReport(store, {
      unitId: null,
      area: 'DAPUR',
      category: 'KEBERSIHAN',
      urgency: 'BIASA',
      note: 'Tempat sampah dapur penuh',
    }),
  )
}
