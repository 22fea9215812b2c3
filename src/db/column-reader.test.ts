/*
 * Compares what `select` of the local database returns with what the SQLite library itself returns
 * for the same rows, over many random values. Two more tests cover texts that hold a zero
 * character or a byte order mark, and long texts read while the WebAssembly memory grows.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { expect, test } from 'vitest'
import { memoryDatabases } from '../../test/memory-databases'
import { randomFrom } from '../../test/money/random'
import { openLocalDb } from './local-db'

const MAX_INT64 = 2n ** 63n - 1n

test('every stored value reads as the library reads it, and numbers always as numbers', () => {
  const connection = memoryDatabases().open('/dravio.db')
  const db = openLocalDb(connection)
  const random = randomFrom(7).below
  const letters = ['a', 'Z', '9', ' ', '"', 'é', '한', '😀', '\u0301', '\uFFFD']
  const some = <T>(make: () => T) => Array.from({ length: random(60) }, make)
  // The whole numbers sit around the borders where reading may change: 32 bits, 2 ** 53 with its
  // neighbours on both sides, and the two ends of 64 bits. Fractions, texts with and without
  // characters beyond ASCII, and bytes follow.
  const kinds = [
    () => null,
    () => (random(2) ? 1 : -1) * random(2 ** 31),
    () => (random(2) ? 1 : -1) * (Number.MAX_SAFE_INTEGER - random(3)),
    () => (random(2) ? 1n : -1n) * (2n ** 53n + BigInt(random(3)) - 1n),
    () => (random(2) ? MAX_INT64 : -MAX_INT64 - 1n),
    () => ((random(2) ? 1 : -1) * random(2 ** 31)) / 1024,
    () => [1e300, -5e-324, Number.POSITIVE_INFINITY, 0.1][random(4)] as number,
    () => some(() => letters[random(3)]).join(''),
    () => some(() => letters[random(letters.length)]).join(''),
    () => Uint8Array.from(some(() => random(256))),
  ]
  // The last four columns have no type, so SQLite stores each value as it was bound instead of
  // converting it.
  db.execute('CREATE TABLE mixed (n INTEGER PRIMARY KEY, a, b, c, d)')
  for (let n = 0; n < 1500; n++) {
    const values = Array.from({ length: 4 }, () => kinds[random(kinds.length)]!())
    db.execute('INSERT INTO mixed VALUES (?, ?, ?, ?, ?)', [n, ...values])
  }
  const sql = 'SELECT * FROM mixed ORDER BY n'
  // The library may hand out large integers as bigint. They are turned into numbers here, as that
  // is what `select` has to return, even where digits are lost: 2 ** 53 + 1 becomes 2 ** 53.
  const read = connection.db
    .selectObjects(sql)
    .map((row) =>
      Object.fromEntries(
        Object.entries(row).map(([name, value]) => [
          name,
          typeof value === 'bigint' ? Number(value) : value,
        ]),
      ),
    )
  expect(db.select(sql)).toEqual(read)
})

test('a text is read whole, where the library would cut it', () => {
  const db = openLocalDb(memoryDatabases().open('/dravio.db'))
  for (const text of ['a\0b', '\0', '\uFEFFnama', `${'x'.repeat(50)}\0é`]) {
    expect(db.selectOne('SELECT ? AS text', [text])).toEqual({ text })
  }
})

test("texts stay whole while SQLite's memory grows", async () => {
  // Its own memory: that of the other tests may have grown to the end already.
  const sqlite = await sqlite3InitModule()
  const db = openLocalDb({ sqlite, db: new sqlite.oo1.DB(':memory:') })
  const before = sqlite.wasm.heap8u().length
  // `n` grows fourfold until it is no longer below the size of the memory, so the last text alone
  // is at least that long. hex() gives "00" for each zero byte and each pair becomes one "x",
  // which makes `long` exactly `n` characters.
  const rows = db.select<{ short: string; long: string }>(
    `WITH RECURSIVE sizes(n) AS (SELECT 1 UNION ALL SELECT n * 4 FROM sizes WHERE n < ${before})
     SELECT 'n' || n AS short, replace(hex(zeroblob(n)), '00', 'x') AS long, n FROM sizes`,
  )
  // The heap is asked for again, as growing WebAssembly memory detaches the views made before.
  expect(sqlite.wasm.heap8u().length).toBeGreaterThan(before)
  expect(rows.map(({ short, long }) => [short, long.length])).toEqual(
    rows.map((_, index) => [`n${4 ** index}`, 4 ** index]),
  )
})
