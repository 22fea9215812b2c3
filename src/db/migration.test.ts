/*
 * Opens in-memory database files through openLocalDb and checks the tables, triggers and rows that
 * result. The cases cover a new file, a current one, an older one, one of another edition and one
 * from a newer version; the last two tests exercise the triggers that the opening installs. Tests
 * that reopen a file keep one memoryDatabases object and use the same path again, since the
 * contents live in that object. Older files are made backwards: a current file is created, its
 * recorded version lowered, and then the parts under test are altered.
 */
import { describe, expect, test } from 'vitest'
import { memoryDatabases } from '../../test/memory-databases'
import { beforeTriggers } from './before-changes'
import { isoUtc } from './clock'
import { appContract } from './contract'
import { openLocalDb } from './local-db'
import { insertRow } from './rows'
import { ownIndexes, ownTables } from './schema/device'
import { contractTables } from './schema/tables'

const path = '/dravio.db'
const at = isoUtc(new Date(0))

/** A file as an older version left it. */
function oldFile(change: (execute: (sql: string) => void) => void) {
  const files = memoryDatabases()
  const db = openLocalDb(files.open(path))
  // A version other than the contract's makes isUpToDate fail, so the next opening migrates. Its
  // number, 1, must stay below the contract's, or checkOwner would refuse the file as newer.
  db.execute("UPDATE mobile_meta SET value = '0001_older' WHERE key = 'contract'")
  change((sql) => db.execute(sql))
  db.close()
  return files
}

test('a new file holds every table, index and trigger of the contract', () => {
  const db = openLocalDb(memoryDatabases().open(path))
  const { tables } = appContract()
  const stated = Object.entries(contractTables)
  expect(tables.map(({ name }) => name).sort()).toEqual(stated.map(([name]) => name).sort())
  const synced = stated.filter(([, table]) => table.synced)
  const kinds = db.select(
    "SELECT type, COUNT(*) AS n FROM sqlite_master WHERE name NOT LIKE 'sqlite_%' GROUP BY type ORDER BY type",
  )
  const indexes = tables.flatMap((table) => table.indexes).length
  // Names starting with sqlite_ are SQLite's own objects and are left out. Each synced table has
  // three triggers, and the last two are the stock triggers, dravio_stock_pull_ai and
  // dravio_stock_reset_ad.
  expect(kinds).toEqual([
    { type: 'index', n: indexes + ownIndexes.length + 1 },
    { type: 'table', n: stated.length + Object.keys(ownTables).length },
    { type: 'trigger', n: synced.length * 3 + beforeTriggers().length + 2 },
  ])
  // A new file has no contract entry yet when queueRepulls runs, so it returns early and queues no
  // table.
  expect(db.readMeta('repull_tables')).toBeUndefined()
})

test('opening an up-to-date file again changes nothing', () => {
  const files = memoryDatabases()
  openLocalDb(files.open(path)).close()
  const db = openLocalDb(files.open(path))
  // SQLite raises this counter with every change of the schema, so an equal value after another
  // opening shows that no table, index or trigger was made or dropped.
  const { schema_version } = db.selectOne<{ schema_version: number }>('PRAGMA schema_version')!
  db.close()
  const again = openLocalDb(files.open(path))
  expect(again.selectOne('PRAGMA schema_version')).toEqual({ schema_version })
})

describe('an older file', () => {
  test('gets its missing columns with the values that other phones had sent', () => {
    const files = oldFile((execute) => {
      // With sync on, row changes are queued. Otherwise the empty outbox at the end would prove
      // nothing.
      execute(`INSERT INTO sync_flags VALUES ('enabled', '1')`)
      execute(`INSERT INTO units (id, name, code, created_at, updated_at)
        VALUES ('u1', 'Bulan', 'bln', '${at}', '${at}'), ('u2', 'Hari', 'hr', '${at}', '${at}'),
        ('u3', 'Jam', 'jam', '${at}', '${at}')`)
      // The inserts above were queued; from here on, whatever is in the outbox comes from the
      // migration.
      execute('DELETE FROM sync_outbox')
      execute('ALTER TABLE units DROP COLUMN fractional')
      execute(`INSERT INTO sync_row_extras VALUES
        ('units', 'u1', '{"fractional": 1, "later": "x"}'), ('units', 'u2', '{"fractional": 0}'),
        ('units', 'u3', 'damaged')`)
    })
    const db = openLocalDb(files.open(path))
    // u1 and u2 take the values kept in sync_row_extras. The text of u3 is not valid JSON, so it
    // keeps the default of the added column.
    expect(db.select('SELECT id, fractional FROM units ORDER BY id')).toEqual([
      { id: 'u1', fractional: 1 },
      { id: 'u2', fractional: 0 },
      { id: 'u3', fractional: 0 },
    ])
    // Only the key that was taken over is removed. For u2 that leaves {}, so its row is deleted,
    // while the invalid text of u3 is skipped and stays as it was.
    expect(db.select('SELECT row_id, data_json FROM sync_row_extras ORDER BY row_id')).toEqual([
      { row_id: 'u1', data_json: '{"later":"x"}' },
      { row_id: 'u3', data_json: 'damaged' },
    ])
    // migrate drops the sync triggers before it fills the new column and creates them again
    // afterwards, so the takeover isn't sent as a change of this phone.
    expect(db.select('SELECT * FROM sync_outbox')).toEqual([])
  })

  test('takes rows that lack what it once demanded, and opens with doubled ones', () => {
    const files = oldFile((execute) => {
      // This table has no version column and demands a phone and a nickname. Dropping the original
      // took its indexes and triggers along, so the migration has to create those again.
      execute(`DROP TABLE users;
        CREATE TABLE \`users\` (\`id\` text PRIMARY KEY NOT NULL, \`name\` text NOT NULL,
          \`username\` text NOT NULL, \`pin_hash\` text NOT NULL, \`role_id\` text NOT NULL,
          \`active\` integer DEFAULT true NOT NULL, \`phone\` text NOT NULL, \`nickname\` text NOT NULL,
          \`created_at\` text NOT NULL, \`updated_at\` text NOT NULL,
          FOREIGN KEY (\`role_id\`) REFERENCES \`roles\`(\`id\`) ON UPDATE no action ON DELETE no action)`)
      // Both rows share a username, so a unique index on it can't be built; createIndex then makes
      // a plain one instead of failing the opening.
      execute(`INSERT INTO users VALUES ('u1', 'Sari', 'sari', '-', 'gone', 1, '', '', '', ''),
        ('u2', 'Sari', 'sari', '-', 'gone', 1, '', '', '', '')`)
    })
    const db = openLocalDb(files.open(path))
    const stamps = { created_at: at, updated_at: at }
    const user = { name: 'Budi', username: 'budi', pin_hash: '-', role_id: 'on its way' }
    // Phone and nickname are left out, which works only because adaptColumns has dropped their NOT
    // NULL.
    insertRow(db, 'users', { id: 'u3', ...user, ...stamps })
    expect(db.select('SELECT id, version, phone FROM users ORDER BY id')).toEqual([
      { id: 'u1', version: 1, phone: '' },
      { id: 'u2', version: 1, phone: '' },
      { id: 'u3', version: 1, phone: null },
    ])
  })

  test('fetches newly synced tables anew, each once', () => {
    const files = oldFile((execute) => {
      // Names missing from contract_synced count as newly synced. Each is cut out with its leading
      // comma, so neither may be the first in the list.
      execute(`UPDATE mobile_meta SET value = replace(replace(value, ',kos_units', ''), ',kos_leases', '')
        WHERE key = 'contract_synced'`)
      execute(`INSERT INTO mobile_meta VALUES ('repull_tables', 'sales,kos_leases')`)
    })
    const db = openLocalDb(files.open(path))
    // Tables already waiting keep their place and new ones follow. kos_leases is both waiting and
    // new, yet appears once.
    expect(db.readMeta('repull_tables')).toBe('sales,kos_leases,kos_units')
  })

  // Without an app entry but with a contract entry, checkOwner takes the owner to be laundry, so
  // both cases give the same message.
  test.each(['laundry', undefined])('of another edition (%s) is refused untouched', (owner) => {
    const files = oldFile((execute) => {
      // A migration would create this table again, so its absence afterwards shows that the
      // refusal came first.
      execute('DROP TABLE kos_units')
      execute(
        owner
          ? `UPDATE mobile_meta SET value = '${owner}' WHERE key = 'app'`
          : "DELETE FROM mobile_meta WHERE key = 'app'",
      )
    })
    expect(() => openLocalDb(files.open(path))).toThrow(
      'database aplikasi lain (laundry), bukan kos',
    )
    // Opened directly, without openLocalDb, because that would refuse the file again.
    const { db } = files.open(path)
    expect(db.selectValue("SELECT 1 FROM sqlite_master WHERE name = 'kos_units'")).toBeUndefined()
  })
})

test('a file that a newer version has migrated is left alone', () => {
  const files = memoryDatabases()
  const db = openLocalDb(files.open(path))
  // Only the leading digits are compared: this reads as 97, which must be above the contract's
  // number.
  db.writeMeta('contract', '0097_later')
  db.close()
  expect(() => openLocalDb(files.open(path))).toThrow('versi aplikasi yang lebih baru')
  expect(
    files.open(path).db.selectValue("SELECT value FROM mobile_meta WHERE key = 'contract'"),
  ).toBe('0097_later')
})

test('changes are queued only while sync is on, shared settings only, never while pulling', () => {
  const db = openLocalDb(memoryDatabases().open(path))
  const set = (key: string) =>
    db.execute('INSERT OR REPLACE INTO settings VALUES (?, ?, ?)', [key, '{}', at])
  // Reading also empties the queue, so each check sees only what was changed since the one before.
  const queued = () => {
    const rows = db.select('SELECT table_name, row_id, op FROM sync_outbox ORDER BY id')
    db.execute('DELETE FROM sync_outbox')
    return rows.map((row) => Object.values(row).join(' '))
  }
  set('kos')
  expect(queued()).toEqual([])
  insertRow(db, 'sync_flags', { key: 'enabled', value: '1' })
  set('kos')
  set('payments')
  db.execute("UPDATE settings SET key = 'billing' WHERE key = 'kos'")
  // The write to payments is missing because that setting isn't shared. A changed key gives two
  // entries: a DELETE for the old id, then an UPSERT for the new one.
  expect(queued()).toEqual([
    'settings kos UPSERT',
    'settings kos DELETE',
    'settings billing UPSERT',
  ])
  // The enabled flag is still '1' here; applying overrides it, so that pulled rows aren't queued
  // to be sent back.
  insertRow(db, 'sync_flags', { key: 'applying', value: '1' })
  set('kos')
  expect(queued()).toEqual([])
})

test('stock movements from other phones change the levels at the weighted average cost', () => {
  const db = openLocalDb(memoryDatabases().open(path))
  const movement = (id: string, qty_milli: number, unit_cost: number) =>
    insertRow(db, 'stock_movements', {
      id,
      variant_id: 'v',
      location_id: 'l',
      type: 'PURCHASE_RECEIPT',
      qty_milli,
      unit_cost,
      created_at: at,
    })
  // Written before the applying flag is set, so the trigger ignores it; if it counted, the level
  // would be 8000 instead of 3000.
  movement('local', 5000, 1)
  insertRow(db, 'sync_flags', { key: 'applying', value: '1' })
  movement('first', 1000, 1200)
  movement('second', 2000, 1500)
  // The first movement creates the level with 1000 at 1200. The second makes the cost (1000 × 1200
  // + 2000 × 1500) / 3000 = 1400, where an unweighted mean would give 1350.
  expect(db.select('SELECT on_hand_milli, avg_cost FROM stock_levels')).toEqual([
    { on_hand_milli: 3000, avg_cost: 1400 },
  ])
})
