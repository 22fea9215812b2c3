/*
 * Tests which audit entries a reader gets, in which order and with which texts. Each test sets the
 * clock to one fixed morning, empties the log, writes its own rows and reads them through the
 * staff calls, so permissions and location scope apply as in the app.
 */
import { expect, test } from 'vitest'
import { addLocation, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import type { AuditFilter } from './audit-entries'

/**
 * Months count from 0, so this is 10 March 2026, 09:30 in the phone's own time zone.
 */
const now = new Date(2026, 2, 10, 9, 30)
const at = (...time: [number, number, number]) => new Date(2026, 2, ...time).toISOString()

/**
 * Runs on through all tests of the file, which keeps ids distinct and decides the order of entries
 * with the same time.
 */
let count = 0
const log = ({ db }: TestApp, row: Partial<NewRow<'audit_logs'>>) =>
  insertRow(db, 'audit_logs', {
    id: `log-${++count}`,
    at: at(10, 9, 0),
    action: 'UPDATE',
    entity: 'settings',
    ...row,
  })

const today: AuditFilter = { days: 1, userId: '', locationId: '', loginsOnly: false }
const titles = ({ core }: TestApp, filter: Partial<AuditFilter> = {}) =>
  core.staff.activity({ ...today, ...filter }).map(({ title }) => title)

async function emptyLog() {
  setAppClock(() => now)
  const store = await testStore()
  // Lengths and orders below count only what the test itself writes.
  store.db.execute('DELETE FROM audit_logs')
  return store
}

test('the days are those of the phone, and a clock that was ahead hides nothing', async () => {
  const store = await emptyLog()
  log(store, { at: at(10, 9, 31), action: 'CREATE' })
  log(store, { at: '2031-01-01T00:00:00.000Z', action: 'DELETE' })
  log(store, { at: at(10, 0, 0), action: 'PAY' })
  log(store, { at: at(9, 23, 59), action: 'OPEN' })
  log(store, { at: at(4, 0, 0), action: 'CLOSE' })
  log(store, { at: at(3, 23, 59), action: 'TOPUP' })
  // Newest first: the entry of 2031, then 09:31, which is a minute ahead of the clock, then
  // midnight. 23:59 of the day before is out.
  expect(titles(store)).toEqual([
    ...['Hapus · Pengaturan', 'Tambah · Pengaturan', 'Bayar · Pengaturan'],
  ])
  // Seven days with today start on 4 March at 00:00, which takes in CLOSE and leaves out TOPUP, a
  // minute older.
  expect(titles(store, { days: 7 })).toHaveLength(5)
  expect(titles(store, { days: 30 })).toHaveLength(6)
})

test('an entry says who did what, when, where and on which phone', async () => {
  const { ownerId, ...store } = await emptyLog()
  const location_id = addLocation(store, { name: 'Cimahi' })
  log(store, { action: 'CHANGE_PIN', entity: 'users', user_id: ownerId, location_id })
  // No user has this id, so the join finds no name and the entry shows "Sistem".
  log(store, { action: 'LOGIN', entity: 'users', user_id: 'gone', device_code: 'A2' })
  log(store, { action: 'KOS_LEASE_CREATE', entity: 'kos_leases', note: 'Kamar 101' })
  // All three share 09:00, so the id decides and the last one written comes first. An action or
  // entity without a label shows its code.
  expect(store.core.staff.activity(today)).toMatchObject([
    {
      title: 'KOS_LEASE_CREATE · kos_leases',
      details: '10 Mar 09:00 · Sistem · Kamar 101',
      isSensitive: false,
    },
    { title: 'Masuk · Staf', details: '10 Mar 09:00 · Sistem · A2', isSensitive: false },
    {
      title: 'Ganti PIN sendiri · Staf',
      details: '10 Mar 09:00 · Sari Dewi · Cimahi',
      isSensitive: true,
    },
  ])
  expect(titles(store, { userId: ownerId })).toHaveLength(1)
  expect(titles(store, { locationId: location_id })).toHaveLength(1)
  expect(titles(store, { loginsOnly: true })).toEqual(['Masuk · Staf'])
})

test('who works at one location reads of that one only', async () => {
  const store = await emptyLog()
  const mine = addLocation(store, { name: 'Cimahi' })
  const other = addLocation(store, { name: 'Garut' })
  // The entry without a location is hidden from a reader with a location scope, just like that of
  // the other location.
  for (const location_id of [mine, other, null]) log(store, { location_id })
  expect(store.core.staff.activityChoices().locations).toHaveLength(3)
  signInAs(store, addStaff(store, 'MANAGER', { location_ids_json: JSON.stringify([mine]) }))
  expect(titles(store)).toHaveLength(1)
  // The chosen location narrows the scope and can't widen it: the result is empty, not an error.
  expect(titles(store, { locationId: other })).toEqual([])
  expect(store.core.staff.activityChoices().locations).toEqual([])
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(() => titles(store)).toThrow('Anda tidak memiliki akses')
})
