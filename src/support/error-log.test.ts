/*
 * Runs the error log on a database in memory: how errors are grouped, what text is kept, and when
 * entries are written. `recentSnapshot` shows the latest kinds without changing them, while
 * `takePending` empties the waiting list, so a second call returns only what came in between. A
 * new `ErrorLog` on the same database stands for a restart.
 */
import { expect, test } from 'vitest'
import { memoryDatabases } from '../../test/memory-databases'
import { openLocalDb } from '../db/local-db'
import { AppError } from '../values/app-error'
import { ErrorLog } from './error-log'

const open = () => openLocalDb(memoryDatabases().open('/dravio.db'))

test('errors that differ only in numbers are counted as one and survive a restart', () => {
  const db = open()
  const log = new ErrorLog(db)
  // Both errors must be made at this one place: digits are masked in the message, but not in the
  // first three stack frames, which also go into the hash.
  const failAfter = (seconds: number) => new Error(`Timeout after ${seconds} s for sari@kos.id`)
  const errors = [30, 45].map(failAfter)
  log.record(errors[0], 'app')
  log.record(new Error('other'), 'app')
  log.record(errors[1], 'app')
  // Blank text leaves no message, so no entry is made.
  log.record(' \n ', 'app')
  // The repeated error moved to the front when it came again, but keeps the message of its first
  // time, with 30 s.
  const [first, second, ...rest] = new ErrorLog(db).recentSnapshot()
  expect(first).toMatchObject({ count: 2, message: 'Error: Timeout after 30 s for <email>' })
  expect(first?.stack).toMatch(/^at /)
  expect(second).toMatchObject({ count: 1, message: 'Error: other' })
  expect(rest).toEqual([])
})

test('an error with a very long text is logged with its first frames', () => {
  const log = new ErrorLog(open())
  // The stack starts with this message of 80,000 characters. The frames are found because they are
  // picked out before the text is redacted.
  log.record(new Error('a-'.repeat(40_000)), 'app')
  const [entry] = log.recentSnapshot()
  expect(entry?.message).toHaveLength(500)
  expect(entry?.stack).toMatch(/^at /)
})

test('a failed statement is logged with its SQL, but not with what was to be stored', () => {
  const db = open()
  const log = new ErrorLog(db)
  try {
    // Quoted names and a line break, as `messageOf` has to handle them: it takes off the quotes
    // before redacting and joins the lines with a space.
    db.execute('INSERT INTO "customers" ("id",\n  "nama") VALUES (?, ?)', ['c1', 'Sari'])
  } catch (error) {
    log.record(error, 'core')
  }
  const [entry] = log.recentSnapshot()
  expect(entry?.message).toMatch(/nama.* \(INSERT INTO customers \(id, nama\) VALUES \(\?, \?\)\)$/)
})

test.each([
  ['PRINT_OFF', undefined],
  ['SYNC_REQUIRED', undefined],
  ['VALIDATION', undefined],
  ['BT_OFF', 'printer'],
  ['PRINTER_OFFLINE', 'printer'],
  ['SYNC_UNREACHABLE', 'sync'],
])('an error %s is reported as %s', (code, source) => {
  const log = new ErrorLog(open())
  // The source 'job' would count for other errors; for an `AppError` the code decides, and
  // undefined means that nothing was logged.
  log.report(new AppError(code, ''), 'job')
  expect(log.takePending()[0]?.source).toBe(source)
})

test('a failed report gives its entries back', () => {
  const log = new ErrorLog(open())
  const repeated = new Error('again')
  log.record(repeated, 'app')
  const taken = log.takePending()
  // The same error object gives the same hash, so this makes a new entry with count 1, to which
  // the returned one adds its own 1.
  log.record(repeated, 'app')
  log.returnPending(taken)
  expect(log.takePending()).toMatchObject([{ count: 2 }])
  expect(log.takePending()).toEqual([])
})

test('nothing is written inside a transaction, and everything after it', () => {
  const db = open()
  const log = new ErrorLog(db)
  expect(() =>
    db.transaction(() => {
      // Goes into memory only. The rollback doesn't reach it there, so the `save` after the
      // transaction can still write it.
      log.record(new Error('inside'), 'app')
      throw new Error('rolled back')
    }),
  ).toThrow()
  expect(db.readMeta('pending_errors')).toBeUndefined()
  log.save()
  expect(db.readMeta('pending_errors')).toContain('inside')
})

test('at most 100 kinds wait, and damaged storage reads as empty', () => {
  const db = open()
  const log = new ErrorLog(db)
  // The messages differ by a character, not a number: numbers would be masked and all 110 would be
  // one kind.
  for (let i = 0; i < 110; i++) log.record(new Error(String.fromCharCode(0x4e00 + i)), 'app')
  expect(log.takePending()).toHaveLength(100)
  // The first entry is dropped because its hash is no text. The second gets the source 'app', and
  // its count is cut from 2.5 to 2.
  db.writeMeta('pending_errors', '[{"hash": 1}, {"hash": "h", "message": "m", "count": 2.5}]')
  db.writeMeta('recent_errors', '{')
  const reloaded = new ErrorLog(db)
  expect(reloaded.takePending()).toMatchObject([{ hash: 'h', source: 'app', count: 2 }])
  expect(reloaded.recentSnapshot()).toEqual([])
})
