/*
 * Creates leases through `app.core.leases` and checks what they leave in the tables: occupants,
 * vehicles, first bill, deposit and log. Other tests cover refusals, house rules that need a
 * reason, and a booking that turns into a lease. They start from a fresh store with one room for
 * women and a clock fixed on 4 January 2027; `create` fills in an ordinary lease, of which a test
 * changes just what matters to it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import { bookingMoneyHeld, depositHeld, tenantCredit } from '../tenancies/held-money'
import { saveTenant } from '../tenants/save-tenant'
import { loadLeaseBundle } from './lease-bundle'
import type { NewLeaseInput } from './new-lease'

let app: TestApp
let unitId: string

beforeEach(async () => {
  app = await testStore()
  setAppClock(() => new Date('2027-01-04T03:00:00Z'))
  // The gender rule makes a male tenant a warning later on.
  unitId = addRoom(app, { code: 'A1', gender_rule: 'PUTRI' })
})
afterEach(() => setAppClock(undefined))

const create = (lease: Partial<NewLeaseInput> = {}) =>
  app.core.leases.create(newLease(unitId, lease))
const rowsOf = (table: string) => app.db.select<object>(`SELECT * FROM ${table}`)
/**
 * The phone number is built from the length of the name, so two tenants in one test need names of
 * different lengths: "Sari" gets 08124000000 and "Wulan" 08125000000.
 */
const addTenant = (name: string, gender: string) => {
  const { values } = app.core.tenants.form()
  return saveTenant(app.app.store(), { ...values, name, gender, phone: `0812${name.length}000000` })
}

test('a tenant moves in with a friend and a motorbike', () => {
  const [holder, friend] = [addTenant('Sari', 'P'), addTenant('Wulan', 'P')]
  // Both lived here before.
  for (const customer_id of [holder, friend]) {
    // Papers due to be purged on 1 February. Moving in again has to lift that date for the holder
    // and for the friend, or the papers of a present tenant would be deleted.
    insertRow(app.db, 'kos_identity_docs', {
      id: `papers of ${customer_id}`,
      customer_id,
      captured_at: '2026-01-01',
      purge_at: '2027-02-01',
      created_at: '2026-01-01',
      updated_at: '2026-01-01',
    })
  }
  const { leaseId, firstInvoiceId } = create({
    customerId: holder,
    occupantIds: [friend, holder, friend],
    periodMonths: 6,
    periodPriceIdr: 5_500_000,
    vehicles: [{ feeCode: null, plate: ' b 1234 abcdefghijklmn', kind: 'MOTOR', note: ' merah ' }],
    depositIdr: 500_000,
    depositPaidIdr: 200_000,
    method: 'TRANSFER',
  })
  // Six months from 4 January end on 3 July, as the last day still belongs to the lease.
  const { lease, unit, occupants, vehicles } = loadLeaseBundle(app.app.store(), leaseId)
  expect(lease).toMatchObject({
    number: 'KS0001',
    status: 'AKTIF',
    start_on: '2027-01-04',
    end_on: '2027-07-03',
    deposit_idr: 500_000,
    notice_days: 30,
    version: 1,
  })
  // Sixty-four hex digits, which is the form of a SHA-256 hash; the test fixes the form and not
  // the value.
  expect(lease.rules_version).toMatch(/^[0-9a-f]{64}$/)
  expect(unit.status).toBe('TERISI')
  expect(occupants.map(({ name, role, from_on }) => [name, role, from_on])).toEqual([
    ['Sari', 'PENANGGUNG', '2027-01-04'],
    ['Wulan', 'TAMBAHAN', '2027-01-04'],
  ])
  // The plate is trimmed, put in capitals and cut to 15 characters.
  expect(vehicles).toMatchObject([{ plate: 'B 1234 ABCDEFGH', note: 'merah', fee_code: null }])
  expect(findRow(app.db, 'bill_invoices', firstInvoiceId)).toMatchObject({
    schedule_id: lease.schedule_id,
    subtotal_idr: 5_500_000,
  })
  // What was paid counts here, not the 500,000 that was agreed.
  expect(depositHeld(app.db, leaseId)).toBe(200_000)
  expect(rowsOf('kos_identity_docs')).toMatchObject([{ purge_at: null }, { purge_at: null }])
  expect(activityLog(app, { action: 'KOS_LEASE_CREATE' })).toMatchObject([
    {
      entity_id: leaseId,
      after: { unit: 'A1', months: 6, start: '2027-01-04', deposit: 500_000 },
      note: null,
    },
  ])
})

test('a lease that starts later has its first bill already', () => {
  // More than two months ahead, and still the bill is there at once, for the period that begins
  // with the lease.
  const later = create({ startOn: '2027-03-24' })
  expect(findRow(app.db, 'bill_invoices', later.firstInvoiceId)).toMatchObject({
    period_from: '2027-03-24',
  })
  // Noted in the app after years, and billed from now on.
  unitId = addRoom(app, { code: 'A2' })
  // The lease keeps its true first day in 2024 while billing begins on 10 January 2027, the first
  // monthly turn after today for somebody who came on a 10th.
  const earlier = create({
    startOn: '2024-05-10',
    billingStartOn: '2027-01-10',
    phone: '0813222333',
    name: 'Dewi',
  })
  expect(findRow(app.db, 'kos_leases', earlier.leaseId)?.start_on).toBe('2024-05-10')
  expect(findRow(app.db, 'bill_invoices', earlier.firstInvoiceId)).toMatchObject({
    period_from: '2027-01-10',
  })
})

// The deposit of -1 needs its own case: paid and agreed are equal there, so the check that no more
// is paid than agreed would let it through. Four occupants are one too many because the holder is
// counted as well, and that limit is applied before the made-up ids are looked up.
test.each<[string, Partial<NewLeaseInput>]>([
  ['Lama sewa tidak valid', { periodMonths: 2 }],
  ['Nominal deposit tidak valid', { depositIdr: 100, depositPaidIdr: 101 }],
  ['Nominal deposit tidak valid', { depositIdr: -1, depositPaidIdr: -1 }],
  ['Paling banyak 4 penghuni per kamar', { occupantIds: ['a', 'b', 'c', 'd'] }],
  ['Pelanggan tidak ditemukan', { occupantIds: ['nobody'] }],
  [
    'Isi plat nomor kendaraan',
    { vehicles: [{ feeCode: null, plate: ' ', kind: 'MOBIL', note: null }] },
  ],
  ['Cara bayar tidak valid', { depositIdr: 100, depositPaidIdr: 100, method: 'CARD' }],
  ['Kamar tidak ditemukan', { unitId: 'none' }],
])('"%s" leaves nothing behind', (refusal, lease) => {
  expect(() => create(lease)).toThrow(refusal)
  const written = ['kos_leases', 'customers', 'bill_schedules', 'customer_credits', 'counters']
  // Empty tables for customers and counters show that neither a new tenant nor a used-up number
  // outlives the refusal.
  expect(written.flatMap(rowsOf)).toEqual([])
})

test('who may not manage leases makes none', () => {
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => create()).toThrow('Anda tidak memiliki akses')
})

test('what the house rules say no to needs a reason, which is kept', () => {
  // Breaks two rules at once, the gender of the room and its pets, so that the joining of several
  // warnings is covered.
  const lease = { customerId: addTenant('Budi', 'L'), pets: ['ular'] }
  const warnings = ['Budi tidak sesuai jenis kos kamar ini', 'Hewan ular tidak boleh di kamar ini']
  // Blanks do not count as a reason. The error has a code of its own and names the warnings in the
  // order in which they were found.
  expect(() => create({ ...lease, warningReason: '  ' })).toThrow(
    expect.objectContaining({
      code: 'KOS_RULE_WARNING',
      message: `${warnings.join('. ')}. Isi alasan untuk tetap lanjut.`,
    }),
  )
  // The same lease passes once a reason is given, and the log keeps both the warnings and the
  // trimmed reason.
  create({ ...lease, warningReason: ' Saudara pemilik ' })
  expect(activityLog(app, { action: 'KOS_LEASE_CREATE' })).toMatchObject([
    { after: { ruleWarnings: warnings }, note: 'Saudara pemilik' },
  ])
})

// The booking holds 300,000 and another 100,000 is paid on moving in. With JADI_DEPOSIT both make
// up the deposit of 400,000 and nothing is free; with POTONG_SEWA the deposit holds the 100,000
// and the 300,000 stay free as credit for the rent.
test.each([
  { rule: 'JADI_DEPOSIT', deposit: 400_000, free: 0 },
  { rule: 'POTONG_SEWA', deposit: 100_000, free: 300_000 },
])('a booking becomes the lease, and its money is used as $rule', ({ rule, deposit, free }) => {
  const prospect = { ...newRow(), name: 'Sari' }
  insertRow(app.db, 'kos_prospects', prospect)
  const bookingLeaseId = app.core.leases.book({
    unitId,
    customerId: null,
    name: 'Sari',
    phone: '0812 3456 789',
    amount: 300_000,
    method: 'CASH',
    bookedUntil: '2027-01-11',
    prospectId: prospect.id,
    note: '',
  })
  // Written straight to the row because the rule was fixed when the room was booked; changing the
  // settings now would not reach this booking.
  app.db.execute('UPDATE kos_leases SET booking_rule = ?', [rule])
  const lease = {
    bookingLeaseId,
    startOn: '2027-01-08',
    depositIdr: 400_000,
    depositPaidIdr: 100_000,
  }
  const other = addRoom(app, { code: 'B9' })
  // The refusal must leave the booking untouched, as the same one is used again right below.
  expect(() => create({ ...lease, unitId: other })).toThrow('Tanda jadi ini untuk kamar lain')

  // Whatever was typed, it is the lease of who booked.
  const { leaseId } = create({ ...lease, name: 'Orang lain', phone: '0899999999' })
  // The booking's row itself becomes the contract and keeps its number. The tenant moves in on the
  // 8th, before the booked day, so `from_on` follows the lease while `booked_until` stays as it
  // was.
  expect(leaseId).toBe(bookingLeaseId)
  const { lease: made, occupants } = loadLeaseBundle(app.app.store(), leaseId)
  expect(made).toMatchObject({ number: 'KS0001', status: 'AKTIF', booked_until: '2027-01-11' })
  expect(occupants).toMatchObject([{ name: 'Sari', from_on: '2027-01-08' }])
  // The money has left the booking under either rule; otherwise it would count twice, here and as
  // deposit or credit.
  expect(bookingMoneyHeld(app.db, leaseId)).toBe(0)
  expect(depositHeld(app.db, leaseId)).toBe(deposit)
  expect(tenantCredit(app.db, made.customer_id).freeIdr).toBe(free)
  expect(findRow(app.db, 'kos_prospects', prospect.id)).toMatchObject({ status: 'MASUK' })
  // The booking is AKTIF by now, so it cannot be turned into a lease a second time.
  expect(() => create(lease)).toThrow('Kontrak ini sudah tidak dalam status dipesan')
})
