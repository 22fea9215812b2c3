/*
 * Checks what a scanned sticker answers at the guard post, using one tenant with one vehicle and a
 * clock the tests move by hand. Each test scans, changes the card, the movements or the time, and
 * scans again. The expected answers pin down the limits for double scans, replaced stickers and
 * the last day of a vehicle.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import type { RowChanges } from '../../db/schema/tables'
import { cancelGateEvent } from '../gate/gate-corrections'
import { insertGateEvent } from '../gate/gate-events'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { issueStickerCard } from './sticker-cards'

let app: TestApp
let house: ReturnType<typeof addGateTenant>
let cardId: string
/**
 * The clock reads this variable at each call, so assigning it moves the time for the app as well.
 */
let now = ''
const code = 'DK1.aB3_-xYzQw9LmNoP'

beforeEach(async () => {
  app = await testStore()
  now = '2027-03-05T10:00:00Z'
  setAppClock(() => new Date(now))
  house = addGateTenant(app, '101', { vehicles: 1 })
  cardId = issueStickerCard(app.app.store(), house.vehicleIds[0]!)
  // The issued code is random; a fixed one lets the tests scan a known text.
  change({ code })
})
afterEach(() => setAppClock(undefined))

const scan = (text = code) => app.core.gateStickers.lookupScan(text)
const change = (changes: RowChanges<'kos_gate_cards'>) =>
  updateRow(app.db, 'kos_gate_cards', changes, 'id = ?', [cardId])

function pass(direction: 'KELUAR' | 'MASUK') {
  const { locationId: location_id, vehicleIds } = house
  return insertGateEvent(app.app.store(), {
    location_id,
    direction,
    subject: 'KENDARAAN',
    vehicle_id: vehicleIds[0]!,
    card_id: cardId,
    via: 'STIKER',
    happened_at: new Date(now).toISOString(),
  })
}

test('a sticker tells the vehicle, its room, who may drive it and where it goes next', () => {
  expect(scan(` ${code}\r\n`)).toMatchObject({
    result: 'OK',
    cardId,
    isOld: false,
    direction: 'KELUAR',
    unitCode: '101',
    vehicle: { plate: 'D 0 101' },
    tenants: [{ displayName: 'Sari' }],
  })
  // One character short fails the pattern, while the upper-case code further down fits it but
  // matches no row.
  expect(scan(code.slice(0, -1))).toEqual({ result: 'BUKAN_KARTU' })
  expect(scan('https://dravio.example')).toEqual({ result: 'BUKAN_KARTU' })
  expect(scan(code.toUpperCase())).toEqual({ result: 'TIDAK_DIKENAL' })
})

test('only a movement that stands makes the next scan a double one', () => {
  // A scan by itself records no movement, so the second one is still OK.
  scan()
  expect(scan()).toMatchObject({ result: 'OK' })
  const eventId = pass('KELUAR')
  // 59 seconds after the movement is still double; the later check at exactly 60 seconds no longer
  // is.
  now = '2027-03-05T10:00:59Z'
  expect(scan()).toEqual({ result: 'DOBEL', cardId, lastAt: '2027-03-05T10:00:00.000Z' })
  cancelGateEvent(app.app.store(), eventId)
  expect(scan()).toMatchObject({ result: 'OK', direction: 'KELUAR' })
  pass('KELUAR')
  now = '2027-03-05T10:01:59Z'
  expect(scan()).toMatchObject({ result: 'OK', direction: 'MASUK' })
})

test.each([
  ['KELUAR', 120, 'MASUK'],
  ['KELUAR', 30, 'KELUAR'], // still the same passage
  ['MASUK', 120, 'KELUAR'],
  ['MASUK', 30, 'MASUK'],
] as const)('whose only driver was tapped %s %i seconds ago goes %s', (tapped, seconds, next) => {
  const { occupantId, leaseId } = house
  const wait = (time: number) => {
    now = new Date(Date.parse(now) + time * 1000).toISOString()
  }
  // The vehicle first goes the opposite way, and ten minutes later its driver is tapped. The newer
  // tap should then outweigh the vehicle's own last movement, unless it is so fresh that the
  // driver is still passing.
  pass(tapped === 'KELUAR' ? 'MASUK' : 'KELUAR')
  wait(600)
  app.core.gatePost.recordMovement({ occupantId, direction: tapped })
  wait(seconds)
  expect(scan()).toMatchObject({ direction: next })
  // Of two people nobody knows who drives.
  const customerId = 'budi'
  // With a second possible driver the taps no longer count. The vehicle came in when the tap was
  // KELUAR, so its own state again gives KELUAR.
  insertLeaseOccupant(app.db, { leaseId, customerId, role: 'TAMBAHAN', fromOn: '2027-01-01' })
  expect(scan()).toMatchObject({ direction: tapped })
})

// The clock stands at 5 March 10:00, so the second time is exactly seven days back and already too
// old, while one second less still passes.
test.each([
  ['GANDA', '2027-02-26T10:00:01.000Z', { result: 'OK', isOld: true }],
  ['GANDA', '2027-02-26T10:00:00.000Z', { result: 'KARTU_DIGANTI' }],
  ['HILANG', '2027-03-05T09:00:00.000Z', { result: 'KARTU_DIGANTI' }],
  ['KELUAR_KOS', '2027-03-05T09:00:00.000Z', { result: 'SUDAH_KELUAR_KOS' }],
])('a sticker switched off as %s at %s', (revoke_reason, revoked_at, answer) => {
  change({ revoke_reason, revoked_at })
  expect(scan()).toMatchObject(answer)
})

test('who has left is not known, though nobody has switched the sticker off', () => {
  const end = (to_on: string) =>
    updateRow(app.db, 'kos_lease_vehicles', { to_on }, 'id = ?', [house.vehicleIds[0]!])
  // The last day itself still counts as parked.
  end('2027-03-05')
  expect(scan()).toMatchObject({ result: 'OK' })
  end('2027-03-04')
  expect(scan()).toEqual({ result: 'SUDAH_KELUAR_KOS', cardId })
  // A duplicate this fresh would pass, but without a parked vehicle behind it the answer is that
  // it was replaced.
  change({ revoke_reason: 'GANDA', revoked_at: '2027-03-05T09:00:00.000Z' })
  expect(scan()).toMatchObject({ result: 'KARTU_DIGANTI' })
})
