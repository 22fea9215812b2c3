/*
 * Tests taps, late entries and corrections, through the app's core and through the functions
 * beneath it. Each test gets a new store and a clock that stands still at 08.10 on 5 March 2027,
 * seven hours ahead of UTC; the expected messages and UTC times follow from that moment. Taps made
 * one after another therefore share their time, and `compareGateEvents` has to order them by its
 * later keys.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addGateTenant } from '../../../test/gate'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import { saveBuildingSettings } from '../settings/building-settings'
import { cancelGateEvent, flipGateEvent, markGateEventAway } from './gate-corrections'
import { lateEntryProblem } from './gate-movements'
import { previousClockTime, recordLateEntry } from './late-entries'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
  setAppClock(() => new Date('2027-03-05T08:10:00+07:00'))
})
afterEach(() => setAppClock(undefined))

test('a tap records who passes now, and offers the vehicle that probably goes along', () => {
  const { occupantId, locationId, vehicleIds, ...tenant } = addGateTenant(app, '101', {
    vehicles: 2,
  })
  const tap = () => app.core.gatePost.recordMovement({ occupantId })
  const first = tap()
  expect(first).toMatchObject({ direction: 'KELUAR', message: 'Sari keluar 08.10' })
  // Two vehicles and no earlier movement leave nothing to choose by; a single vehicle would have
  // been offered.
  expect(first.suggestedVehicle).toBeUndefined()
  expect(findRow(app.db, 'kos_gate_events', first.eventId)).toMatchObject({
    occupant_id: occupantId,
    unit_id: tenant.unitId,
    lease_id: tenant.leaseId,
    via: 'DAFTAR',
    vehicle_id: null,
    late_entry: 0,
    late_reason: null,
    after_gate: 0,
  })
  // Puts a record with the second vehicle in place of the first one, so the next tap finds that
  // vehicle in the presence and offers it.
  app.core.gatePost.setVehicle(first.eventId, vehicleIds[1])
  expect(tap()).toMatchObject({
    direction: 'MASUK',
    suggestedVehicle: { vehicleId: vehicleIds[1], plate: 'D 1 101' },
  })
  app.core.gate.saveSettings({ vehicles: false }, locationId)
  expect(tap().suggestedVehicle).toBeUndefined()
  // Ends the lease straight in the table, after which the occupant is no longer among the tenants
  // of the gate.
  app.db.execute("UPDATE kos_leases SET status = 'SELESAI'")
  expect(tap).toThrow('Penghuni tidak ditemukan')
})

test('what was missed is entered afterwards with its reason, and knows the closed gate', () => {
  const { occupantId, locationId } = addGateTenant(app, '101')
  saveBuildingSettings(app.app.store(), locationId, { rules: { gate: '22:00' } })
  const enter = (direction: string, reason = 'RAMAI') => {
    // At 08.10 the last 23:30 was 8 hours and 40 minutes ago, within the 12 hours allowed and
    // after the gate closed at 22:00.
    const entry = { occupantId, direction, reason, when: { clock: '23:30' } }
    const { eventId } = app.core.gate.saveLateEntry(entry)
    return findRow(app.db, 'kos_gate_events', eventId)
  }
  expect(enter('MASUK')).toMatchObject({
    happened_at: '2027-03-04T16:30:00.000Z',
    late_entry: 1,
    late_reason: 'RAMAI',
    after_gate: 1,
  })
  // The same minute, but only a return can be after the gate.
  expect(enter('KELUAR')).toMatchObject({ after_gate: 0 })
  expect(() => enter('ATAS')).toThrow('Pilih arah')
  expect(() => enter('MASUK', '')).toThrow('Pilih alasan')
  // This is 09.00 local time, 50 minutes ahead. It is passed as a full time because a clock text
  // would be taken for its last occurrence.
  const time = '2027-03-05T02:00:00.000Z'
  expect(() =>
    recordLateEntry(app.app.store(), { occupantId, direction: 'MASUK', time, reason: 'LUPA' }),
  ).toThrow('Jam itu belum terjadi')
})

// Twelve hours are 43 200 seconds: the limit itself still passes, one second more doesn't.
test.each([
  [0, undefined],
  [43_200, undefined],
  [43_201, 'Paling lama 12 jam ke belakang'],
  [-1, 'Jam itu belum terjadi'],
])('%i seconds ago: %s', (seconds, problem) => {
  const now = '2027-03-05T10:00:00.000Z'
  const time = new Date(Date.parse(now) - seconds * 1000).toISOString()
  expect(lateEntryProblem(time, now)).toBe(problem)
})

// The present minute counts as today, while 23:45 is still to come and so falls on 4 March.
test.each([
  ['07:30', '2027-03-05T00:30:00.000Z'],
  ['08:10', '2027-03-05T01:10:00.000Z'],
  ['23:45', '2027-03-04T16:45:00.000Z'],
])('at 08.10 the last %s was at %s', (clock, time) => {
  expect(previousClockTime(app.app.store(), clock)).toBe(time)
})

test('corrections correct movements that stand, and nothing else', () => {
  const { occupantId, locationId } = addGateTenant(app, '101')
  const store = app.app.store()
  const { eventId } = app.core.gatePost.recordMovement({ occupantId })
  expect(() => markGateEventAway(store, eventId, '2027-03-04')).toThrow('Pilih tanggal hari ini')
  markGateEventAway(store, eventId, '2027-03-05')
  // From here the movement stands as MASUK, although its stored row still says KELUAR, and marking
  // it as away must fail.
  const flipId = flipGateEvent(store, eventId)
  expect(() => markGateEventAway(store, eventId)).toThrow('hanya untuk catatan keluar')
  expect(() => cancelGateEvent(store, flipId)).toThrow('tidak bisa dikoreksi lagi')
  expect(() => app.core.gatePost.setVehicle(flipId)).toThrow('hanya untuk catatan penghuni')
  expect(() => app.core.gatePost.setVehicle(eventId, 'gone')).toThrow('Kendaraan tidak ditemukan')
  const cancelId = cancelGateEvent(store, eventId)
  expect(() => flipGateEvent(store, eventId)).toThrow('Catatan ini sudah dibatalkan')
  // A cancellation is itself a correction, so it never stands and meets the same message.
  expect(() => flipGateEvent(store, cancelId)).toThrow('Catatan ini sudah dibatalkan')
  // The movement is cancelled already, yet the refusal is about the building:
  // `recordGateCorrection` asks for the right to work before anything else.
  app.core.gate.saveSettings({ enabled: false }, locationId)
  expect(() => cancelGateEvent(store, eventId)).toThrow('belum dinyalakan di gedung ini')
})
