/*
 * Tests where people and vehicles are taken to be after taps, corrections, lease renewals and
 * clocks that disagree. All tests share one clock, set to 10:00 UTC on 5 March 2027 before each
 * and moved by `setClock` and `wait`, also backwards to imitate a phone that is behind. `house`
 * gives a store with one tenant, whose `tap` writes and whose `presence` reads at the time the
 * clock shows just then. The order of waits and calls is therefore part of what is tested.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import { updateSyncSettings } from '../../store/sync-settings'
import { gatePostLocationId } from '../settings/gate-config'
import {
  cancelGateEvent,
  flipGateEvent,
  markGateEventAway,
  setGateEventVehicle,
} from './gate-corrections'
import { recordTenantMovement } from './gate-movements'
import { gatePresenceAt, vehiclePresenceAt } from './gate-presence'
import { listGateTenants } from './gate-tenants'

/**
 * Milliseconds. The clock function reads this variable at each call, so changing it is enough to
 * move the time.
 */
let now = 0
const setClock = (time: string) => {
  now = Date.parse(time)
}
const wait = (minutes: number) => {
  now += minutes * 60_000
}

beforeEach(() => {
  setClock('2027-03-05T10:00:00Z')
  setAppClock(() => new Date(now))
})
afterEach(() => setAppClock(undefined))

/**
 * In minutes, as `wait` takes them.
 */
const DAY = 24 * 60

async function house(vehicles = 0) {
  const app = await testStore()
  const tenant = addGateTenant(app, '101', { vehicles })
  const store = app.app.store()
  const { occupantId, locationId } = tenant
  return {
    ...tenant,
    app,
    store,
    // Gives no direction, so each tap records the one that follows from the presence.
    tap: () => recordTenantMovement(store, { occupantId }),
    // Reads the book anew each time; undefined for somebody without a standing movement.
    presence: () => gatePresenceAt(app.db, locationId).people.get(occupantId),
  }
}

test('after a tap that was taken back people are where they were, however long ago they left', async () => {
  const { store, tap, presence } = await house()
  const left = tap()
  markGateEventAway(store, left.eventId, '2027-03-20')
  // It is now 17 March; the later waits lead to 19 and then 23 March.
  wait(12 * DAY)
  const away = { status: 'PULANG_KAMPUNG', eventId: left.eventId, awayUntil: '2027-03-20' }
  expect(presence()).toMatchObject(away)
  const back = tap()
  expect(back.direction).toBe('MASUK')
  expect(presence()).toMatchObject({ status: 'DI_DALAM', since: back.time })
  // With the entry gone, the exit of twelve days ago is the last movement again, away day
  // included.
  cancelGateEvent(store, back.eventId)
  expect(presence()).toMatchObject(away)
  wait(2 * DAY)
  expect(presence()).toMatchObject(away)
  // 23 March lies past the away day, so the same exit now reads as merely out.
  wait(4 * DAY)
  expect(presence()).toMatchObject({ status: 'DI_LUAR', awayUntil: null })
  cancelGateEvent(store, left.eventId)
  // With no movement left there is no presence at all, which differs from being inside or out.
  expect(presence()).toBeUndefined()
})

// Entries are twins only when their devices differ and they lie close together: 90 seconds count
// once, 121 twice. Two missing device codes are equal, so ten seconds apart still count as two.
test.each([
  { seconds: 90, devices: ['A', 'B'], counted: 1 },
  { seconds: 121, devices: ['A', 'B'], counted: 2 },
  { seconds: 10, devices: ['A', 'A'], counted: 2 },
  { seconds: 10, devices: [null, null], counted: 2 },
])('two entries after $seconds s by $devices count as $counted', async (twins) => {
  const { app, tap, presence, occupantId, locationId, store } = await house()
  tap()
  const entries = twins.devices.map((deviceCode, index) => {
    // Set before the tap, because `insertGateEvent` stamps each row with the device code of that
    // moment.
    updateSyncSettings(app.db, { enabled: deviceCode !== null, deviceCode })
    // The first entry doesn't wait; the second waits 90 / 60 = 1.5 minutes in the first case.
    wait((index * twins.seconds) / 60)
    return recordTenantMovement(store, { occupantId, direction: 'MASUK' })
  })
  // Of twins the first entry remains the last movement, at index 0; otherwise it is the second, at
  // index 1.
  expect(presence()?.eventId).toBe(entries[twins.counted - 1]!.eventId)
  expect(gatePresenceAt(app.db, locationId).today).toEqual({ keluar: 1, masuk: twins.counted })
})

test('an entry of a phone whose clock is ahead waits for its time', async () => {
  const { tap, presence } = await house()
  wait(6)
  // Recorded at 10:06. Read at 10:00 it lies six minutes ahead and is left out; at 10:01 it lies
  // five ahead and counts.
  tap()
  wait(-6)
  expect(presence()).toBeUndefined()
  wait(1)
  expect(presence()).toMatchObject({ status: 'DI_LUAR' })
})

test('corrections hold, however far behind the clock was that made them', async () => {
  const { store, tap, presence } = await house()
  const { eventId } = tap()
  // The correction is written at 06:00 for a movement of 10:00 and sorts before it. It holds
  // because `applyGateFixes` gathers all movements before it applies any correction.
  wait(-4 * 60)
  markGateEventAway(store, eventId, '2027-03-12')
  const away = { status: 'PULANG_KAMPUNG', awayUntil: '2027-03-12' }
  wait(4 * 60 + 1)
  expect(presence()).toMatchObject(away)
  wait(DAY)
  expect(presence()).toMatchObject(away)
  const back = tap()
  // The cancellation bears a time on 4 March, before even the first exit, and must still take away
  // the entry of 6 March.
  wait(-2 * DAY)
  cancelGateEvent(store, back.eventId)
  wait(2 * DAY)
  expect(presence()).toMatchObject(away)
})

test('choosing the vehicle of a movement keeps all else of it', async () => {
  const { store, tap, presence, vehicleIds } = await house(1)
  const { eventId } = tap()
  markGateEventAway(store, eventId, '2027-03-08')
  // Kept for comparison: only the event id and the vehicle may change, while `since` stays at
  // 10:00 although the choice is made at 10:30.
  const before = presence()
  wait(30)
  const newId = setGateEventVehicle(store, eventId, vehicleIds[0])
  expect(presence()).toEqual({ ...before, eventId: newId, vehicleId: vehicleIds[0] })
  flipGateEvent(store, newId)
  expect(presence()).toMatchObject({ status: 'DI_DALAM', since: before?.since })
  // The choice of a vehicle cancelled the first record, so its old id can't be used again.
  expect(() => setGateEventVehicle(store, eventId)).toThrow('Catatan ini sudah dibatalkan')
})

test('a vehicle is where its last driver took it', async () => {
  const { app, store, tap, vehicleIds, locationId, occupantId } = await house(2)
  const replaced = setGateEventVehicle(store, tap().eventId, vehicleIds[1])
  expect(vehiclePresenceAt(app.db, locationId, vehicleIds[1]!)).toMatchObject({
    status: 'DI_LUAR',
    eventId: replaced,
    occupantId,
  })
  // The other vehicle has no movement and therefore no key in the map.
  expect([...gatePresenceAt(app.db, locationId).vehicles.keys()]).toEqual([vehicleIds[1]])
})

test('with a renewed lease people live here once, and stay where they are', async () => {
  const app = await testStore()
  const { core, db } = app
  const vehicles = [{ feeCode: null, plate: 'D 1', kind: 'MOTOR', note: null }]
  const input = newLease(addRoom(app), { startOn: '2027-03-01', periodMonths: 1, vehicles })
  const { leaseId } = core.leases.create(input)
  const locationId = gatePostLocationId(db)
  core.gate.saveSettings({ enabled: true }, locationId)
  // Looks the tenant up at each call, as the occupant changes with the lease in force, and checks
  // on the way that there is just one.
  const only = () => {
    const tenants = listGateTenants(app.app.store())
    expect(tenants).toHaveLength(1)
    return tenants[0]!
  }
  const { occupantId, vehicles: parked } = only()
  const { eventId } = core.gatePost.recordMovement({ occupantId })
  const outId = core.gatePost.setVehicle(eventId, parked[0]!.vehicleId)
  core.leases.renew(leaseId, { months: 1, depositTopUpIdr: 0 })
  // The renewed lease hasn't begun on 5 March, so the occupant is still the first.
  expect(only().occupantId).toBe(occupantId)

  setClock('2027-04-02T10:00:00Z')
  const renewed = only()
  // Another occupant id for the same person: the exit recorded in March must be found under it,
  // and likewise for the vehicle.
  expect(renewed.occupantId).not.toBe(occupantId)
  const presence = gatePresenceAt(db, locationId)
  const out = { status: 'DI_LUAR', eventId: outId }
  expect(presence.people.get(renewed.occupantId)).toMatchObject(out)
  expect(presence.vehicles.get(renewed.vehicles[0]!.vehicleId)).toMatchObject(out)
  const { direction } = core.gatePost.recordMovement({ occupantId: renewed.occupantId })
  // Had the renewal hidden the exit, this tap would have been a second KELUAR.
  expect(direction).toBe('MASUK')

  // Renewed on the first day of the next lease, after people have passed.
  setClock('2027-05-01T10:00:00Z')
  core.gatePost.recordMovement({ occupantId: only().occupantId })
  // The lease to renew is now that of the present occupant, no longer `leaseId`.
  const { lease_id } = findRow(db, 'kos_lease_occupants', only().occupantId)!
  core.leases.renew(lease_id!, { months: 1, depositTopUpIdr: 0 })
  // The exit came before the renewal on the same day and must still count exactly once.
  expect(gatePresenceAt(db, locationId).today).toEqual({ keluar: 1, masuk: 0 })
  core.gatePost.recordMovement({ occupantId: only().occupantId })
  expect(gatePresenceAt(db, locationId).today).toEqual({ keluar: 1, masuk: 1 })
})

test('who rents two rooms may take the motorbike of either', async () => {
  const { app, store, tap, locationId, vehicleIds, occupantId, leaseId } = await house(1)
  const second = addGateTenant(app, '102', { vehicles: 1 })
  const { customer_id } = findRow(app.db, 'kos_leases', leaseId)!
  // Makes one person of the two tenants: `1 = 1` gives every lease and every occupant the same
  // customer.
  for (const table of ['kos_leases', 'kos_lease_occupants'] as const) {
    updateRow(app.db, table, { customer_id }, '1 = 1', [])
  }
  const both = [...vehicleIds, ...second.vehicleIds]
  tap()
  const { last } = app.core.gatePost.tenant(occupantId)
  expect(last?.vehicles.map(({ vehicleId }) => vehicleId)).toEqual(both)
  // Tapped for the second room. The id is replaced in each round below, since a choice of vehicle
  // cancels the record it is made on and returns a new one.
  let { eventId } = recordTenantMovement(store, { occupantId: second.occupantId })
  for (const id of both) {
    eventId = setGateEventVehicle(store, eventId, id)
    const people = gatePresenceAt(app.db, locationId).people
    expect(people.get(second.occupantId)?.vehicleId).toBe(id)
  }
})
