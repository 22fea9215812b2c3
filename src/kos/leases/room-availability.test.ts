/*
 * Checks when checkUnitFree lets somebody have a room and with which words it refuses. A table
 * puts one lease into a fresh room and asks for a stay from one day to another, where null means
 * an open end; a second test covers rooms that are out of use.
 */
import { expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { testStore } from '../../../test/store'
import type { NewRow } from '../../db/schema/tables'
import type { Day } from '../../values/days'
import { loadKosUnit } from '../rooms/room-records'
import { checkUnitFree } from './room-availability'

const lived = { status: 'AKTIF', start_on: '2027-01-05' }
/**
 * It has no last day, so it holds the room from 1 March on, even for a stay in September.
 */
const booked = { status: 'DIPESAN', start_on: '2027-03-01' }
const byOther = 'Kamar A1 sudah dipesan orang lain'

// Both ends of a stay count as lived in: with 4 July as the last day, a stay from the 4th is
// refused and one from the 5th is not. The day somebody moves out goes before the end of the
// contract. Rows without a refusal expect a free room.
test.each<[string, Partial<NewRow<'kos_leases'>>, [from: Day, to: Day | null], string?]>([
  ['an open-ended lease', lived, ['2028-01-01', null], 'Kamar A1 masih terisi'],
  ['a lease before it begins', lived, ['2026-12-05', '2027-01-04']],
  [
    'the last day',
    { ...lived, end_on: '2027-07-04' },
    ['2027-07-04', null],
    'Kamar A1 masih terisi sampai 4 Jul 2027',
  ],
  ['the day after', { ...lived, end_on: '2027-07-04' }, ['2027-07-05', null]],
  [
    'who leaves earlier',
    { ...lived, status: 'AKAN_KELUAR', end_on: '2027-07-04', move_out_on: '2027-02-10' },
    ['2027-02-11', null],
  ],
  ['a booking', booked, ['2027-03-01', null], byOther],
  ['a booking that may run late', booked, ['2027-09-01', '2027-09-30'], byOther],
  ['a short stay before a booking', booked, ['2027-01-01', '2027-02-28']],
  ['a lease that is over', { ...lived, status: 'SELESAI' }, ['2027-01-05', null]],
  ['a deleted lease', { ...lived, deleted_at: '2027-01-06' }, ['2027-01-05', null]],
])('%s says whether a room is free', async (_, lease, [from, to], refusal) => {
  const app = await testStore()
  const unitId = addRoom(app, { code: 'A1' })
  const leaseId = addLease(app, unitId, lease)
  const check = (exceptLeaseId?: string) => () =>
    checkUnitFree(app.db, loadKosUnit(app.db, unitId), { from, to, exceptLeaseId })
  if (refusal)
    expect(check()).toThrow(expect.objectContaining({ code: 'ROOM_TAKEN', message: refusal }))
  else check()()
  // Leaving out the room's only lease must free it in each case, as when a booking becomes a lease
  // and must not stand in its own way.
  check(leaseId)()
})

test('a room that is out of use is free for nobody', async () => {
  const app = await testStore()
  const stay = { from: '2027-01-01', to: null }
  // The room has no lease at all, so the refusal comes from its status alone.
  const check = (status: string) => () =>
    checkUnitFree(app.db, loadKosUnit(app.db, addRoom(app, { code: 'A1', status })), stay)
  expect(check('PERBAIKAN')).toThrow('Kamar A1 sedang perbaikan')
  expect(check('NONAKTIF')).toThrow('Kamar A1 sedang tidak dipakai')
})
