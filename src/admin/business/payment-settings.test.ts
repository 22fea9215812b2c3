/*
 * Tests the payment settings through the business calls of a test store: how damaged settings are
 * read, what each change stores and logs, and what happens to the files of QRIS pictures. Most
 * tests look at the stored `payments` setting beside the view, since the view fills in defaults
 * that the setting may lack.
 */
import { expect, test } from 'vitest'
import { activityLog, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { readSettingObject, writeSetting } from '../../store/settings'

const stored = ({ db }: TestApp) => readSettingObject(db, 'payments')
const audits = (store: TestApp) => activityLog(store, { entityId: 'payments' })

/**
 * What the view gives while nothing is stored.
 */
const untouched = {
  enabledMethods: ['CASH', 'TRANSFER', 'QRIS_STATIC'],
  transferAccounts: [],
  qrisImagePath: null,
  requireVerification: true,
}

// In turn: JSON that breaks off, JSON that is no object, unknown methods, and fields of wrong
// types. In the third, cash is added though it isn't named, and the methods come out in a fixed
// order. In the fourth, the account numbered 123 is kept as text with an empty holder, while "BCA"
// and null are dropped.
test.each([
  ['{"enabledMethods": ["CA', untouched],
  ['[1]', untouched],
  [
    '{"enabledMethods":["QRIS_STATIC","GIFT_CARD","TRANSFER","X",7],"requireVerification":false}',
    { ...untouched, requireVerification: false },
  ],
  [
    '{"enabledMethods":[],"transferAccounts":["BCA",null,{"bank":"BCA","number":123}],"qrisImagePath":5}',
    {
      ...untouched,
      enabledMethods: ['CASH'],
      transferAccounts: [{ bank: 'BCA', number: '123', holder: '' }],
    },
  ],
])('the stored setting %s reads without failing', async (json, settings) => {
  const store = await testStore()
  expect(await store.core.business.payments()).toMatchObject(untouched)
  // Written as raw text, since broken JSON can't be made from an object.
  store.db.execute(
    "INSERT INTO settings (key, value_json, updated_at) VALUES ('payments', ?, '')",
    [json],
  )
  expect(await store.core.business.payments()).toMatchObject(settings)
})

test('each change keeps the rest of the setting and leaves one audit row', async () => {
  const store = await testStore()
  const { business } = store.core
  // `later` stands for a field that these calls don't know and must carry along.
  writeSetting(store.db, 'payments', { enabledMethods: ['CASH', 'TRANSFER'], later: 1 })
  business.offerMethod('EWALLET', true)
  expect(stored(store)).toEqual({ enabledMethods: ['CASH', 'TRANSFER', 'EWALLET'], later: 1 })
  business.offerMethod('TRANSFER', false)
  // Cash can't be taken away: it is still in the list below, yet this call leaves its audit row
  // like the other three.
  business.offerMethod('CASH', false)
  business.setVerification(false)
  expect(stored(store)).toEqual({
    enabledMethods: ['CASH', 'EWALLET'],
    later: 1,
    requireVerification: false,
  })
  expect(audits(store)).toHaveLength(4)
  expect(audits(store)[0]).toMatchObject({
    before: { enabledMethods: ['CASH', 'TRANSFER'], later: 1 },
    after: { enabledMethods: ['CASH', 'TRANSFER', 'EWALLET'], later: 1 },
  })
})

test('a change without its audit row does not happen', async () => {
  const store = await testStore()
  // Makes the audit insert fail, so that the setting has to be rolled back with it.
  store.db.execute(
    "CREATE TRIGGER no_audit BEFORE INSERT ON audit_logs BEGIN SELECT RAISE(ABORT, 'disk is full'); END",
  )
  expect(() => store.core.business.setVerification(false)).toThrow('disk is full')
  expect(stored(store)).toEqual({})
})

test('up to ten transfer accounts, each with a bank and a number', async () => {
  const store = await testStore()
  const { business } = store.core
  // The blanks round the bank are cut off when it is stored: the removal below finds the account
  // by "BCA".
  const account = (number: string) => ({ bank: ' BCA ', number, holder: '' })
  expect(() => business.addTransferAccount({ bank: ' ', number: '', holder: '' })).toThrow(
    'Nama bank wajib diisi',
  )
  expect(() => business.addTransferAccount(account(' '))).toThrow('Nomor rekening wajib diisi')
  // Numbers 0 to 9 fill the ten places, so the eleventh account is refused.
  for (let i = 0; i < 10; i++) business.addTransferAccount(account(`${i}`))
  expect(() => business.addTransferAccount(account('10'))).toThrow('Paling banyak 10 rekening')

  business.removeTransferAccount({ bank: 'BCA', number: '3', holder: '' })
  const { transferAccounts } = await business.payments()
  // Only 3 is gone, and the others keep their order.
  expect(transferAccounts.map(({ number }) => number).join('')).toBe('012456789')
})

test('a new QRIS picture takes the place of the older file', async () => {
  const store = await testStore()
  const { business } = store.core
  const { files } = store.app.phone
  const save = async (ms: number, picture: string) => {
    // The file name is made from the clock, so each save needs its own millisecond to get a new
    // name.
    setAppClock(() => new Date(ms))
    await business.saveQrisPicture(new TextEncoder().encode(picture))
  }
  const shown = async () => {
    const { qrisPicture } = await business.payments()
    return qrisPicture && new TextDecoder().decode(qrisPicture)
  }
  await save(1_800_000_000_000, 'first')
  expect(await shown()).toBe('first')
  await save(1_800_000_000_001, 'second')
  expect(await shown()).toBe('second')
  expect(stored(store).qrisImagePath).toBe('qris_1800000000001.jpg')
  // The first file is deleted, not just left without a reference.
  expect(await files.read('qris_1800000000000.jpg')).toBeUndefined()

  business.removeQrisPicture()
  expect(await business.payments()).toMatchObject({ qrisImagePath: null, qrisPicture: undefined })
})

test.each([
  '/data/user/0/com.dravio.kos/files/qris_1700000000000.png', // as older versions stored it
  'kos_photos',
])('the foreign picture path %s harms no other file', async (path) => {
  const store = await testStore()
  const { files } = store.app.phone
  // The second path names the folder of this file: taken as an old picture to delete, it could
  // take the photo with it.
  await files.write('kos_photos/1.jpg', new Uint8Array(1))
  writeSetting(store.db, 'payments', { qrisImagePath: path })
  expect((await store.core.business.payments()).qrisPicture).toBeUndefined()
  // A foreign path must not keep a new picture from being saved either.
  await store.core.business.saveQrisPicture(new Uint8Array(3))
  expect((await store.core.business.payments()).qrisPicture).toHaveLength(3)
  expect(await files.read('kos_photos/1.jpg')).toHaveLength(1)
})
