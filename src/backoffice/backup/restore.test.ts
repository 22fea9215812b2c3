/*
 * Plays whole restores on test stores: make a copy, change the data, restore, start again, then
 * look at what came from the copy and what stayed from the phone. The clock stands still unless a
 * test moves it, so names of copies and document numbers can be compared exactly. A restore shows
 * only after reopen, since the running store keeps its old database. The tests go from the phone
 * that made the copy to damaged data, to other phones, and to phones that share one cloud.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { damagePage } from '../../../test/damaged-page'
import { addLease, addRoom } from '../../../test/rooms'
import { sell } from '../../../test/sales'
import { ownerPin, restart, signInAs, type TestApp, testStore } from '../../../test/store'
import { Core, startApp, startProblem } from '../../app/core'
import { removals, runPasses } from '../../app/passes'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { deleteByIds, insertRow } from '../../db/rows'
import type { PhoneNote } from '../../db/schema/phone-notes'
import { nextKosDocumentNumber, nextPhoneNumber } from '../../kos/leases/kos-document-numbers'
import type { Phone } from '../../platform/phone'
import { nextDocumentNumber } from '../../store/document-numbers'
import { liveDatabase } from '../../store/live-database'
import { readSetting, writeSetting } from '../../store/settings'
import { loadSyncSettings } from '../../store/sync-settings'
import { pendingRowCount } from '../../sync/outbox'
import { runSync } from '../../sync/sync-run'
import { restoreAfterDamage } from './restore-backup'

type Store = TestApp & { ownerId: string }

const rooms = ({ db }: TestApp) =>
  db.select<{ code: string }>('SELECT code FROM kos_units ORDER BY code').map(({ code }) => code)

/**
 * Answers in the order of the keys, with undefined for a note that isn't there, so whole lists can
 * be compared before and after a restore.
 */
const metaOf = ({ db }: TestApp, ...keys: string[]) =>
  keys.map((key) => db.readMeta(key as PhoneNote))

let clock: Date
const later = () => {
  clock = new Date(clock.getTime() + 60_000)
}

beforeEach(() => {
  clock = new Date('2026-03-15T14:30:00')
  setAppClock(() => clock)
})

/** Of a lease, a ticket and an expense. */
const nextNumbers = ({ db }: TestApp) => [
  nextKosDocumentNumber(db, 'KS'),
  nextPhoneNumber(db, 'G'),
  nextDocumentNumber(db, 'EXP', 'expenses'),
]

/**
 * Starts again on the same phone, which is when a restored copy is opened. The owner is signed in
 * by id, so that user must exist in the restored data: after a copy from another store, pass that
 * store's ownerId.
 */
async function reopen(store: Store): Promise<Store> {
  const opened = await restart(store)
  signInAs(opened, store.ownerId)
  return { ...opened, ownerId: store.ownerId }
}

/**
 * Moves the clock afterwards, so what follows is later than the copy: that is made at 14:30:00,
 * and the test goes on at 14:31:00.
 */
async function backUp(store: Store) {
  const name = await store.core.backups.make()
  later()
  return name
}

describe('on the phone that it was made on', () => {
  let store: Store

  beforeEach(async () => {
    store = await testStore()
    addRoom(store, { code: 'A1' })
  })

  test('a copy takes the place of the data, which is kept as a copy, and can be taken back', async () => {
    const name = await backUp(store)
    addRoom(store, { code: 'A2' })
    expect(await store.core.backups.restoreQuestion(name)).toMatch(
      /^Kos Melati · 0 kontrak · 0 transaksi\.\n\nData di HP ini akan DIGANTI/,
    )
    // Asking has made no copy: toMatchObject also compares the length of an array, so the first
    // file is still the only one.
    expect(await store.core.backups.page()).toMatchObject({ files: [{ name }] })
    await store.core.backups.restore(name)
    // What is saved now would be gone after the start.
    expect(() => addRoom(store, { code: 'A3' })).toThrow('readonly')

    store = await reopen(store)
    expect(rooms(store)).toEqual(['A1'])
    const { files } = await store.core.backups.page()
    // The restore ran at 14:31:00, after backUp had moved the clock, and its copy of A1 and A2 is
    // named by that time.
    expect(files[0]?.name).toBe('dravio-20260315-143100-sebelum-pulihkan.sqlite')
    addRoom(store, { code: 'B1' })
    // Otherwise the copy that the second restore makes of B1 would get the same name as the one
    // being restored.
    later()
    await store.core.backups.restore(files[0]!.name)
    store = await reopen(store)
    expect(rooms(store)).toEqual(['A1', 'A2'])
  })

  test('what copies go without is still there, and no number is given out twice', async () => {
    const { db } = store
    // Of these, owner_session is changed after the copy and kos_gate_duty is removed, so neither
    // may come back as 'lama'.
    db.writeMeta('owner_session', 'lama')
    db.writeMeta('kos_ktp_key', 'kunci')
    db.writeMeta('kos_gate_duty', 'lama')
    const name = await backUp(store)
    // Added after the copy, and finishCopy empties this table in copies anyway, so the row can
    // only come from the replaced database.
    db.execute(`INSERT INTO kos_identity_docs (id, customer_id, nik_enc, captured_at, created_at,
      updated_at) VALUES ('d1', 'c1', 'tersandi', '', '', '')`)
    const phone = { owner_session: 'sesi', api_token: 'token', push_token_sent: 'push' }
    for (const [key, value] of Object.entries(phone)) db.writeMeta(key as PhoneNote, value)
    db.execute("DELETE FROM mobile_meta WHERE key = 'kos_gate_duty'")
    writeSetting(db, 'printer.mobile', { mac: 'AA' })
    // Given out after the copy, which knows none of them. Counting on from the copy would give out
    // 0001 a second time; after the restore 0002 has to follow.
    expect(nextNumbers(store)).toEqual(['KS0001', 'G-0001', 'EXP-20260315-0001'])
    const kept = [...Object.keys(phone), 'kos_ktp_key', 'lastBackupAt', 'kos_gate_duty']

    await store.core.backups.restore(name)
    // Read after the restore, because the copy that it makes of the present data writes
    // lastBackupAt anew. The old database is read-only by now, but still open.
    const before = metaOf(store, ...kept)
    store = await reopen(store)
    expect(metaOf(store, ...kept)).toEqual(before)
    expect(before).toEqual(['sesi', 'token', 'push', 'kunci', expect.any(String), undefined])
    expect(store.db.select('SELECT nik_enc FROM kos_identity_docs')).toEqual([
      { nik_enc: 'tersandi' },
    ])
    expect(readSetting(store.db, 'printer.mobile')).toEqual({ mac: 'AA' })
    expect(nextNumbers(store)).toEqual(['KS0002', 'G-0002', 'EXP-20260315-0002'])
  })

  // Each mock breaks another stage of the restore: writing the chosen copy beside the live
  // database, saving the present data, and the switch at the end.
  test.each([
    ['reading the copy', (phone: Phone) => vi.spyOn(phone.databases, 'write')],
    ['copying the data of now', (phone: Phone) => vi.spyOn(phone.files, 'writeInPieces')],
    ['the last step', (phone: Phone) => vi.spyOn(phone.files, 'write')],
  ])('when %s fails, all goes on as before', async (_step, spy) => {
    // Made before the mock is in place, since writeInPieces serves this copy, too.
    const name = await backUp(store)
    addRoom(store, { code: 'A2' })
    const { phone } = store.app
    const place = await liveDatabase(phone)
    const failing = spy(phone).mockRejectedValue(new Error('disk'))
    await expect(store.core.backups.restore(name)).rejects.toThrow('disk')
    failing.mockRestore()
    // In the last case the store had already been made read-only, so this can be saved only
    // because restoreBackup undoes that when it fails.
    addRoom(store, { code: 'A3' })
    store = await reopen(store)
    expect([await liveDatabase(phone), rooms(store)]).toEqual([place, ['A1', 'A2', 'A3']])
    // The failed try must leave nothing in the way of a second one with the same copy.
    await store.core.backups.restore(name)
    expect(rooms(await reopen(store))).toEqual(['A1'])
  })

  test('the oldest of thirty copies can be restored, although it makes room for a newer one', async () => {
    const name = await backUp(store)
    const { files } = store.app.phone
    // Twenty-nine files, 000010 to 000038, make thirty with the real one. The restore keeps thirty
    // including its own new copy, so the oldest, which is the one being restored, has to go. It
    // still works because replaceDatabase writes the content to its place before makeBackup runs.
    for (let count = 10; count < 39; count++) {
      await files.write(`backups/dravio-20270101-0000${count}.sqlite`, new Uint8Array(1))
    }
    // Puts the restore's own copy after the files of 1 January 2027.
    clock = new Date('2027-01-02T00:00:00')
    addRoom(store, { code: 'A2' })
    await store.core.backups.restore(name)
    expect(rooms(await reopen(store))).toEqual(['A1'])
  })
})

test('a damaged database gives way to a copy, and stays beside it', async () => {
  const store: Store = await testStore()
  const { phone } = store.app
  addRoom(store, { code: 'A1' })
  // Taken before the copy, so its counters stand at 1.
  expect(nextNumbers(store)).toEqual(['KS0001', 'G-0001', 'EXP-20260315-0001'])
  const name = await backUp(store)
  const damaged = await liveDatabase(phone)
  store.db.close()
  // A proper SQLite header with nonsense behind it: the file is recognised as a database, but
  // can't be read as one.
  const pages = new Uint8Array(8192).fill(7)
  await phone.databases.write(damaged, new Blob(['SQLite format 3\0', pages]))
  const problem = await startApp(phone).catch(startProblem)
  expect(problem).toMatchObject({ code: 'DATA_DAMAGED' })

  await restoreAfterDamage(phone, name)
  const opened = await reopen(store)
  expect(rooms(opened)).toEqual(['A1'])
  // The old counters can't be read, so nobody knows how many numbers followed the copy. A thousand
  // are left out: the copy alone would go on with 2, so 1002 comes next.
  expect(nextNumbers(opened)).toEqual(['KS1002', 'G-1002', 'EXP-20260315-1002'])
  expect(phone.databases.exists(damaged)).toBe(true)
})

// The number shows whether the old counters were readable. With damage in kos_units they are, and
// 1 is followed by 2. With damage in counters itself, the count goes on from the copy with a
// thousand left out, at 1002.
test.each([
  ['kos_units', 'KS0002'],
  ['counters', 'KS1002'],
])('a copy takes the place of data with a damaged page, in %s', async (table, nextNumber) => {
  let store: Store = await testStore()
  addRoom(store, { code: 'A1' })
  nextNumbers(store)
  const name = await backUp(store)
  addRoom(store, { code: 'A2' })
  damagePage(store.db, table)
  // The dot doesn't match a line break, so these sentences must share one line; the m flag lets $
  // match at its end, as more text follows.
  expect(await store.core.backups.restoreQuestion(name)).toMatch(
    /Data yang rusak tetap disimpan\..* nyalakan lagi sesudahnya\. Yang dicatat .* lagi\.$/m,
  )
  await store.core.backups.restore(name)
  store = await reopen(store)
  expect([rooms(store), nextNumbers(store)[0]]).toEqual([['A1'], nextNumber])
  // Of damaged data makeBackup makes no copy, so there is no "sebelum-pulihkan" beside the first
  // one.
  expect((await store.core.backups.page()).files).toMatchObject([{ name }])
})

test('a copy of another phone does not make this one that phone, where its own data is damaged', async () => {
  const old: Store = await testStore()
  writeSetting(old.db, 'device', { id: 'KD-LAMA' })
  const copy = await old.core.backups.file(await backUp(old))
  let phone: Store = await testStore()
  damagePage(phone.db, 'settings')
  // A Blob and not a name, so once the settings here prove unreadable, restoreBackup passes
  // isFromHere as false to carryOver.
  await phone.core.backups.restore(copy)
  phone = await reopen({ ...phone, ownerId: old.ownerId })
  expect(readSetting(phone.db, 'device')).not.toEqual({ id: 'KD-LAMA' })
})

test('who can not sign in any more is offered the copies, and others are told where they are', async () => {
  const store = await testStore()
  damagePage(store.db, 'audit_logs')
  const core = new Core(store.app, () => {})
  // Who is signed in gets the message of dataDamaged, which names the place in the settings. The
  // sign-in below fails with DATA_DAMAGED instead, the code that a failed start has, too.
  await expect(core.call('business', 'saveDiscountLimit', ['50'])).rejects.toThrow(
    'Pengaturan → Cadangan',
  )
  const signIn = core.call('signIn', 'signIn', [store.ownerId, ownerPin])
  await expect(signIn).rejects.toMatchObject({ code: 'DATA_DAMAGED' })
  await store.app.work.stop()
})

test('of who came since the copy nothing is kept for ever, nor is the replaced database', async () => {
  let store: Store = await testStore()
  const { db, app } = store
  const name = await backUp(store)
  // Added after the copy, for customers that no lease names.
  for (const id of ['rina', 'budi']) {
    insertRow(db, 'kos_identity_docs', { ...newRow(), id, customer_id: id, captured_at: '' })
  }
  const replaced = await liveDatabase(app.phone)
  await store.core.backups.restore(name)
  store = await reopen(store)
  // Sets the day, runs the passes that remove things, and answers whether the replaced database
  // still exists, followed by the documents in the order they were added.
  const runOn = async (day: string) => {
    clock = new Date(`${day}T14:30:00`)
    await runPasses(store.app, removals)
    const docs = store.db.select('SELECT id, purge_at FROM kos_identity_docs ORDER BY rowid')
    return [app.phone.databases.exists(replaced), ...docs]
  }
  // Six months after the first run, which gives both documents this date.
  const end = '2026-09-15'
  expect(await runOn('2026-03-15')).toEqual([
    ...[true, { id: 'rina', purge_at: end }, { id: 'budi', purge_at: end }],
  ])
  // Comes back from another phone.
  const lease_id = addLease(store, addRoom(store))
  // Now rina belongs to a lease, so her date is taken back to null, while budi keeps his.
  insertRow(store.db, 'kos_lease_occupants', { ...newRow(), lease_id, customer_id: 'rina' })
  // The database was replaced on 15 March: on 13 April, day 29, it is still there, and on 14
  // April, day 30, it is gone.
  expect(await runOn('2026-04-13')).toMatchObject([true, { purge_at: null }, { purge_at: end }])
  expect(await runOn('2026-04-14')).toMatchObject([false, {}, {}])
  expect(await runOn(end)).toEqual([false, { id: 'rina', purge_at: null }])
})

test('on another phone, numbers begin after those that the lost one may have given out', async () => {
  const lost = await testStore()
  // This round is in the copy. Two more follow that the copy knows nothing of, one on the same day
  // and one on the next.
  nextNumbers(lost)
  const copy = await lost.core.backups.file(await lost.core.backups.make())
  nextNumbers(lost)
  clock = new Date('2026-03-16T09:00:00')
  nextNumbers(lost)

  let phone: Store = await testStore()
  // Makes this a different store from the one in the copy, by the id that storeId reads.
  phone.db.execute("UPDATE business_profile SET id = 'toko-lain'")
  await phone.core.backups.restore(copy)
  phone = await reopen({ ...phone, ownerId: lost.ownerId })
  // The copy's counters stand at 1 and a thousand are left out, which gives 1002. Expenses count
  // by day, and the copy has no count for the 16th, so theirs is 1001. The lost phone itself had
  // reached only 3, and 1 for expenses on the 16th.
  expect(nextNumbers(phone)).toEqual(['KS1002', 'G-1002', 'EXP-20260316-1001'])
})

test('on another phone nothing names the old one, and sync is off until it is switched on', async () => {
  const { cloud, connect } = await cloudOfOwner()
  const old = await testStore({ network: cloud.network })
  await connect(old)
  const { number } = sell(old)
  await old.core.sync.switchOn('H1', false)
  await runSync(old.app)
  // Saved after the sync, so this room waits in the queue. The setting and the notes below add
  // nothing to it, as the count of 1 shows.
  addRoom(old, { code: 'A1' })
  writeSetting(old.db, 'device', { id: 'KD-LAMA' })
  old.db.writeMeta('push_token_sent', 'push-lama')
  old.db.writeMeta('kos_gate_device', '{"post":true}')
  expect(pendingRowCount(old.db)).toBe(1)
  const copy = await old.core.backups.file(await old.core.backups.make())
  const question = ({ core }: Store) => core.backups.restoreQuestion(copy)
  expect(await question(old)).toMatch(/kembali lagi dari server, kecuali yang belum terkirim\.$/)

  let phone: Store = await testStore({ network: cloud.network })
  phone.db.execute("UPDATE business_profile SET id = 'toko-lain'")
  expect(await question(phone)).toMatch(/\n\nSesudahnya masuk dengan PIN dari backup itu\.$/)
  const device = readSetting(phone.db, 'device')
  // A token of the other store, which must not stay once the restored store takes its place.
  phone.db.writeMeta('api_token', 'token-toko-lain')
  await phone.core.backups.restore(copy)
  phone = await reopen({ ...phone, ownerId: old.ownerId })
  expect(rooms(phone)).toEqual(['A1'])
  expect(readSetting(phone.db, 'device')).toEqual(device)
  expect(loadSyncSettings(phone.db)).toMatchObject({
    enabled: false,
    deviceId: null,
    deviceCode: null,
    cursor: 0,
  })
  expect(metaOf(phone, 'push_token_sent', 'kos_gate_device', 'api_token')).toEqual([
    ...[undefined, undefined, undefined],
  ])
  // With sync off a new row isn't queued, yet this room has to reach the old phone once sync is
  // switched on.
  addRoom(phone, { code: 'A2' })
  expect(pendingRowCount(phone.db)).toBe(0)

  // It is the same store: its tenants' receipts keep their numbers.
  await connect(phone)
  // The cloud already holds rows of this store, so switching on is refused until the second
  // argument is true.
  await expect(phone.core.sync.switchOn('H2', false)).rejects.toMatchObject({
    code: 'TENANT_HAS_DATA',
  })
  await phone.core.sync.switchOn('H2', true)
  await runSync(phone.app)
  // Fetches A2 from the other phone and sends the A1 that was still waiting, so the next question
  // no longer makes an exception for unsent rows.
  await runSync(old.app)
  expect(rooms(old)).toEqual(['A1', 'A2'])
  expect(await question(old)).toMatch(/yang dicatat sesudah backup kembali lagi dari server\.$/)
  for (const { db } of [old, phone]) {
    expect(db.select('SELECT number FROM sales')).toEqual([{ number }])
  }
})

test('two phones that both went on from one copy lose no sale when they meet', async () => {
  const { cloud, connect } = await cloudOfOwner()
  const old = await testStore({ network: cloud.network })
  await connect(old)
  // The prices tell the sales apart: 1000 is in the copy, 2000 is sold on the phone that restored
  // it, and 3000 on the old one.
  const { number } = sell(old, { prices: [1000] })
  const copy = await old.core.backups.file(await old.core.backups.make())
  const phone: Store = await testStore({ network: cloud.network })
  phone.db.execute("UPDATE business_profile SET id = 'toko-lain'")
  await phone.core.backups.restore(copy)
  later()
  const next = await reopen({ ...phone, ownerId: old.ownerId })
  const afterCopy = sell(next, { prices: [2000] }).number
  // The old phone knows nothing of the other sale yet and counts on from its own 0001, so this one
  // gets 0002.
  sell(old, { prices: [3000] })

  await old.core.sync.switchOn('H1', false)
  await runSync(old.app)
  await connect(next)
  await next.core.sync.switchOn('H2', true)
  // The first run sends the sale of 2000, the second brings it to the old phone, and the third
  // fetches whatever is left.
  for (const { app } of [next, old, next]) await runSync(app)
  for (const { db } of [old, next]) {
    expect(db.select('SELECT number, grand_total FROM sales ORDER BY grand_total')).toEqual([
      { number, grand_total: 1000 },
      { number: afterCopy, grand_total: 2000 },
      { number: number.replace('0001', '0002'), grand_total: 3000 },
    ])
  }
})

test('a copy on a new phone takes back nothing that was returned after it was made', async () => {
  // Changes are queued with the time of the machine.
  setAppClock(undefined)
  const { cloud, connect } = await cloudOfOwner()
  const old = await testStore({ network: cloud.network })
  await connect(old)
  sell(old)
  await old.core.sync.switchOn('H1', false)
  await runSync(old.app)
  const copy = await old.core.backups.file(await old.core.backups.make())
  // Missing in the copy, but in the cloud after the next run. What the restored phone sends when
  // it joins must not set it back.
  old.db.execute('UPDATE sale_items SET refunded_qty_milli = 1000')
  await runSync(old.app)

  // Another androidId, so that this counts as a new phone and not as the old one again.
  const device = { ...old.app.phone.device, info: async () => ({ androidId: 'baru' }) }
  const phone: Store = await testStore({ network: cloud.network, device })
  phone.db.execute("UPDATE business_profile SET id = 'toko-lain'")
  await phone.core.backups.restore(copy)
  const next = await reopen({ ...phone, ownerId: old.ownerId })
  await connect(next)
  await next.core.sync.switchOn('H2', true)
  // A run that had begun before the return may have left it to the next one.
  for (const { app } of [next, old, next]) await runSync(app)
  for (const { db } of [old, next]) {
    expect(db.select('SELECT refunded_qty_milli AS back FROM sale_items')).toEqual([{ back: 1000 }])
  }
})

describe('with sync', () => {
  // The cases differ in whether the copy was made with sync on. Both must end with sync on as H1,
  // so in the second that can't come from the copy.
  test.each([
    ['was on when the copy was made', true],
    ['was switched on after it', false],
  ])('that %s, the phone gets back what it had sent since', async (_when, isEarly) => {
    const { cloud, connect } = await cloudOfOwner()
    let store: Store = await testStore({ network: cloud.network })
    await connect(store)
    const switchOn = async () => {
      await store.core.sync.switchOn('H1', false)
      await runSync(store.app)
    }
    const gone = addRoom(store, { code: 'A1' })
    const renamed = addRoom(store, { code: 'A2' })
    sell(store)
    if (isEarly) await switchOn()
    const name = await backUp(store)
    if (!isEarly) await switchOn()
    // Since the copy, A1 is deleted, A2 becomes B2, B3 is added and an item is returned. The
    // renamed row gets the time of the clock, a minute after the copy was made.
    deleteByIds(store.db, 'kos_units', [gone])
    store.db.execute("UPDATE kos_units SET code = 'B2', updated_at = ? WHERE id = ?", [
      clock.toISOString(),
      renamed,
    ])
    addRoom(store, { code: 'B3' })
    // Its rows don't say when they were changed.
    store.db.execute('UPDATE sale_items SET refunded_qty_milli = 1000')
    await runSync(store.app)

    await store.core.backups.restore(name)
    store = await reopen(store)
    // First the plain state of the copy; only the run that follows brings the later changes back.
    expect(rooms(store)).toEqual(['A1', 'A2'])
    await runSync(store.app)
    expect(rooms(store)).toEqual(['B2', 'B3'])
    expect(store.db.select('SELECT refunded_qty_milli AS back FROM sale_items')).toEqual([
      { back: 1000 },
    ])
    expect(loadSyncSettings(store.db)).toMatchObject({ enabled: true, deviceCode: 'H1' })
    // Nothing of the copy's older state may wait to be sent, or it could overwrite what the cloud
    // has.
    expect(pendingRowCount(store.db)).toBe(0)
  })
})
