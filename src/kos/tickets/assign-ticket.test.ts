/*
 * Checks who a ticket can be handed to, the text that a technician gets, and how vendors are
 * saved. Tickets are written directly by the helper `report`; after that the tests act through
 * `core` and compare the results with the rows and the ticket's history.
 */
import { expect, test } from 'vitest'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, type TestApp, testStore } from '../../../test/store'
import { findRow, updateRow } from '../../db/rows'
import { type TicketReport, writeTicketReport } from './report-ticket'

/**
 * Has nothing that the task text would add: no room, no note and the ordinary urgency. Tests name
 * only what differs.
 */
const plain: TicketReport = {
  unitId: null,
  area: 'DAPUR',
  category: 'AC',
  urgency: 'BIASA',
  note: '',
}

/**
 * Opens the transaction itself, and gives back the id of the new ticket.
 */
const report = ({ app, db }: TestApp, changes: Partial<TicketReport> = {}) =>
  db.transaction(() => writeTicketReport(app.store(), { ...plain, ...changes }))

test('a ticket is handed to one person, and its history says to whom', async () => {
  const app = await testStore()
  const { core, db } = app
  const ticketId = report(app)
  const budi = addStaff(app, 'PETUGAS', { name: 'Budi' })
  // No longer active, so missing from the assignees below.
  addStaff(app, 'PETUGAS', { name: 'Mantan', active: 0 })
  const vendorId = core.vendors.save({ name: '  Pak Lanu <AC> ', phone: ' 0812 ' })
  // Sorted by name. The owner has no job, and toEqual passes over a key that is undefined.
  expect(core.tickets.assignees()).toEqual({
    users: [
      { id: budi, name: 'Budi', job: 'Penjaga' },
      { id: app.ownerId, name: 'Sari Dewi' },
    ],
    vendors: [{ id: vendorId, name: 'Pak Lanu AC' }],
  })
  // Both columns are read together, since choosing one assignee has to clear the other.
  const assigned = () => {
    const { assignee_user_id, vendor_id } = findRow(db, 'kos_tickets', ticketId)!
    const [log] = core.tickets.page(ticketId).history.slice(-1)
    return [assignee_user_id, vendor_id, log?.details.split('\n')[0]]
  }
  core.tickets.assign(ticketId, { userId: budi })
  expect(assigned()).toEqual([budi, null, 'Internal: Ditugaskan ke Budi'])
  core.tickets.assign(ticketId, { vendorId })
  expect(assigned()).toEqual([null, vendorId, 'Internal: Ditugaskan ke Pak Lanu AC'])
  expect(() => core.tickets.assign(ticketId, { userId: budi, vendorId })).toThrow('Pilih satu')
  expect(() => core.tickets.assign(ticketId, { userId: 'gone' })).toThrow('Petugas tidak ditemukan')
  core.tickets.assign(ticketId, {})
  expect(assigned()).toEqual([null, null, 'Internal: Tidak ditugaskan'])
  // The three assignments are told in the ticket's history; the activity log still has a single
  // entry.
  expect(activityLog(app, { entityId: ticketId })).toHaveLength(1)
})

test('somebody outside reads what was reported, and nothing that staff noted since', async () => {
  const app = await testStore()
  const { core, db } = app
  db.execute("UPDATE locations SET name = 'Kos Melati'")
  const ticketId = report(app, {
    unitId: addRoom(app, { code: 'A1' }),
    note: 'bocor',
    urgency: 'PENTING',
  })
  // Has to stay out of the text, which takes only the note of the first log entry, the one without
  // a former status.
  core.tickets.addNote(ticketId, { internalNote: 'Penghuni telat bayar', tenantNote: '' })
  expect(core.tickets.taskText(ticketId)).toBe(
    'Tugas perbaikan kamar A1 (Kos Melati): AC & kipas, bocor, tingkat Penting. Hubungi penjaga saat tiba.\nNomor laporan G-0001.',
  )
  // Cuts out what stands between the colon and the closing sentence. Without note and with
  // ordinary urgency only the category is left, with no stray comma.
  const { rincian } = /: (?<rincian>.*)\. Hub/.exec(core.tickets.taskText(report(app)))!.groups!
  expect(rincian).toBe('AC & kipas')
})

test('a vendor is changed without losing what others wrote of them', async () => {
  const app = await testStore()
  const { core, db } = app
  const id = core.vendors.save({ name: 'Pak Lanu', phone: '0'.repeat(50) })
  // Saving a vendor takes only name and phone, so the skills are set in the row, to see that they
  // survive it.
  updateRow(db, 'kos_vendors', { skills_json: '["AC"]' }, 'id = ?', [id])
  expect(core.vendors.save({ id, name: 'Pak Lanu AC', phone: ' ' })).toBe(id)
  expect(findRow(db, 'kos_vendors', id)).toMatchObject({
    name: 'Pak Lanu AC',
    phone: null,
    skills_json: '["AC"]',
    version: 2,
  })
  // One letter is left after trimming, and that is refused like an empty name.
  expect(() => core.vendors.save({ name: ' A ', phone: '' })).toThrow('Nama teknisi wajib diisi')
  updateRow(db, 'kos_vendors', { active: 0 }, 'id = ?', [id])
  expect(core.vendors.list()).toEqual([])
})
