/*
 * Follows visitors of a room from arrival to exit through the gate's own calls, with the clock set
 * to local times of the house. Who is inside is read again after each step, since the answer
 * depends on the hour, on the stays noted for the room and on the lease that runs there. The later
 * tests hand the lease and night given for a group on to the guest form, to see that the stay
 * recorded from it settles the need.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import { closeRenewedLeases } from '../billing/renewed-leases'
import { cancelGateEvent, flipGateEvent } from './gate-corrections'
import type { GuestsInside } from './gate-visitors'

let app: TestApp
let room: ReturnType<typeof addGateTenant>

/** What the clocks of the house show. */
const setClock = (time: string) => setAppClock(() => new Date(`${time}+07:00`))

beforeEach(async () => {
  app = await testStore()
  setClock('2027-03-05T20:00')
  room = addGateTenant(app, '101')
})
afterEach(() => setAppClock(undefined))

const arrive = (guestCount = 2, name = '') =>
  app.core.gate.recordGuestArrival({ unitId: room.unitId, guestCount, name })
const inside = () => app.core.gate.guestsInside()

test('visitors leave once, also after days', () => {
  // A space and 61 letters come back as 60 letters: the name is trimmed before it is cut, or only
  // 59 would be left.
  const { eventId, message } = arrive(3, ` ${'n'.repeat(61)}`)
  expect(message).toBe('Tamu kamar 101 masuk 20.00')
  setClock('2027-03-09T08:00')
  // 20:00 at the house is 13:00 in UTC. Seen four days later, the text for people bears the date
  // as well.
  expect(inside()).toEqual([
    {
      eventId,
      unitCode: '101',
      since: '2027-03-05T13:00:00.000Z',
      sinceText: '5 Mar 20.00',
      guestName: 'n'.repeat(60),
      leaseId: room.leaseId,
      guestCount: 3,
      needsStay: false,
    },
  ])
  const exit = app.core.gate.recordGuestExit(eventId)
  expect(exit.message).toBe('Tamu kamar 101 pulang 08.00')
  // The exit takes room and number of guests over from the arrival it points to, as the caller
  // gives only the event id.
  expect(findRow(app.db, 'kos_gate_events', exit.eventId)).toMatchObject({
    guest_of_event_id: eventId,
    guest_count: 3,
    unit_id: room.unitId,
    direction: 'KELUAR',
  })
  expect(inside()).toEqual([])
  expect(() => app.core.gate.recordGuestExit(eventId)).toThrow('Tamu ini sudah pulang')
})

test.each([cancelGateEvent, flipGateEvent])(
  'after %o of their exit they can leave again',
  (fix) => {
    const { eventId } = arrive()
    // The exit is undone right after it was recorded, by a correction that refers to the exit and
    // not to the arrival.
    fix(app.app.store(), app.core.gate.recordGuestExit(eventId).eventId)
    expect(inside()).toMatchObject([{ eventId }])
    // Would be refused as already gone if the first exit still counted.
    app.core.gate.recordGuestExit(eventId)
    expect(inside()).toEqual([])
  },
)

// The need begins at 22:00 and ends at 04:00. At 01:00 on 6 March the night is still that of the
// 5th, so a stay from the 5th to the 6th covers it, while one that begins on the 6th does not. A
// cancelled stay covers nothing.
test.each([
  ['2027-03-05T21:59', undefined, false],
  ['2027-03-05T22:00', undefined, true],
  ['2027-03-06T03:59', undefined, true],
  ['2027-03-06T04:00', undefined, false],
  ['2027-03-06T01:00', { from_on: '2027-03-05', to_on: '2027-03-06' }, false],
  ['2027-03-06T01:00', { from_on: '2027-03-06', to_on: '2027-03-07' }, true],
  ['2027-03-06T01:00', { from_on: '2027-03-05', to_on: '2027-03-06', status: 'BATAL' }, true],
])('at %s with the stay %o visitors need one: %s', (time, stay, needsStay) => {
  arrive()
  if (stay) {
    const { unitId: unit_id } = room
    insertRow(app.db, 'kos_guest_stays', {
      ...newRow(),
      unit_id,
      number: 'T-0001',
      guest_name: 'Budi',
      ...stay,
    })
  }
  // Moved only after arrival and stay are in the book, since the need is worked out for the moment
  // of reading.
  setClock(time)
  expect(inside()).toMatchObject([{ needsStay }])
})

test('after midnight the guest is noted for the night that goes on', () => {
  arrive()
  setClock('2027-03-06T01:00')
  // The night comes with the group, because the calendar already says 6 March while the stay has
  // to begin on the 5th.
  const [{ leaseId, night }] = inside() as [GuestsInside]
  const { values } = app.core.guests.form(leaseId!, night)
  expect(values).toMatchObject({ fromOn: '2027-03-05', toOn: '2027-03-06' })
  app.core.guests.record({ ...values, leaseId: leaseId!, guestName: 'Budi' })
  expect(inside()).toMatchObject([{ needsStay: false }])
})

test('around a renewal the guest is noted with the lease that runs, and with none when the host left', () => {
  const { core, db } = app
  setClock('2027-03-31T21:00')
  const lease = newLease(addRoom(app, { code: '102' }), { startOn: '2027-03-01', periodMonths: 1 })
  const { leaseId } = core.leases.create(lease)
  core.gate.recordGuestArrival({ unitId: lease.unitId, guestCount: 1, name: '' })
  core.leases.renew(leaseId, { months: 1, depositTopUpIdr: 0 })
  // Renewed, but until the month is over the first lease is still the one that runs.
  expect(inside()).toMatchObject([{ leaseId }])
  setClock('2027-04-01T00:30')
  // The callback fails the test if it is called: closing this lease must go through without it.
  closeRenewedLeases(db, '2027-04-01', () => expect.unreachable())
  // At 00:30 on 1 April the night is still that of 31 March, though the stay is noted with the
  // lease that runs now.
  const [{ leaseId: runningId, night }] = inside() as [GuestsInside]
  const { values } = core.guests.form(runningId!, night)
  core.guests.record({ ...values, leaseId: runningId!, guestName: 'Budi' })
  expect(inside()).toMatchObject([{ needsStay: false }])
  updateRow(db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [runningId!])
  // The visitors stay listed after the host's lease has ended, so that they can still be let out,
  // but there is no lease left to note them with.
  expect(inside()).toMatchObject([{ leaseId: null }])
})

test('refuses visitors that nobody can have', () => {
  // One below and one above the range, and a number that is not whole.
  for (const count of [0, 21, 1.5]) expect(() => arrive(count)).toThrow('Jumlah tamu 1 sampai 20')
  const elsewhere = { unitId: 'gone', guestCount: 1, name: '' }
  expect(() => app.core.gate.recordGuestArrival(elsewhere)).toThrow('Kamar tidak ditemukan')
  const { eventId } = arrive()
  // Turned off while a group is inside: new visitors are refused, but those already there must
  // still be able to leave.
  app.core.gate.saveSettings({ guests: false }, room.locationId)
  expect(() => arrive()).toThrow('Tamu kunjungan belum dinyalakan')
  app.core.gate.recordGuestExit(eventId)
})
