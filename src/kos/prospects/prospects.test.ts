/*
 * Runs prospects through their whole course: asking, visiting, booking, moving in or dropping out.
 * Most steps go through app.core.prospects as a screen would call them, while the booking and
 * lease steps are called directly because they belong to other transactions. Results are read back
 * from the stored row, the list or the activity log. Each test gets a fresh store, and the clock
 * is reset after each.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import { saveKosSettings } from '../settings/kos-settings'
import { bookingStart } from './booking-start'
import { prospectBooked, prospectDroppedOut, prospectMovedIn } from './prospect-progress'
import type { ProspectInput } from './save-prospect'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
})
afterEach(() => setAppClock(undefined))

/**
 * Works as the form does: load its values, lay the typed ones over them, save. A new prospect is
 * called Dewi unless the test types a name; with an id the stored values come back, so only what
 * is typed changes.
 */
const save = (typed: Partial<ProspectInput> = {}, id?: string) => {
  const { values } = app.core.prospects.form(id)
  return app.core.prospects.save({ ...values, ...(!id && { name: 'Dewi' }), ...typed }, id)
}
const stored = (id: string) => findRow(app.db, 'kos_prospects', id)!
const names = (status?: string) => app.core.prospects.list(status).rows.map(({ name }) => name)

test('a prospect is kept as typed, and shown with what they asked for', () => {
  const type = addRoomType(app)
  const room = addRoom(app, { code: 'A1', type_id: type, status: 'KOSONG' })
  const id = save({
    name: ` ${'Dewi '.repeat(40)}`,
    phone: `0812 ${'1'.repeat(40)}`,
    source: 'SPANDUK',
    wantedTypeId: type,
    wantedUnitId: room,
    moveInPlan: '2026-03-05',
  })
  expect(stored(id)).toMatchObject({ status: 'BARU', lease_id: null, note: null, version: 1 })
  // The first 120 characters of the trimmed name end in the space after the 24th "Dewi", and
  // without that space 119 are left. The phone number is cut from 45 to 30.
  expect([stored(id).name.length, stored(id).phone!.length]).toEqual([119, 30])
  expect(activityLog(app, { entityId: id })).toMatchObject([
    { action: 'CREATE', after: { source: 'SPANDUK' } },
  ])

  // The room was taken and deleted since; it is still the one they asked for.
  updateRow(app.db, 'kos_units', { status: 'TERISI' }, 'id = ?', [room])
  // A taken room is offered only in the form of the prospect who asked for it, or saving that form
  // would lose the wish.
  expect(app.core.prospects.form(id).rooms).toEqual([{ value: room, label: 'A1' }])
  expect(app.core.prospects.form().rooms).toEqual([])
  updateRow(app.db, 'kos_units', { deleted_at: '2026-01-01' }, 'id = ?', [room])
  app.core.prospects.setStatus(id, 'SURVEI')
  const { details } = app.core.prospects.list().rows[0]!
  expect(details).toBe('Sudah survei · Spanduk · kamar A1 · Standar · masuk 5 Mar 2026')

  // What other devices store may lack a source, or have one that is not known here.
  updateRow(app.db, 'kos_prospects', { source: 'RADIO' as string, status: 'BARU' }, 'id = ?', [id])
  expect(app.core.prospects.list()).toMatchObject({
    rows: [{ details: 'Baru · kamar A1 · Standar · masuk 5 Mar 2026' }],
    sources: [{ label: 'RADIO' }],
  })
  // The form can only show a source from the catalog, so an unknown one becomes LAIN there, while
  // the list above still shows RADIO.
  expect(app.core.prospects.form(id).values.source).toBe('LAIN')
})

test('the list tells who is still asking, and which source brings tenants', () => {
  expect(app.core.prospects.list()).toMatchObject({ rows: [], sources: [] })
  // Budi's id isn't needed, as he stays BARU; Tono gets the source that the empty form suggests.
  const [sari, , tono] = [
    save({ name: 'Sari', source: 'SPANDUK' }),
    save({ name: 'Budi', source: 'SPANDUK' }),
    save({ name: 'Tono' }),
  ]
  app.core.prospects.setStatus(sari, 'MASUK')
  app.core.prospects.setStatus(tono, 'BATAL')
  expect([names(), names('MASUK'), names('BATAL')]).toEqual([['Budi'], ['Sari'], ['Tono']])
  // The counts ignore the status asked for: nobody is DIPESAN, yet all three prospects are
  // counted, the larger source first.
  expect(
    app.core.prospects.list('DIPESAN').sources.map(({ label, details }) => [label, details]),
  ).toEqual([
    ['Spanduk', '2 calon · 1 masuk'],
    ['Teman / penghuni lama', '1 calon · 0 masuk'],
  ])
})

test('every step is noted with its time, and the latest notes stay', () => {
  const id = save()
  const step = (at: string, status: string, note?: string) => {
    setAppClock(() => new Date(at))
    app.core.prospects.setStatus(id, status, note)
  }
  // A note of blanks counts as none, so the entry ends after the time without a colon. The phone's
  // zone is seven hours ahead of UTC, which makes 02:30 into 09:30.
  step('2026-03-01T02:30:00Z', 'SURVEI', ' ')
  step('2026-03-02T03:00:00Z', 'BATAL', ' pindah kota ')
  const log = 'Survei 2026-03-01 09:30\nBatal 2026-03-02 10:00: pindah kota'
  expect(stored(id)).toMatchObject({ status: 'BATAL', note: log })
  expect(activityLog(app, { action: 'KOS_PROSPECT_STATUS' })).toMatchObject([
    { after: { status: 'SURVEI' } },
    { after: { status: 'BATAL' } },
  ])

  // Also when the form is saved: what counts now stands at the end.
  save({ note: `${'lama '.repeat(500)}\n${log}` }, id)
  // 500 times "lama " with the line break and the 59 characters of the log makes 2560, so the
  // first 560 go and the log stays whole.
  expect(stored(id).note).toHaveLength(2000)
  expect(stored(id).note?.endsWith(log)).toBe(true)
  const before = stored(id)
  save({}, id)
  // The whole row is compared, version included: saving a form without changes must not touch it,
  // or other devices would get a change that is none.
  expect(stored(id)).toEqual(before)
  save({ phone: '0812' }, id)
  expect(stored(id).note).toBe(before.note)

  step('2026-03-03T03:00:00Z', 'SURVEI', 'x'.repeat(400))
  expect(stored(id).note).toHaveLength(2000)
  // The note is first cut to 300 characters. With its heading and line break the entry takes 326,
  // and as many fall off the beginning of the full notes.
  expect(stored(id).note?.endsWith(`\nSurvei 2026-03-03 10:00: ${'x'.repeat(300)}`)).toBe(true)
})

test('what makes no sense is refused, and so is who may not serve', () => {
  const id = save()
  expect(() => save({ name: '  ' })).toThrow('Nama calon penghuni wajib diisi')
  expect(() => save({ source: 'RADIO' })).toThrow('Sumber tidak dikenal')
  expect(() => app.core.prospects.setStatus(id, 'HILANG')).toThrow('Status calon tidak dikenal')
  // A known status gets past the first check, so it is the lookup of the row that fails here.
  expect(() => app.core.prospects.setStatus('gone', 'BATAL')).toThrow(
    'Calon penghuni tidak ditemukan',
  )
  signInAs(app, addStaff(app, 'GUDANG'))
  expect(() => save({ name: 'Tono' })).toThrow('Anda tidak memiliki akses')
  expect(() => app.core.prospects.setStatus(id, 'BATAL')).toThrow('Anda tidak memiliki akses')
  // Reading stays open to this role; canChange tells the screen that changes would be refused.
  expect(app.core.prospects.list()).toMatchObject({ canChange: false, rows: [{ name: 'Dewi' }] })
})

test('a prospect follows their booking and their lease', () => {
  const room = addRoom(app)
  const [booking, lease] = [addLease(app, room), addLease(app, room)]
  const [booked, direct, dropped] = [save(), save(), save()]
  const statuses = () => [booked, direct, dropped].map((id) => stored(id).status)
  prospectBooked(app.db, booked, booking)
  // This prospect keeps the lease id after dropping out, which matters below when somebody else
  // moves in on the same lease.
  prospectBooked(app.db, dropped, lease)
  prospectDroppedOut(app.db, lease)
  expect(statuses()).toEqual(['DIPESAN', 'BARU', 'BATAL'])
  // The booking has become a lease, and another prospect moved in without one.
  prospectMovedIn(app.db, null, booking)
  prospectMovedIn(app.db, direct, lease)
  // Moving in carries along only those still DIPESAN on that lease, so the dropped one stays BATAL
  // although the lease is the same.
  expect(statuses()).toEqual(['MASUK', 'MASUK', 'BATAL'])
  expect([stored(booked).lease_id, stored(direct).lease_id]).toEqual([booking, lease])
})

// From 1 April, seven days reach 8 April: a plan for the 20th is later and wins, one for the 5th
// is earlier and doesn't shorten the hold. Without a plan only the days count, here three.
test.each([
  ['2026-04-20', 7, '2026-04-20'],
  ['2026-04-05', 7, '2026-04-08'],
  [null, 3, '2026-04-04'],
])('with the plan %s and %i days a room is held until %s', (moveInPlan, bookingDays, until) => {
  setAppClock(() => new Date('2026-04-01T03:00:00Z'))
  saveKosSettings(app.app.store(), { bookingDays })
  const room = addRoom(app)
  expect(bookingStart(app.app.store(), room, save({ phone: '0812', moveInPlan }))).toEqual({
    name: 'Dewi',
    phone: '0812',
    bookedUntil: until,
  })
})

test('only rooms that are or will be empty are offered, named apart', () => {
  const offered = () => app.core.prospects.vacantRooms().map(({ name }) => name)
  addRoom(app, { code: '102', status: 'AKAN_KOSONG' })
  addRoom(app, { code: '101', status: 'KOSONG' })
  addRoom(app, { code: '103', status: 'DIPESAN' })
  // Sorted by code, not by when they were added; the booked room 103 is left out.
  expect(offered()).toEqual(['101', '102'])
  addRoom(app, { code: '101', location_id: addLocation(app, { name: 'Melati 2' }), floor: 3 })
  // With rooms in two locations every name carries its location, even 102, whose code occurs once.
  expect(offered()).toEqual(['101 · Toko Utama', '102 · Toko Utama', '101 · Melati 2'])
})
