/*
 * Checks the rules for free rooms from the inside out: first the day on which leases leave a room
 * free, then whether a room is offered for its status and leases, and last the whole snapshot with
 * its counts and order. The functions get plain objects and a fixed day, so no database or clock
 * is needed.
 */
import { expect, test } from 'vitest'
import { moduleCatalog } from '../../catalog/module-catalog'
import {
  type OpenLease,
  type VacancyRoom,
  vacancyFreeFrom,
  vacancySnapshot,
  vacancyStateOf,
} from './vacancy-snapshot'

const settings = moduleCatalog.kos.vacancyDefaults
const today = '2026-03-01'

const lease = (
  start_on: string | null,
  end_on: string | null,
  status: OpenLease['status'] = 'AKTIF',
): OpenLease => ({
  status,
  start_on,
  end_on,
  move_out_on: null,
})
/**
 * There is no end_on here, so the move-out day alone tells when the room comes free, and null
 * leaves that open.
 */
const leaving = (move_out_on: string | null): OpenLease => ({
  ...lease('2026-01-01', null, 'AKAN_KELUAR'),
  move_out_on,
})

// In the case of one right after the other, the January lease moves the free day to 1 April, just
// when the next begins, and that one moves it on to 1 July. If the next begins on 2 April, the
// room is free for a day and the answer stays 1 April.
test.each([
  ['nobody', [], '2026-03-01'],
  ['one lease', [lease('2026-01-01', '2026-03-31')], '2026-04-01'],
  ['no end', [lease('2026-01-01', null)], null],
  ['an end before today', [lease('2026-01-01', '2026-02-20')], '2026-03-01'],
  [
    'one right after the other',
    [lease('2026-04-01', '2026-06-30'), lease('2026-01-01', '2026-03-31')],
    '2026-07-01',
  ],
  [
    'a free day between two',
    [lease('2026-01-01', '2026-03-31'), lease('2026-04-02', '2026-06-30')],
    '2026-04-01',
  ],
  ['an unknown start', [lease(null, '2026-03-31')], '2026-04-01'],
])('with %s a room is free from then on', (_case, leases, day) =>
  expect(vacancyFreeFrom(leases, today)).toBe(day),
)

// The third value is show_soon. In the renewed case the second lease would start on 1 April but
// has a move-out day of 10 March, before its own start, so it does not count as one to come.
test.each([
  ['KOSONG', [], true, { state: 'KOSONG', from: null }],
  ['KOSONG', [lease('2026-04-01', null, 'DIPESAN')], true, null],
  ['AKAN_KOSONG', [leaving('2026-03-10')], true, { state: 'SEGERA', from: '2026-03-11' }],
  ['AKAN_KOSONG', [leaving('2026-03-10')], false, null],
  ['AKAN_KOSONG', [leaving('2026-03-10'), lease('2026-03-15', null, 'DIPESAN')], true, null],
  // Signed for, but a day after the room is free.
  ['AKAN_KOSONG', [leaving('2026-03-10'), lease('2026-03-12', '2026-06-11')], true, null],
  [
    'AKAN_KOSONG',
    [leaving('2026-03-10'), { ...leaving('2026-03-10'), start_on: '2026-04-01' }], // renewed before
    true,
    { state: 'SEGERA', from: '2026-03-11' },
  ],
  ['AKAN_KOSONG', [leaving(null)], true, null],
  ['AKAN_KOSONG', [leaving('2026-02-28')], true, null], // still there, past the last day
  ['TERISI', [lease('2026-01-01', '2026-03-10')], true, null],
  ['PERBAIKAN', [], true, null],
])('a room that is %s with %j is offered as %4$j', (status, leases, show_soon, offered) =>
  expect(vacancyStateOf({ status, leases }, { show_soon }, today)).toEqual(offered),
)

const standard = { id: 't1', name: 'Standar', isActive: true, monthlyIdr: 900_000, photoIds: ['p'] }
const old = { ...standard, id: 't2', name: 'Lama', isActive: false }
const room = (code: string, status: string, more: Partial<VacancyRoom> = {}): VacancyRoom => ({
  id: code,
  code,
  floor: 1,
  typeId: 't1',
  status,
  leases: [],
  ...more,
})
/**
 * The rooms are out of order on purpose, so that the expected codes prove the sorting. A4 has the
 * inactive type t2.
 */
const rooms = [
  room('B1', 'KOSONG', { floor: 2 }),
  room('A10', 'KOSONG'),
  room('A2', 'AKAN_KOSONG', { leases: [leaving('2026-03-10')] }),
  room('A3', 'TERISI'),
  room('A4', 'KOSONG', { typeId: 't2' }),
  room('A5', 'NONAKTIF'),
  room('A6', 'KOSONG'),
]

test('the page lists what can be had, floor by floor, and counts by type', () => {
  const shown = { ...settings, hidden_unit_ids: ['A6'], show_occupancy: true }
  const snapshot = vacancySnapshot(shown, today, [standard, old], rooms)
  // A6 is hidden and A5 is NONAKTIF, which leaves five rooms. B1 and A10 are free in t1 and A2
  // will be soon; A4 adds to the totals but not to a type, so now is 3 there and 2 here. A2 and A3
  // are the two occupied ones.
  expect(snapshot).toMatchObject({
    visible: true,
    types: [{ id: 't1', name: 'Standar', price: 900_000, now: 2, soon: 1, photos: ['p'] }],
    totals: { now: 3, soon: 1 },
    occupancy: { occupied: 2, total: 5 },
  })
  // A2 stands before A10 because the numbers in codes count as numbers, and B1 comes last for
  // being on floor 2.
  expect(snapshot.rooms?.map(({ code }) => code)).toEqual(['A2', 'A4', 'A10', 'B1'])

  const brief = { ...settings, show_codes: false, show_price: false, show_soon: false }
  // A6 is not hidden this time, so three rooms are free now. A2 is no longer offered, as show_soon
  // is off.
  expect(vacancySnapshot(brief, today, [standard], rooms)).toMatchObject({
    rooms: [],
    types: [{ price: null, now: 3, soon: 0 }],
    occupancy: null,
  })
})

test('without a price, or switched off, there is no page', () => {
  const free = { ...standard, monthlyIdr: 0 }
  const priceless = { ...settings, show_price: false }
  // The inactive type still has a price, but only active types can bring the page up.
  expect(vacancySnapshot(priceless, today, [free, old], rooms).reason).toBe('NO_PRICE')
  const off = { ...settings, enabled: false }
  // The price is missing here too; OFF wins because that check comes first.
  expect(vacancySnapshot(off, today, [free], rooms)).toEqual({ visible: false, reason: 'OFF' })
})
