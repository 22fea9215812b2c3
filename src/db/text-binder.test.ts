/*
 * Sends texts through bound parameters and back, comparing value and UTF-8 byte count, before and
 * after SQLite's memory grows.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { expect, test } from 'vitest'
import { openLocalDb } from './local-db'

test("texts of any length and letter are stored whole, also while SQLite's memory grows", async () => {
  // Its own memory: that of the other tests may have grown to the end already.
  const sqlite = await sqlite3InitModule()
  const db = openLocalDb({ sqlite, db: new sqlite.oo1.DB(':memory:') })
  // Lengths straddle the binder's limits of 64 and 1024: '한' 1024 times fills its 3072 bytes
  // exactly.
  const texts = [0, 1, 63, 64, 65, 1023, 1024, 1025, 5000].flatMap((length) =>
    ['x', 'é', '한', 'x\0', '😀'].flatMap((letter) => [
      letter.repeat(length),
      `${'x'.repeat(length)}${letter}`,
    ]),
  )
  const before = sqlite.wasm.heap8u().length
  for (const text of texts) {
    const [stored] = db.select('SELECT ? AS text, length(CAST(? AS BLOB)) AS bytes', [text, text])
    expect(stored).toEqual({ text, bytes: new TextEncoder().encode(text).length })
  }
  // A blob as long as the whole heap can't fit, so memory must grow, which detaches views taken
  // earlier.
  db.select('SELECT zeroblob(?) || 1 AS growth', [before])
  expect(sqlite.wasm.heap8u().length).toBeGreaterThan(before)
  expect(db.selectOne('SELECT ? AS text', ['Kos Melati'])).toEqual({ text: 'Kos Melati' })
})
