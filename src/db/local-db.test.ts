/*
 * Runs LocalDb on databases in memory and checks what callers rely on: how nested transactions
 * fail, how cached statements are used again, when listeners are told, and how rows are written.
 * Most tests use the counters table, whose unique key makes a second insert fail on demand. Other
 * failures are forced by a page limit or by replacing the connection's exec.
 */
import { expect, test } from 'vitest'
import { memoryDatabases } from '../../test/memory-databases'
import { isDuplicateRow, openLocalDb } from './local-db'
import { changeRow, insertRow, updateRow } from './rows'
import type { Row } from './schema/tables'

const open = () => openLocalDb(memoryDatabases().open('/dravio.db'))
const counters = (db: ReturnType<typeof open>) =>
  db.select<Row<'counters'>>('SELECT * FROM counters ORDER BY key')

test('an inner failure undoes only its own part, an outer one everything', () => {
  const db = open()
  const add = (key: string) => insertRow(db, 'counters', { key, value: 1 })
  db.transaction(() => {
    add('before')
    // The error is caught within the outer body, so only the inner savepoint is rolled back and
    // the outer transaction goes on to commit.
    expect(() =>
      db.transaction(() => {
        add('inner')
        throw new Error('inner failure')
      }),
    ).toThrow('inner failure')
    add('after')
  })
  expect(() =>
    db.transaction(() => {
      // Its savepoint is released without error, yet it goes with the rest: the next insert meets
      // the key after that the first transaction committed, and the outer rollback takes both.
      db.transaction(() => add('nested'))
      add('after')
    }),
  ).toThrow('UNIQUE')
  expect(counters(db).map(({ key }) => key)).toEqual(['after', 'before'])
  expect(db.inTransaction).toBe(false)
})

test('after SQLite gave up a transaction, nothing more is written and the first error is told', () => {
  const db = open()
  const pages = db.selectOne<{ page_count: number }>('PRAGMA page_count')!.page_count
  // Leaves room for two more pages, which the long keys in fill soon use up.
  db.execute(`PRAGMA max_page_count = ${pages + 2}`)
  const fill = () => {
    for (let i = 0; i < 100; i++) insertRow(db, 'counters', { key: 'x'.repeat(5000) + i, value: i })
  }
  expect(() =>
    db.transaction(() => {
      insertRow(db, 'counters', { key: 'before', value: 1 })
      try {
        // The full database makes SQLite roll back everything, the row before included. LocalDb
        // notices that no transaction is open although its depth says so, and keeps the error.
        db.transaction(fill)
      } catch {
        // An outer body may carry on after an inner failure.
      }
      // Reaching SQLite now, this row would be committed by itself. The kept error is thrown
      // instead, and so it is the one the caller sees.
      insertRow(db, 'counters', { key: 'after', value: 1 })
    }),
  ).toThrow('database or disk is full')
  expect(counters(db)).toEqual([])
  // The kept error is dropped once the outermost level has ended, so new transactions work.
  db.transaction(() => insertRow(db, 'counters', { key: 'next', value: 1 }))
  expect(counters(db)).toHaveLength(1)
})

test('when undoing fails as well, the first error is told and nothing is written that would be lost', () => {
  const connection = memoryDatabases().open('/dravio.db')
  const db = openLocalDb(connection)
  const exec = connection.db.exec.bind(connection.db) as (sql: string) => void
  // LocalDb holds this same object and so meets the replacement. Only a plain ROLLBACK fails;
  // other statements go to the exec bound before.
  Object.assign(connection.db, {
    exec(sql: string) {
      if (sql === 'ROLLBACK') throw new Error('disk I/O error')
      exec(sql)
    },
  })
  const fail = () => {
    insertRow(db, 'counters', { key: 'a', value: 1 })
    throw new Error('first')
  }
  expect(() => db.transaction(fail)).toThrow('first')
  // The transaction is still open in SQLite, so this write would never be committed. It is refused
  // with the first error, not with that of the rollback.
  expect(() => db.writeMeta('clock_day', '1')).toThrow('first')
})

test('a statement that was used before shows a new column and never an old parameter', () => {
  const db = open()
  insertRow(db, 'counters', { key: 'a', value: 1 })
  const sql = 'SELECT * FROM counters WHERE key = ? OR key = ?'
  expect(db.selectOne(sql, ['a', 'b'])).toEqual({ key: 'a', value: 1 })
  db.execute('ALTER TABLE counters ADD COLUMN later TEXT')
  // The text is the same, so the cached statement is used, and its column names have to be read
  // again.
  expect(db.selectOne(sql, ['b', 'a'])).toEqual({ key: 'a', value: 1, later: null })
  // Were the second place left as it was, it would still hold a from the call before and find the
  // row.
  expect(() => db.selectOne(sql, ['b'])).toThrow('1 values for 2 parameters')
  expect(() => db.selectOne(sql, ['b', undefined as never])).toThrow('undefined')
  expect(() => db.selectOne(sql, ['b', Number.NaN])).toThrow('NaN')
  expect(db.selectOne(sql, ['b', 'c'])).toBeUndefined()
})

test('listeners hear after the commit which tables changed, and nothing of a rollback', () => {
  const db = open()
  const heard: string[][] = []
  db.onChange((tables) => heard.push([...tables].sort()))
  db.transaction(() => {
    insertRow(db, 'counters', { key: 'a', value: 1 })
    db.writeMeta('clock_day', '1')
    expect(heard).toEqual([])
  })
  // Outside of a transaction the listeners are told at once.
  db.writeMeta('clock_day', '2')
  expect(() =>
    db.transaction(() => {
      db.writeMeta('clock_day', '3')
      throw new Error('no')
    }),
  ).toThrow()
  // Any call outside of a transaction tells what is waiting, so a change left over from the
  // rollback would show up here.
  db.select('SELECT 1')
  // The rollback left the value at 2, and writing an equal value touches no row, so nothing is
  // told.
  db.writeMeta('clock_day', '2')
  // SQLite empties a table without visiting its rows when there is no condition; this must be
  // heard all the same.
  db.execute('DELETE FROM counters')
  db.execute('DELETE FROM mobile_meta WHERE key = ?', ['clock_day'])
  db.execute("VACUUM INTO '/copy.db'")
  expect(heard).toEqual([
    ['counters', 'mobile_meta.clock_day'],
    ['mobile_meta.clock_day'],
    ['counters'],
    ['mobile_meta.clock_day'],
  ])
})

test('a failed statement is named to the error log, not to the user', () => {
  const db = open()
  const sql = 'SELECT nothing FROM counters'
  // The SQL is found in the error's cause, while its message stays free of it.
  expect(() => db.execute(sql)).toThrow(
    expect.objectContaining({ message: expect.not.stringContaining('FROM'), cause: sql }),
  )
})

test('more statements than the cache holds keep working', () => {
  const db = open()
  // The cache holds 300 statements. After the first round it has those from 100 to 399, and each
  // miss in the second pushes out the oldest, so all 400 are prepared again.
  for (let round = 0; round < 2; round++) {
    for (let i = 0; i < 400; i++) {
      expect(db.selectOne(`SELECT ? AS value, ${i} AS i`, [round])).toEqual({ value: round, i })
    }
  }
  db.close()
})

test('a row is written with truth values as numbers, and again only when something differs', () => {
  const db = open()
  const at = '2026-01-01T00:00:00.000Z'
  const role = { id: 'r1', name: 'Kasir', permissions_json: '[]', created_at: at, updated_at: at }
  insertRow(db, 'roles', role)
  expect(() => insertRow(db, 'roles', role)).toThrow(expect.toSatisfy(isDuplicateRow))
  insertRow(db, 'users', {
    id: 'u1',
    name: 'Sari',
    username: 'sari',
    pin_hash: '-',
    role_id: 'r1',
    active: true,
    created_at: at,
    updated_at: at,
  })
  const read = () => db.selectOne<Row<'users'>>('SELECT * FROM users')!
  expect(read()).toMatchObject({ active: 1, phone: null, version: 1 })
  // The row read back has 1 where true is given; the two count as equal, so nothing is written.
  expect(changeRow(db, 'users', read(), { active: true, name: 'Sari' })).toBe(false)
  expect(changeRow(db, 'users', read(), { active: false })).toBe(true)
  expect(read()).toMatchObject({ active: 0, version: 2 })
  expect(read().updated_at > at).toBe(true)
  // Stands for a row written by a phone whose clock is far ahead. The new time must still be later
  // than the row's own, or the change would look older than what it replaces.
  const ahead = { ...read(), updated_at: '2999-01-01T00:00:00.000Z' }
  changeRow(db, 'users', ahead, { active: true })
  expect(String(read()?.updated_at) > ahead.updated_at).toBe(true)
  updateRow(db, 'users', { name: 'Sari B.', phone: null }, 'id = ?', ['u1'])
  expect(db.changedRows()).toBe(1)
})
