/*
 * Checks what a contract says, what its hash depends on and how a signature is noted, using a test
 * store with one lease of 12 months. The setup fixes the clock on the first day of the lease and
 * adds a room, three occupants and a schedule of terms. The tests then change rows, settings, the
 * day or the signed-in user and compare again. The small helpers read afresh on each call, so they
 * show such changes at once.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addSchedule, monthlyTerms } from '../../../test/billing'
import { addLease, addRoom, addRoomType } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { addTransferAccount } from '../../admin/business/payment-settings'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { createCustomer } from '../../backoffice/customers/customers'
import { addScheduleTerms } from '../../billing/terms/schedules'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { Row, RowChanges } from '../../db/schema/tables'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { saveKosSettings } from '../settings/kos-settings'
import { loadKosLease } from '../tenancies/lease-records'
import { contractDocument, contractTextHash } from './contract-document'
import { contractValues } from './contract-values'

let app: TestApp
let unitId: string
let leaseId: string

const startOn = '2026-03-05'
/**
 * 03:00 UTC is between 10:00 and 12:00 in the time zones of Indonesia, so the day is the same in
 * both.
 */
const onDay = (day: string) => setAppClock(() => new Date(`${day}T03:00:00.000Z`))

beforeEach(async () => {
  onDay(startOn)
  app = await testStore()
  unitId = addRoom(app, { code: 'A1', type_id: addRoomType(app, { name: 'Deluxe' }) })
  leaseId = addLease(app, unitId, {
    start_on: startOn,
    end_on: '2027-03-04',
    period_months: 12,
    deposit_idr: 500_000,
  })
  const { customer_id: customerId } = lease()
  updateRow(app.db, 'customers', { phone: '0812-3456-7890' }, 'id = ?', [customerId])
  insertLeaseOccupant(app.db, { leaseId, customerId, role: 'PENANGGUNG', fromOn: startOn })
  // Not in alphabetical order, so the "Budi, Ayu" expected below can't come from sorting by name.
  for (const name of ['Budi', 'Ayu']) {
    const friend = createCustomer(app.app.store(), { name, phone: null })
    insertLeaseOccupant(app.db, {
      leaseId,
      customerId: friend,
      role: 'TAMBAHAN',
      fromOn: startOn,
    })
  }
  // The price of the period isn't 12 times the monthly one, so a test can tell which of them was
  // printed. The fees differ in the same way: "ITEM" multiplies 50.000 by its qty of 2, while
  // "PERSON" leaves 10.000 as it is and adds "per orang".
  const terms = monthlyTerms({
    rent: { monthly_idr: 1_000_000, period_months: 12, period_price_idr: 11_000_000 },
    due: { rule: 'FOLLOW_START', day: 5 },
    late: { mode: 'PERCENT', bps: 225, cap_idr: 100_000 },
    electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500 },
    water: { mode: 'TETAP', amount_idr: 30_000, per: 'PERSON' },
    fees: [
      { code: 'parkir', label: 'Parkir × 2', amount_idr: 50_000, per: 'ITEM', qty: 2 },
      { code: 'sampah', label: 'Sampah', amount_idr: 10_000, per: 'PERSON', qty: 2 },
    ],
  })
  // The schedule refers to the lease, so the lease has to exist first and gets the schedule's id
  // afterwards.
  changeLease({ schedule_id: addSchedule(app, { refId: leaseId, startOn, terms }) })
})

// The clock outlives a test; without this a fixed day would leak into the next one.
afterEach(() => setAppClock(undefined))

const lease = () => loadKosLease(app.db, leaseId)
const changeLease = (changes: RowChanges<'kos_leases'>) =>
  updateRow(app.db, 'kos_leases', changes, 'id = ?', [leaseId])
const values = () => contractValues(app.app.store(), leaseId)
const hash = () => contractTextHash(app.app.store(), leaseId)
const account = { bank: 'Bank Satu', number: '123', holder: 'Sari Dewi' }

test('a contract says what was agreed when the lease began', () => {
  // Only "B 1" may be named, as "B 2" has a last day.
  for (const [plate, to_on] of [
    ['B 1', null],
    ['B 2', '2026-03-06'],
  ]) {
    insertRow(app.db, 'kos_lease_vehicles', { ...newRow(), lease_id: leaseId, plate, to_on })
  }
  // Both amounts carry the reference that the sum looks for, but it adds up only those above zero.
  for (const amount of [300_000, -100_000]) {
    postCustomerCredit(app.app.store(), {
      customerId: lease().customer_id,
      amount,
      kind: 'ADJUST',
      refType: 'kos_booking',
      refId: leaseId,
      note: '',
    })
  }
  addTransferAccount(app.app.store(), account)
  // An account without a holder must end after its number, with no "a.n." left over.
  addTransferAccount(app.app.store(), { bank: 'Bank Dua', number: '456', holder: '' })
  const dearer = (terms: object) => ({ ...terms, rent: { monthly_idr: 1 } })
  // These terms join the same schedule with a rent of 1. The contract must go on showing the
  // 11.000.000 of the first terms.
  addScheduleTerms(app.app.store(), lease().schedule_id!, '2026-03-05', dearer, null)
  expect(values()).toMatchObject({
    nomor_kontrak: 'KS0001',
    tanggal: '5 Mar 2026',
    nama_pemilik: 'Sari Dewi',
    nama_kos: 'Kos Melati',
    nama: 'Sari Wijaya',
    hp: '0812-3456-7890',
    no_ktp_samar: '-',
    penghuni_tambahan: 'Budi, Ayu',
    jenis_kamar: 'Deluxe',
    tanggal_selesai: '4 Mar 2027',
    lama_sewa: '1 tahun',
    harga_sewa: 'Rp11.000.000',
    periode_bayar: 'tahun',
    jatuh_tempo: 'tanggal 5, sama dengan tanggal masuk',
    tenggang: '3',
    denda: '2,25% dari sisa tagihan, paling banyak Rp100.000',
    listrik: 'Listrik dihitung per kWh (meteran kamar), Rp1.500/kWh',
    air: 'Air biaya tetap per bulan, Rp30.000 per orang',
    biaya_lain: 'Parkir × 2 Rp100.000, Sampah Rp10.000 per orang',
    kendaraan: 'B 1',
    deposit: 'Rp500.000',
    tanda_jadi: 'Rp300.000', // what was given back since was received all the same
    rekening: 'Bank Satu · 123 · a.n. Sari Dewi; Bank Dua · 456',
  })

  // Without a schedule there are no terms, so rent, due day, grace, late fee, utilities and fees
  // all show their fallbacks. The period of 0 is below 2 and is therefore priced by the month.
  changeLease({ schedule_id: null, end_on: null, period_months: 0 })
  expect(values()).toMatchObject({
    tanggal_selesai: 'salah satu pihak berhenti dengan pemberitahuan sesuai Pasal 8',
    lama_sewa: 'bulanan terus',
    harga_sewa: 'Rp0',
    jatuh_tempo: 'tanggal -, sama dengan tanggal masuk',
    tenggang: '0',
    denda: 'tidak ada',
    listrik: 'Listrik token (beli sendiri)',
    air: 'Air termasuk sewa',
    biaya_lain: 'tidak ada',
  })
})

test('the document leaves no place open and ends with room for the signatures', () => {
  const document = () => contractDocument(app.app.store(), leaseId)
  const { title, lines } = document()
  expect(title).toBe('SURAT PERJANJIAN SEWA KAMAR KOS')
  // Braces would mean a place of the template that got no value; the two words would mean a
  // missing value that was put into a sentence.
  expect(lines.join('\n')).not.toMatch(/[{}]|undefined|null/)
  // Each house rule has to be a line of its own, although all of them fill a single place of the
  // template.
  expect(lines).toContain('- Kos campur (pria dan wanita).')
  expect(lines).toContain('- Tidak boleh membawa hewan.')
  // The signature block has nine lines. The last four hold the stamp note and the disclaimer from
  // the catalog, so only the five before them are compared. A line added to the block moves this
  // slice.
  expect(lines.slice(-9, -4)).toEqual([
    '',
    'PEMILIK                    PENYEWA',
    '',
    '',
    '(Sari Dewi)    (Sari Wijaya)',
  ])

  // The kind of the unit chooses the template, whereas the word for a whole unit in its title
  // comes from the settings, which change next.
  updateRow(app.db, 'kos_units', { rent_kind: 'UNIT_UTUH' }, 'id = ?', [unitId])
  expect(document().title).toBe('SURAT PERJANJIAN SEWA RUMAH')
  saveKosSettings(app.app.store(), { rentKinds: ['KOS', 'APARTEMEN'] })
  expect(document().title).toBe('SURAT PERJANJIAN SEWA UNIT APARTEMEN')
  expect(document().lines.join('\n')).not.toMatch(/[{}]/)
})

test('the hash of a contract is the same on every day, every phone and for everybody', () => {
  const agreed = hash()
  onDay('2026-08-17')
  expect(hash()).toBe(agreed)

  // Another phone got the rows in another order, and has its own accounts and identity cards.
  const people = app.db.select<Row<'kos_lease_occupants'>>('SELECT * FROM kos_lease_occupants')
  // The same rows go back in reverse, so an order that rests on when they were inserted would
  // change the hash.
  app.db.execute('DELETE FROM kos_lease_occupants')
  for (const person of people.reverse()) insertRow(app.db, 'kos_lease_occupants', person)
  addTransferAccount(app.app.store(), account)
  insertRow(app.db, 'kos_identity_docs', {
    ...newRow(),
    customer_id: lease().customer_id,
    nik_masked: '3174********0001',
    captured_at: '2026-03-05T03:00:00.000Z',
  })
  // Shows that the identity card does reach the values; otherwise an equal hash would prove
  // nothing.
  expect(values().no_ktp_samar).toBe('3174********0001')
  expect(hash()).toBe(agreed)

  const ownerId = app.app.store().session.userId
  signInAs(app, addStaff(app, 'PETUGAS'))
  // This member of staff doesn't see the tenant's phone, yet must get the hash that the owner got.
  expect(values().hp).toBe('-')
  expect(hash()).toBe(agreed)

  signInAs(app, ownerId)
  saveKosSettings(app.app.store(), { rules: { smoking: 'NO' } })
  const stricter = hash()
  changeLease({ start_on: '2026-08-17' }) // the day of printing
  // Three different hashes: a changed house rule and a changed first day must each count as
  // another text.
  expect(new Set([agreed, stricter, hash()]).size).toBe(3)
  const today = hash()
  // The lease now begins on the day that was also the day of printing. A day later only the latter
  // has moved on, and the hash must not follow it.
  onDay('2026-08-18')
  expect(hash()).toBe(today)
})

test('a signature on paper is noted with the text that was signed', () => {
  const { core } = app
  expect(core.leases.page(leaseId).contract).toMatchObject({
    agreement: 'Belum ditandatangani',
    canRecord: true,
    holderName: 'Sari Wijaya',
  })
  // The spaces around the name are there to be trimmed; the row below has "Sari W.".
  core.contracts.recordAgreement(leaseId, ' Sari W. ')
  // This hash is taken after the signature was noted, so it also shows that noting one doesn't
  // alter the text.
  const agreed = { terms_text_hash: hash(), terms_version: 'k1', agreed_channel: 'PAPER' }
  expect(lease()).toMatchObject({ ...agreed, agreed_at: '2026-03-05T03:00:00.000Z', version: 2 })
  // The page wouldn't offer this any more, but a second signature is accepted and gets a row of
  // its own beside the first.
  core.contracts.recordAgreement(leaseId, 'Budi')
  const rows = app.db.select('SELECT * FROM kos_lease_agreements ORDER BY id')
  const row = { lease_id: leaseId, subject: 'KONTRAK', subject_id: leaseId, channel: 'PAPER' }
  expect(rows).toMatchObject([
    { ...row, text_hash: hash(), signer_name: 'Sari W.' },
    { ...row, signer_name: 'Budi' },
  ])
  // The empty object matches whatever the entry holds; it is there because the number of entries
  // has to be two.
  expect(activityLog(app, { action: 'KOS_AGREEMENT' })).toMatchObject([
    { entity_id: leaseId, after: { channel: 'PAPER', ref: 'kos_lease' } },
    {},
  ])
  expect(core.leases.page(leaseId).contract).toMatchObject({
    agreement: 'Sudah disetujui (tanda tangan kertas)',
    canRecord: false,
  })

  expect(() => core.contracts.recordAgreement(leaseId, ' ')).toThrow('Ketik nama yang menyetujui')
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => core.contracts.recordAgreement(leaseId, 'Sari')).toThrow('Anda tidak memiliki akses')
  // Neither the empty name nor the user without the permission has left a row.
  expect(app.db.select('SELECT * FROM kos_lease_agreements')).toHaveLength(2)
  // Turned back into a booking, the lease has no contract to show, although its signatures are
  // still stored.
  changeLease({ status: 'DIPESAN' })
  expect(core.leases.page(leaseId).contract).toBeNull()
})
