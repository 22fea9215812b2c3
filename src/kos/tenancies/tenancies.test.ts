/*
 * Checks who counts as living in a room when leases overlap, run out, are settled or are renewed.
 * Each test starts on 2026-01-01 with one empty room, signs leases there, and then moves the clock
 * to ask again. The clock is global, so `livesOn` leaves its day in force for whatever is read
 * after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { whoLivesHere } from '../../../test/who-lives-here'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import type { Day } from '../../values/days'
import { createLease } from '../leases/create-lease'
import { validateRenewal } from '../leases/renew-lease'
import { validateMoveOutFinish } from '../move-out/finish-move-out'
import { currentOccupants } from '../parcels/recipients'
import { listTenants } from '../tenants/tenant-search'
import { leasesOfTenancy, sameInTenancy } from './same-tenancy'

let app: TestApp
let unitId: string

beforeEach(async () => {
  atDay('2026-01-01')
  app = await testStore()
  unitId = addRoom(app, { code: 'A1' })
})
afterEach(() => setAppClock(undefined))

/**
 * 03:00 UTC falls on the same calendar date in UTC and everywhere east of it.
 */
const atDay = (day: Day) => setAppClock(() => new Date(`${day}T03:00:00.000Z`))
const store = () => app.app.store()

const let1 = (name: string, startOn: Day, phone: string) =>
  createLease(store(), newLease(unitId, { name, phone, startOn, periodMonths: 1 })).leaseId

/**
 * Writes the end straight into the row, so a test can pick any last day without going through a
 * move-out.
 */
const settle = (leaseId: string, move_out_on: Day) =>
  updateRow(app.db, 'kos_leases', { status: 'SELESAI', move_out_on }, 'id = ?', [leaseId])

/** With the status of the room. */
function livesOn(day: Day) {
  atDay(day)
  return [...whoLivesHere(app), findRow(app.db, 'kos_units', unitId)?.status]
}

test('whoever is past the last day has the room until somebody else moves in', () => {
  let1('Sari', '2026-01-01', '0811')
  const budi = let1('Budi', '2026-02-02', '0812')
  expect(livesOn('2026-01-31')).toEqual(['A1 Sari', 'AKAN_KOSONG'])
  // Sari's month ended on 01-31, but Budi starts only on 02-02, so on 02-01 nobody has taken her
  // place yet.
  expect(livesOn('2026-02-01')).toEqual(['A1 Sari', 'AKAN_KOSONG'])
  expect(livesOn('2026-02-02')).toEqual(['A1 Budi', 'AKAN_KOSONG'])
  expect(listTenants(store()).map(({ name, roomCode }) => [name, roomCode])).toEqual([
    ['Budi', 'A1'],
    ['Sari', null],
  ])
  settle(budi, '2026-02-20')
  // Budi did live there, so his settled lease still counts as newer than Sari's and she does not
  // come back.
  expect(livesOn('2026-02-21')).toEqual(['KOSONG'])
})

test('a lease settled on its first day moves nobody out', () => {
  let1('Sari', '2026-01-01', '0811')
  // Last day and first day are both 02-02, and a settled lease counts as a move-in only if it ends
  // after it starts.
  settle(let1('Budi', '2026-02-02', '0812'), '2026-02-02')
  expect(livesOn('2026-02-10')).toContain('A1 Sari')
})

test('whoever was settled before the first day has not moved in, whatever day they meant to leave', () => {
  let1('Sari', '2026-01-01', '0811')
  const budi = let1('Budi', '2026-02-02', '0812')
  app.core.leases.giveNotice(budi, '2026-02-20')
  // The clock still stands at 2026-01-01, a month before Budi's first day. If the planned 02-20
  // remained his last day, he would count as having moved in and Sari would be gone on 02-10.
  const { choices } = app.core.moveOuts.start(budi)
  app.core.moveOuts.save(budi, choices, 'CASH')
  validateMoveOutFinish(store(), budi, { refundMethod: 'CASH', roomAfter: 'KOSONG' })
  expect(livesOn('2026-02-10')).toContain('A1 Sari')
})

test('leases that renew one another are one tenancy, with its people', () => {
  const first = let1('Sari', '2026-01-01', '0811')
  const renew = (id: string) => validateRenewal(store(), id, { months: 1, depositTopUpIdr: 0 })
  const second = renew(first).leaseId
  const third = renew(second).leaseId
  const budi = let1('Budi', '2026-04-01', '0812')
  const idsOf = (id: string) => leasesOfTenancy(app.db, id).map((lease) => lease.id)
  for (const id of [first, second, third]) {
    // Whichever lease of the chain is asked about, the whole chain comes back, oldest first.
    expect(idsOf(id)).toEqual([first, second, third])
  }
  // Budi's lease follows the third one in the same room, but it renews nothing and so stands
  // alone.
  expect(idsOf(budi)).toEqual([budi])
  expect(livesOn('2026-02-01')).toContain('A1 Sari')
  const [sari] = currentOccupants(app.db)
  const placesSince = (day: Day) =>
    sameInTenancy(app.db, 'kos_lease_occupants', [sari!.id], day)
      .get(sari!.id)!
      .map((id) => findRow(app.db, 'kos_lease_occupants', id)?.lease_id)
  // Newest first here. The first lease ran through 01-31, so it is still included from that day
  // and drops out one day later.
  expect(placesSince('2026-01-31')).toEqual([third, second, first])
  expect(placesSince('2026-02-01')).toEqual([third, second])
})
