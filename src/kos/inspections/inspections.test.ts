/*
 * Runs checks through the app's own services against a fresh test store, from starting and filling
 * a check to finishing, signing, sending and reopening it. Each test begins with one room, a lease
 * with submetered electricity and a clock fixed in March 2026. The short helpers below work on the
 * current leaseId and read the page anew on each call, so an expectation sees what is stored and
 * not an earlier copy. Meter values are written in kWh here and stored in thousandths.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { changeRow, insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import type { Day } from '../../values/days'
import { listMeterReadings } from '../charges/meter-readings'
import { writeMeterReading } from '../meters/save-meter-reading'
import { readMoveOutChoices } from '../move-out/move-out-choices'
import { saveKosSettings } from '../settings/kos-settings'
import type { InspectionItemChanges } from './change-item'
import { changedTemplate, type InspectionKind, loadInspection } from './inspection-records'
import { parseMeterInput } from './meter-rows'

/** The smallest thing that passes for a JPEG. */
const picture = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 0, 0])

let app: TestApp
let unitId: string
let leaseId: string

beforeEach(async () => {
  // Set before the store and the lease are made, so that all that follows is dated from the same
  // moment.
  setAppClock(() => new Date('2026-03-05T03:00:00.000Z'))
  app = await testStore()
  unitId = addRoom(app, { code: 'A1' })
  const terms = { electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500 } }
  leaseId = addBilledLease(app, unitId, { start_on: '2026-01-15' }, terms).leaseId
})

// Some tests move the clock on, so the fixed time is taken back after each of them.
afterEach(() => setAppClock(undefined))

/**
 * Reads leaseId when called: after a test has put a renewal there, the same helper starts the
 * check under the renewal.
 */
const start = (kind: InspectionKind) => app.core.inspections.start(kind, leaseId)
const page = (id: string) => app.core.inspections.page(id)
const bundle = (id: string) => loadInspection(app.db, id)
/**
 * A code that the check lacks gives undefined in spite of the "!", and the test then fails at the
 * first field it reads.
 */
const row = (id: string, code: string) => page(id).rows.find((item) => item.code === code)!
const change = (id: string, code: string, changes: InspectionItemChanges) =>
  app.core.inspections.changeItem(row(id, code).id, changes)
/**
 * 12.5 kWh goes in as 12500. The third argument carries a replacement or a rollover beside the
 * value.
 */
const read = (id: string, kwh: number, explained = {}) =>
  change(id, 'meter_listrik', { meter: { valueMilli: kwh * 1000, ...explained } })
const finish = (id: string) => app.core.inspections.finish(id)
const kwh = () =>
  listMeterReadings(app.db, [unitId]).map(({ context, valueMilli }) => [context, valueMilli / 1000])

/** A check at move-in that found what is given; everything else was good. */
function moveIn(found: Record<string, string> = {}) {
  const id = start('MASUK')
  for (const [code, condition] of Object.entries(found)) change(id, code, { condition })
  // The meter has to be read before finishing, which refuses a meter row without a value. These
  // 1,000 kWh are the opening value that the tests of closing values build on.
  read(id, 1_000)
  finish(id)
  return id
}

test('a room is checked at move-in and signed by the tenant', async () => {
  const id = start('MASUK')
  expect(page(id)).toMatchObject({ title: 'Cek masuk · A1', progress: 'Isi 0 dari 10 baris' })
  change(id, 'dinding', { condition: 'RUSAK_RINGAN', note: ' Retak kecil ' })
  change(id, 'kunci', { qty: 2 })
  // Other blank rows are filled on finishing, but a meter value can't be assumed. The message
  // takes the label of the row in lower case.
  expect(() => finish(id)).toThrow('Isi angka meteran listrik (kwh) dulu')
  read(id, 12.5)
  // The wall and the meter count. The key row got a quantity but no condition, so it is still
  // open.
  expect(page(id).progress).toBe('Isi 2 dari 10 baris')
  expect(() => app.core.inspections.sendToLink(id)).toThrow('Selesaikan cek masuk dulu')
  await expect(app.core.inspections.agree(id, picture, 'Sari')).rejects.toThrow('Selesaikan cek')
  finish(id)
  // The second call must do nothing, which the single log entry below shows.
  finish(id)
  expect(activityLog(app, { action: 'KOS_INSPECTION_DONE' })).toMatchObject([
    { after: { kind: 'MASUK', rows: 10 } },
  ])
  // Ten rows less the damaged wall and the meter leave eight, the keys with their changed quantity
  // among them.
  expect(bundle(id).items.filter(({ condition }) => condition === 'BAIK')).toHaveLength(8)
  expect(kwh()).toEqual([['MASUK', 12.5]])
  expect(() => read(id, 13)).toThrow('Angka meteran sudah dicatat saat cek selesai')
  expect(page(id).signing).toMatchObject({
    statement: 'Kamar A1: 10 baris cek masuk.',
    name: 'Sari Wijaya',
  })

  // A name of blanks is trimmed to nothing and refused, and an empty signature counts as none.
  await expect(app.core.inspections.agree(id, picture, ' ')).rejects.toThrow('Ketik nama')
  await expect(app.core.inspections.agree(id, new Uint8Array(), 'Sari')).rejects.toThrow(
    'Minta penghuni tanda tangan di layar',
  )
  // The first refusal came with a real picture, which must not stay behind as a file without an
  // agreement.
  expect(await app.app.phone.files.list('kos_photos')).toEqual([])
  const agreementId = await app.core.inspections.agree(id, picture, ' Sari Wijaya ')
  expect(app.db.select('SELECT * FROM kos_lease_agreements')).toMatchObject([
    { lease_id: leaseId, subject: 'CEK_MASUK', subject_id: id, signer_name: 'Sari Wijaya' },
  ])
  expect(app.db.select('SELECT * FROM kos_photos')).toMatchObject([
    { owner_type: 'SIGNATURE', owner_id: agreementId, kind: 'CEK_MASUK', cloud: 0 },
  ])
  // The progress text already says that the tenant agreed, so answer is null and isn't shown
  // twice.
  expect(page(id)).toMatchObject({ progress: 'Disetujui penghuni', answer: null, signing: null })
  expect(() => change(id, 'dinding', { condition: 'BAIK' })).toThrow('sudah disetujui penghuni')
  expect(() => app.core.inspections.fillRest(id)).toThrow('Cek ini sudah dikunci')
})

test('a row takes only what fits it', async () => {
  const id = start('MASUK')
  // SAMA compares with move-in, so a move-in check itself can't take it, and a deduction has no
  // place there either. The last column is the expected message and also names the failing case.
  const refused: [string, InspectionItemChanges, string][] = [
    ['dinding', { condition: 'SAMA' }, 'Kondisi tidak dikenal'],
    ['kunci', { qty: 100 }, 'Jumlah tidak valid'],
    ['kunci', { meter: { valueMilli: 1 } }, 'Baris ini bukan meteran'],
    ['meter_listrik', { meter: { valueMilli: 1e12 } }, 'Angka meteran tidak valid'],
    ['dinding', { deductIdr: 1 }, 'Potongan hanya di cek keluar'],
  ]
  for (const [code, changes, reason] of refused) {
    expect(() => change(id, code, changes), reason).toThrow(reason)
  }
  // A note that is too long is cut to 300 characters and not refused.
  change(id, 'dinding', { note: 'x'.repeat(301) })
  expect(row(id, 'dinding').note).toHaveLength(300)
  change(id, 'dinding', { note: '  ' })
  expect(row(id, 'dinding').note).toBe('')

  const addPhoto = () => app.core.inspections.addPhoto(row(id, 'dinding').id, picture)
  const first = await addPhoto()
  expect(await app.core.inspections.photo(first)).toEqual(picture)
  await addPhoto()
  await addPhoto()
  // The refused fourth photo must leave no file, so three are stored.
  await expect(addPhoto()).rejects.toThrow('Paling banyak 3 foto per baris')
  expect(await app.app.phone.files.list('kos_photos')).toHaveLength(3)
  signInAs(app, addStaff(app, 'GUDANG'))
  expect(() => page(id)).toThrow('Anda tidak memiliki akses')
})

// The first two columns are the conditions at move-in and at move-out. Something damaged before
// can't be charged as newly damaged, but it can still be lost; something already lost can't be
// lost again.
test.each([
  // At move-in, now, and what comes of a proposal to charge it.
  ['BAIK', 'SAMA', 'Pilih Rusak baru atau Hilang dulu'],
  ['BAIK', 'RUSAK_BARU', null],
  ['RUSAK', 'RUSAK_BARU', 'Sudah rusak saat masuk'],
  ['RUSAK', 'HILANG', null],
  ['HILANG', 'HILANG', 'Sudah rusak saat masuk'],
])('what was %s and is now %s', (before, condition, refusal) => {
  moveIn({ kunci: before })
  const id = start('KELUAR')
  const propose = () => change(id, 'kunci', { condition, deductIdr: 50_000 })
  if (refusal) return expect(propose).toThrow(refusal)
  propose()
  const deduction = () => row(id, 'kunci').thing?.deduction
  // A missing photo doesn't refuse the proposal. The amount is stored and the page tells what
  // still stands in the way.
  expect(deduction()).toMatchObject({ amountIdr: 50_000, problem: 'Tambahkan foto dulu' })
  change(id, 'kunci', { deductIdr: 0 })
  expect(deduction()?.amountIdr).toBe(0)
  // Taking the amount back to 0 is logged like the proposal itself, so both steps can be followed.
  const proposals = activityLog(app, { action: 'KOS_DEDUCT_PROPOSE' })
  expect(proposals.map(({ after }) => after.deduct)).toEqual([50_000, 0])
})

test('who has renewed is still compared with the check at move-in', () => {
  const first = moveIn({ lantai: 'RUSAK' })
  // The old lease is ended before the renewal for the same room is added, and prev_lease_id ties
  // the two into one tenancy.
  updateRow(app.db, 'kos_leases', { status: 'SELESAI' }, 'id = ?', [leaseId])
  const renewal = { start_on: '2026-02-15', prev_lease_id: leaseId }
  leaseId = addBilledLease(app, unitId, renewal).leaseId
  expect(app.core.leases.page(leaseId).leaving?.moveInCheck).toMatchObject({
    id: first,
    text: 'Cek masuk selesai',
  })
  // Starting under the renewal gives back the finished check of the first lease and makes no new
  // one.
  expect(start('MASUK')).toBe(first)
  // Older versions began another one under the renewal.
  const again = { ...newRow(), id: sharedIds.inspection(leaseId, 'MASUK'), kind: 'MASUK' }
  insertRow(app.db, 'kos_inspections', { ...again, lease_id: leaseId, unit_id: unitId })
  // With two checks in the tenancy, moveInCheckOf looks for one that is past DRAFT first, so the
  // finished check wins over the one just inserted.
  expect(start('MASUK')).toBe(first)
  expect(row(start('KELUAR'), 'lantai').thing).toMatchObject({
    before: { condition: 'Rusak' },
    deduction: { wasDamaged: true },
  })
})

test('a check can be finished where a meter needs its photo', async () => {
  saveKosSettings(app.app.store(), { meterPhotoRequired: true })
  const id = start('MASUK')
  read(id, 100)
  expect(() => finish(id)).toThrow('Foto meteran wajib')
  // Still 1 of 10: the refused finish was rolled back as a whole, and none of the other rows was
  // left filled.
  expect(page(id)).toMatchObject({ isDone: false, progress: 'Isi 1 dari 10 baris' })
  expect(row(id, 'meter_listrik').meter?.isPhotoMissing).toBe(true)
  const photoId = await app.core.inspections.addPhoto(row(id, 'meter_listrik').id, picture)
  finish(id)
  // The photo of the meter row is also the photo of the reading that came of it.
  expect(app.db.select('SELECT photo_id FROM kos_meter_readings')).toEqual([{ photo_id: photoId }])
})

test('a closing value is explained, and put right until the settlement is finished', () => {
  moveIn()
  const id = start('KELUAR')
  // 980 is below the 1,000 kWh read at move-in and comes without an explanation, so it is refused
  // and the row stays blank.
  expect(() => read(id, 980)).toThrow('Angka lebih kecil dari bulan lalu (1.000)')
  expect(row(id, 'meter_listrik').meter).toMatchObject({ value: null, lowestMilli: 1_000_000 })
  const replacement = { closingMilli: 1_050_000, openingMilli: 0 }
  // The old meter ended at 1,050 and the new one began at 0, which makes 20 a plausible closing
  // value. Finishing writes the two readings of the replacement ahead of the closing one.
  read(id, 20, { replacement })
  finish(id)
  const opened = ['MASUK', 1_000]
  const replaced = [opened, ['GANTI_METER_TUTUP', 1_050], ['GANTI_METER_BUKA', 0]]
  expect(kwh()).toEqual([...replaced, ['KELUAR', 20]])

  // The next day somebody looks at the photo again.
  setAppClock(() => new Date('2026-03-06T03:00:00.000Z'))
  // A correction after finishing takes the place of the closing reading and adds no second one.
  read(id, 25, { replacement })
  expect(kwh()).toEqual([...replaced, ['KELUAR', 25]])
  // 1,025 lies above the opening value and needs no explanation, so the two readings of the
  // replacement go away with it.
  read(id, 1_025)
  expect(kwh()).toEqual([opened, ['KELUAR', 1_025]])
  // Corrected on 6 March, the reading keeps the day on which the meter was read.
  expect(listMeterReadings(app.db, [unitId]).at(-1)?.takenOn).toBe('2026-03-05')
  read(id, 25, { rollover: true })
  expect(listMeterReadings(app.db, [unitId]).at(-1)).toMatchObject({ rollover: true })

  const { inspection } = bundle(id)
  // Sets the locked flag directly, in place of running a whole settlement; isLocked reads just
  // this key.
  const template_json = changedTemplate(inspection, { locked: true })
  changeRow(app.db, 'kos_inspections', inspection, { template_json })
  expect(() => read(id, 1_030)).toThrow('Hitung keluar sudah selesai. Cek ini tidak bisa diubah.')
})

test('whoever stays longer is checked again: what was found stays, the meters are read anew', async () => {
  moveIn()
  app.core.leases.giveNotice(leaseId, '2026-03-05')
  const id = start('KELUAR')
  change(id, 'kunci', { condition: 'HILANG', note: 'Satu', deductIdr: 50_000 })
  const photoId = await app.core.inspections.addPhoto(row(id, 'kunci').id, picture)
  await app.core.inspections.addPhoto(row(id, 'meter_listrik').id, picture)
  const settle = () => app.core.moveOuts.page(leaseId, readMoveOutChoices({}))
  // Moves the clock to the given day, so the reading and the finished check belong to that day.
  const close = (day: Day, value: number, explained = {}) => {
    setAppClock(() => new Date(`${day}T03:00:00.000Z`))
    read(id, value, explained)
    finish(id)
    expect(page(id).isDone).toBe(true)
  }
  // What a reopened check looks like: the lost key keeps its note, photo and amount, while the
  // meter row has neither value nor photo and the closing reading is gone. It can't be finished
  // until the meter is read again.
  const expectOpen = () => {
    expect(page(id)).toMatchObject({ isDone: false, canFinish: true })
    expect(row(id, 'meter_listrik')).toMatchObject({ photoIds: [], meter: { value: null } })
    expect(row(id, 'kunci')).toMatchObject({
      note: 'Satu',
      photoIds: [photoId],
      thing: { condition: 'HILANG', deduction: { amountIdr: 50_000 } },
    })
    expect(kwh().filter(([context]) => context === 'KELUAR')).toEqual([])
    expect(settle().warnings).toContain('Selesaikan cek keluar dulu')
    expect(() => finish(id)).toThrow('Isi angka meteran listrik (kwh) dulu')
  }
  const replacement = { closingMilli: 1_050_000, openingMilli: 0 }
  close('2026-03-05', 20, { replacement })
  // Moving the day of leaving to before the check leaves it done; moving it to 10 March, after the
  // check, opens it again.
  app.core.leases.giveNotice(leaseId, '2026-03-04')
  expect(page(id).isDone).toBe(true)
  app.core.leases.giveNotice(leaseId, '2026-03-10')
  expectOpen()
  // The meter was replaced all the same.
  expect(kwh().slice(1)).toEqual([
    ['GANTI_METER_TUTUP', 1_050],
    ['GANTI_METER_BUKA', 0],
  ])
  // No explanation is needed this time: the last reading is the 0 of the new meter, and 30 is
  // above it.
  close('2026-03-10', 30)
  // Without a notice nobody is leaving, so the check opens again as well.
  app.core.leases.takeNoticeBack(leaseId)
  expectOpen()
  // The day is noted, or put right, after the room was checked.
  close('2026-06-30', 130)
  // The meter was read on 30 June and neither day is later, so the check stays done.
  for (const day of ['2026-06-28', '2026-06-30']) app.core.leases.giveNotice(leaseId, day)
  expect(page(id).isDone).toBe(true)
})

test('a routine check leaves the meters alone', () => {
  writeMeterReading(app.app.store(), { unitId, meter: 'LISTRIK', valueMilli: 500_000 })
  const id = start('RUTIN')
  // 400 is below the 500 on record and passes without an explanation, as a routine check has no
  // lowest value and writes no reading.
  read(id, 400)
  finish(id)
  expect(kwh()).toEqual([['BULANAN', 500]])
  expect(page(id)).toMatchObject({ title: 'Cek rutin · A1', isDone: true, signing: null })
})

test('a check that changes is not the one that was sent to the tenant any more', async () => {
  const id = moveIn()
  const template = () => JSON.parse(bundle(id).inspection.template_json!)
  const send = () => app.core.inspections.sendToLink(id)
  const days = (count: number) => setAppClock(() => new Date(Date.UTC(2026, 2, 5 + count, 3)))
  send()
  const { linkHash } = template()
  expect(page(id).answer).toBe('Menunggu jawaban penghuni')
  // Exactly three days after sending. The wait counts as new only while less than three days have
  // passed, so the text changes at this moment.
  days(3)
  expect(page(id).answer).toBe('Dikirim, belum dijawab')
  // Finishing had already filled this row with BAIK, so nothing changes and the hash that was sent
  // still holds.
  change(id, 'lantai', { condition: 'BAIK' }) // as it was
  expect(template()).toMatchObject({ linkHash })

  const edits = [
    () => change(id, 'lantai', { condition: 'RUSAK' }),
    () => app.core.inspections.addPhoto(row(id, 'lantai').id, picture),
  ]
  for (const edit of edits) {
    // One edit is synchronous and the other gives a promise; await takes both.
    await edit()
    expect(page(id).answer).toBeNull()
    expect(Object.keys(template())).not.toContain('linkHash')
    send()
    // The condition and the photo ids are part of the hashed text, so a check sent again after
    // either edit has another hash.
    expect(template().linkHash).not.toBe(linkHash)
  }
  // Withdrawing and sending touch only their own keys of the template, and the readings noted on
  // finishing survive.
  expect(template().readings).toBeTruthy()
})

test('two phones read a check out in the same order', () => {
  const id = start('MASUK')
  const codes = () => bundle(id).items.map(({ code }) => code)
  const before = codes()
  const items = app.db.select<Row<'kos_inspection_items'>>('SELECT * FROM kos_inspection_items')
  app.db.execute('DELETE FROM kos_inspection_items')
  // Put back in reverse, so an order that came from inserting would show. The rows must follow the
  // list of codes in the template.
  for (const item of items.reverse()) insertRow(app.db, 'kos_inspection_items', item)
  expect(codes()).toEqual(before)
  // A newer version has a row that the list of this one doesn't name.
  const stray = { ...newRow(), inspection_id: id, code: 'balkon', label: 'Balkon' }
  // A code missing from that list gets the place after the last one, so the row is still shown, at
  // the end.
  insertRow(app.db, 'kos_inspection_items', stray)
  expect(codes()).toEqual([...before, 'balkon'])
})

// A comma marks decimals. A single dot groups thousands when three digits follow it, so 1.250 is
// 1,250 kWh, but 12.5 and 0.500 are decimals. Mixed or uneven grouping, a minus sign and an empty
// text give null and not a guess.
test.each([
  ['2.750,5', 2_750_500],
  ['2750,5', 2_750_500],
  ['12.5', 12_500],
  ['0.500', 500],
  ['1.250', 1_250_000],
  ['1.2.5', null],
  ['1.25,5', null],
  ['-3', null],
  ['', null],
])('"%s" on a meter', (typed, milli) => expect(parseMeterInput(typed)).toBe(milli))
