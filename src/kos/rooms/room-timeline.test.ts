/*
 * Checks which bars the room timeline draws, where they are cut and which pages it offers. Each
 * test gets a new store and a clock set to one day, since the timeline takes its today from the
 * store. Most bars are compared by room, first day and last day, both inclusive.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { addDays } from '../../values/days'
import { timelinePages } from './room-timeline'

let app: TestApp
const today = '2026-03-05'

beforeEach(async () => {
  // Five in the morning UTC is the same date in all of Indonesia's time zones.
  setAppClock(() => new Date(`${today}T05:00:00Z`))
  app = await testStore()
})
afterEach(() => setAppClock(undefined))

test('leases and bookings lie in their rooms, cut to the days shown', () => {
  const type_id = addRoomType(app)
  // Room 10 is added before room 2, so neither the order of adding nor plain text order gives the
  // expected rows.
  const [ten, two] = ['10', '2'].map((code) => addRoom(app, { code, type_id }))
  addRoom(app, { code: '3', status: 'NONAKTIF' })
  const gone = addRoom(app, { code: '4', deleted_at: today })
  addLease(app, gone)
  addLease(app, two!, { start_on: '2026-02-01', end_on: '2027-01-31' }, { nickname: 'Sa' })
  // The move-out date goes before end_on, so this bar stops on 6 March and not at the end of
  // December.
  const leaving = { status: 'AKAN_KELUAR', start_on: '2025-01-01', move_out_on: '2026-03-06' }
  addLease(app, ten!, { ...leaving, end_on: '2026-12-31' })
  addLease(app, ten!, { status: 'DIPESAN', start_on: '2026-03-09' })
  addLease(app, ten!, { status: 'DIPESAN', start_on: '2026-03-12' }) // after the last day
  addLease(app, ten!, { status: 'SELESAI', start_on: '2026-03-05' })
  // Seven days from 5 March end on 11 March, the last day a bar can reach.
  const { firstDay, rows, stays } = app.core.rooms.timeline(null, 7)
  expect(firstDay).toBe(today)
  expect(rows.map(({ code, typeName }) => `${code} ${typeName}`)).toEqual([
    '2 Standar',
    '10 Standar',
  ])
  const bars = stays.map(({ rowId, from, to, status }) => [rowId, from, to, status])
  // The query sets no order for stays, so the length and the unordered match together pin down the
  // exact set.
  expect(bars).toHaveLength(3)
  expect(bars).toEqual(
    expect.arrayContaining([
      [two, today, '2026-03-11', 'CHECKED_IN'],
      [ten, today, '2026-03-06', 'CHECKED_OUT'],
      [ten, '2026-03-09', '2026-03-11', 'BOOKED'],
    ]),
  )
  const names = () => new Set(app.core.rooms.timeline(null, 7).stays.map(({ label }) => label))
  expect(names()).toEqual(new Set(['Sari Wijaya']))
  signInAs(app, addStaff(app, 'PETUGAS'))
  // Without the right to full names a label is the nickname, or else the first word of the name.
  expect(names()).toEqual(new Set(['Sa', 'Sari']))
})

test('whoever still lives in a room after the last day is there until today', () => {
  const unitId = addRoom(app)
  const over = { start_on: '2025-03-01', end_on: '2026-02-28' }
  const leaseId = addLease(app, unitId, over)
  const bar = (from: string | null) => {
    const { stays } = app.core.rooms.timeline(from, 7)
    return stays.filter(({ id }) => id === leaseId).map((stay) => [stay.from, stay.to])
  }
  // The lease ended on 28 February but nobody followed, so it lasts until 5 March. The page from
  // 26 February cuts it at its own last day, 4 March, and the page from 6 March begins too late
  // for it.
  expect([bar(null), bar('2026-02-26'), bar('2026-03-06')]).toEqual([
    [[today, today]],
    [['2026-02-26', '2026-03-04']],
    [],
  ])
  // Once somebody else has moved in, the old lease falls back to its own end, 28 February.
  addLease(app, unitId, { start_on: '2026-03-03' })
  expect([bar(null), bar('2026-02-26')]).toEqual([[], [['2026-02-26', '2026-02-28']]])
})

test('its pages go from one before today to sixty days ahead', () => {
  expect(timelinePages(today, 7, today)).toEqual({ previous: '2026-02-26', next: '2026-03-12' })
  expect(timelinePages('2026-02-26', 7, today).previous).toBeNull()
  // 53 and 7 make exactly 60 days, which is still allowed; 56 and 7 make 63.
  expect(timelinePages(addDays(today, 53), 7, today).next).toBe(addDays(today, 60))
  expect(timelinePages(addDays(today, 56), 7, today).next).toBeNull()
})
