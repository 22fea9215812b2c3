/*
 * Follows parcels from intake to hand-out, discard, claim and change of recipient, through
 * app.core.parcels on a test store. The tests compare what an action did to the row with what the
 * page, the trail and the activity log then say. beforeEach rebuilds the app, the rooms and the
 * clock, and the helpers read those shared variables at the moment they are called. Time moves
 * only when a test changes `now`. Rights are tested by signing in staff with a job and then going
 * back to the owner.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { addInvoiceLine } from '../../billing/payments/bill-changes'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { saleActions } from '../../pos/sales/sale-detail'
import { changeSetting } from '../../store/settings'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { updateComfortSettings } from '../settings/comfort-settings'
import { setStaffRights } from '../staff-jobs/staff-jobs'
import { type PackageIntake, recordPackage } from './intake'

/** The smallest thing that passes for a JPEG. */
const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 0])
const HOUR = 60 * 60 * 1000

let app: TestApp & { ownerId: string }
/**
 * Milliseconds. The app clock reads this variable on each call, so adding to it is enough to let
 * time pass.
 */
let now: number
let roomId: string
let otherRoomId: string

beforeEach(async () => {
  // The clock is set before the store is made, so that setting up runs on the test's time as well.
  now = Date.parse('2026-03-05T03:00:00.000Z')
  setAppClock(() => new Date(now))
  app = await testStore()
  roomId = addRoom(app, { code: 'A1' })
  otherRoomId = addRoom(app, { code: 'B2', location_id: addLocation(app, { name: 'Gedung B' }) })
  // Only the first room gets a lease. A parcel that moves to the other room therefore ends up
  // without a customer, which several tests below count on.
  addBilledLease(app, roomId, { start_on: '2026-01-15' })
  updateComfortSettings(app.app.store(), { codAdvance: true })
})

// Takes the fixed clock away again, so that it can't reach beyond the test that set it.
afterEach(() => setAppClock(undefined))

/**
 * Gives the id of a plain parcel for the leased room. customerId is left null on purpose: the
 * tests find the tenant on the row all the same, by way of the room.
 */
const receive = (intake: Partial<PackageIntake> = {}) =>
  recordPackage(app.app.store(), {
    kind: 'BARANG',
    recipientName: 'Sari',
    unitId: roomId,
    customerId: null,
    courier: 'JNE',
    shelf: '',
    awb: '',
    codIdr: 0,
    codMode: null,
    ...intake,
  })

const row = (id: string): Row<'kos_packages'> => findRow(app.db, 'kos_packages', id)!
const page = (id: string) => app.core.parcels.page(id)
/**
 * A trail title reads "time · event", so the second piece is the name of the event.
 */
const events = (id: string) => page(id).trail.map(({ title }) => title.split(' · ')[1])
const photoFiles = () => app.app.phone.files.list('kos_photos')
/**
 * Codes are drawn at random, so a fixed wrong code could happen to be right. If the parcel has
 * 0000, this gives 1111.
 */
const wrongCode = (id: string) => (row(id).pickup_code === '0000' ? '1111' : '0000')
/**
 * The default code is read from the row at the time of the call, so it is still right after a
 * change of recipient has replaced it.
 */
const withCode = (id: string, code = row(id).pickup_code!) =>
  app.core.parcels.handOut(id, { mode: 'CODE', code })

/**
 * Adds a new person each time. The rights are set by whoever is signed in just then, which is why
 * the tests return to the owner before they call it again.
 */
const signInStaff = (job: string) => {
  const userId = addStaff(app, 'PETUGAS')
  setStaffRights(app.app.store(), userId, { job })
  signInAs(app, userId)
}

test('a code that nobody told the tenant is not asked for: whoever fetches the parcel leaves a proof', async () => {
  const id = receive()
  const other = { mode: 'OTHER', name: 'Sari', signature: picture } as const
  signInStaff('TEKNISI')
  // A technician gets no hand-out on the page, and calling the action directly is refused too.
  expect(page(id).handOut).toBeNull()
  await expect(app.core.parcels.handOut(id, other)).rejects.toThrow('butuh kode ambil')
  signInAs(app, app.ownerId)
  signInStaff('SATPAM')
  // The code exists but the tenant hasn't heard it, so a name and a proof will do.
  expect(page(id)).toMatchObject({ hasCode: true, asksCode: false })
  expect(page(id).details).not.toContain('Penghuni punya kode ambil 4 angka')
  // Not asking for the code doesn't make it a parcel without one: saying only that there is no
  // code is still refused.
  await expect(app.core.parcels.handOut(id, { mode: 'NO_CODE' })).rejects.toThrow()
  await expect(app.core.parcels.handOut(id, { ...other, signature: undefined })).rejects.toThrow(
    'Foto pengambil atau tanda tangan wajib',
  )
  await app.core.parcels.handOut(id, other)
  expect(row(id)).toMatchObject({ picked_by_name: 'Sari', picked_proof: 'SIGNATURE' })
  // No override, because no code was being asked for that had to be passed over.
  expect(activityLog(app, { action: 'KOS_PACKAGE_OUT' })[0]?.after.override).toBe(false)

  signInAs(app, app.ownerId)
  const told = receive()
  // Sending the notice is what tells the tenant the code. From here on the same kind of hand-out
  // that worked above is refused.
  app.core.parcels.notice(told, page(told).tenants[0]!.id)
  expect(events(told)).toEqual(['Diterima dari kurir', 'Pengingat dikirim'])
  signInStaff('SATPAM')
  expect(page(told).asksCode).toBe(true)
  await expect(app.core.parcels.handOut(told, other)).rejects.toThrow('butuh kode ambil')
  // Whom it is for now has heard nothing.
  app.core.parcels.changeRecipient(told, { unitId: otherRoomId })
  await app.core.parcels.handOut(told, other)

  const synced = receive()
  // With sync on the code is asked for although no notice was sent for this parcel.
  changeSetting(app.db, 'sync', { enabled: true })
  await expect(app.core.parcels.handOut(synced, other)).rejects.toThrow('butuh kode ambil')
})

test('the tenant says the code; too many wrong ones lock the parcel until a manager opens it', async () => {
  const id = receive()
  // Input that can't be a code costs no try: too short, full-width digits or just a space.
  // code_fails is still 0 after all three.
  await expect(withCode(id, '12')).rejects.toThrow('Kode ambil 4 angka')
  await expect(withCode(id, '１２３４')).rejects.toThrow('Kode ambil 4 angka')
  await expect(withCode(id, ' ')).rejects.toThrow('Kode belum cocok')
  expect(row(id).code_fails).toBe(0)
  // Five tries in all: four wrong codes leave 4, 3, 2 and 1, and the fifth locks the parcel.
  for (const left of [4, 3, 2, 1]) {
    await expect(withCode(id, wrongCode(id))).rejects.toThrow(
      `Kode belum cocok. Sisa ${left} kali coba.`,
    )
  }
  await expect(withCode(id, wrongCode(id))).rejects.toThrow('Paket terkunci karena kode salah 5')
  // Once it is locked even the right code doesn't help.
  await expect(withCode(id)).rejects.toThrow('Paket terkunci')
  expect(row(id)).toMatchObject({ status: 'TERKUNCI', code_fails: 5 })
  expect(activityLog(app, { action: 'KOS_PACKAGE_LOCKED' })).toMatchObject([
    { entity_id: id, after: { fails: 5 } },
  ])
  // Each wrong try leaves its own entry, and the lock comes as a separate one after the fifth.
  expect(events(id)).toEqual(['Diterima dari kurir', ...Array(5).fill('Kode salah'), 'Terkunci'])
  expect(page(id)).toMatchObject({ handOut: null, canUnlock: true })

  signInStaff('PENJAGA')
  expect(page(id).canUnlock).toBe(false)
  expect(() => app.core.parcels.unlock(id)).toThrow('Anda tidak memiliki akses')
  signInAs(app, app.ownerId)
  app.core.parcels.unlock(id)
  expect(() => app.core.parcels.unlock(id)).toThrow('Paket ini tidak terkunci')
  // Typed with gaps, so that 1234 becomes " 12 34". Spaces in the input must not make a right code
  // wrong.
  await withCode(id, ` ${row(id).pickup_code!.slice(0, 2)} ${row(id).pickup_code!.slice(2)}`)
  // The hand-out leaves the count of wrong tries at 0 and sets the photos to be purged 30 days
  // later: 5 March becomes 4 April at the same hour.
  expect(row(id)).toMatchObject({
    status: 'DIAMBIL',
    code_fails: 0,
    handed_by: app.ownerId,
    picked_by_name: null,
    picked_proof: 'CODE',
    picked_at: '2026-03-05T03:00:00.000Z',
    photo_purge_at: '2026-04-04T03:00:00.000Z',
  })
  await expect(withCode(id)).rejects.toThrow('Paket ini sudah tidak menunggu')
})

test('a parcel without a code only has to be fetched', async () => {
  // Food gets no code with the settings used here, so a code offered for it is refused rather than
  // ignored.
  const id = receive({ kind: 'MAKANAN' })
  await expect(withCode(id, '1234')).rejects.toThrow('Paket ini tidak punya kode ambil')
  await app.core.parcels.handOut(id, { mode: 'NO_CODE' })
  expect(row(id)).toMatchObject({ status: 'DIAMBIL', picked_proof: 'NO_CODE' })
  const coded = receive()
  await expect(app.core.parcels.handOut(coded, { mode: 'NO_CODE' })).rejects.toThrow(
    'Paket ini butuh kode ambil dari penghuni',
  )
})

test('somebody else leaves a name and a proof, and nothing of a hand-out that fails stays', async () => {
  const id = receive()
  // Sync makes the code required, which the third refusal below needs.
  changeSetting(app.db, 'sync', { enabled: true })
  const other = { mode: 'OTHER', name: 'Budi', signature: picture } as const
  // Three different reasons: a name of one letter, an empty signature, and a complete proof where
  // the code is still required.
  const refused = [
    [{ ...other, name: 'B' }, 'Tulis nama pengambil'],
    [{ ...other, signature: new Uint8Array() }, 'Foto pengambil atau tanda tangan wajib'],
    [other, 'Paket ini butuh kode ambil dari penghuni'],
  ] as const
  for (const [handOut, reason] of refused) {
    await expect(app.core.parcels.handOut(id, handOut)).rejects.toThrow(reason)
  }
  signInStaff('PENJAGA')
  // Passing over the code is a right of its own: the guard may hand out parcels but not set
  // noCode.
  await expect(app.core.parcels.handOut(id, { ...other, noCode: true })).rejects.toThrow(
    'Hanya pemilik atau pengelola',
  )
  signInAs(app, app.ownerId)

  // Two pages that both were open before.
  const both = { ...other, photo: picture, noCode: true }
  // Both calls start before either has finished. One must win, and the loser may leave no picture,
  // row or trail entry behind, which the checks below count.
  const results = await Promise.allSettled(
    [both, both].map((out) => app.core.parcels.handOut(id, out)),
  )
  expect(results.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(await photoFiles()).toHaveLength(1)
  // Both a photo and a signature were given, but a single picture is kept, and it is the
  // signature.
  expect(app.db.select('SELECT * FROM kos_photos')).toMatchObject([
    { id: row(id).picked_proof_photo_id, kind: 'TTD', purge_at: '2026-04-04T03:00:00.000Z' },
  ])
  expect(row(id)).toMatchObject({ picked_by_name: 'Budi', picked_proof: 'TANPA_KODE' })
  expect(events(id)).toEqual(['Diterima dari kurir', 'Diambil'])
  expect(activityLog(app, { action: 'KOS_PACKAGE_OUT' })).toMatchObject([
    { after: { mode: 'OTHER', override: true } },
  ])
})

const sales = () =>
  app.db
    .select<Row<'sales'>>('SELECT * FROM sales ORDER BY at, id')
    .map(({ grand_total }) => grand_total)

/**
 * Refunds every line of the sale in cash, one piece each (1000 thousandths). The key depends only
 * on the sale, so a refund that was refused is tried again later under the same key.
 */
const giveBack = (saleId: string) =>
  app.core.returns.refund({
    saleId,
    lines: app.db
      .select<{ id: string }>('SELECT id FROM sale_items WHERE sale_id = ?', [saleId])
      .map((line) => ({ saleItemId: line.id, qtyMilli: 1000, restock: false })),
    method: 'CASH',
    reason: 'Paket tertukar',
    idempotencyKey: `retur-${saleId}`,
  })

test('what the house paid to the courier comes back in cash, also from the second one who fetches', async () => {
  const id = receive({ codIdr: 50_250, codMode: 'LANGSUNG' })
  // The second parcel goes on the tenant's bill. Handing it out makes no sale, so only 50,250
  // shows up in the sales although two parcels leave.
  const billed = receive({ codIdr: 70_000, codMode: 'TAGIHAN' })
  signInStaff('SATPAM')
  // The page gives the reason beforehand, and the action itself refuses as well.
  expect(page(id).handOut?.refusal).toContain('Minta penjaga atau pengelola yang memegang kas')
  await expect(withCode(id)).rejects.toThrow('yang memegang kas')
  signInAs(app, app.ownerId)
  await withCode(billed)
  await withCode(id)
  expect(sales()).toEqual([50_250])
  const [sale] = app.db.select<Row<'sales'>>('SELECT * FROM sales')
  // The key is built from the parcel's id, which ties the sale to this parcel.
  expect(sale).toMatchObject({
    idempotency_key: `kos-cod|${id}`,
    note: `Talangan COD paket ${row(id).number} · kamar A1`,
    customer_id: row(id).customer_id,
  })
  expect(page(id).wrongPayments).toEqual([])
  // Its parcel is with who paid: the house would lose what it gave the courier.
  await expect(giveBack(sale!.id)).rejects.toThrow('membayar COD paket yang sudah diambil')
  expect(saleActions(app.app.store(), sale!)).toMatchObject({ canRefund: false, canVoid: false })

  now += HOUR
  app.core.parcels.recordClaim(id)
  // The parcel turns out to belong to the other room. It waits again, and the first payment
  // becomes one that has to go back.
  app.core.parcels.resolveClaim(id, 'TERTUKAR', otherRoomId)
  const details = expect.stringContaining(`${sale!.number} · Rp50.250.`)
  const wrong = { details, path: `/transaksi/${sale!.id}` }
  expect(page(id).wrongPayments).toMatchObject([wrong])
  now += HOUR
  // The right person pays too, so there are two sales of the same amount. Only the first is still
  // listed as wrong.
  await withCode(id)
  expect(sales()).toEqual([50_250, 50_250])
  expect(page(id).wrongPayments).toMatchObject([wrong])
  // The refund that was refused earlier goes through now, and with it the entry disappears.
  await giveBack(sale!.id)
  expect(page(id).wrongPayments).toEqual([])
})

test('who paid for a parcel that got lost gets the money back', async () => {
  const id = receive({ codIdr: 50_250, codMode: 'LANGSUNG' })
  await withCode(id)
  const { id: saleId } = app.db.selectOne<{ id: string }>('SELECT id FROM sales')!
  now += HOUR
  app.core.parcels.recordClaim(id)
  // An open claim is not enough. The money can go back only after the claim is settled as lost.
  await expect(giveBack(saleId)).rejects.toThrow('catat dulu di paket itu')
  app.core.parcels.resolveClaim(id, 'HILANG')
  expect(page(id).wrongPayments).toMatchObject([{ title: 'COD paket hilang sudah dibayar' }])
  await giveBack(saleId)
  expect(page(id).wrongPayments).toEqual([])
})

test('who was billed for a parcel that they never got is to have a discount, once', async () => {
  // Errors of single invoices are thrown on, so that a failed refresh fails the test instead of
  // passing unseen.
  const plan = () =>
    refreshAllKosInvoices(app.app.store(), (error) => {
      throw error
    })
  const ids = [50_250, 20_000].map((codIdr) => receive({ codMode: 'TAGIHAN', codIdr }))
  for (const id of ids) await withCode(id)
  now = Date.parse('2026-03-12T03:00:00.000Z')
  plan()
  // Issued straight in the database, because the test is about what happens after the bill has
  // gone out.
  app.db.execute("UPDATE bill_invoices SET status = 'ISSUED' WHERE status = 'DRAFT'")
  const wrong = (id: string) =>
    page(id).wrongPayments.map(({ title, details }) => `${title}: ${details}`)
  // As long as both parcels count as rightly received, the billed amounts are no mistake.
  expect(ids.flatMap(wrong)).toEqual([])

  now += HOUR
  const [mixedUp, lost] = ids as [string, string]
  for (const id of ids) app.core.parcels.recordClaim(id)
  app.core.parcels.resolveClaim(mixedUp, 'TERTUKAR', otherRoomId)
  app.core.parcels.resolveClaim(lost, 'HILANG')
  expect(wrong(mixedUp)).toEqual([
    expect.stringMatching(/orang yang salah: .* · Rp50\.250\. Beri potongan di tagihan itu/),
  ])
  expect(wrong(lost)).toEqual([expect.stringMatching(/paket hilang .* · Rp20\.000\./)])
  const { id: invoiceId } = page(lost).wrongPayments[0]!
  // Once the bill is paid a discount can't go on it any more, so the advice changes to the next
  // bill.
  updateRow(app.db, 'bill_invoices', { status: 'PAID' }, 'id = ?', [invoiceId])
  expect(wrong(lost)).toEqual([expect.stringContaining('potongan di tagihan berikutnya')])

  // Open again, so that a line can be added to this very bill.
  updateRow(app.db, 'bill_invoices', { status: 'ISSUED' }, 'id = ?', [invoiceId])
  // Exactly the amount of the lost parcel. It settles that entry, while the 50,250 of the mixed-up
  // parcel still waits for its own discount.
  const discount = { invoiceId, kind: 'DISCOUNT', label: 'Paket hilang', amountIdr: -20_000 }
  addInvoiceLine(app.app.store(), discount)
  expect(wrong(lost)).toEqual([])
  expect(wrong(mixedUp)).toHaveLength(1)
})

test('food that nobody fetched may be thrown away after a day, with a photo', async () => {
  updateComfortSettings(app.app.store(), { foodKeepHours: 12 })
  const [food, thing] = [receive({ kind: 'MAKANAN' }), receive()]
  const discard = (id: string, photo = picture) => app.core.parcels.discard(id, photo)
  // One millisecond short of twelve hours is too early; at exactly twelve hours the food may go.
  now += 12 * HOUR - 1
  await expect(discard(food)).rejects.toThrow('Belum lewat batas simpan')
  expect(page(food).discardText).toBeNull()
  now += 1
  expect(page(food).discardText).toBe('Lewat batas simpan 12 jam')
  // The parcel is just as old, but age alone doesn't allow it: only food and drink may be thrown
  // away.
  await expect(discard(thing)).rejects.toThrow('Hanya makanan & minuman yang boleh dibuang')
  await expect(discard(food, new Uint8Array())).rejects.toThrow('Foto wajib')
  // Two taps at once: one discards, the other is refused, and only one photo remains.
  const results = await Promise.allSettled([discard(food), discard(food)])
  expect(results.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(await photoFiles()).toHaveLength(1)
  expect(row(food)).toMatchObject({ status: 'DIBUANG', handed_by: app.ownerId })
  expect(events(food)).toEqual(['Diterima dari kurir', 'Dibuang'])
})

test('a manager settles what a tenant misses', async () => {
  const id = receive()
  await withCode(id)
  const { location_id: location } = row(id)
  app.core.parcels.recordClaim(id)
  // A claim recorded without a note still gets a text, saying that the staff were told in person.
  expect(page(id).claim).toEqual({ note: 'Disampaikan langsung ke petugas' })
  expect(() => app.core.parcels.recordClaim(id)).toThrow('Klaim paket ini masih terbuka')
  // Gives a function instead of calling at once, so that expect can catch the error. Where it
  // should succeed, the extra brackets run it.
  const settle = (result: string, unitId?: string) => () =>
    app.core.parcels.resolveClaim(id, result, unitId)
  // An unknown result is refused, and a mix-up needs the room that the parcel really belongs to.
  expect(settle('DICURI')).toThrow('Pilih hasil klaim')
  expect(settle('TERTUKAR')).toThrow('Pilih penerima yang benar')
  signInStaff('PENJAGA')
  expect(page(id).claimResults).toEqual([])
  expect(settle('HILANG')).toThrow('Anda tidak memiliki akses')
  signInAs(app, app.ownerId)

  // The purge date is counted anew from the settlement: one hour later here means one hour later
  // on 4 April.
  now += HOUR
  settle('DITEMUKAN')()
  expect(page(id).claim).toBeNull()
  expect(row(id)).toMatchObject({
    status: 'DIAMBIL',
    claim_note: null,
    photo_purge_at: '2026-04-04T04:00:00.000Z',
  })
  expect(settle('HILANG')).toThrow('Tidak ada klaim terbuka untuk paket ini')

  now += HOUR
  app.core.parcels.recordClaim(id)
  // A mix-up puts the parcel back to waiting. All that was noted of the first hand-out has to go,
  // or the next one would start with somebody else's proof and purge date.
  settle('TERTUKAR', otherRoomId)()
  expect(row(id).location_id).not.toBe(location)
  expect(row(id)).toMatchObject({
    status: 'MENUNGGU',
    unit_id: otherRoomId,
    customer_id: null,
    claim_note: null,
    handed_by: null,
    picked_proof: null,
    picked_proof_photo_id: null,
    picked_at: null,
    photo_purge_at: null,
  })
  // The change of recipient happens within the settlement, so it stands between the claim and its
  // end.
  expect(events(id).slice(-3)).toEqual([
    'Penghuni bilang paket tidak ada',
    'Penerima diubah',
    'Klaim selesai',
  ])

  now += HOUR
  // The parcel is waiting this time, not fetched: something still in the post can be claimed and
  // declared lost too.
  app.core.parcels.recordClaim(id)
  settle('HILANG')()
  expect(row(id)).toMatchObject({ status: 'HILANG', photo_purge_at: '2026-04-04T06:00:00.000Z' })
})

test('a parcel that goes to another room is fetched there with another code', () => {
  const change = (id: string, chosen: object) => app.core.parcels.changeRecipient(id, chosen)
  // One in ten thousand codes may come up twice.
  const ids = [receive(), receive(), receive()]
  const codes = () => ids.map((id) => row(id).pickup_code)
  const before = codes()
  // Choosing the same room again must keep the codes, since the tenant may already have been told.
  for (const id of ids) change(id, { unitId: roomId })
  expect(codes()).toEqual(before)
  for (const id of ids) change(id, { unitId: otherRoomId })
  // Fails only if all three parcels draw their old code again, since one difference is enough.
  expect(codes()).not.toEqual(before)
  expect(row(ids[0]!)).toMatchObject({
    unit_id: otherRoomId,
    customer_id: null,
    location_id: findRow(app.db, 'kos_units', otherRoomId)!.location_id,
  })
  change(ids[0]!, { unitId: roomId })
  // Back in the leased room, the parcel finds its tenant again, and the owner reads the full name.
  expect(page(ids[0]!).title).toBe('Barang · Kamar A1 · Sari Wijaya')

  const food = receive({ kind: 'MAKANAN' })
  change(food, { unitId: otherRoomId })
  // Moving doesn't give a code to a parcel that had none.
  expect(row(food).pickup_code).toBeNull()
  expect(() => change(food, {})).toThrow('Isi nama di paket atau nomor kamar')
  updateRow(app.db, 'kos_packages', { status: 'HILANG' }, 'id = ?', [food])
  expect(() => change(food, { unitId: roomId })).toThrow('Paket ini sudah tidak menunggu')
})

test('the tenant hears of a parcel in a chat from who may see contacts', () => {
  const [thing, food] = [receive(), receive({ kind: 'MAKANAN' })]
  updateRow(app.db, 'customers', { phone: '0812345678' }, 'id = ?', [row(thing).customer_id])
  // The tenant's id is taken from the page, so this works only for a person to whom the page shows
  // tenants.
  const notice = (id: string) => app.core.parcels.notice(id, page(id).tenants[0]!.id)
  const code = row(thing).pickup_code
  expect(page(thing).tenants).toMatchObject([{ name: 'Sari' }])
  expect(notice(thing)).toEqual({
    phone: '0812345678',
    text: `Halo Sari, ada paket untuk kamar A1. Ambil di pos dengan kode ${code}.`,
  })
  expect(notice(food).text).toContain('pesanan makanan untuk kamar A1')
  // After three days the same action words the message as a reminder.
  now += 72 * HOUR
  expect(notice(thing).text).toContain('sudah menunggu beberapa hari')
  // Read while the owner is signed in, because the page lists no tenants for the security guard.
  // The call below then shows that knowing the id doesn't help either.
  const tenantId = page(thing).tenants[0]!.id
  signInStaff('SATPAM')
  expect(page(thing).tenants).toEqual([])
  expect(() => app.core.parcels.notice(thing, tenantId)).toThrow('Satpam memberi kabar paket')
})

test('that the owner was told is said only while phones sync', () => {
  const id = receive()
  // Set directly, without a single wrong code. The 5 in the text is the limit from the catalog,
  // not the count on the row.
  updateRow(app.db, 'kos_packages', { status: 'TERKUNCI' }, 'id = ?', [id])
  expect(page(id).lockedText).toBe('Kode salah 5 kali. Paket dikunci.')
  changeSetting(app.db, 'sync', { enabled: true })
  expect(page(id).lockedText).toBe(
    'Kode salah 5 kali. Paket dikunci dan pemilik sudah diberi tahu.',
  )
})
