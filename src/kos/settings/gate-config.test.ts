/*
 * Covers whose gate settings apply, which building's gate a phone keeps, who may write in the book
 * and when a gate counts as closed. Each test gets a fresh store, with `home` as the building
 * chosen before anything is set.
 */
import { beforeEach, expect, test } from 'vitest'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { changeSetting } from '../../store/settings'
import { isAfterGateTime } from '../gate/gate-closing'
import { canOperateGate, requireGateWork } from '../gate/gate-rights'
import { setStaffRights } from '../staff-jobs/staff-jobs'
import { effectiveGateSettings, gateDeviceKey, gatePostLocationId } from './gate-config'

let app: TestApp
let home: string

beforeEach(async () => {
  app = await testStore()
  home = gatePostLocationId(app.db)
})

const store = (change: object) => changeSetting(app.db, 'kos', { ...change })

test('what a building sets stands above what the business sets', () => {
  const barat = addLocation(app, { name: 'Barat' })
  // Null guests still count as on, because only false switches them off, while an `enabled` of 1
  // is not true and so leaves this building without a gate book.
  store({ gate: { enabled: true, guests: null }, buildings: { [barat]: { gate: { enabled: 1 } } } })
  expect(effectiveGateSettings(app.db, home)).toMatchObject({
    enabled: true,
    guests: true,
    vehicles: true,
    retentionDays: 90,
  })
  expect(effectiveGateSettings(app.db, barat).enabled).toBe(false)
})

test('the post of this phone is its own, or the first building with a gate book', () => {
  const [timur, barat] = ['Timur', 'Barat'].map((name) => addLocation(app, { name }))
  expect(gatePostLocationId(app.db)).toBe(home)
  const on = { gate: { enabled: true } }
  store({ buildings: { [timur!]: on, [barat!]: on } })
  // `home` has no gate book, so the search goes on through the active buildings and meets Barat
  // before Timur, although Timur was added first.
  expect(gatePostLocationId(app.db)).toBe(barat)

  app.db.writeMeta(gateDeviceKey, JSON.stringify({ post: true, locationId: timur }))
  expect(gatePostLocationId(app.db)).toBe(timur)
  app.db.execute("UPDATE locations SET archived_at = '2027-01-01' WHERE id = ?", [timur!])
  expect(gatePostLocationId(app.db)).toBe(barat)
  app.db.writeMeta(gateDeviceKey, 'damaged')
  expect(gatePostLocationId(app.db)).toBe(barat)
})

test('only guards write, and only where the book is on', () => {
  const work = () => requireGateWork(app.app.store(), home)
  const staffId = addStaff(app, 'PETUGAS')
  expect(work).toThrow('belum dinyalakan di gedung ini')
  store({ gate: { enabled: true } })
  expect(work).not.toThrow()

  // The book is on by now, so what fails below is the missing right.
  setStaffRights(app.app.store(), staffId, { job: 'TEKNISI' })
  signInAs(app, staffId)
  expect(work).toThrow('Izin Pos jaga belum dinyalakan untuk Anda')
  expect(canOperateGate(app.app.store())).toBe(false)
})

// The expected results fit a day that starts at 04:00. Closing at 01:00 is hour 21 of that day, so
// 00:30, at hour 20.5, is still open and 03:59 is closed.
test.each([
  ['22:00', '21:59', false],
  ['22:00', '22:00', true],
  ['22:00', '00:00', true],
  ['22:00', '03:59', true],
  ['22:00', '04:00', false],
  ['01:00', '00:30', false],
  ['01:00', '03:59', true],
  ['01:00', '04:00', false],
  ['04:00', '12:00', true], // closed all day
  [null, '23:00', false],
])('a gate that closes at %s, at %s: %s', (closing, clock, closed) => {
  // WIB is UTC+7, so the written offset keeps the result independent of the machine's own time
  // zone.
  const moment = new Date(`2027-03-05T${clock}:00+07:00`)
  expect(isAfterGateTime(moment, closing, 'WIB')).toBe(closed)
})
