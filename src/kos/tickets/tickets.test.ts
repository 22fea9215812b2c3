/*
 * Runs tickets through a whole test store: reporting, status changes, notes, lists, alerts and the
 * gas alarm. A clock set by hand decides what is late, so the order of the at() calls matters as
 * much as that of the actions. Where the app has no call for something, such as a tenant's answer
 * or an unknown status, the tests write the rows directly.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { nowIso, setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeSetting } from '../../store/settings'
import { updateComfortSettings } from '../settings/comfort-settings'
import { ticketAlerts } from './open-tickets'
import type { TicketReport } from './report-ticket'
import type { TicketFilter } from './ticket-list'
import { addTicketLog, ticketLogRows } from './ticket-logs'

/** The smallest thing that passes for a JPEG. */
const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 0])

let app: TestApp
let unitId: string

/**
 * Takes day and hour of March 2026 in UTC: '05T03:00' is 2026-03-05T03:00Z. Texts on the page read
 * seven hours later, so 04:00 shows as 11.00.
 */
const at = (time: string) => setAppClock(() => new Date(`2026-03-${time}:00.000Z`))

// The clock is set before the store is made, and a new store lets the ticket numbers start at
// G-0001 in each test.
beforeEach(async () => {
  at('05T03:00')
  app = await testStore()
  unitId = addRoom(app, { code: 'A12' })
})
// The clock would otherwise stay replaced for whatever runs next in the same process.
afterEach(() => setAppClock(undefined))

/**
 * The defaults pass as they are, so a test names only what it is about.
 */
const report = (changes: Partial<TicketReport> = {}, pictures: Uint8Array[] = []) =>
  app.core.tickets.report(
    { unitId, area: 'KAMAR', category: 'AC', urgency: 'BIASA', note: '', ...changes },
    pictures,
  )
const stored = (id: string) => findRow(app.db, 'kos_tickets', id)!
const page = (id: string) => app.core.tickets.page(id)
const logs = (id: string) => ticketLogRows(app.db, id)
const photoFiles = () => app.app.phone.files.list('kos_photos')
/**
 * Keeps only the number of each ticket: 'G-0002 · AC & kipas' becomes 'G-0002'.
 */
const titles = (filter: TicketFilter, most?: number) =>
  app.core.tickets.list(filter, most).rows.map(({ title }) => title.split(' ')[0])

test('a fault in a room is reported with its tenant, its photos and its first deadline', async () => {
  // The ended lease starts later than the other, so picking the latest start would give the wrong
  // tenant.
  addLease(app, unitId, { status: 'SELESAI', start_on: '2026-02-01' })
  const leaseId = addLease(app, unitId, { start_on: '2026-01-01' })
  // Of five pictures three are kept. The note loses its outer spaces and angle brackets, and
  // PENTING adds 24 hours to 5 March 03:00.
  const id = await report({ urgency: 'PENTING', note: ' <b>bocor</b> ' }, Array(5).fill(picture))
  const photos = app.db.select<Row<'kos_photos'>>('SELECT * FROM kos_photos ORDER BY id')
  const photoIds = photos.map((photo) => photo.id)
  expect(stored(id)).toMatchObject({
    number: 'G-0001',
    lease_id: leaseId,
    area: 'KAMAR',
    status: 'DITERIMA',
    source: 'PETUGAS',
    internal_note: 'bbocor/b',
    due_at: '2026-03-06T03:00:00.000Z',
    photo_ids_json: JSON.stringify(photoIds),
  })
  expect(photos).toHaveLength(3)
  expect(photos[0]).toMatchObject({ owner_type: 'TICKET', owner_id: id, kind: 'SEBELUM', cloud: 0 })
  expect(await app.core.tickets.photo(photoIds[0]!)).toEqual(picture)
  expect(logs(id)).toMatchObject([
    { from_status: null, to_status: 'DITERIMA', internal_note: 'bbocor/b', user_name: 'Sari Dewi' },
  ])
  expect(activityLog(app, { entityId: id })).toMatchObject([
    { action: 'KOS_TICKET_REPORT', after: { number: 'G-0001', urgency: 'PENTING' } },
  ])

  // BIASA now has 90 minutes, so 03:00 gives 04:30 below. The text under PENTING must not get in
  // the way of that.
  updateComfortSettings(app.app.store(), { responseMinutes: { BIASA: 90, PENTING: 'lama' } })
  // Without a room the area becomes LAIN, although the defaults ask for KAMAR, and a note of
  // nothing but brackets is stored as null.
  const elsewhere = await report({ unitId: null, note: ' <> ' })
  expect(stored(elsewhere)).toMatchObject({
    number: 'G-0002',
    area: 'LAIN',
    unit_id: null,
    lease_id: null,
    internal_note: null,
    due_at: '2026-03-05T04:30:00.000Z',
    location_id: stored(id).location_id,
  })
})

test('what is refused leaves neither a row nor a photo', async () => {
  // With both codes wrong, the category is the one complained about.
  await expect(report({ category: 'X', urgency: 'X' })).rejects.toThrow('Pilih jenis gangguan')
  await expect(report({ urgency: 'X' })).rejects.toThrow('Pilih tingkat')
  await expect(report({ unitId: 'gone' }, [picture])).rejects.toThrow('Kamar tidak ditemukan')
  // The first picture is good and the second empty. The good one must not stay behind either,
  // which the file list below checks.
  await expect(report({}, [picture, new Uint8Array()])).rejects.toThrow('Foto kosong')
  const id = await report()
  // Each attempt brings a picture, so a refusal that came after storing it would show in the file
  // list.
  const finish = (to: 'BERES' | 'DITOLAK', tenantNote = '') =>
    app.core.tickets.changeStatus(id, to, { tenantNote }, { pictures: [picture], showOnLink: true })
  await expect(finish('BERES')).rejects.toThrow('Status ini tidak bisa dipilih sekarang')
  await expect(finish('DITOLAK', ' <ya> ')).rejects.toThrow('Tulis alasan untuk penghuni')
  expect(() => app.core.tickets.addNote(id, { tenantNote: ' <> ' })).toThrow('Tulis catatan dulu')
  // One log and version 1 are what the successful report left, so the refused changes added
  // nothing.
  expect([await photoFiles(), logs(id).length, stored(id).version]).toEqual([[], 1, 1])

  const before = stored(id)
  signInAs(app, addStaff(app, 'GUDANG'))
  // A missing permission throws at the call itself, before there is a promise. That is why this
  // doesn't use rejects as the checks above do.
  expect(() => report()).toThrow('Anda tidak memiliki akses')
  expect(() => finish('DITOLAK', 'rusak')).toThrow('Anda tidak memiliki akses')
  expect(() => app.core.tickets.addNote(id, { tenantNote: 'x' })).toThrow('Anda tidak memiliki')
  expect(() => app.core.tickets.changeUrgency(id, 'PENTING')).toThrow('Anda tidak memiliki akses')
  expect(stored(id)).toEqual(before)
  // Without the right to change tickets the page still opens, but offers no moves or actions.
  expect(page(id)).toMatchObject({ canChange: false, moves: [], actions: null })
})

test('a ticket is worked on, finished with photos, reworked and confirmed', async () => {
  const id = await report({ note: 'tidak dingin' })
  const move = app.core.tickets.changeStatus
  const moves = () => page(id).moves.map(({ to }) => to)
  expect(moves()).toEqual(['DIKERJAKAN', 'SELESAI', 'DITOLAK'])
  // The tenant's note is cut from 700 to 600 characters. The internal note stays because this
  // change brings none.
  await move(id, 'DIKERJAKAN', { tenantNote: 'x'.repeat(700) })
  expect(stored(id)).toMatchObject({ internal_note: 'tidak dingin', version: 2 })
  expect(stored(id).tenant_note).toHaveLength(600)
  // This photo stays off the link. After the rework two more come with the link on, which explains
  // the order false, true, true below.
  await move(id, 'SELESAI', {}, { pictures: [picture], showOnLink: false })
  expect(moves()).toEqual(['DIKERJAKAN', 'BERES'])
  await move(id, 'DIKERJAKAN')
  await move(id, 'SELESAI', {}, { pictures: [picture, picture], showOnLink: true })
  // Rework doesn't discard the photos of the first finish: one and two make three.
  expect(page(id).photos.label).toBe('0 foto laporan · 3 foto sesudah')
  expect(page(id).photos.ids).toEqual(page(id).afterPhotos.map((photo) => photo.id))
  expect(page(id).afterPhotos.map(({ isOnLink }) => isOnLink)).toEqual([false, true, true])
  await move(id, 'BERES')
  expect(moves()).toEqual([])
  // A history title reads 'time · word', and the second part is what counts here.
  expect(page(id).history.map(({ title }) => title.split(' · ')[1])).toEqual([
    'Diterima',
    'Dikerjakan',
    'Selesai',
    'Dikerjakan',
    'Selesai',
    'Sudah beres',
  ])
  expect(activityLog(app, { action: 'KOS_TICKET_STATUS' }).at(-1)).toMatchObject({
    before: { status: 'SELESAI' },
    after: { status: 'BERES' },
  })

  // Showing a photo that is shown already adds nothing to the activity log, so three calls leave
  // two entries.
  const [first] = page(id).afterPhotos
  app.core.tickets.showAfterPhoto(first!.id, true)
  app.core.tickets.showAfterPhoto(first!.id, true)
  app.core.tickets.showAfterPhoto(first!.id, false)
  expect(findRow(app.db, 'kos_photos', first!.id)).toMatchObject({ show_on_link: 0, cloud: 1 })
  expect(activityLog(app, { action: 'KOS_TICKET_PHOTO_LINK' }).map(({ after }) => after)).toEqual([
    { show: true },
    { show: false },
  ])
})

test('notes and a new urgency stay in the history and leave the status', async () => {
  const id = await report()
  // Each note fills only its own side, so the internal one is still there after the note for the
  // tenant.
  app.core.tickets.addNote(id, { internalNote: 'tunggu suku cadang' })
  app.core.tickets.addNote(id, { tenantNote: 'besok datang' })
  expect(page(id)).toMatchObject({
    tenantNote: 'besok datang',
    internalNote: 'tunggu suku cadang',
    lateText: null,
  })
  // DARURAT allows one hour, counted from the report at 03:00 and not from this change a day
  // later. The new deadline is therefore 04:00 on 5 March, long past.
  at('06T09:00')
  app.core.tickets.changeUrgency(id, 'DARURAT')
  expect(stored(id)).toMatchObject({ status: 'DITERIMA', due_at: '2026-03-05T04:00:00.000Z' })
  expect(
    page(id)
      .history.slice(1)
      .map(({ details }) => details),
  ).toEqual([
    'Internal: tunggu suku cadang\nSari Dewi',
    'Untuk penghuni: besok datang\nSari Dewi',
    'Internal: Tingkat: Darurat\nSari Dewi',
  ])
  expect(page(id)).toMatchObject({
    lateText: 'Lewat target respons darurat.',
    details: 'Diterima · Darurat · dari petugas\nTarget respons 5 Mar 2026 11.00',
  })
  // Nobody tells the owner without a cloud.
  writeSetting(app.db, 'sync', { enabled: true })
  expect(page(id).lateText).toBe('Lewat target respons darurat. Pemilik sudah diberi tahu.')
})

test('the list shows the most urgent first, and what is done apart', async () => {
  const ids: string[] = []
  // Seen from 5 March 03:00, the first three are late: 72 hours after 2 March 01:00 end at 01:00
  // today, and the other two ran out on 4 March. The fourth has until 8 March.
  for (const [time, urgency] of [
    ['02T01:00', 'BIASA'],
    ['03T01:00', 'PENTING'],
    ['04T01:00', 'DARURAT'],
    ['05T01:00', 'BIASA'],
    ['05T02:00', 'BIASA'],
    ['05T02:30', 'BIASA'],
  ] as const) {
    at(time)
    ids.push(await report({ urgency }))
  }
  at('05T03:00')
  // SELESAI still waits for the tenant's word, so G-0004 stays open but can't be late. DITOLAK
  // ends G-0005.
  await app.core.tickets.changeStatus(ids[3]!, 'SELESAI')
  await app.core.tickets.changeStatus(ids[4]!, 'DITOLAK', { tenantNote: 'bukan urusan kos' })
  // No stage knows the status LAMA. Such a ticket must turn up under DONE and not vanish from all
  // lists.
  updateRow(app.db, 'kos_tickets', { status: 'LAMA' as string }, 'id = ?', [ids[5]!])
  updateRow(app.db, 'kos_tickets', { source: 'TAUTAN' }, 'id = ?', [ids[1]!])
  expect(titles('OPEN')).toEqual(['G-0003', 'G-0002', 'G-0001', 'G-0004'])
  expect(titles('LATE')).toEqual(['G-0003', 'G-0002', 'G-0001'])
  expect(titles('DONE')).toEqual(['G-0006', 'G-0005'])
  expect(titles('DONE', 1)).toEqual(['G-0006'])
  // Two tickets are done, so a limit of one leaves something over and a limit of two doesn't.
  expect([1, 2].map((most) => app.core.tickets.list('DONE', most).hasMore)).toEqual([true, false])
  expect(app.core.tickets.list('OPEN').rows[1]).toMatchObject({
    title: 'G-0002 · AC & kipas',
    details: 'Kamar A12 · Diterima · Penting · Lewat target · dari tautan',
    isLate: true,
  })
  // The oldest open ticket is from 2 March 01:00, which is three days and two hours ago and counts
  // as 3 days.
  expect(ticketAlerts(app.app.store())).toEqual([
    { kind: 'TICKETS', text: '4 gangguan terbuka, tertua 3 hari', urgent: false },
    { kind: 'LATE', text: '3 gangguan lewat target respons', urgent: true },
  ])
  const badge = () =>
    app.core.kosHome.view().house!.menu.find(({ key }) => key === 'home-tickets')?.badge
  expect(badge()).toBe('4')

  const technician = addStaff(app, 'PETUGAS')
  // One of these is open and the other refused, so MINE must show only the first.
  for (const id of [ids[0]!, ids[4]!]) {
    updateRow(app.db, 'kos_tickets', { assignee_user_id: technician }, 'id = ?', [id])
  }
  signInAs(app, technician)
  expect(titles('MINE')).toEqual(['G-0001'])
  // The condition matches each ticket. With nothing open, the alerts and the badge disappear
  // instead of showing zero.
  updateRow(app.db, 'kos_tickets', { status: 'BERES' }, '1 = 1', [])
  expect([ticketAlerts(app.app.store()), badge()]).toEqual([[], undefined])
})

test('a reopened ticket waits from then on, whatever is noted meanwhile', async () => {
  const id = await report({ urgency: 'DARURAT' })
  await app.core.tickets.changeStatus(id, 'SELESAI')
  // The fixed id lets the same entry arrive twice below and still stand in the history once.
  const reopen = { from: 'SELESAI', to: 'DIBUKA_LAGI', id: 'reopened' }
  // The hour of DARURAT starts anew here and ends at 09:00. Counted from the report it would have
  // ended at 04:00, and from the entries of 08:30 not before 09:30, so the checks below tell these
  // apart.
  at('05T08:00')
  updateRow(app.db, 'kos_tickets', { status: 'DIBUKA_LAGI' }, 'id = ?', [id])
  addTicketLog({ db: app.db }, id, reopen)
  // The same answer, as the other phone heard of it.
  at('05T08:30')
  addTicketLog({ db: app.db }, id, reopen)
  app.core.tickets.addNote(id, { internalNote: 'masih menetes' })
  expect(page(id)).toMatchObject({ lateText: null })
  at('05T09:00')
  // The deadline itself already counts as late: 08:00 plus 60 minutes is exactly now.
  expect(page(id).lateText).toContain('Lewat target')
  // The first two entries are the report and its finish. A log written without a user is shown as
  // the tenant's.
  expect(
    page(id)
      .history.map(({ title, details }) => [title, details])
      .slice(2),
  ).toEqual([
    ['5 Mar 2026 15.00 · Dibuka lagi', 'Penghuni (tautan)'],
    ['5 Mar 2026 15.30 · Catatan', 'Internal: masih menetes\nSari Dewi'],
  ])
})

test('a smell of gas that a tenant reports offers its alarm until it is dealt with', async () => {
  const request = { ...newRow(), kind: 'GANGGUAN', at: nowIso() }
  insertRow(app.db, 'kos_link_requests', { ...request, payload_json: '{"tap":"BAU_GAS"}' })
  const id = await report({ urgency: 'DARURAT', category: 'GAS' })
  // Category GAS and urgency DARURAT alone raise no alarm: the ticket isn't tied to the tenant's
  // request yet.
  expect(page(id).gasAlarm).toBeNull()
  // Ties the ticket to the request afterwards, as if it had come in through the link.
  const link = { source: 'TAUTAN', request_id: request.id, internal_note: 'Tombol tautan: BAU_GAS' }
  updateRow(app.db, 'kos_tickets', link, 'id = ?', [id])
  const { location_id } = stored(id)
  // Staff writing a note of their own must not make the alarm go away.
  app.core.tickets.addNote(id, { tenantNote: '', internalNote: 'Sudah ditelepon' })
  expect(page(id).gasAlarm?.building).toMatchObject({ id: location_id })
  // SELESAI still waits for confirmation, so the alarm stays. Only BERES below takes it away.
  await app.core.tickets.changeStatus(id, 'SELESAI', { tenantNote: '', internalNote: '' })
  expect(page(id).gasAlarm).not.toBeNull()
  await app.core.tickets.changeStatus(id, 'BERES', { tenantNote: '', internalNote: '' })
  expect(page(id).gasAlarm).toBeNull()
})
