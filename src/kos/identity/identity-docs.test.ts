/*
 * Tests identity cards from saving to deletion, through the signed-in API and by looking straight
 * into the table and the photo folder. Each test starts on 5 March 2026 with a new store, one
 * tenant and a storage that records what is written to it. Some tests change rows directly to
 * reach states such as a merged record or a due date. The main rules are that number and photo are
 * stored only encrypted, that looks at them are logged, and that a row and its file go together.
 */
import { beforeEach, expect, test } from 'vitest'
import { memoryFiles } from '../../../test/memory-files'
import { testPhone } from '../../../test/phone'
import { activityLog, addStaff, restart, signInAs, testStore } from '../../../test/store'
import { jobs } from '../../app/jobs'
import { createCustomer } from '../../backoffice/customers/customers'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { cancelIdPurge } from '../leases/create-lease'
import { deleteIdentityRows } from './delete-identity-docs'
import { tenantIdentityState } from './identity-docs'

const nik = '3174010101900001'
/**
 * Holds readable words, so that the test for clear text has something to search for in the written
 * files.
 */
const photo = new TextEncoder().encode('\x89PNG a picture of Rina with her number')

let store: Awaited<ReturnType<typeof testStore>>
let rina: string
/** Every content that was ever handed to the phone's storage. */
let written: Uint8Array[]

/**
 * At 03:00 UTC it is 10:00 in UTC+7, the same calendar day, so the named day is also the business
 * day that due dates are compared with.
 */
const onDay = (day: string) => setAppClock(() => new Date(`${day}T03:00:00.000Z`))
const newTenant = (name: string) => createCustomer(store.app.store(), { name, phone: null })
const stateOf = (customerId: string) => tenantIdentityState(store.app.store(), customerId)
const photoFiles = () => store.app.phone.files.list('kos_ktp')
const docs = () => store.db.select<Row<'kos_identity_docs'>>('SELECT * FROM kos_identity_docs')

beforeEach(async () => {
  onDay('2026-03-05')
  written = []
  const files = memoryFiles()
  // Copies the content before passing it on, so the record stays as it was even if the caller
  // changes its buffer later.
  const write: typeof files.write = (path, content) => {
    written.push(content.slice())
    return files.write(path, content)
  }
  store = await testStore({ files: { ...files, write } })
  rina = newTenant('Rina')
})

test('a number and a photo are kept together, and each look at them is noted', async () => {
  const { identity } = store.core
  expect(stateOf(rina)).toEqual({
    isStored: false,
    nikMasked: null,
    hasPhoto: false,
    purgeOn: null,
  })
  // A look that finds nothing gives null and is not logged: four reads are made in this test, but
  // the log below has two views.
  expect([await identity.nik(rina), await identity.photo(rina)]).toEqual([null, null])
  await identity.save(rina, { nik: '3174 0101.0190-0001' })
  await identity.save(rina, { photo: new Uint8Array([1]) })
  await identity.save(rina, { photo })
  // The mask shows the first four and last four of the 16 digits. The number was typed with a
  // space, dots and a dash, which saving removes.
  expect(stateOf(rina)).toMatchObject({ nikMasked: '3174********0001', hasPhoto: true })
  await identity.save(rina, { nik: nik.replace(/1$/, '2') })
  expect(await identity.nik(rina)).toBe('3174010101900002')
  expect(await identity.photo(rina)).toEqual(photo)
  // The second photo replaced the first, and the file of the first is gone too.
  expect(await photoFiles()).toHaveLength(1)

  const log = activityLog(store, { entity: 'kos_identity_docs', entityId: rina })
  expect(log.map(({ action, after, note }) => [action, after ?? note])).toEqual([
    ['KTP_SAVE', { nik: true, photo: false }],
    ['KTP_SAVE', { nik: false, photo: true }],
    ['KTP_SAVE', { nik: false, photo: true }],
    ['KTP_SAVE', { nik: true, photo: false }],
    ['KTP_VIEW', 'NIK dibuka'],
    ['KTP_VIEW', 'Foto KTP dibuka'],
  ])
})

test('what cannot be a card is refused', async () => {
  const { identity } = store.core
  // Empty, 15 digits, 17 digits, and 16 characters of which one is the letter o.
  for (const wrong of ['', '317401010190000', `${nik}1`, '31740101o1900001']) {
    await expect(identity.save(rina, { nik: wrong })).rejects.toThrow('NIK harus 16 angka')
  }
  await expect(identity.save(rina, {})).rejects.toThrow('Isi NIK atau ambil foto KTP')
  await expect(identity.save('gone', { nik })).rejects.toThrow('Pelanggan tidak ditemukan')
  expect(docs()).toEqual([])
})

test('neither number nor picture lies anywhere in the clear, nor waits to be sent', async () => {
  const { identity } = store.core
  await identity.save(rina, { nik, photo })
  await identity.nik(rina)
  await identity.photo(rina)
  const path = docs()[0]!.photo_file_enc!
  // Damages the stored file, so that opening it fails and the error has a chance to leak something
  // into the log.
  await store.app.phone.files.write(path, new Uint8Array([1, 2, 3]))
  await expect(identity.photo(rina)).rejects.toThrow('Data KTP tidak bisa dibuka di HP ini.')
  await identity.save(rina, { photo })
  store.app.errorLog.save()

  const tables = store.db.select<{ name: string }>(
    "SELECT name FROM sqlite_schema WHERE type = 'table'",
  )
  const everyRow = JSON.stringify(
    tables.map(({ name }) => store.db.select(`SELECT * FROM ${name}`)),
  )
  expect(everyRow).toContain('3174********0001')
  expect(everyRow).not.toContain(nik)
  // Base64 would hide the number from the plain search, so that form is looked for as well.
  expect(everyRow).not.toContain(btoa(nik))
  // The photo, the three bytes put over it, and the photo saved again.
  expect(written).toHaveLength(3)
  for (const content of written) {
    expect(new TextDecoder('latin1').decode(content)).not.toMatch(/PNG|picture/)
  }
  // Only tables of the contract travel to other phones.
  expect(store.db.contract.hasTable('kos_identity_docs')).toBe(false)
})

test('only who may see sensitive data reaches a card', async () => {
  const { identity } = store.core
  await identity.save(rina, { nik, photo })
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(stateOf(rina)).toBeNull()
  // `remove` checks the right before it returns a promise, so it throws at once; the async wrapper
  // turns that into a rejection that `rejects` can catch.
  for (const call of [
    async () => identity.canOpen(),
    () => identity.save(rina, { nik }),
    () => identity.nik(rina),
    () => identity.photo(rina),
    async () => identity.remove(rina),
  ]) {
    await expect(call()).rejects.toThrow('Anda tidak memiliki akses')
  }
  expect(docs()).toHaveLength(1)
})

test('a card that was kept for one tenant does not open for another', async () => {
  const { identity } = store.core
  const budi = newTenant('Budi')
  await identity.save(rina, { nik })
  await identity.save(budi, { nik })
  const [first, second] = docs()
  expect(first!.nik_enc).not.toBe(second!.nik_enc)
  // Puts Rina's encrypted number into Budi's row. It must fail to open rather than show her number
  // under his name.
  updateRow(store.db, 'kos_identity_docs', { nik_enc: first!.nik_enc }, 'customer_id = ?', [budi])
  await expect(identity.nik(budi)).rejects.toThrow('Data KTP tidak bisa dibuka di HP ini.')
})

// The calls start together, before any key exists. If each made its own, a card locked with a lost
// key could not be opened after the restart, which also clears what was held in memory.
test('two first looks at once make one key, which outlives the app', async () => {
  const budi = newTenant('Budi')
  await Promise.all([
    store.core.identity.canOpen(),
    store.core.identity.save(rina, { nik }),
    store.core.identity.save(budi, { nik }),
  ])
  const { ownerId } = store
  const again = await restart(store)
  signInAs(again, ownerId)
  expect([await again.core.identity.nik(rina), await again.core.identity.nik(budi)]).toEqual([
    nik,
    nik,
  ])
})

test('a phone that lost its keys keeps the cards locked, and without cards starts anew', async () => {
  const { keystore } = store.app.phone
  const { wrap, unwrap } = keystore
  const { ownerId } = store
  const reopen = async () => {
    store = { ...(await restart(store)), ownerId }
    signInAs(store, ownerId)
    return store.core.identity
  }
  await store.core.identity.save(rina, { nik })
  const wrapped = store.db.readMeta('kos_ktp_key')
  // Swaps in the functions of another phone's keystore, which cannot unwrap the stored key.
  Object.assign(keystore, testPhone().keystore)
  const locked = await reopen()
  expect(await locked.canOpen()).toBe(false)
  await expect(locked.nik(rina)).rejects.toThrow('Data KTP terkunci di HP ini.')
  await expect(locked.save(rina, { nik })).rejects.toThrow('Data KTP terkunci di HP ini.')
  // The failed calls must leave the wrapped key as it was: a new one in its place would make the
  // card unreadable for good.
  expect(store.db.readMeta('kos_ktp_key')).toBe(wrapped)
  // They were only out of reach.
  Object.assign(keystore, { wrap, unwrap })
  // The same running app opens the card again, so an earlier failure is not remembered.
  expect(await locked.nik(rina)).toBe(nik)

  // With the last card gone nothing depends on the old key, so the next save may replace it.
  await locked.remove(rina)
  Object.assign(keystore, testPhone().keystore)
  const anew = await reopen()
  await anew.save(rina, { nik })
  expect(await anew.nik(rina)).toBe(nik)
})

test('the card of a record that was merged is the tenant’s own', async () => {
  const { identity } = store.core
  const twin = newTenant('Rina A.')
  await identity.save(twin, { nik, photo })
  updateRow(store.db, 'customers', { merged_into: rina }, 'id = ?', [twin])
  updateRow(store.db, 'kos_identity_docs', { purge_at: '2026-09-01' }, 'customer_id = ?', [twin])
  expect(stateOf(rina)).toMatchObject({ purgeOn: '2026-09-01' })
  cancelIdPurge(store.db, rina)
  // Saving a photo under Rina must keep the number that came with the twin's card.
  await identity.save(rina, { photo })
  expect(stateOf(rina)).toMatchObject({ nikMasked: '3174********0001', purgeOn: null })
  expect([await identity.nik(rina), await identity.photo(rina)]).toEqual([nik, photo])
  // Deletion covers all merged ids, so the twin's row and file go although Rina's id is given.
  await identity.remove(rina)
  expect([docs(), await photoFiles()]).toEqual([[], []])
})

test('a deleted card is gone with its photo, unless the deletion was taken back', async () => {
  const { identity } = store.core
  await identity.save(rina, { nik, photo })
  // The error rolls the row back, and the photo still opens because `deleteIdentityRows` leaves
  // its file in place.
  const undone = () =>
    store.db.transaction(() => {
      deleteIdentityRows(store.app.store(), rina)
      throw new Error('Refused')
    })
  expect(undone).toThrow('Refused')
  expect(await identity.photo(rina)).toEqual(photo)

  await identity.remove(rina)
  // The second removal finds no row and writes no log entry, so the log below has just one.
  await identity.remove(rina)
  expect(stateOf(rina)).toMatchObject({ isStored: false })
  expect(await photoFiles()).toEqual([])
  expect(activityLog(store, { action: 'KTP_DELETE' })).toMatchObject([{ entity_id: rina }])
})

test('cards are deleted when they are due, with what was left behind', async () => {
  const { identity } = store.core
  const budi = newTenant('Budi')
  for (const tenant of [rina, budi]) await identity.save(tenant, { photo })
  updateRow(store.db, 'kos_identity_docs', { purge_at: '2026-09-05' }, 'customer_id = ?', [rina])
  const runJobs = async () => {
    for (const { run } of jobs(store.app)) await run()
    return [docs().length, (await photoFiles()).length]
  }
  store.app.setUser(undefined)
  onDay('2026-09-04')
  expect(await runJobs()).toEqual([2, 2])
  // The app ended after the row was deleted; another photo is just being saved.
  await store.app.phone.files.write('kos_ktp/new.bin', photo)
  onDay('2026-09-05')
  await store.app.phone.files.write('kos_ktp/saving.bin', photo)
  // Rina's row is due on this very day and goes with its file. `new.bin` has no row and is a day
  // old, so it goes too; `saving.bin` is younger than an hour and stays beside Budi's photo, which
  // makes two files.
  expect(await runJobs()).toEqual([1, 2])
  expect(docs()[0]!.customer_id).toBe(budi)
  expect(activityLog(store, { action: 'KTP_PURGE' })).toMatchObject([
    { user_id: null, entity_id: null, after: { count: 1 } },
  ])
})
