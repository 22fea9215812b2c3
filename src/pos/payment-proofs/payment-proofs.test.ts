/*
 * Tests payment proofs through the store's own calls, and the purge directly, against a test store
 * with a database and a file area. Helpers make a sale, save a proof of it and read back rows and
 * file names, so that a test can compare both sides: a live row should have its file, and a
 * refused or ended one should leave none. The clock is set by hand, because purge dates and file
 * ages are checked to the second.
 */
import { beforeEach, expect, test } from 'vitest'
import { sell } from '../../../test/sales'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { setAppClock } from '../../db/clock'
import type { Row } from '../../db/schema/tables'
import { sha256Hex } from '../../values/hash'
import type { NewPaymentProof } from './payment-proofs'
import { purgePaymentProofs } from './purge-proofs'

const MB = 1024 * 1024

let store: TestApp & { ownerId: string }

beforeEach(async () => {
  // A fixed time lets the tests name exact timestamps; tests about ageing move it on themselves.
  setAppClock(() => new Date('2025-01-31T10:00:00.000Z'))
  store = await testStore()
})

/** The smallest thing that passes for a JPEG, with a comment of the camera. */
const photo = (size = 20) => {
  // The twelve bytes set here and the zeros after them make 20 by default; a larger size only adds
  // zeros.
  const bytes = new Uint8Array(size)
  bytes.set([0xff, 0xd8, 0xff, 0xfe, 0, 6, 0x42, 0x4f, 0x47, 0x52, 0xff, 0xda])
  return bytes
}
/**
 * Eight bytes shorter than photo(): ff fe and the six bytes after it are gone. That is why a saved
 * row is expected to have 12 bytes, and the hash of this array instead of the hash of the input.
 */
const cleanPhoto = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, ...Array(8).fill(0)])

/**
 * One price and one payment of 50,000 for each method, so the payments add up to the prices
 * however many methods are given.
 */
const sale = (...methods: string[]) =>
  sell(store, {
    prices: methods.map(() => 50_000),
    payments: methods.map((method) => ({ method: method as 'CASH', amount: 50_000 })),
  }).saleId

/**
 * Throws if the sale has no payment by that method, so callers must name one that it has.
 */
const paymentId = (saleId: string, method = 'TRANSFER') =>
  store.db.selectOne<{ id: string }>('SELECT id FROM payments WHERE sale_id = ? AND method = ?', [
    saleId,
    method,
  ])!.id

/**
 * The spread comes last, so a test can override any field. The payment is looked up only if none
 * is given, which lets a test pass a sale that doesn't exist without failing in the helper.
 */
const save = (saleId: string, proof: Partial<NewPaymentProof> = {}) =>
  store.core.paymentProofs.save({
    saleId,
    paymentId: proof.paymentId ?? paymentId(saleId),
    picture: photo(),
    source: 'CAMERA',
    ...proof,
  })

const proofs = () =>
  store.db.select<Row<'payment_proofs'>>('SELECT * FROM payment_proofs ORDER BY id')

/**
 * File names without their ending are proof ids, so they compare directly with what save returned.
 */
const files = async () =>
  (await store.app.phone.files.list('photos')).map(({ name }) => name.replace('.jpg', ''))

test('keeps one photo of a payment, and tells who replaced and deleted it', async () => {
  const saleId = sale('TRANSFER')
  const payment = paymentId(saleId)
  const first = await save(saleId)
  // 90 days from 31 January 2025 end on 1 May: 28 days to the end of February, 31 in March, 30 in
  // April and one more.
  expect(proofs()).toEqual([
    {
      id: first,
      payment_id: payment,
      sale_id: saleId,
      user_id: store.ownerId,
      source: 'CAMERA',
      taken_at: '2025-01-31T10:00:00.000Z',
      bytes: 12,
      sha256: sha256Hex(cleanPhoto),
      cloud: 1,
      uploaded_at: null,
      purge_at: '2025-05-01T10:00:00.000Z',
      created_at: '2025-01-31T10:00:00.000Z',
      updated_at: '2025-01-31T10:00:00.000Z',
      deleted_at: null,
      version: 1,
    },
  ])
  expect(await store.core.paymentProofs.picture(first)).toEqual(cleanPhoto)

  const second = await save(saleId, { source: 'GALLERY' })
  // The replaced row stays, marked as deleted, and its version goes up; only its file is gone.
  expect(proofs()).toMatchObject([
    { id: first, deleted_at: expect.any(String), version: 2 },
    { id: second, deleted_at: null },
  ])
  expect(await files()).toEqual([second])

  await store.core.paymentProofs.remove(second)
  expect(await files()).toEqual([])
  await expect(store.core.paymentProofs.remove(second)).rejects.toThrow(
    'Foto bukti tidak ditemukan',
  )
  // Other actions on the sale are dropped by flatMap, so only the entries about proofs are
  // compared, in order.
  expect(
    activityLog(store, { entity: 'sales', entityId: saleId }).flatMap(({ action, note, after }) =>
      action.startsWith('PAYMENT_PROOF') ? [[action, note, after]] : [],
    ),
  ).toEqual([
    [
      'PAYMENT_PROOF_ADD',
      'Foto bukti bayar',
      { paymentId: payment, proofId: first, source: 'CAMERA' },
    ],
    [
      'PAYMENT_PROOF_ADD',
      'Foto bukti bayar diganti',
      { paymentId: payment, proofId: second, source: 'GALLERY', replaced: first },
    ],
    ['PAYMENT_PROOF_DELETE', 'Foto bukti bayar dihapus', { paymentId: payment, proofId: second }],
  ])
})

test('refuses what no photo can prove, and leaves neither row nor file of it', async () => {
  // The sale has a transfer beside the cash, so the later cases have a valid payment by default
  // and fail only for the reason under test.
  const saleId = sale('CASH', 'TRANSFER')
  const refused = (proof: Partial<NewPaymentProof>) => expect(save(saleId, proof)).rejects
  const onlyNonCash = 'Foto bukti hanya untuk pembayaran transfer, QRIS, atau e-wallet'
  await refused({ paymentId: paymentId(saleId, 'CASH') }).toThrow(onlyNonCash)
  // A transfer of another sale gets the same answer as cash, because the payment is looked for
  // only among those of the given sale.
  await refused({ paymentId: paymentId(sale('TRANSFER')) }).toThrow(onlyNonCash)
  await refused({ saleId: 'x', paymentId: 'x' }).toThrow('Transaksi tidak ditemukan')
  await refused({ source: 'SCAN' as 'CAMERA' }).toThrow('Sumber foto tidak valid')
  await refused({ picture: new Uint8Array() }).toThrow('Foto kosong')
  // One byte over the limit.
  await refused({ picture: photo(8 * MB + 1) }).toThrow('Foto terlalu besar (maks. 8 MB)')
  // Comes last: with the sale cancelled, the check of the status would answer before the check of
  // the payment.
  store.db.execute("UPDATE sales SET status = 'VOIDED' WHERE id = ?", [saleId])
  await refused({}).toThrow('Transaksi ini sudah dibatalkan')
  expect([proofs(), await files()]).toEqual([[], []])
})

test('a photo that cannot be stored leaves the one before it', async () => {
  const saleId = sale('TRANSFER')
  const first = await save(saleId)
  // The insert fails after the earlier proof was marked as deleted in the same transaction.
  // Version 1 below shows that the mark was rolled back, and the list of files that the new photo
  // is gone too.
  store.db.execute(
    "CREATE TRIGGER full BEFORE INSERT ON payment_proofs BEGIN SELECT RAISE(ABORT, 'penuh'); END",
  )
  await expect(save(saleId)).rejects.toThrow('penuh')
  expect(proofs()).toMatchObject([{ id: first, deleted_at: null, version: 1 }])
  expect(await files()).toEqual([first])
})

test('a sale cancelled while the photo was written takes none', async () => {
  const saleId = sale('TRANSFER')
  const { write } = store.app.phone.files
  // Cancels the sale between the check before writing and the one inside the transaction, so only
  // the second can refuse it.
  store.app.phone.files.write = async (path, content) => {
    await write(path, content)
    store.db.execute("UPDATE sales SET status = 'VOIDED'")
  }
  await expect(save(saleId)).rejects.toThrow('Transaksi ini sudah dibatalkan')
  expect([proofs(), await files()]).toEqual([[], []])
})

test('a cashier keeps the proofs of what they sold, at the places where they work', async () => {
  const ofOwner = sale('TRANSFER')
  const ownersProof = await save(ofOwner)
  // A cashier may manage proofs only of sales under their own user id; the owner's sale was made
  // before signing in as the cashier.
  const cashier = addStaff(store, 'CASHIER')
  signInAs(store, cashier)
  const own = sale('TRANSFER')
  const id = await save(own)
  expect(await store.core.paymentProofs.proof(id)).toMatchObject({ canDelete: true })
  expect(await store.core.paymentProofs.proof(ownersProof)).toMatchObject({
    canDelete: false,
    canReplace: false,
  })
  const forbidden = { code: 'FORBIDDEN' }
  await expect(save(ofOwner)).rejects.toMatchObject(forbidden)
  await expect(store.core.paymentProofs.remove(ownersProof)).rejects.toMatchObject(forbidden)

  // Moves the cashier to another place. They still pass the check of permission for their own
  // sale, so the refusal now comes from the check of the outlet, with another code.
  const elsewhere = addLocation(store)
  store.db.execute('UPDATE users SET location_ids_json = ? WHERE id = ?', [
    JSON.stringify([elsewhere]),
    cashier,
  ])
  const { picture, remove, ofSale } = store.core.paymentProofs
  // Wrapped in functions so that each call starts only when its turn comes and its rejection is
  // awaited at once.
  for (const call of [() => picture(id), () => remove(id), () => ofSale(own), () => save(own)]) {
    await expect(call()).rejects.toMatchObject({ code: 'OTHER_OUTLET' })
  }
})

test('the page of a sale shows what there is of each payment, and where', async () => {
  const { ofSale, proof, download } = store.core.paymentProofs
  expect(await ofSale(sale('CASH'))).toEqual([])
  const single = sale('TRANSFER')
  expect(await ofSale(single)).toMatchObject([
    { title: 'Bukti bayar', details: 'Belum ada foto bukti.', canAdd: true, proof: null },
  ])
  const id = await save(single)
  // Asks again each time, because the steps below change the row and the files behind the tile.
  const tile = async () => (await ofSale(single))[0]
  expect(await tile()).toMatchObject({
    title: 'Foto bukti bayar',
    details: 'Menunggu dikirim ke server · sampai 1 Mei 2025',
    canAdd: false,
    proof: { id, isHere: true },
  })
  expect(await proof(id)).toMatchObject({
    picture: cleanPhoto,
    note: 'Disimpan sampai 1 Mei 2025, lalu dihapus otomatis. Menunggu dikirim ke server.',
    deletionText: 'Foto dihapus dari HP ini.',
  })

  // As on a phone to which only the row came.
  await store.app.phone.files.remove('photos')
  // Not uploaded and not here: the only copy must be on the phone that took it, so no download is
  // offered.
  expect(await tile()).toMatchObject({ details: 'Foto ada di HP lain · sampai 1 Mei 2025' })
  expect(await proof(id)).toMatchObject({ picture: null, canDownload: false })
  await expect(download(id)).rejects.toThrow('Foto ada di HP lain')
  store.db.execute("UPDATE payment_proofs SET uploaded_at = '2025-01-31T11:00:00.000Z'")
  expect(await tile()).toMatchObject({ details: 'Ketuk untuk mengunduh · sampai 1 Mei 2025' })
  expect(await proof(id)).toMatchObject({
    canDownload: true,
    deletionText: 'Foto dihapus dari HP ini dan dari server.',
  })
  // The row now says that the server has the photo, but this store can't use the cloud, so the
  // call stops before asking for the bytes.
  await expect(download(id)).rejects.toMatchObject({ code: 'SYNC_REQUIRED' })

  // Three payments give two tiles, as cash needs no proof. With more than one tile, the titles
  // name method and amount to tell them apart.
  const split = sale('TRANSFER', 'CASH', 'EWALLET')
  expect(await ofSale(split)).toMatchObject([
    { title: 'Transfer · Rp50.000' },
    { title: 'E-wallet · Rp50.000' },
  ])
  store.db.execute("UPDATE sales SET status = 'VOIDED'")
  expect(await ofSale(split)).toMatchObject([{ canAdd: false }, { canAdd: false }])
})

test('photos go when their 90 days are over, or when another phone has deleted them', async () => {
  const expired = await save(sale('TRANSFER'))
  // A day later than the first photo, so these two are due on 2 May and the first on 1 May.
  setAppClock(() => new Date('2025-02-01T10:00:00.000Z'))
  const deleted = await save(sale('TRANSFER'))
  const kept = await save(sale('TRANSFER'))
  // Written straight into the table, as if the deletion came from another phone: the row has ended
  // but its file is still here.
  store.db.execute("UPDATE payment_proofs SET deleted_at = '2025-02-02' WHERE id = ?", [deleted])
  await store.app.phone.files.write('photos/being-saved.jpg', photo())

  // Exactly the purge time of the first photo, which already counts as over.
  setAppClock(() => new Date('2025-05-01T10:00:00.000Z'))
  expect(await purgePaymentProofs(store.app)).toBe(2)
  expect(await files()).toEqual([kept, 'being-saved'])
  // The proof deleted elsewhere keeps version 1, since the purge changes only rows that are still
  // live.
  expect(proofs()).toMatchObject([
    { id: expired, deleted_at: '2025-05-01T10:00:00.000Z', version: 2 },
    { id: deleted, version: 1 },
    { id: kept, deleted_at: null },
  ])

  // Nobody finished saving it.
  setAppClock(() => new Date('2025-07-31T10:00:00.000Z'))
  // Exactly 180 days after the file without a row was written on 1 February. Only files older than
  // that go, so it stays for one more second, while the last proof has expired.
  await purgePaymentProofs(store.app)
  expect(await files()).toEqual(['being-saved'])
  setAppClock(() => new Date('2025-07-31T10:00:01.000Z'))
  expect(await purgePaymentProofs(store.app)).toBe(1)
})
