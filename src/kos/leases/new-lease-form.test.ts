/*
 * Takes what the form offers for a room, a booking or a prospect, lays typed values over it and
 * checks the input that a lease would be made from. The sent() helper joins newForm and leaseInput
 * the way the tests need them, and a few tests go on to create the lease and look at the stored
 * rows. The clock stands at 2027-01-04 throughout, and the expected billing days follow from that
 * day. Prices come from one room type and a surcharge of the room itself.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRoom, addRoomType } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow, updateRow } from '../../db/rows'
import {
  leaseInput,
  type TypedLease,
  usualLease,
} from '../lease-pages/screens/new-lease/typed-lease'
import { saveKosSettings } from '../settings/kos-settings'
import { depositHeld } from '../tenancies/held-money'
import type { NewLeaseOrigin } from './new-lease-form'

let store: TestApp
let unitId: string

beforeEach(async () => {
  store = await testStore()
  setAppClock(() => new Date('2027-01-04T03:00:00Z'))
  const type_id = addRoomType(store, { prices_json: '{"1":1000000,"12":11000000}' })
  // The surcharge is per month: one month costs 1,000,000 + 50,000 = 1,050,000, and a year
  // 11,000,000 + 12 × 50,000 = 11,600,000.
  unitId = addRoom(store, { type_id, features_json: '{"priceDeltaIdr":50000}' })
})

const nothing: NewLeaseOrigin = { unitId: null, bookingId: null, prospectId: null }

/** What the form asks for once that much was typed in it. */
function sent(origin: Partial<NewLeaseOrigin>, typed: Partial<TypedLease> = {}) {
  const from = { ...nothing, ...origin }
  const { values, room } = store.core.leases.newForm(from)
  // Later spreads win: the usual values give way to those of the form, and these to what was
  // typed. The origin has to lead to a room, as leaseInput is given one without a check.
  return leaseInput({ ...usualLease, ...values, ...typed }, room!, from)
}

test('what nobody changes follows the room and its building', () => {
  saveKosSettings(store.app.store(), { depositMonths: 2, dueRule: 'FIXED_DAY' })
  const untouched = sent({ unitId })
  // The deposit is two months of 1,050,000, and the period price stays null because the rent is
  // paid month by month.
  expect(untouched).toMatchObject({
    startOn: '2027-01-04',
    monthlyIdr: 1_050_000,
    periodPriceIdr: null,
    depositIdr: 2_100_000,
    dueRule: 'FIXED_DAY',
  })
  const { leaseId } = store.core.leases.create({ ...untouched, name: 'Rina', phone: '0812345678' })
  expect(findRow(store.db, 'kos_leases', leaseId)).toMatchObject({ deposit_idr: 2_100_000 })

  // A typed deposit of 0 is kept and not replaced by the usual two months. Rent for a year follows
  // the first day even though a fixed day was typed.
  expect(sent({ unitId }, { periodMonths: 12, dueRule: 'FIXED_DAY', depositIdr: 0 })).toMatchObject(
    {
      periodPriceIdr: 11_600_000,
      dueRule: 'FOLLOW_START',
      depositIdr: 0,
    },
  )
})

test('a fee is asked only where the building has it, for vehicles with a plate', () => {
  // Asking for the room fills the fee list of the building; without this call the update below
  // would find no rows to price.
  store.core.leases.newRoom(unitId)
  updateRow(store.db, 'kos_fee_catalog', { amount_idr: 50_000 }, "code <> 'sampah'", [])
  const { room } = store.core.leases.newForm({ ...nothing, unitId })
  expect(room?.fees.slice(1, 3)).toMatchObject([
    { code: 'parkir_mobil', isPriced: true, details: 'Rp50.000 per mobil' },
    { isPriced: false, details: 'Isi nominalnya dulu di Pengaturan → Biaya lain' },
  ])
  const fees = {
    parkir_mobil: { count: '1', plates: ['b 12 xy', ' '] },
    hewan: { count: '2', plates: [''] },
    kolam: { count: '1', plates: [''] }, // ticked for a room elsewhere
  }
  // The blank second plate is dropped, so one car is left. The pets keep their count of 2 but
  // bring no vehicle, and the fee that this building does not have is gone.
  expect(sent({ unitId }, { fees })).toMatchObject({
    fees: [
      { code: 'parkir_mobil', qty: 1 },
      { code: 'hewan', qty: 2 },
    ],
    vehicles: [{ feeCode: 'parkir_mobil', plate: 'b 12 xy', kind: 'MOBIL' }],
  })
})

test('a booking and a prospect bring what is known of them', () => {
  const { leases, prospects } = store.core
  const prospectId = prospects.save({
    ...prospects.form().values,
    name: 'Rina',
    phone: '0812',
    wantedUnitId: unitId,
  })
  // A wish for a room only fills it in; it can still be changed, unlike the room of a booking
  // further down.
  expect(leases.newForm({ ...nothing, prospectId })).toMatchObject({
    isRoomFixed: false,
    values: { unitId, customerId: null, name: 'Rina', phone: '0812' },
  })
  store.core.rooms.remove(unitId)
  // A removed room is not offered any more, although the prospect still names it.
  expect(leases.newForm({ ...nothing, prospectId }).values.unitId).toBeNull()

  const bookedId = addRoom(store, { code: '102' })
  const bookingId = leases.book({
    unitId: bookedId,
    customerId: null,
    name: 'Budi',
    phone: '081399998888',
    amount: 150_000,
    method: 'TRANSFER',
    bookedUntil: '2027-01-20',
    prospectId: null,
    note: '',
  })
  expect(leases.newForm({ ...nothing, bookingId })).toMatchObject({
    isRoomFixed: true,
    booking: { heldIdr: 150_000, becomesDeposit: false },
    values: { unitId: bookedId, name: 'Budi' },
  })
  const { leaseId } = leases.create(sent({ bookingId }))
  // The booking turns into the lease under its own id; no second lease is made.
  expect(leaseId).toBe(bookingId)
})

test('who already lives there is billed from the present month on, with the deposit held since then', () => {
  const since = (typed: Partial<TypedLease>) =>
    sent({ unitId }, { startOn: '2025-08-31', ...typed })
  // Monthly periods from the 31st put 2027-01-04 in the one that began on 2026-12-31. With a fixed
  // day the month is that of the calendar, so the next case gives 2027-01-01.
  expect(since({}).billingStartOn).toBe('2026-12-31')
  expect(since({ dueRule: 'FIXED_DAY' }).billingStartOn).toBe('2027-01-01')
  expect(since({ billingStart: '2027-01-31' }).billingStartOn).toBe('2027-01-31')
  expect(since({ billingStart: 'ALL' }).billingStartOn).toBe('2025-08-31')
  // What was chosen holds for another first day as well, but a month that is paid is no contract.
  const corrected = { startOn: '2025-09-02', billingStart: '2027-01-31' }
  // The chosen 31 January is no start of a period for a lease from the 2nd, so the next one after
  // it is taken: 2 February, or 3 February in the case below.
  expect(since(corrected).billingStartOn).toBe('2027-02-02')
  expect(since({ ...corrected, startOn: '2025-08-03' }).billingStartOn).toBe('2027-02-03')
  // The half-year from 2026-08-15 is still running, so rent is billed again when it ends.
  expect(since({ startOn: '2026-08-15', periodMonths: 6 }).billingStartOn).toBe('2027-02-15')
  // Whoever came a few weeks before the app may have paid that month, too, or a whole year.
  expect(since({ startOn: '2026-12-05' }).billingStartOn).toBe('2026-12-05')
  const chosen = { startOn: '2026-12-05', billingStart: '2027-01-05' }
  expect(since(chosen)).toMatchObject({ billingStartOn: '2027-01-05', method: 'OPENING' })
  // Rent for a year was paid as it began, unless somebody says otherwise.
  const year = { startOn: '2026-12-05', periodMonths: 12 }
  // The year counts as paid from 2026-12-05, which puts the next rent at 2027-12-05.
  expect(since(year)).toMatchObject({ billingStartOn: '2027-12-05', method: 'OPENING' })
  expect(since({ ...year, billingStart: 'ALL' }).billingStartOn).toBe('2026-12-05')
  const month = { startOn: '2026-12-20', periodMonths: 1, billingStart: '2027-01-20' }
  expect(since(month).billingStartOn).toBe('2027-01-20')
  // Rooms are entered over some weeks.
  const old101 = addRoom(store, { code: '101' })
  updateRow(store.db, 'kos_units', { created_at: '2026-12-01T03:00:00Z' }, 'id = ?', [old101])
  expect(since(chosen)).toMatchObject({ billingStartOn: '2027-01-05', method: 'OPENING' })
  // Somebody new, noted a few weeks late, in a room that is new as well.
  updateRow(store.db, 'kos_units', { created_at: '2026-11-01T03:00:00Z' }, 'id = ?', [old101])
  // Only room 101 was dated back, yet the answer for the other room changes: with a room known
  // since 1 November, a start on 5 December no longer counts as before the app.
  expect(since({ startOn: '2026-12-05' })).toMatchObject({ billingStartOn: null, method: 'CASH' })

  // More than a month late: by now they may have paid without the app.
  const late = { startOn: '2026-12-03' }
  expect(since(late)).toMatchObject({ billingStartOn: '2026-12-03', method: 'OPENING' })
  // Both the period that is running and the next one can be chosen as the first to bill.
  for (const day of ['2027-01-03', '2027-02-03']) {
    expect(since({ ...late, billingStart: day }).billingStartOn).toBe(day)
  }
  const half = { ...late, periodMonths: 6 }
  expect(since(half).billingStartOn).toBe('2026-12-03')
  expect(since({ ...half, billingStart: 'NO_RENT' }).billingStartOn).toBe('2027-06-03')
  // 3 February starts no half-year of this lease, so the choice is dropped and billing begins with
  // the lease; the next half-year starts on 2027-06-03.
  expect(since({ ...half, billingStart: '2027-02-03' }).billingStartOn).toBe('2026-12-03')
  const over = { startOn: '2026-11-05', periodMonths: 1 }
  // The single month was over before today, so no later billing day is left to offer.
  expect(since(over)).toMatchObject({ billingStartOn: null, method: 'OPENING' })

  const old = { name: 'Rina', phone: '0812345678', depositPaidIdr: 1_000_000 }
  const { leaseId } = store.core.leases.create(since(old))
  const bills = store.db.select('SELECT period_from, subtotal_idr FROM bill_invoices')
  // One bill, for the present month, although the tenant came in August 2025.
  expect(bills).toEqual([{ period_from: '2026-12-31', subtotal_idr: 1_050_000 }])
  expect(depositHeld(store.db, leaseId)).toBe(1_000_000)
  // The deposit is held but was not received now, so no account shows money coming in.
  expect(store.db.select('SELECT id FROM account_transactions')).toEqual([])
})
