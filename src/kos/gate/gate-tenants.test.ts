/*
 * Checks against a test store who is listed as living in the building on one fixed day, 5 March
 * 2027, and which vehicles are listed with them. The tests move people in through one helper,
 * change single rows where a case needs it, and then read the list.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { listGateTenants } from './gate-tenants'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
  setAppClock(() => new Date('2027-03-05T10:00:00Z'))
})
afterEach(() => setAppClock(undefined))

function moveIn(unitId: string, name: string, more: { nickname?: string; toOn?: string } = {}) {
  const leaseId = addLease(app, unitId, {}, { name, ...more })
  const customerId = findRow(app.db, 'kos_leases', leaseId)!.customer_id as string
  insertLeaseOccupant(app.db, { leaseId, customerId, role: 'PENANGGUNG', fromOn: '2027-01-01' })
  // Sets the last day directly on the row, and null where the case names none, so that the
  // occupant stays open-ended.
  app.db.execute('UPDATE kos_lease_occupants SET to_on = ? WHERE lease_id = ?', [
    more.toOn ?? null,
    leaseId,
  ])
  return leaseId
}

const listed = () =>
  listGateTenants(app.app.store()).map(({ unitCode, displayName }) => `${unitCode} ${displayName}`)

test('lists who lives here now, as the house knows them, by floor and room', () => {
  moveIn(addRoom(app, { code: '10', floor: 1 }), 'Budi Santoso', { toOn: '2027-03-05' })
  moveIn(addRoom(app, { code: '9', floor: null }), ' Siti Aminah', { nickname: ' ' })
  moveIn(addRoom(app, { code: '8', floor: 1 }), 'Rizky Pratama', { toOn: '2027-03-04' })
  moveIn(addRoom(app, { code: '1', floor: 2 }), 'Wulan Safitri', { nickname: 'Ulan' })
  const ended = moveIn(addRoom(app, { code: '2', floor: 2 }), 'Andi Saputra')
  app.db.execute("UPDATE kos_leases SET status = 'SELESAI' WHERE id = ?", [ended])
  // Room 9 has no floor and counts as floor 1, where its shorter code puts it before 10. Room 10
  // is listed on its tenant's last day, room 8 a day after it is not, and room 2 drops out with
  // its ended lease. A blank nickname gives way to the first word of the trimmed name.
  expect(listed()).toEqual(['9 Siti', '10 Budi', '1 Ulan'])
})

test.each([
  [{}, true],
  [{ to_on: '2027-03-31' }, true], // leaves later
  [{ to_on: '2027-03-05' }, true], // its last day
  [{ to_on: '2027-03-04' }, false],
  [{ plate: null }, false],
])('knows a vehicle with %o: %s', (vehicle, known) => {
  const lease_id = moveIn(addRoom(app), 'Budi Santoso')
  // The case is spread last, so that its null can replace the plate.
  insertRow(app.db, 'kos_lease_vehicles', { ...newRow(), lease_id, plate: 'D 4821 KQ', ...vehicle })
  const [tenant] = listGateTenants(app.app.store())
  // The tenant is listed either way, with an empty list where the vehicle does not count.
  expect(tenant!.vehicles.map(({ plate }) => plate)).toEqual(known ? ['D 4821 KQ'] : [])
})
