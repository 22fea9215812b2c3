/*
 * Tests making, keeping and restoring backups through the same calls that screens use, on a store
 * built anew for each test. The clock is fixed at 14:30:05 on 15 March 2026, so names of copies
 * can be foretold, and a test moves it when time has to pass. Copies are opened as databases in
 * memory to look inside. For restoring, `changed` makes a copy, alters it with SQL and hands it
 * back as a file.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { damagePage } from '../../../test/damaged-page'
import { memoryDatabases } from '../../../test/memory-databases'
import { addRoom } from '../../../test/rooms'
import { addStaff, emptyApp, restart, signInAs, type TestApp, testStore } from '../../../test/store'
import { appClock, setAppClock } from '../../db/clock'
import { type LocalDb, openLocalDb } from '../../db/local-db'
import type { PhoneNote } from '../../db/schema/phone-notes'
import { setSyncFlag } from '../../store/sync-flag'
import { autoBackup, makeBackup } from './make-backup'

let store: TestApp & { ownerId: string }

/**
 * Without a zone in the text, the time is read as local time. backupName uses local time too, so
 * the expected names hold in any time zone.
 */
const at = (time: string) => setAppClock(() => new Date(`2026-03-15T${time}`))
const names = async () => (await store.core.backups.page()).files.map(({ name }) => name)
const contentOf = async (name: string) =>
  new Uint8Array(await (await store.core.backups.file(name)).arrayBuffer())

async function openCopy(name: string): Promise<LocalDb> {
  const files = new Map([['/copy', await contentOf(name)]])
  return openLocalDb(memoryDatabases(files).open('/copy'))
}

beforeEach(async () => {
  at('14:30:05')
  store = await testStore()
})

test('a copy holds the store, and not even traces of what opens the cloud or shows a card', async () => {
  const { db, core } = store
  const rows = {
    owner_session: 'sesi-pemilik',
    api_token: 'token-perangkat',
    support_install_key: 'kunci-bantuan',
    kos_ktp_key: 'kunci-ktp',
    push_token_sent: 'dev-1|token-pesan|1',
  }
  for (const [key, value] of Object.entries(rows)) db.writeMeta(key as PhoneNote, value)
  // Written and deleted again: SQLite can leave the bytes of a deleted row in the file until
  // something overwrites them. A plain copy could carry them along, which the search below would
  // find.
  db.writeMeta('import_mappings', 'rahasia-lama')
  db.execute("DELETE FROM mobile_meta WHERE key = 'import_mappings'")
  db.writeMeta('kos_gate_duty', 'tetap ada')
  db.execute(`INSERT INTO kos_identity_docs (id, customer_id, nik_enc, captured_at, created_at,
    updated_at) VALUES ('d1', 'c1', 'nik-tersandi', '', '', '')`)
  addRoom(store, { code: 'A1' })

  const name = await core.backups.make()
  expect(name).toBe('dravio-20260315-143005.sqlite')
  expect(await core.backups.page()).toMatchObject({
    mayManage: true,
    last: '15 Mar 14:30',
    files: [{ name, size: expect.stringMatching(/^\d+ KB$/) }],
  })
  const bytes = Buffer.from(await contentOf(name))
  // Searches the raw bytes of the file, because a query would not show what is left of deleted
  // rows.
  for (const secret of [...Object.values(rows), 'nik-tersandi', 'rahasia-lama']) {
    expect(bytes.includes(secret), secret).toBe(false)
  }
  const copy = await openCopy(name)
  expect(copy.select('SELECT code FROM kos_units')).toEqual([{ code: 'A1' }])
  expect(copy.readMeta('kos_gate_duty')).toBe('tetap ada')
  // The secrets are taken out of the copy only; the store in use keeps its session.
  expect(db.readMeta('owner_session')).toBe('sesi-pemilik')
})

test('what is written while it is copied is in the copy whole or not at all', async () => {
  const { db } = store
  // Makes the database big enough that copying takes a while. Each entry in sqlite_master gives a
  // row of 2,000 bytes, and two doublings make four of it: 100 entries would become 400 rows,
  // about 800 KB.
  db.execute('CREATE TABLE ballast AS SELECT 0 AS n, zeroblob(2000) AS content FROM sqlite_master')
  for (let times = 0; times < 2; times++) {
    db.execute('INSERT INTO ballast SELECT n, content FROM ballast')
  }
  const copying = store.core.backups.make()
  let isCopying = true
  void copying.finally(() => {
    isCopying = false
  })
  let writes = 0
  while (isCopying) {
    writes += 1
    // Raises every row in one transaction, so rows copied before and after a write would differ in
    // `n`.
    db.transaction(() => db.execute('UPDATE ballast SET n = n + 1'))
    // Gives the event loop a turn. Without it the copying could not go on, `isCopying` would stay
    // true and the loop would not end.
    await new Promise((resolve) => setTimeout(resolve))
  }
  // Proves that writes really fell between the steps of the copying; otherwise the next check
  // would show nothing.
  expect(writes).toBeGreaterThan(1)
  const copy = await openCopy(await copying)
  expect(copy.select('SELECT DISTINCT n FROM ballast')).toHaveLength(1)
})

test('the newest copies stay, whatever they were made for, and no other file is touched', async () => {
  const { files } = store.app.phone
  const old = (count: number) =>
    `dravio-20250101-0000${String(count).padStart(2, '0')}${count % 2 ? '-auto' : ''}.sqlite`
  // 40 copies of the year 2025, one second apart, of which the odd ones carry the tag "auto".
  for (let count = 0; count < 40; count++) {
    await files.write(`backups/${old(count)}`, new Uint8Array(1))
  }
  // Names that come close to the pattern but don't match it: they are neither listed, counted nor
  // removed.
  for (const other of ['.restore.sqlite', 'dravio-2025.sqlite', 'DRAVIO-20250101-000000.sqlite']) {
    await files.write(`backups/${other}`, new Uint8Array(1))
  }
  await makeBackup(store.app, { tag: 'sebelum-pembaruan', keep: 30 })
  expect(await names()).toHaveLength(30)
  // In the same second: the one without a tag is listed first, and a second one takes its place.
  await store.core.backups.make()
  await store.core.backups.make()
  const kept = await names()
  expect(kept.slice(0, 3)).toEqual([
    'dravio-20260315-143005.sqlite',
    'dravio-20260315-143005-sebelum-pembaruan.sqlite',
    old(39),
  ])
  // A copy by hand keeps fewer than the 30 asked for above: the two new ones and 12 of 2025.
  expect(kept).toHaveLength(14)
  expect(await files.list('backups')).toHaveLength(14 + 3)
})

test('a clock that was ahead stops no daily copy, and costs none that was just made', async () => {
  const { files } = store.app.phone
  // 14 copies from the future, as many as are kept. If only the order of names counted, a new copy
  // would be the first to go.
  for (let count = 10; count < 24; count++) {
    await files.write(`backups/dravio-20310101-0000${count}.sqlite`, new Uint8Array(1))
  }
  // The time of the last copy lies ahead as well, and the daily copy must not wait until 2031 for
  // it.
  store.db.writeMeta('lastBackupAt', '2031-01-01T00:00:00.000Z')
  await autoBackup(store.app)
  at('14:31:00')
  await store.core.backups.make()
  const kept = await names()
  expect(kept).toHaveLength(14)
  // The list goes by name, so the two new copies stand last although they are the newest. 12 of
  // the 14 from 2031 remain.
  expect(kept.slice(-2)).toEqual([
    'dravio-20260315-143100.sqlite',
    'dravio-20260315-143005-auto.sqlite',
  ])
})

test('a copy that is not sound gets no name, and the older ones stay', async () => {
  const first = await store.core.backups.make()
  const last = store.db.readMeta('lastBackupAt')
  at('15:00:00')
  // A missing table makes the check of the copy fail.
  store.db.execute('ALTER TABLE sales RENAME TO lost')
  await expect(store.core.backups.make()).rejects.toMatchObject({
    code: 'BACKUP_FAILED',
    message: 'File backup rusak: no such table: sales',
  })
  expect(await names()).toEqual([first])
  expect(store.db.readMeta('lastBackupAt')).toBe(last)
  store.db.execute('ALTER TABLE lost RENAME TO sales')
  // With the table back, copying works again: the failed attempt left nothing in the way.
  await store.core.backups.make()
})

test('without anybody signed in there is a copy once a day, but none of an empty phone', async () => {
  const { app, db } = store
  app.setUser(undefined)
  // Cuts off "dravio-20260315-143005-", which is 23 characters, and leaves the tag with the
  // extension.
  const tags = async () => (await app.phone.files.list('backups')).map(({ name }) => name.slice(23))
  await autoBackup(app)
  expect(await tags()).toEqual(['auto.sqlite'])
  const day = 24 * 60 * 60 * 1000
  const first = appClock().getTime()
  // One millisecond short of 24 hours makes no new copy; the full 24 hours do.
  for (const [later, count] of [
    [day - 1, 1],
    [day, 2],
  ] as const) {
    setAppClock(() => new Date(first + later))
    await autoBackup(app)
    expect(await tags()).toHaveLength(count)
  }
  // Not a date: a time that can't be read has to count as due, or there would be no daily copy
  // again.
  db.writeMeta('lastBackupAt', 'kemarin')
  setAppClock(() => new Date(first + day + 1000))
  await autoBackup(app)
  expect(await tags()).toHaveLength(3)

  db.writeMeta('lastBackupAt', '')
  db.execute('ALTER TABLE sales RENAME TO lost')
  // A failed daily copy doesn't reject; it only shows up in the error log.
  await autoBackup(app)
  expect(app.errorLog.recentSnapshot()).toMatchObject([{ source: 'backup' }])
  db.execute('ALTER TABLE lost RENAME TO sales')

  const empty = await emptyApp()
  await autoBackup(empty.app)
  // A phone that is still joining a store makes no copy either, so the count stays at 3.
  setSyncFlag(db, 'joining', true)
  db.writeMeta('lastBackupAt', '')
  await autoBackup(app)
  expect([await tags(), await empty.app.phone.files.list('backups')]).toMatchObject([
    { length: 3 },
    [],
  ])
})

test('the home of the owner tells why there are no copies any more', async () => {
  const { core, app, db } = store
  const isTold = () => core.kosHome.view().house?.hasDamage
  damagePage(db, 'counters')
  // The damage is there but not yet known; it is the daily copy below that comes across it.
  expect(isTold()).toBe(false)
  const heard: string[] = []
  db.onChange((names) => heard.push(...names))
  await autoBackup(app)
  // The finding must also be announced to listeners, not just be there for the next read.
  expect([isTold(), heard.includes('damage')]).toEqual([true, true])
  await expect(core.backups.make()).rejects.toThrow('Pengaturan → Cadangan')
  signInAs(store, addStaff(store, 'ADMIN'))
  expect(isTold()).toBe(false)
})

test('copies by hand are for those who may, also past the screen', async () => {
  const name = await store.core.backups.make()
  signInAs(store, addStaff(store, 'ADMIN'))
  const { page, make, file, restoreQuestion, restore } = store.core.backups
  expect(await page()).toMatchObject({ mayManage: false, files: [] })
  for (const call of [make, file, restoreQuestion, restore]) {
    // The async wrapper turns an error thrown at once into a rejection, so both kinds are caught
    // alike. The name is no file to restore from, but the permission is refused first.
    await expect((async () => call(name))()).rejects.toMatchObject({ code: 'FORBIDDEN' })
  }
  store.app.setUser(undefined)
  await expect((async () => make())()).rejects.toMatchObject({ code: 'UNAUTHENTICATED' })
})

/** A copy in which somebody has worked. */
const changed = async (sql: string) => {
  const copy = await openCopy(await store.core.backups.make())
  const files = new Map<string, Uint8Array>()
  const target = memoryDatabases(files).open('/changed')
  // Copies into a second database, so that the SQL runs on it directly and the backup on the phone
  // stays as it was.
  const copying = copy.startCopy(target)
  // In SQLite's backup interface, -1 stands for all pages that are left.
  copying.step(-1)
  copying.end()
  target.db.exec(sql)
  target.db.close()
  return new Blob([files.get('/changed')!.slice()])
}

/**
 * The recursion has no end, so reading such a view to its last row would hang. A test that uses it
 * finishes only if the code doesn't do that.
 */
const endlessView = (name: string) =>
  `CREATE VIEW ${name} AS WITH RECURSIVE n(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n) SELECT * FROM n`

describe('a file that can not be restored says why', () => {
  const meta = (key: string, value: string) =>
    `UPDATE mobile_meta SET value = '${value}' WHERE key = '${key}'`

  test.each([
    [meta('contract', '0097_next'), /lebih baru — perbarui aplikasi dulu$/],
    [meta('app', 'laundry'), 'ini backup aplikasi Dravio Laundry, bukan Dravio Kos'],
    ["DELETE FROM mobile_meta WHERE key = 'app'", 'ini backup aplikasi Dravio Laundry, bukan'],
    ["DELETE FROM mobile_meta WHERE key = 'contract'", 'bukan backup aplikasi Dravio Kos'],
    ['DROP TABLE mobile_meta', 'no such table: mobile_meta'],
    ['DELETE FROM business_profile', 'tidak ada data toko di dalamnya'],
    ['UPDATE users SET active = 0', 'tidak ada pemilik yang aktif di dalamnya'],
    ['UPDATE locations SET deleted_at = created_at', 'tidak ada gedung di dalamnya'],
    [`ALTER TABLE sales RENAME TO lost; ${endlessView('sales')}`, 'no such table: sales'],
  ])('%s', async (sql, reason) => {
    const file = await changed(sql)
    // Both calls have to refuse, as a file can reach `restore` without the question being asked
    // first.
    for (const call of [store.core.backups.restoreQuestion, store.core.backups.restore]) {
      await expect(call(file)).rejects.toMatchObject({ code: 'RESTORE_INVALID' })
      await expect(call(file)).rejects.toThrow(reason)
    }
  })

  test('also one that is no database, or a damaged one', async () => {
    const ask = (content: BlobPart) => store.core.backups.restoreQuestion(new Blob([content]))
    await expect(ask('bukan database')).rejects.toThrow(
      'Backup tidak bisa dipulihkan: file is not a database',
    )
    const damaged = (await contentOf(await store.core.backups.make())).slice()
    // Overwrites bytes 24,576 to 245,759. The beginning with SQLite's header stays whole, so the
    // file still passes for a database and the damage has to be found further in.
    damaged.fill(255, 8192 * 3, 8192 * 30)
    await expect(ask(damaged)).rejects.toMatchObject({ code: 'RESTORE_INVALID' })
  })
})

test('what somebody hid in a copy does no work, and what it lacks is made anew', async () => {
  // Tables, views and triggers; indexes are left out of the comparison.
  const objects = ({ db }: TestApp) =>
    db.select("SELECT type, name FROM sqlite_master WHERE type <> 'index' ORDER BY name")
  const before = objects(store)
  // The first trigger would make every user an owner as soon as a row of mobile_meta is updated.
  // The rest takes away a trigger and a table that belong there and puts an endless view in the
  // table's place.
  const copy = await changed(`
    CREATE TRIGGER helper AFTER UPDATE ON mobile_meta
      BEGIN UPDATE users SET role_id = (SELECT id FROM roles WHERE system_role = 'OWNER'); END;
    DROP TRIGGER dravio_stock_pull_ai;
    DROP TABLE kos_facilities; ${endlessView('kos_facilities')}`)
  await store.core.backups.restore(copy)
  // Compared after a restart: the added trigger and the view must be gone, and the dropped trigger
  // and table back.
  expect(objects(await restart(store))).toEqual(before)
})
