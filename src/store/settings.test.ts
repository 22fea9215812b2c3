/*
 * Runs the settings functions and the reckoning of the business day, mostly against the database
 * of an empty app. Damaged rows are made by direct SQL, because `writeSetting` stores what
 * `JSON.stringify` returns and so can't leave JSON cut short. Where the result depends on the
 * present moment, the test sets the app clock first.
 */
import { expect, test } from 'vitest'
import { emptyApp } from '../../test/store'
import { laterThan, setAppClock } from '../db/clock'
import { businessToday, localDateInZone } from './business-zone'
import { changeSetting, readSetting, readSettingObject, writeSetting } from './settings'

test('a setting keeps the fields that a change does not name', async () => {
  const { db } = await emptyApp()
  expect(readSetting(db, 'kos')).toBeUndefined()
  writeSetting(db, 'kos', { zone: 'WIT', later: 1 }, '2026')
  // The value is the same as the stored one, so `writeSetting` returns before its SQL and the row
  // keeps '2026'.
  writeSetting(db, 'kos', { zone: 'WIT', later: 1 }, '2027')
  expect(db.selectOne("SELECT updated_at FROM settings WHERE key = 'kos'")).toEqual({
    updated_at: '2026',
  })
  expect(changeSetting(db, 'kos', { zone: 'WITA' })).toEqual({ zone: 'WITA', later: 1 })
})

test('a change is later than what it replaces, also when another phone was ahead', async () => {
  const { db } = await emptyApp()
  const ahead = '2031-12-31T23:59:59.999Z'
  setAppClock(() => new Date('2026-03-15T08:00:00Z'))
  const updatedAt = () =>
    db.selectOne("SELECT updated_at AS at FROM settings WHERE key = 'kos'")?.at
  writeSetting(db, 'kos', 1, ahead)
  // Without a time of its own this write takes the app clock, 2026, which is behind the stored
  // 2031. `laterThan` then goes just past the stored time, which crosses into 2032.
  writeSetting(db, 'kos', 2)
  expect(updatedAt()).toMatch('2032-01-01T00:00:00')
  expect(laterThan('2026-03-15T07:59:59.999Z')).toBe('2026-03-15T08:00:00.000Z')
  // A stored time that can't be read doesn't block the write: the clock's own time is taken.
  expect(laterThan('damaged')).toBe('2026-03-15T08:00:00.000Z')
})

test('a damaged setting reads as empty and is logged once, without its content', async () => {
  const { app, db } = await emptyApp()
  db.execute(`INSERT INTO settings VALUES ('kos', '{"zone": "WIT"', '')`)
  const { Core } = await import('../app/core')
  new Core(app, () => {})
  expect([readSettingObject(db, 'kos'), readSettingObject(db, 'kos')]).toEqual([{}, {}])
  await app.work.stop()
  expect(app.errorLog.recentSnapshot()).toMatchObject([
    { message: 'Error: Damaged JSON in settings.kos', count: 1 },
  ])
})

test('a damaged setting is not replaced on all phones by one change', async () => {
  const { db } = await emptyApp()
  const damaged = '{"bank": "BCA'
  // Both rows must exist first, because the UPDATE below has no WHERE and damages whatever is
  // stored.
  for (const key of ['kos', 'payments']) writeSetting(db, key, 0)
  db.execute('UPDATE settings SET value_json = ?', [damaged])
  db.execute("INSERT INTO sync_flags VALUES ('enabled', '1')")
  expect(() => changeSetting(db, 'kos', { zone: 'WIT' })).toThrow('dari HP lain')
  expect(db.selectOne("SELECT value_json FROM settings WHERE key = 'kos'")).toEqual({
    value_json: damaged,
  })
  // Just as damaged and with sync on, but this key isn't among the shared ones, so the value
  // counts as empty and is replaced.
  expect(changeSetting(db, 'payments', { cash: true })).toEqual({ cash: true })
  // No row is stored under this key, so there is nothing to protect.
  expect(changeSetting(db, 'billing', { new: 1 })).toEqual({ new: 1 })
  // With the flag gone the change stays on this phone, so even the shared key may be overwritten.
  db.execute('DELETE FROM sync_flags')
  expect(changeSetting(db, 'kos', { zone: 'WIT' })).toEqual({ zone: 'WIT' })
})

// Midnight falls at 17:00 UTC in WIB (UTC+7), at 16:00 in WITA (UTC+8) and at 15:00 in WIT
// (UTC+9). The first two rows stand one millisecond apart, on both sides of midnight in WIB.
test.each([
  ['2026-03-15T16:59:59.999Z', 'WIB', '2026-03-15'],
  ['2026-03-15T17:00:00.000Z', 'WIB', '2026-03-16'],
  ['2026-03-15T16:59:59.999Z', 'WITA', '2026-03-16'],
  ['2026-03-15T15:00:00.000Z', 'WIT', '2026-03-16'],
  ['2026-03-15T16:59:59.999Z', 'XYZ', '2026-03-15'], // counts as WIB
])('%s is in %s the day %s', (moment, zone, day) => {
  expect(localDateInZone(new Date(moment), zone)).toBe(day)
})

test('today is the day of the business, not of the phone', async () => {
  const { db } = await emptyApp()
  // 15:30 UTC is 22:30 on the 15th in WIB, but 00:30 on the 16th in WIT.
  setAppClock(() => new Date('2026-03-15T15:30:00Z'))
  expect(businessToday(db)).toBe('2026-03-15')
  writeSetting(db, 'kos', { zone: 'WIT' })
  expect(businessToday(db)).toBe('2026-03-16')
})
