/*
 * Runs the announcements against a test store, from posting through answers to the page, the
 * alerts and the messages to tenants. The clock stands still at a chosen moment and moves only
 * when a test sets it, so end times and ages can be compared exactly. Each test starts with a new
 * store, sync switched on and the clock at 03:00 UTC on 5 March 2026. Homes and answers are
 * written straight into the tables, while announcements go through the same calls as in the app.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { writeSetting } from '../../store/settings'
import { updateSyncSettings } from '../../store/sync-settings'
import type { AnnouncementInput } from './announcement-form'
import { announcementState } from './announcement-records'
import { activeEmergencies, announcementAlerts } from './emergencies'
import { closeAnnouncement, type NewAnnouncement, postAnnouncement } from './post-announcement'
import type { AnnouncementTarget } from './targets'

let app: TestApp
let house: string

/**
 * Takes day and time in UTC: `05T03:00` becomes 2026-03-05T03:00:00.000Z. Local days differ, which
 * matters for guests around midnight.
 */
const at = (time: string) => setAppClock(() => new Date(`2026-03-${time}:00.000Z`))

beforeEach(async () => {
  // The clock is set before the store is made, so that rows created during setup carry the fixed
  // time too.
  at('05T03:00')
  app = await testStore()
  // With sync on, tenants are reached on their pages; the test for a phone without sync switches
  // it off again.
  updateSyncSettings(app.db, { enabled: true })
  house = resolveCurrentLocationId(app.db)
})
// The clock is shared by the whole module, so a frozen one would otherwise last into later tests.
afterEach(() => setAppClock(undefined))

const post = (changes: Partial<NewAnnouncement> = {}) =>
  postAnnouncement(app.app.store(), { level: 'INFO', title: 'Air mati', body: '', ...changes })
const emergency = (changes: Partial<NewAnnouncement> = {}) =>
  post({ level: 'DARURAT', title: 'Kebakaran', body: 'Segera keluar.', ...changes })
const stored = (id: string) => findRow(app.db, 'kos_announcements', id)!
const page = (id: string) => app.core.announcements.page(id)

type Person = Partial<NewRow<'kos_lease_occupants'>> & { name?: string; phone?: string | null }

/** A room and who lives there, with the ids of its occupants. */
function addHome(code: string, people: Person[] = [{}], room: Partial<NewRow<'kos_units'>> = {}) {
  // The values in `room` come last and can override the status, as the room marked NONAKTIF does.
  const unitId = addRoom(app, { code, status: 'TERISI', ...room })
  const leaseId = addLease(app, unitId, { start_on: '2026-01-01' })
  // The default number stands in for undefined only; an explicit null stays null and gives a
  // person without a phone.
  const occupants = people.map(({ name = 'Rina Amelia', phone = '0812-1111', ...occupant }) => {
    const [customer, row] = [newRow(), newRow()]
    insertRow(app.db, 'customers', { ...customer, name, phone })
    insertRow(app.db, 'kos_lease_occupants', {
      ...row,
      lease_id: leaseId,
      customer_id: customer.id,
      ...occupant,
    })
    // Answers refer to the occupant row, not to the customer, so this is the id to hand back.
    return row.id
  })
  return { unitId, leaseId, occupants }
}

/** As the tenants' pages write it. */
function answer(
  announcement_id: string,
  occupant_id: string | undefined,
  kind: string,
  time = '04:00',
) {
  // A missing occupant is stored as null, and `kind` is not checked here, so tests can write rows
  // that belong to nobody.
  const row = newRow()
  const ack = { announcement_id, occupant_id: occupant_id ?? null, kind }
  insertRow(app.db, 'kos_announcement_acks', { ...row, ...ack, at: `2026-03-05T${time}:00.000Z` })
}

/**
 * Keeps the part of the label before the colon, as in "Kamar 5 HELP", so that counts of people
 * don't matter to the order being tested.
 */
const states = (id: string) =>
  page(id).rooms.map(({ label, state }) => `${label.split(':')[0]} ${state}`)

test('an announcement is cleaned, fixed in time and recorded, however often the button is hit', () => {
  const id = crypto.randomUUID()
  const typed = {
    id,
    title: ` <b>${'x'.repeat(100)}`,
    body: ` ${'y'.repeat(700)}`,
    level: 'DARURAT',
    template: 'BANJIR',
  }
  // Posting twice with one id returns that id both times, and the log below holds a single entry.
  expect([post(typed), post(typed)]).toEqual([id, id])
  // The angle brackets and outer spaces go first, then the title is cut to 80 characters: "b" and
  // 79 times "x". The body stops at 600. An emergency without hours of its own ends 24 hours after
  // 03:00 on the 5th.
  expect(stored(id)).toMatchObject({
    title: `b${'x'.repeat(79)}`,
    body: 'y'.repeat(600),
    template: 'BANJIR',
    target_json: '{"kind":"ALL"}',
    location_id: null,
    starts_at: null,
    ends_at: '2026-03-06T03:00:00.000Z',
  })
  expect(activityLog(app, { entityId: id })).toMatchObject([
    { action: 'KOS_ANNOUNCE', after: { level: 'DARURAT', target: { kind: 'ALL' } } },
  ])
  // INFO stands for 7 days, from the 5th to the 12th.
  expect(stored(post()).ends_at).toBe('2026-03-12T03:00:00.000Z')

  // Closing two hours later stamps that moment and raises the row's version from 1 to 2.
  at('05T05:00')
  closeAnnouncement(app.app.store(), id)
  expect(stored(id)).toMatchObject({ closed_at: '2026-03-05T05:00:00.000Z', version: 2 })
  expect(activityLog(app, { action: 'KOS_ANNOUNCE_CLOSE' })).toHaveLength(1)
})

// Each case has one fault in an otherwise valid post. The level is matched by exact case, and a
// title must still be long enough after cleaning: " <> a" leaves just "a".
test.each<[string, Partial<NewAnnouncement>]>([
  ['Pilih tingkat pengumuman', { level: 'info' }],
  ['Pilih penerima', { target: { kind: 'SEMUA' } as unknown as AnnouncementTarget }],
  ['Pilih minimal satu kamar', { target: { kind: 'UNITS', unitIds: [] } }],
  ['Pilih minimal satu lantai', { target: { kind: 'FLOOR', locationId: 'x', floors: [] } }],
  ['Pilih gedung', { target: { kind: 'FLOOR', locationId: '', floors: [1] } }],
  ['Pilih gedung', { target: { kind: 'BUILDING', locationIds: [] } }],
  ['Judul wajib diisi', { title: ' <> a' }],
])('"%s" refuses what nobody would get', (message, changes) => {
  expect(() => post(changes)).toThrow(message)
  // A refusal must come before anything is written.
  expect(app.db.select('SELECT id FROM kos_announcements')).toEqual([])
})

// The row starts at 03:00 on the 5th and stands for 24 hours, so 02:59 the next day is inside and
// 03:00 is already over. The closing moment counts as closed as well. Before the start NOT_YET
// wins even over an earlier closing. An unreadable end is ignored, and an unknown level gets 24
// hours.
test.each([
  ['06T02:59', {}, null],
  ['06T03:00', {}, 'ENDED'],
  ['05T02:59', { closed_at: '2026-03-05T01:00:00Z' }, 'NOT_YET'],
  ['05T04:00', { closed_at: '2026-03-05T04:00:00Z' }, 'CLOSED'],
  ['05T03:59', { closed_at: '2026-03-05T04:00:00Z' }, null],
  ['05T11:00', { starts_at: '2026-03-05T12:00:00Z' }, 'NOT_YET'],
  ['05T03:00', { ends_at: '2026-03-04T00:00:00Z' }, 'ENDED'],
  ['05T12:00', { level: 'BARU', ends_at: 'rusak' }, null], // from a newer or a damaged device
])('at %s an announcement of %o stands unless %s', (time, changes, reason) => {
  const created_at = '2026-03-05T03:00:00.000Z'
  const row = { level: 'DARURAT', starts_at: null, ends_at: null, closed_at: null, created_at }
  // The moment is passed in, so these cases don't depend on the frozen clock.
  const state = announcementState({ ...row, ...changes } as never, new Date(`2026-03-${time}:00Z`))
  expect(state).toMatchObject({ reason, active: reason === null })
})

test('it reaches whoever lives there today, in the rooms it is meant for', () => {
  const other = addLocation(app, { name: 'Cimahi' })
  // Four people, of whom two count on the 5th: the one without dates and the one whose last day is
  // today. One arrives tomorrow and one left yesterday.
  addHome('A2', [{}, { from_on: '2026-03-06' }, { to_on: '2026-03-05' }, { to_on: '2026-03-04' }])
  const { unitId } = addHome('A10', [{}], { floor: 2 })
  const rooms = [addHome('B1', [{}], { location_id: other }).unitId, unitId]
  // None of the next three rooms may be reached: one is out of use, one has no lease, and the
  // lease of the last has ended.
  addHome('A3', [{}], { status: 'NONAKTIF' })
  addRoom(app, { code: 'A4' })
  const moved = addHome('A5')
  updateRow(app.db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [moved.leaseId])
  const stay = (from_on: string, to_on: string) =>
    insertRow(app.db, 'kos_guest_stays', {
      ...newRow(),
      unit_id: unitId,
      number: 'T-1',
      guest_name: 'Tio',
      guest_count: 2,
      from_on,
      to_on,
    })
  // Two stays of two guests meet on the 5th. Those who leave that day are no longer counted, so
  // A10 shows 2 guests and not 4.
  stay('2026-03-05', '2026-03-06')
  stay('2026-03-04', '2026-03-05')

  const reached = (target?: AnnouncementTarget) =>
    page(post(target && { target })).rooms.map(({ label }) => label)
  const [a2, a10, b1] = [
    ...['Kamar A2: 2 penghuni', 'Kamar A10: 1 penghuni + 2 tamu', 'Kamar B1: 1 penghuni'],
  ]
  // Sorted as text, "A10" comes before "A2". Where the tests below don't sort, they expect the
  // natural order of the rooms, with A2 first.
  expect(reached().sort()).toEqual([a10, a2, b1])
  at('05T18:30') // half past one: who leaves in the morning still sleeps there
  expect(reached()).toContain(a10)
  // This is early morning of the 6th by local time: the night is over, and the guests who leave
  // that day drop out.
  at('05T22:00')
  expect(reached()).toContain('Kamar A10: 1 penghuni')
  at('05T03:00')
  expect(reached({ kind: 'BUILDING', locationIds: [house] })).toEqual([a2, a10])
  // Without a floor of its own a room is on the first.
  expect(reached({ kind: 'FLOOR', locationId: house, floors: [1] })).toEqual([a2])
  expect(reached({ kind: 'FLOOR', locationId: house, floors: [2, 1] })).toEqual([a2, a10])
  expect(reached({ kind: 'UNITS', unitIds: rooms }).sort()).toEqual([a10, b1])
  // The chosen rooms lie in two buildings, yet the row holds one location: that of B1, the first
  // in the list.
  expect(stored(post({ target: { kind: 'UNITS', unitIds: rooms } })).location_id).toBe(other)
})

test('an emergency shows who needs help first, then who is silent', () => {
  const homes = ['1', '2', '3', '4', '5', '6'].map((code) => addHome(code, [{}, {}]))
  // Named by room number: `safe` is room 1, `silent` 2, `half` 3, `late` 4, `early` 5 and `opened`
  // 6.
  const [safe, silent, half, late, early, opened] = homes.map(({ occupants }) => occupants)
  const id = emergency()
  // A call for help at 04:00 is replaced by "safe" at 04:01, and merely opening the page at 04:02
  // doesn't erase that answer. Room 1 therefore ends as SAFE.
  answer(id, safe?.[0], 'BUTUH_BANTUAN', '04:00')
  for (const occupant of safe!) answer(id, occupant, 'AMAN', '04:01')
  answer(id, safe?.[0], 'DIBUKA', '04:02')
  answer(id, half?.[0], 'AMAN')
  // One call for help marks the whole room, although the other person in room 4 is safe. Room 5
  // called at 04:10, before room 4 at 04:30, and so comes first.
  answer(id, late?.[1], 'BUTUH_BANTUAN', '04:30')
  answer(id, late?.[0], 'AMAN', '04:00')
  answer(id, early?.[0], 'BUTUH_BANTUAN', '04:10')
  // Opening is no answer in an emergency, so room 6 stays at NONE.
  for (const occupant of opened!) answer(id, occupant, 'DIBUKA')
  // An answer without an occupant belongs to no room and must change nothing.
  answer(id, undefined, 'AMAN')
  expect(silent).toHaveLength(2)
  // Rooms 2 and 6 are equally urgent and keep the order of the rooms.
  expect(states(id)).toEqual([
    ...['Kamar 5 HELP', 'Kamar 4 HELP', 'Kamar 2 NONE', 'Kamar 6 NONE', 'Kamar 3 PARTIAL'],
    'Kamar 1 SAFE',
  ])
  expect(page(id)).toMatchObject({
    countText: '2 butuh bantuan · 3 belum menjawab · 1 aman',
    unanswered: 3,
  })

  // Of anything less it only matters who has seen it.
  const notice = post({ level: 'PENTING' })
  // An answer also proves that the notice was opened, so room 1 counts as opened. Room 3 with one
  // reader of two still counts as unopened, which makes 5 and 1.
  for (const occupant of safe!) answer(notice, occupant, 'AMAN')
  answer(notice, half?.[0], 'DIBUKA')
  expect(page(notice).countText).toBe('5 belum dibuka · 1 sudah dibuka')
  expect(page(post())).toMatchObject({
    countText: '6 kamar menerima',
    rooms: { 0: { state: null } },
  })

  // Each room counts once for each announcement that it has not seen.
  expect(announcementAlerts(app.app.store())).toEqual([
    { kind: 'UNOPENED', text: '6 kamar belum membuka pengumuman penting', urgent: true },
  ])
  expect(activeEmergencies(app.app.store())).toEqual([{ id, title: 'DARURAT: Kebakaran' }])
  // By then the emergency (24 hours) and the important notice (72 hours) have ended. The INFO
  // still stands, but it raises no alert.
  at('09T00:00')
  expect(announcementAlerts(app.app.store())).toEqual([])
  expect(activeEmergencies(app.app.store())).toEqual([])
})

test('every silent room is written to in turn, and only an emergency speaks of one', () => {
  // Personal links are built on this address; without it the message could not contain one.
  writeSetting(app.db, 'serviceOrders.track', { baseUrl: 'https://kos.example/' })
  // Budi comes first but answers below, so the message for this room must go to Rina, who also has
  // the link code.
  const first = addHome('1', [
    { name: 'Budi Santoso', phone: '0812-1', role: 'TAMBAHAN' },
    { name: 'Rina Amelia', phone: '0812-2', track_code: 'abc' },
  ])
  const second = addHome('2', [{ phone: null }])
  const id = emergency()
  // Whoever has answered need not be asked again.
  answer(id, first.occupants[0], 'AMAN')
  const next = (messaged: string[], of = id) => app.core.announcements.nextMessage(of, messaged)
  // Room 2 is wholly silent and goes before room 1, where one of two has answered. A room without
  // a number is still offered, with a null phone.
  expect(next([])).toMatchObject({ unitId: second.unitId, phone: null })
  expect(next([second.unitId])).toEqual({
    unitId: first.unitId,
    code: '1',
    phone: '0812-2',
    text: 'Halo Rina, ada DARURAT di kos: Kebakaran. Segera keluar. Mohon tekan "Saya aman" di https://kos.example/c/abc atau balas WA ini.',
  })
  // Room 1 is still unanswered, but being in the list is enough to skip it.
  expect(next([first.unitId, second.unitId])).toBeNull()
  expect(page(id).shareText).toBe(
    'DARURAT Kos Melati: Kebakaran\nSegera keluar.\nTekan "Saya aman" di tautan masing-masing.',
  )

  // Once it is over nobody is to hear of it as if it were now.
  const past = emergency()
  // Closed at the very moment it was posted, which already counts as over.
  closeAnnouncement(app.app.store(), past)
  expect(page(past)).toMatchObject({ isOver: true, canWrite: false })
  expect(() => next([], past)).toThrow('Keadaan darurat ini sudah selesai')

  // Lesser levels send the same text as the one for the group, without a name or a question about
  // safety.
  const notice = post({ level: 'PENTING', body: 'Jam 8 sampai 11' })
  expect(next([], notice)?.text).toBe('PENTING Kos Melati: Air mati\nJam 8 sampai 11')

  // This role may run the service but not contact customers. It can close the emergency and see
  // numbers to call, though it can't have messages prepared.
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(page(id)).toMatchObject({ canWrite: false, canClose: true })
  // Room 2 is listed first because it is more urgent; its empty string means that no number is
  // known.
  expect(page(id).rooms.map(({ phone }) => phone)).toEqual(['', '0812-2'])
  expect(() => next([])).toThrow('tidak memiliki akses')
})

test('without sync the app says that it has told nobody, and asks for answers where it was read', () => {
  updateSyncSettings(app.db, { enabled: false })
  const { occupants } = addHome('1')
  // The second sentence names a button that tenants can't find without a page, so it must vanish
  // from the page, the shared text and the chat message alike.
  const body = 'Segera keluar. Tekan "Saya aman" setelah sampai.'
  const id = emergency({ body })
  expect(page(id)).toMatchObject({
    toldNobody: expect.stringMatching(/^Aplikasi tidak memberi tahu siapa pun/),
    countText: '1 kamar perlu dikabari',
    body: 'Segera keluar.',
    shareText:
      'DARURAT Kos Melati: Kebakaran\nSegera keluar.\nBalas pesan ini: sudah aman atau butuh bantuan?',
    rooms: [{ details: null }],
  })
  expect(app.core.announcements.nextMessage(id, [])?.text).toBe(
    'Halo Rina, ada DARURAT di kos: Kebakaran. Segera keluar. Mohon balas WA ini.',
  )
  expect(announcementAlerts(app.app.store())).toEqual([])
  // It went out before sync was switched off.
  answer(id, occupants[0], 'AMAN')
  // One answer proves that the announcement had reached the pages, so the warning goes and the
  // normal counts return although sync is still off.
  expect(page(id)).toMatchObject({ toldNobody: null, countText: expect.stringContaining('1 aman') })
})

test('the form offers what there is and sends what was chosen', () => {
  const unitId = addRoom(app, { code: '101' })
  addRoom(app, { code: '301', floor: 3 })
  const { form, send } = app.core.announcements
  const typed: AnnouncementInput = {
    level: 'PENTING',
    template: null,
    title: 'Air mati',
    body: '',
    hours: null,
    targetKind: 'FLOOR',
    locationId: house,
    floors: [3, 1],
    unitIds: [unitId],
  }
  // With a single building there is nothing to choose between, so BUILDING is missing until a
  // second one is added below.
  expect(form().targets.map(({ value }) => value)).toEqual(['ALL', 'FLOOR', 'UNITS'])
  // A room without a floor is offered under floor 1.
  expect(form().rooms.map(({ floor }) => floor)).toEqual([1, 3])
  const id = crypto.randomUUID()
  // The floors are stored in ascending order whatever the order of the taps, and fields of other
  // target kinds, here `unitIds`, are left out. PENTING ends after 72 hours.
  expect(stored(send(typed, id))).toMatchObject({
    target_json: JSON.stringify({ kind: 'FLOOR', locationId: house, floors: [1, 3] }),
    location_id: house,
    ends_at: '2026-03-08T03:00:00.000Z',
  })
  // Hours that were typed in replace those of the level: 6 hours from 03:00 end at 09:00, not a
  // day later.
  const short = { ...typed, level: 'DARURAT', targetKind: 'BUILDING', hours: 6 }
  expect(stored(send(short, crypto.randomUUID()))).toMatchObject({
    target_json: JSON.stringify({ kind: 'BUILDING', locationIds: [house] }),
    ends_at: '2026-03-05T09:00:00.000Z',
  })
  addLocation(app)
  expect(form().targets).toHaveLength(4)
  const { active, finished } = app.core.announcements.list()
  expect([active, finished].map(({ length }) => length)).toEqual([2, 0])
  // One hour past the end of the short one, it alone has moved to the finished list.
  at('05T10:00')
  expect(app.core.announcements.list().finished).toMatchObject([{ title: 'DARURAT: Air mati' }])
})

test('an emergency is raised from its template, for everybody or for one building', () => {
  // Title and body come from the template; only the building is optional, and leaving it out
  // addresses everybody.
  const raise = (locationId?: string) =>
    stored(
      app.core.announcements.raiseEmergency({
        id: crypto.randomUUID(),
        template: 'GAS_BOCOR',
        ...(locationId && { locationId }),
      }),
    )
  expect(raise()).toMatchObject({
    level: 'DARURAT',
    title: 'Bau gas',
    template: 'GAS_BOCOR',
    target_json: '{"kind":"ALL"}',
    body: expect.stringMatching(/^Tercium bau gas di gedung\./),
  })
  expect(raise(house).target_json).toBe(`{"kind":"BUILDING","locationIds":["${house}"]}`)
  expect(app.core.announcements.emergencyTemplates().map(({ code }) => code)).toEqual([
    ...['KEBAKARAN', 'BANJIR', 'GAS_BOCOR', 'ORANG_MENCURIGAKAN'],
  ])
})
