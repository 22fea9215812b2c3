/*
 * Runs a booking through its life against a test store: made, extended, then cancelled with its
 * money kept or given back. Calls go through `app.core.leases` as whoever is signed in, and the
 * results are read straight from the tables. The tests share a room, a prospect and a clock fixed
 * on 4 January 2027, set up anew before each one, so the dates below count from that day.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import { saveKosSettings } from '../settings/kos-settings'
import { bookingMoneyHeld, tenantCredit } from '../tenancies/held-money'
import type { BookingInput } from './book-room'

let app: TestApp
let unitId: string
let prospectId: string

beforeEach(async () => {
  app = await testStore()
  setAppClock(() => new Date('2027-01-04T03:00:00Z'))
  unitId = addRoom(app, { code: 'A1' })
  const prospect = newRow()
  insertRow(app.db, 'kos_prospects', { ...prospect, name: 'Sari' })
  prospectId = prospect.id
})
// The clock is set apart from the test app, so a new app alone would not undo it.
afterEach(() => setAppClock(undefined))

/**
 * A valid booking with cash for a week from today; a test overrides just what it is about. The odd
 * 50 rupiah show that the amount is kept to the last digit.
 */
const book = (booking: Partial<BookingInput> = {}) =>
  app.core.leases.book({
    unitId,
    customerId: null,
    name: 'Sari',
    phone: '081234567890',
    amount: 300_050,
    method: 'CASH',
    bookedUntil: '2027-01-11',
    prospectId,
    note: '',
    ...booking,
  })
const leaseOf = (id: string) => findRow(app.db, 'kos_leases', id)!
const rowsOf = (table: string) => app.db.select<object>(`SELECT * FROM ${table} ORDER BY rowid`)
/**
 * The room first, then the prospect: a booking has to move both together.
 */
const statuses = () => [
  findRow(app.db, 'kos_units', unitId)?.status,
  findRow(app.db, 'kos_prospects', prospectId)?.status,
]

test('a booking holds the room and the money, and says so', () => {
  // Set before booking, because the rule is copied onto the lease row when the booking is made.
  saveKosSettings(app.app.store(), { bookingRule: 'JADI_DEPOSIT' })
  const id = book({ note: ' titip kunci ' })
  expect(leaseOf(id)).toMatchObject({
    number: 'KS0001',
    status: 'DIPESAN',
    booked_until: '2027-01-11',
    start_on: '2027-01-11',
    booking_rule: 'JADI_DEPOSIT',
  })
  expect(statuses()).toEqual(['DIPESAN', 'DIPESAN'])
  // The cash movement carries the generated text, while the tenant's credit below takes the typed
  // note, trimmed.
  expect(rowsOf('cash_movements')).toMatchObject([{ reason: 'Tanda jadi KS0001 kamar A1' }])
  expect(rowsOf('customer_credits')).toMatchObject([{ amount: 300_050, note: 'titip kunci' }])
  expect(app.core.leases.bookingChat(id)).toEqual({
    phone: '081234567890',
    text: 'Halo Sari, tanda jadi kamar A1 sebesar Rp300.050 sudah kami terima. Kamar kami simpan sampai 11 Jan 2027. Bila batal, tanda jadi hangus. Terima kasih.',
  })
  expect(() => book()).toThrow('Kamar A1 sudah dipesan orang lain')
})

// The cases fail at different depths: some before the transaction opens, others once the tenant or
// the money is dealt with inside it.
test('what is refused leaves nothing behind', () => {
  const refused = (refusal: string, booking: Partial<BookingInput>) =>
    expect(() => book(booking)).toThrow(refusal)
  refused('Nominal tanda jadi tidak valid', { amount: -1 })
  refused('Tanggal dipesan sampai sudah lewat', { bookedUntil: '2027-01-03' })
  refused('Isi nama penghuni', { name: ' ' })
  refused('Cara bayar tidak valid', { method: 'CARD' })
  // An empty `counters` table shows that a refused booking uses up no document number either.
  expect(['kos_leases', 'customers', 'cash_movements', 'counters'].flatMap(rowsOf)).toEqual([])
  // Nothing is paid, so nothing of it is looked at.
  book({ amount: 0, method: 'CARD', bookedUntil: '2027-01-04' })
  // Today is still accepted as the day to hold the room until, and without money there is neither
  // a credit nor a cash shift.
  expect(['customer_credits', 'shifts'].flatMap(rowsOf)).toEqual([])
})

test('a caretaker books for somebody new who pays in cash, and hears of no other tenant', () => {
  // Booked by the first user, so that the number already belongs to another tenant when the
  // caretaker types it.
  book({ amount: 0, name: 'Dewi Lestari', phone: '0812999' })
  const other = { unitId: addRoom(app, { code: 'A2' }), prospectId: null }
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(app.core.leases.bookingForm(other.unitId, null)).toMatchObject({ takesOnlyCash: true })
  expect(() => book({ ...other, method: 'TRANSFER' })).toThrow('Penjaga hanya menerima tunai')
  // The space does not hide that the number is known. The pattern is anchored at both ends, so the
  // message cannot also give away whose number it is.
  expect(() => book({ ...other, phone: '0812 999' })).toThrow(
    /^Nomor ini sudah tercatat dengan nama lain\. Cek nama dan nomornya, atau minta bantuan pengelola\.$/,
  )
  const { customer_id } = leaseOf(book(other))
  expect(findRow(app.db, 'customers', customer_id)).toMatchObject({ name: 'Sari' })
  // One movement, as the first booking was made without money.
  expect(rowsOf('cash_movements')).toMatchObject([{ amount: 300_050 }])
})

test('a booking is extended, and who moves in at its end moves in later', () => {
  const id = book()
  const { extendBooking } = app.core.leases
  extendBooking(id, '2027-01-20')
  expect(leaseOf(id)).toMatchObject({ booked_until: '2027-01-20', start_on: '2027-01-20' })
  // Moves the first day away from the end of the booking. While both were 20 January they moved
  // together; now `extendBooking` changes `booked_until` and leaves `start_on` on the 15th.
  updateRow(app.db, 'kos_leases', { start_on: '2027-01-15' }, 'id = ?', [id])
  // The new day may also be earlier than the old one, as long as it is not before today.
  extendBooking(id, '2027-01-04')
  expect(leaseOf(id)).toMatchObject({ booked_until: '2027-01-04', start_on: '2027-01-15' })
  expect(() => extendBooking(id, '2027-01-03')).toThrow('Tanggal dipesan sampai sudah lewat')
  expect(activityLog(app, { action: 'KOS_BOOKING_EXTEND' })).toMatchObject([
    { before: { until: '2027-01-11' }, after: { until: '2027-01-20' } },
    { before: { until: '2027-01-20' }, after: { until: '2027-01-04' } },
  ])
})

// Forfeited money becomes a fully paid sale and stays in the house; refunded money leaves as an
// outgoing transaction and makes no sale. Either way nothing may remain as credit of the tenant.
test.each([
  { forfeit: true, action: 'KOS_BOOKING_FORFEIT', method: null },
  { forfeit: false, action: 'KOS_BOOKING_REFUND', method: 'CASH' },
])('a cancelled booking frees the room and holds no money ($action)', (how) => {
  const { forfeit, action, method } = how
  const id = book()
  const { cancelBooking } = app.core.leases
  // Two letters are left once the reason is trimmed, which is too short to count as one.
  expect(() => cancelBooking(id, forfeit, ' ya ')).toThrow('Alasan wajib diisi')
  cancelBooking(id, forfeit, ' Pindah kota ')
  expect(leaseOf(id)).toMatchObject({ status: 'BATAL', move_out_reason: 'Pindah kota' })
  expect(statuses()).toEqual(['KOSONG', 'BATAL'])
  expect(bookingMoneyHeld(app.db, id)).toBe(0)
  expect(tenantCredit(app.db, leaseOf(id).customer_id)).toEqual({
    heldIdr: 0,
    freeIdr: 0,
    overspentIdr: 0,
  })
  expect(rowsOf('sales')).toMatchObject(
    forfeit
      ? [{ grand_total: 300_050, due_amount: 0, note: 'Tanda jadi hangus KS0001: Pindah kota' }]
      : [],
  )
  // The first transaction is the booking money coming in, so it is skipped to look at what the
  // cancellation added.
  expect(rowsOf('account_transactions').slice(1)).toMatchObject(
    forfeit
      ? []
      : [{ category: 'OTHER_OUT', note: 'Tanda jadi dikembalikan KS0001 (CASH)', amount: 300_050 }],
  )
  expect(activityLog(app, { action })).toMatchObject([
    { after: { amount: 300_050, method }, note: 'Pindah kota' },
  ])
  const isOver = 'Kontrak ini sudah tidak dalam status dipesan'
  // Cancelling twice would pay out or sell the same money again, so a booking that is over refuses
  // both calls.
  expect(() => cancelBooking(id, forfeit, 'Sekali lagi')).toThrow(isOver)
  expect(() => app.core.leases.extendBooking(id, '2027-02-01')).toThrow(isOver)
})

test('a guard may book and extend, but not give money back', () => {
  const id = book()
  signInAs(app, addStaff(app, 'PETUGAS'))
  app.core.leases.extendBooking(id, '2027-01-12')
  expect(() => app.core.leases.cancelBooking(id, false, 'Pindah kota')).toThrow(
    'tidak memiliki akses',
  )
})

test('a room is proposed for the day after its tenant leaves once they have given notice', () => {
  const { leases } = app.core
  const { leaseId } = leases.create(newLease(unitId, { startOn: '2027-01-04', periodMonths: 1 }))
  const proposed = () => leases.bookingForm(unitId, null)
  // One month from 4 January ends on 3 February. The form does not refuse such a room, yet its
  // proposal is still the usual week ahead, which booking then turns down.
  expect(proposed()).toMatchObject({ refusal: undefined, values: { bookedUntil: '2027-01-11' } })
  expect(() => book({ bookedUntil: proposed().values.bookedUntil, name: 'Budi' })).toThrow(
    'Kamar A1 masih terisi sampai 3 Feb 2027',
  )
  leases.giveNotice(leaseId, '2027-01-30')
  expect(proposed().values.bookedUntil).toBe('2027-01-31')
  leases.takeNoticeBack(leaseId)
  // With 0 months the renewal has no end, so there is no day to propose until notice is given.
  leases.renew(leaseId, { months: 0, depositTopUpIdr: 0 })
  expect(proposed().refusal).toBe('Kamar A1 masih terisi')
  // The notice goes to the renewal, which is a lease with its own id, and not to the first
  // contract.
  leases.giveNotice(leases.page(leaseId).leaving!.renewal!.id, '2027-03-03')
  expect(proposed()).toMatchObject({ refusal: undefined, values: { bookedUntil: '2027-03-04' } })
})
