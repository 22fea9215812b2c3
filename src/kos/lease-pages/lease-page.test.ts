/*
 * Checks what the lease page and the room page show and allow, with a fresh store, one room and a
 * fixed clock for each test. Leases are created through the core calls or written directly as rows
 * where a state is quicker to set up that way. The tests then move the clock, change rows or sign
 * in as someone else, and read the page again, since it is worked out anew from the stored data on
 * each call.
 */
import { beforeEach, expect, test } from 'vitest'
import { addBilledLease, newLease } from '../../../test/leases'
import { addLease, addRoom } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { addScheduleTerms } from '../../billing/terms/schedules'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import { openShift } from '../../pos/cash/shifts'
import { onDamagedJson } from '../../values/json'

let app: TestApp
let unitId: string

beforeEach(async () => {
  app = await testStore()
  // The hour is chosen so that the day in UTC is still the 12th. Code that took the UTC day for
  // today would fail the expectations about the 13th below.
  setAppClock(() => new Date('2026-03-12T22:30:00Z')) // 13 March, 05.30 in Jakarta
  unitId = addRoom(app, { code: 'A1' })
})

const page = (id: string) => app.core.leases.page(id)
/**
 * Finds a term by its exact label; undefined when the page has no such row.
 */
const valueOfTerm = (id: string, name: string) =>
  page(id).terms.find(({ label }) => label === name)?.value

test('a tenant who lived here before the first bill has a price that can be read', () => {
  // The tenant moved in ten months before billing starts, and that gap must not be reported as a
  // problem with the bills.
  const dates = { startOn: '2025-05-01', billingStartOn: '2026-03-01' }
  const { leaseId } = app.core.leases.create(newLease(unitId, dates))
  expect(page(leaseId).billsProblem).toBeUndefined()
})

test('the terms are those of today, not the first and not the next ones', () => {
  const { leaseId, scheduleId } = addBilledLease(
    app,
    unitId,
    { start_on: '2026-01-15', end_on: '2026-04-14' },
    {
      electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1700 },
      fees: [
        { code: 'wifi', label: 'Wifi', amount_idr: 50_000, per: 'PERSON', qty: 3 },
        { code: 'kulkas', label: 'Kulkas × 3', amount_idr: 20_000, per: 'ITEM', qty: 3 },
      ],
    },
  )
  const rentFrom = (day: string, monthly_idr: number) =>
    addScheduleTerms(
      app.app.store(),
      scheduleId,
      day,
      (terms) => ({ ...terms, rent: { ...(terms.rent as object), monthly_idr } }),
      null,
    )
  // Today is the 13th, so this rent holds already, while the one from the 14th must not show yet.
  rentFrom('2026-03-13', 1_100_000)
  rentFrom('2026-03-14', 1_200_000)
  // The fee for wifi is per PERSON and shows its plain amount despite a quantity of 3. The one per
  // ITEM is multiplied: 3 × 20,000 = 60,000.
  expect(page(leaseId)).toMatchObject({
    title: 'Kamar A1 · Aktif',
    period: '1 bulan · 15 Jan 2026 sampai 14 Apr 2026',
    terms: [
      { label: 'Sewa per bulan', value: 'Rp1.100.000' },
      { label: 'Listrik', value: 'Listrik dihitung per kWh (meteran kamar), Rp1.700/kWh' },
      { label: 'Air', value: 'Air termasuk sewa' },
      { label: 'Wifi', value: 'Rp50.000' },
      { label: 'Kulkas × 3', value: 'Rp60.000' },
    ],
  })
  // Long over: what was paid at the end, not what would hold today.
  rentFrom('2026-04-15', 1_500_000)
  // The lease ended on 14 April, so its last day decides: the rent from 14 March shows, and the
  // one from 15 April, a day too late, does not.
  setAppClock(() => new Date('2027-01-01T00:00:00Z'))
  expect(valueOfTerm(leaseId, 'Sewa per bulan')).toBe('Rp1.200.000')
})

test('a lease of a year, which is to begin later, shows its price for the year', () => {
  const { leaseId } = addBilledLease(
    app,
    unitId,
    { start_on: '2026-06-01', end_on: '2027-05-31', period_months: 12 },
    { rent: { monthly_idr: 1_000_000, period_months: 12, period_price_idr: 11_000_000 } },
  )
  // The agreed price of the period is shown, not twelve times the monthly rent, which would be
  // 12,000,000. The terms show although the lease begins months after today.
  expect(valueOfTerm(leaseId, 'Sewa 1 tahun')).toBe('Rp11.000.000')
})

test('a booking says until when it holds, and has neither deposit nor move-out', () => {
  // The dates are equal on purpose: the room is held until the very day the tenant plans to come.
  const booking = { status: 'DIPESAN', booked_until: '2026-03-20', start_on: '2026-03-20' }
  const id = addLease(app, unitId, booking)
  expect(page(id)).toMatchObject({
    isBooking: true,
    period: 'Dipesan sampai 20 Mar 2026 · rencana masuk 20 Mar 2026',
    terms: [],
    bills: [],
    deposit: null,
    leaving: null,
    vehicles: { canAdd: false },
  })
})

test('the rest of a deposit is asked for until it is there, and never again after a repayment', () => {
  const { leaseId } = addBilledLease(app, unitId, { start_on: '2026-01-15', deposit_idr: 500_000 })
  expect(page(leaseId).deposit).toMatchObject({ unpaidIdr: 500_000, canTake: true })
  // The deposit is taken with a shift open. The opening deposit in the next test is entered
  // without one.
  openShift(app.app.store(), 0)
  app.core.leases.addDeposit(leaseId, 500_000)
  expect(page(leaseId).deposit).toMatchObject({
    held: 'Rp500.000',
    unpaidIdr: 0,
    canTake: false,
    // The day in the zone of the house.
    movements: [
      { title: 'Masuk Rp500.000', details: '13 Mar 2026 · Uang jaminan KS0001 kamar A1' },
    ],
  })
  // The condition '1' matches every row, so the stored payment itself becomes a repayment of
  // 100,000. Nothing is held any more, yet the page must not ask for the deposit again.
  updateRow(app.db, 'customer_credits', { amount: -100_000, note: 'Deposit dikembalikan' }, '1', [])
  expect(page(leaseId).deposit).toMatchObject({ unpaidIdr: 0, canTake: false })
})

test('a deposit that was paid before the house was in the app enters no drawer', () => {
  // `leaseId` is declared on the next line. That works because the function is called only after
  // that line has run.
  const deposit = () => page(leaseId).deposit
  const { leaseId } = addBilledLease(app, unitId, { start_on: '2025-01-15', deposit_idr: 500_000 })
  expect(deposit()).toMatchObject({ unpaidIdr: 500_000, mayBeHeld: true })
  app.core.leases.addDeposit(leaseId, 500_000, { opening: true })
  expect(deposit()).toMatchObject({ held: 'Rp500.000', unpaidIdr: 0 })
  // An opening deposit counts as held but must leave no money movement behind.
  expect(app.db.select('SELECT id FROM account_transactions')).toEqual([])
  const room = addRoom(app, { code: 'A9' })
  const late = addBilledLease(app, room, {
    number: 'KS0009',
    start_on: '2026-03-13',
    deposit_idr: 1,
  })
  // This lease starts on the day it is entered, so there was no time in which the tenant could
  // have paid outside the app.
  expect(page(late.leaseId).deposit).toMatchObject({ mayBeHeld: false })
  // Who was entered a month late may have paid it without the app, however often the lease was renewed since.
  updateRow(app.db, 'kos_leases', { start_on: '2026-02-12' }, 'id = ?', [late.leaseId])
  expect(page(late.leaseId).deposit).toMatchObject({ mayBeHeld: true })
})

test('what can become of a lease follows its status, its renewal and the person', () => {
  const ending = { start_on: '2026-01-15', end_on: '2026-07-14' }
  const { leaseId } = addBilledLease(app, unitId, ending)
  const leaving = () => page(leaseId).leaving
  expect(leaving()).toMatchObject({ canLeave: true, canRenew: true, lastDay: '2026-07-14' })
  // Notice turns leaving into staying: the settlement can be opened, and renewal is off until the
  // notice is taken back.
  app.core.leases.giveNotice(leaseId, '2026-05-14')
  expect(leaving()).toMatchObject({
    moveOut: { text: 'Hitung keluar', details: 'Keluar 14 Mei 2026', canOpen: true },
    canLeave: false,
    canRenew: false,
    canStay: true,
  })
  app.core.leases.takeNoticeBack(leaseId)
  // `prev_lease_id` is what makes the new lease a renewal of the first.
  const next = { prev_lease_id: leaseId, number: 'KS0002', start_on: '2026-07-15' }
  const renewal = addLease(app, unitId, next)
  expect(leaving()).toMatchObject({
    renewal: { id: renewal, text: 'Diperpanjang: kontrak KS0002 mulai 15 Jul 2026' },
    canLeave: false,
    canRenew: false,
  })
  // A cancelled renewal no longer counts, so the first lease is the last one again. That leaves
  // the missing permission of the new user as the reason why leaving and renewing stay off.
  updateRow(app.db, 'kos_leases', { status: 'BATAL' }, 'id = ?', [renewal])
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(leaving()).toMatchObject({ renewal: undefined, canLeave: false, canRenew: false })
  expect(page(leaseId)).toMatchObject({ canManage: false, canOpenTenants: false })
})

test('how to undo a lease is told in the first weeks only, and of a renewal only how to undo that', () => {
  const create = (startOn: string, periodMonths: number) =>
    app.core.leases.create(newLease(unitId, { startOn, periodMonths })).leaseId
  const leaseId = create('2025-05-01', 12)
  const told = (id: string) => page(id).leaving?.undoText
  expect(told(leaseId)).toMatch('Isi hari pertama, 1 Mei 2025: tidak ada yang ditagih.')
  // More than 60 days after the lease was entered, the hint is gone. What counts is the day of
  // entry, not the start in 2025.
  setAppClock(() => new Date('2026-05-14T03:00:00Z'))
  expect(told(leaseId)).toBeUndefined()
  // The first lease runs to 30 April 2026, so the renewal starts on 1 May and the day before it is
  // the one the hint must name. The renewal is newly entered, so its own 60 days begin now.
  app.core.leases.renew(leaseId, { months: 12, depositTopUpIdr: 0 })
  const { id } = page(leaseId).leaving!.renewal!
  expect(told(id)).toMatch('Isi hari sebelum mulai, 30 Apr 2026: perpanjangan ini tidak ditagih.')
})

test('damaged terms, or a tenant whose record was taken away, leave the rest of a lease readable', () => {
  // Replaces the handler for damaged JSON with one that does nothing, as the damage is intended
  // here.
  onDamagedJson(() => {})
  const { leaseId } = addBilledLease(app, unitId, { start_on: '2026-01-15' })
  // A lone brace is not valid JSON, and without a WHERE clause every entry of the terms is hit.
  // The page must still open, with an empty name for the missing customer.
  app.db.execute("UPDATE bill_schedule_terms SET terms_json = '{'")
  app.db.execute('DELETE FROM customers')
  expect(page(leaseId)).toMatchObject({ title: 'Kamar A1 · Aktif', occupants: [{ name: '' }] })
  expect(app.core.rooms.detail(unitId)).toMatchObject({ lease: { id: leaseId } })
})

test('a room offers what fits whoever is in it', () => {
  const room = () => app.core.rooms.detail(unitId)
  expect(room()).toMatchObject({ canBook: true, canLet: true, canConvert: false })
  // With only a booking, the room offers to convert it, and neither a second booking nor another
  // lease.
  const booking = addLease(app, unitId, { status: 'DIPESAN', start_on: '2026-04-01' })
  expect(room()).toMatchObject({ canBook: false, canLet: false, canConvert: true })
  // A running lease goes before the booking: the room shows the lease, can be booked for later,
  // and lists the booking below.
  const lease = addLease(app, unitId, { number: 'KS0002', start_on: '2026-01-15' })
  expect(room()).toMatchObject({
    canBook: true,
    canLet: false,
    canConvert: false,
    lease: { id: lease, title: 'Kontrak KS0002 · Aktif', details: '1 bulan · mulai 15 Jan 2026' },
    earlierLeases: [
      { id: booking, title: 'KS0001 · Sari Wijaya', details: 'Dipesan · 1 Apr 2026' },
    ],
  })
  // A room under repair offers neither, whoever is in it.
  updateRow(app.db, 'kos_units', { status: 'PERBAIKAN' }, 'id = ?', [unitId])
  expect(room()).toMatchObject({ canBook: false, canLet: false })
})
