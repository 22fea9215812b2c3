/*
 * Runs settlements at move-out against a test store: what is owed, what goes back, what gets
 * closed and when finishing is refused. The usual path is that tenant() builds a lease with bills
 * and a notice, payments or inserted rows make the case, save() stores the settlement, compute()
 * shows its lines, and finish() books it and returns the refund. That order matters, because
 * finishing needs a saved settlement that still fits the current figures. The clock is moved with
 * setMoment, and the store and the room are made anew for each test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addReading } from '../../../test/billed-leases'
import { billOf, issueBills, moneyOf, pay, payInFull, setMoment } from '../../../test/bills'
import { addBilledLease, newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, ownerPin, type TestApp, testStore } from '../../../test/store'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { waiveLateFee } from '../../billing/payments/bill-changes'
import type { TermsDocument } from '../../billing/terms/terms'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { changeSetting } from '../../store/settings'
import { createLease } from '../leases/create-lease'
import { addLeaseDeposit } from '../leases/lease-money'
import { validateRenewal } from '../leases/renew-lease'
import { depositHeld } from '../tenancies/held-money'
import { computeMoveOut, settlementHash } from './compute-move-out'
import { validateMoveOutFinish } from './finish-move-out'
import { type MoveOutChoices, readMoveOutChoices } from './move-out-choices'

/**
 * The choices where nothing was typed in. Saving them over a settlement that has damage lines
 * takes those lines out.
 */
const nothing = readMoveOutChoices({})
const atOnce = { refundMethod: 'CASH', roomAfter: 'KOSONG' } as const

let app: TestApp
let unitId: string

beforeEach(async () => {
  // Set before the store is made, so that its first rows already carry this time. 03:00 UTC is
  // mid-morning in the house, so both dates agree.
  setMoment('2026-01-05T03:00:00Z')
  app = await testStore()
  unitId = addRoom(app, { code: 'A1' })
})
// The clock is shared by the whole module, so a moment left behind would reach whatever runs next.
afterEach(() => setAppClock(undefined))

/** Since January for 1,000,000 a month, with 500,000 deposit; leaves at the end of March. */
function tenant(terms: TermsDocument = {}, { deposit = 500_000, leaves = '2026-03-31' } = {}) {
  const lease = addBilledLease(app, unitId, { start_on: '2026-01-01' }, terms)
  if (deposit > 0) addLeaseDeposit(app.app.store(), lease.leaseId, deposit)
  // By 5 March three months have begun, so the bills are those of January, February and March,
  // 1,000,000 each under plain terms. Tests rely on this order when they slice the list or take
  // bills[2] for March.
  setMoment('2026-03-05T03:00:00Z')
  const bills = issueBills(app, lease.scheduleId)
  // Notice is recorded on 31 March whatever day is passed in, so a last day of 11 March is already
  // past and one of 10 April still lies ahead.
  setMoment('2026-03-31T03:00:00Z')
  app.core.leases.giveNotice(lease.leaseId, leaves)
  return { ...lease, bills }
}

/**
 * Without choices the saved ones count: the first test reads back the 50,000 it has just stored.
 * It also works before a save, which is how some tests look at warnings.
 */
const compute = (leaseId: string, choices?: MoveOutChoices) =>
  computeMoveOut(app.app.store(), leaseId, choices)

/**
 * What a test leaves out is filled with nothing, so each call states the whole settlement and not
 * a change to it. It returns the id of the row, which later saves of the same lease keep.
 */
const save = (leaseId: string, choices: Partial<MoveOutChoices> = {}) =>
  app.core.moveOuts.save(leaseId, { ...nothing, ...choices }, 'CASH')

/**
 * Takes no PIN and is synchronous, unlike app.core.moveOuts.finish, so refusals can be caught with
 * toThrow. The function it calls does more than validate: it pays bills, closes the lease and
 * returns the refund.
 */
const finish = (leaseId: string, how: Partial<Parameters<typeof validateMoveOutFinish>[2]> = {}) =>
  validateMoveOutFinish(app.app.store(), leaseId, { ...atOnce, ...how })

/**
 * There is no filter on deleted_at, so that a test can check that field too. The ! holds only
 * where the lease has a settlement row.
 */
const moveOutOf = (leaseId: string) =>
  app.db.selectOne<Row<'kos_moveouts'>>('SELECT * FROM kos_moveouts WHERE lease_id = ?', [leaseId])!

test('a lease ends in one step: bills and damage out of the deposit, the rest back, all closed', async () => {
  const { leaseId, scheduleId, customerId, bills } = tenant()
  pay(app, { invoiceIds: bills.slice(0, 2), amountIdr: 2_000_000 })
  // March keeps 200,000 open. Of the 500,000 deposit, 200,000 goes to that bill, 50,000 to the key
  // and 100,000 is forfeited, which leaves 150,000 to give back.
  pay(app, { invoiceIds: bills.slice(2), amountIdr: 800_000 })
  const manual = [{ label: 'Kunci hilang', amount: 50_000, reason: 'Tidak kembali' }]
  const forfeit = { mode: 'AMOUNT', amount: 100_000, reason: 'Tanpa kabar' } as const
  save(leaseId, { manual, forfeit })
  const { sentence } = compute(leaseId).totals
  expect(sentence).toBe(
    'Kembalikan deposit Rp150.000 ke Sari Wijaya? Dipakai untuk tagihan Rp200.000. Potongan Rp50.000 untuk kunci hilang. Deposit hangus Rp100.000.',
  )
  // Read before the wrong PIN is tried, so the comparison further down also proves that the
  // refused attempt moved nothing: cash and drawer fall by 150,000 once.
  const before = moneyOf(app, customerId)

  const wrongPin = app.core.moveOuts.finish(leaseId, { ...atOnce, pin: '9999' })
  await expect(wrongPin).rejects.toMatchObject({ code: 'PIN_WRONG' })
  expect(await app.core.moveOuts.finish(leaseId, { ...atOnce, pin: ownerPin })).toBe(150_000)
  const after = moneyOf(app, customerId)
  // Only 150,000 leaves the cash, but the balance ends at 0: the parts used and forfeited have to
  // leave it as well.
  expect(after).toMatchObject({ credit: 0, cash: before.cash - 150_000 })
  expect(after.drawer).toBe(before.drawer - 150_000)
  expect(billOf(app, bills[2]!)).toEqual({ status: 'PAID', total: 1_000_000, paid: 1_000_000 })
  expect(findRow(app.db, 'kos_leases', leaseId)).toMatchObject({
    status: 'SELESAI',
    move_out_on: '2026-03-31',
  })
  expect(findRow(app.db, 'bill_schedules', scheduleId)?.status).toBe('ENDED')
  expect(findRow(app.db, 'kos_units', unitId)?.status).toBe('KOSONG')
  // Matching an array also checks its length, so there must be exactly one entry, in spite of the
  // refused attempt before it.
  expect(activityLog(app, { action: 'KOS_MOVE_OUT_DONE' })).toMatchObject([
    { after: { refund: 150_000, damage: 50_000, forfeit: 100_000, left: 0, room: 'KOSONG' } },
  ])
  // Once more gives the same and moves nothing.
  expect(finish(leaseId)).toBe(150_000)
  expect(moneyOf(app, customerId)).toEqual(after)
  // The finished page still names the 500,000 that was held, although the balance is 0 by now, and
  // it offers no actions.
  expect(app.core.moveOuts.page(leaseId, nothing)).toMatchObject({
    done: 'Selesai, Rp150.000 dikembalikan',
    held: 'Rp500.000',
    actions: null,
  })
  expect(() => save(leaseId)).toThrow('Kontrak ini sudah selesai')
})

test('what the deposit does not cover stays owed: bills as they are, damage as a debt', () => {
  const { leaseId, customerId, bills } = tenant({}, { deposit: 2_200_000 })
  const manual = [{ label: 'Lemari', amount: 300_000, reason: 'Pecah' }]
  save(leaseId, { manual })
  // Three bills of 1,000,000 and 300,000 of damage make 3,300,000. The deposit covers 2,200,000,
  // so 1,100,000 is left.
  const { totals } = compute(leaseId)
  expect(totals).toMatchObject({ refundIdr: 0, leftIdr: 1_100_000 })
  expect(totals.sentence).toMatch(
    /^Deposit Sari Wijaya habis terpakai\..*Masih kurang Rp1\.100\.000/,
  )
  finish(leaseId, { roomAfter: 'PERBAIKAN' })
  // The deposit goes to bills before damage, oldest first: January and February in full, then
  // 200,000 for March. The other 800,000 stays open on that bill, and the 300,000 of damage
  // becomes a receivable due on the last day. Together they are the 1,100,000 above.
  expect(bills.map((id) => billOf(app, id).paid)).toEqual([1_000_000, 1_000_000, 200_000])
  expect(
    app.db.select('SELECT customer_id, amount, paid_amount, due_date FROM receivables'),
  ).toEqual([{ customer_id: customerId, amount: 300_000, paid_amount: 0, due_date: '2026-03-31' }])
  expect(moneyOf(app, customerId).credit).toBe(0)
  expect(findRow(app.db, 'kos_units', unitId)?.status).toBe('PERBAIKAN')
})

test.each([
  ['the only lease: it pays what is owed, damage too, and the rest goes back', false, 270_000, 0],
  ['another lease: it stays for the rent there', true, 0, 720_000],
])('free credit with %s', (_, hasOther, refund, kept) => {
  const { leaseId, customerId, bills } = tenant({}, { deposit: 0 })
  pay(app, { invoiceIds: bills, amountIdr: 3_000_000 })
  const store = app.app.store()
  // This money is tied to no lease, and there is no deposit. The bills are paid, so only the
  // damage can draw on it: 720,000 - 450,000 = 270,000.
  postCustomerCredit(store, { customerId, amount: 720_000, kind: 'TOPUP', note: 'Kelebihan bayar' })
  if (hasOther) {
    const other = addRoom(app, { code: 'B2' })
    addBilledLease(app, other, { start_on: '2026-03-01', number: 'KS0002' })
    // The helper gave the second lease a customer of its own. With this change one person rents
    // both rooms, and then the balance is left alone: the damage isn't taken from it, nothing is
    // refunded and all 720,000 stays.
    updateRow(app.db, 'kos_leases', { customer_id: customerId }, "number = 'KS0002'", [])
  }
  save(leaseId, { manual: [{ label: 'Lemari', amount: 450_000, reason: 'Pecah' }] })
  expect(finish(leaseId)).toBe(refund)
  expect(moneyOf(app, customerId).credit).toBe(kept)
})

test.each([
  ['part of it', 400_000, 100_000, 0],
  ['more than all of it, on two phones', 550_000, 0, -50_000],
])('a deposit that paid sales does not keep the lease open: %s', (_, spent, refund, credit) => {
  const { leaseId, customerId, bills } = tenant()
  pay(app, { invoiceIds: bills, amountIdr: 3_000_000 })
  // Deposit and spending share one balance per customer, so a purchase written as a negative row
  // can use up deposit money without naming the lease.
  const { id, created_at } = newRow()
  const sale = { customer_id: customerId, amount: -spent, kind: 'PAYMENT', at: created_at }
  insertRow(app.db, 'customer_credits', { id, created_at, ...sale })
  save(leaseId)
  // The deposit is still shown in full, and the spending appears as a line of its own. With
  // 400,000 spent, 100,000 can go back; with 550,000 spent the refund stops at 0 and does not turn
  // negative.
  expect(app.core.moveOuts.page(leaseId, nothing)).toMatchObject({
    held: 'Rp500.000',
    lines: [{ label: 'Sudah dipakai untuk belanja' }],
    refundIdr: refund,
  })
  expect(finish(leaseId)).toBe(refund)
  // The 50,000 spent beyond the deposit stays as a negative balance of the customer, yet the lease
  // no longer holds any deposit and can close.
  expect(moneyOf(app, customerId).credit).toBe(credit)
  expect(depositHeld(app.db, leaseId)).toBe(0)
})

test('booking money and the rule it is kept by', () => {
  const { leaseId, customerId, bills } = tenant()
  pay(app, { invoiceIds: bills.slice(0, 2), amountIdr: 2_000_000 })
  pay(app, { invoiceIds: bills.slice(2), amountIdr: 600_000 })
  // The reference ties the money to this lease, which sets it apart from free credit of the same
  // customer.
  const held = {
    refType: 'kos_booking',
    refId: leaseId,
    kind: 'DEPOSIT',
    note: 'Tanda jadi',
  } as const
  postCustomerCredit(app.app.store(), { customerId, amount: 300_000, ...held })
  updateRow(app.db, 'kos_leases', { booking_rule: 'POTONG_SEWA' }, 'id = ?', [leaseId])
  save(leaseId)
  finish(leaseId)
  // March has 400,000 open. The booking money pays 300,000 of it as SALDO and the deposit only the
  // last 100,000, so 400,000 of the 500,000 goes back. Sorting by method downwards puts SALDO
  // first, whatever order the rows were written in.
  const payments = app.db.select(
    "SELECT method, amount_idr FROM bill_payments WHERE method IN ('SALDO', 'DEPOSIT') ORDER BY method DESC",
  )
  expect(payments).toEqual([
    { method: 'SALDO', amount_idr: 300_000 },
    { method: 'DEPOSIT', amount_idr: 100_000 },
  ])
  expect(moveOutOf(leaseId)).toMatchObject({ refund_idr: 400_000, status: 'SELESAI' })
  expect(moneyOf(app, customerId).credit).toBe(0)
})

test('the late fee runs to the day of moving out, at most to today', () => {
  const late = { late: { mode: 'PER_DAY', amount_idr: 1000 }, grace_days: 0 }
  const { leaseId, bills } = tenant(late, { deposit: 5_000_000, leaves: '2026-03-11' })
  payInFull(app, bills.slice(0, 2))
  const [, , march] = bills as [string, string, string]
  const owedOn = (moment: string) => {
    setMoment(moment)
    return compute(leaseId).openBills.find(({ invoiceId }) => invoiceId === march)?.amountIdr
  }
  // Five days after 1 March cost 5 × 1000. On 20 April fifty days have passed, but the count stops
  // at the last day, 11 March, so ten are charged.
  expect(owedOn('2026-03-06T03:00:00Z')).toBe(1_005_000)
  expect(owedOn('2026-04-20T03:00:00Z')).toBe(1_010_000)
  // Part of it was paid after the tenant had left, with a fee up to that day.
  pay(app, { invoiceIds: [march], amountIdr: 500_000 })
  // The bill itself still counts up to 20 April, 50 days. The settlement keeps to ten days and
  // takes off what was paid: 1,010,000 - 500,000 = 510,000.
  expect(billOf(app, march).total).toBe(1_050_000)
  expect(owedOn('2026-04-21T03:00:00Z')).toBe(510_000)
  save(leaseId)
  finish(leaseId)
  expect(billOf(app, march)).toEqual({ status: 'PAID', total: 1_010_000, paid: 1_010_000 })
  // Nothing is added for the days until the settlement when the fee is reduced later.
  waiveLateFee(app.app.store(), march, 4000, 'Sakit')
  // Of the fee of 10,000 fixed by the settlement 6000 remains. Paid goes down along with the
  // total, so the bill stays PAID.
  expect(billOf(app, march)).toEqual({ status: 'PAID', total: 1_006_000, paid: 1_006_000 })
})

test('a bill that was never sent costs no late fee', () => {
  const late = { late: { mode: 'PER_DAY', amount_idr: 1000 }, grace_days: 0 }
  const { leaseId } = addBilledLease(app, unitId, { start_on: '2026-01-01' }, late)
  addLeaseDeposit(app.app.store(), leaseId, 5_000_000)
  setMoment('2026-03-31T03:00:00Z')
  app.core.leases.giveNotice(leaseId, '2026-03-31')
  save(leaseId)
  // No bill was issued, so the settlement charges the three months itself: 5,000,000 - 3,000,000.
  // A fee per day would show up here as a smaller refund.
  expect(finish(leaseId)).toBe(2_000_000)
})

test('a bill paid with a fee from after the last day gives back what was too much', () => {
  const late = { late: { mode: 'PER_DAY', amount_idr: 10_000 }, grace_days: 0 }
  const { leaseId, customerId, bills } = tenant(late, { leaves: '2026-03-11' })
  setMoment('2026-03-31T03:00:00Z')
  payInFull(app, bills.slice(0, 2))
  const before = moneyOf(app, customerId)
  // On 31 March the fee has run for 30 days, so the bill stands at 1,300,000 and this payment
  // covers only part. Counted to 11 March it is 1,100,000, which turns an open bill into one with
  // 150,000 too much on it.
  pay(app, { invoiceIds: bills.slice(2), amountIdr: 1_250_000 })
  expect(billOf(app, bills[2]!)).toMatchObject({ status: 'PART', total: 1_300_000 })
  save(leaseId)
  expect(compute(leaseId).totals.lines).toMatchObject([{ kind: 'CREDIT', amount: 150_000 }])
  // The balance read before the payment contains the deposit, so the refund is the deposit and the
  // 150,000 together.
  expect(finish(leaseId)).toBe(before.credit + 150_000)
  expect(billOf(app, bills[2]!)).toMatchObject({ status: 'PAID', total: 1_100_000 })
  expect(moneyOf(app, customerId).credit).toBe(0)
  setMoment('2026-04-02T03:00:00Z')
  // The reduction starts from the 1,100,000 that the settlement fixed, not from the 1,300,000 the
  // bill showed earlier.
  waiveLateFee(app.app.store(), bills[2]!, 30_000, 'Sakit')
  expect(billOf(app, bills[2]!).total).toBe(1_070_000)
})

// The numbers are what was paid for March, the refund, and the amount of the single line. Only the
// guest's 75,000 is owed. Unpaid, it comes out of the deposit: 500,000 - 75,000 = 425,000. With
// 500,000 paid, 425,000 is too much and joins the deposit: 925,000. Paid in full, the whole rent
// joins it: 1,500,000.
test.each([
  ['sent only', 0, 425_000, 'Tagihan A1-2603 tanpa sewa sesudah 28 Feb', 75_000],
  ['paid in part', 500_000, 925_000, 'Kelebihan tagihan A1-2603 (sewa sesudah 28 Feb)', 425_000],
  ['paid', 1_075_000, 1_500_000, 'Kelebihan tagihan A1-2603 (sewa sesudah 28 Feb)', 1_000_000],
])(
  'rent for the month after the last day is not owed, its guests are: bill %s',
  (_, paid, refund, label, amount) => {
    const lease = addBilledLease(app, unitId, { start_on: '2026-01-01' })
    const { leaseId, scheduleId, customerId } = lease
    addLeaseDeposit(app.app.store(), leaseId, 500_000)
    const guest = { lease_id: leaseId, unit_id: unitId, number: 'T-1', guest_name: 'Budi' }
    const stay = { from_on: '2026-02-10', to_on: '2026-02-12', nights: 2, amount_idr: 75_000 }
    insertRow(app.db, 'kos_guest_stays', { ...newRow(), ...guest, ...stay })
    setMoment('2026-02-25T03:00:00Z')
    // The March bill exists before the notice is given, and it carries the guest of February on
    // top of the rent.
    const [january, february, march] = issueBills(app, scheduleId) as [string, string, string]
    for (const id of [january, february]) pay(app, { invoiceIds: [id] })
    expect(billOf(app, march).total).toBe(1_075_000)
    if (paid) pay(app, { invoiceIds: [march], amountIdr: paid })
    setMoment('2026-02-28T03:00:00Z')
    app.core.leases.giveNotice(leaseId, '2026-02-28')
    save(leaseId)
    expect(app.core.moveOuts.page(leaseId, nothing)).toMatchObject({
      notOwedText: 'Sewa dan biaya bulanan sesudah 28 Feb tidak ditagih: Rp1.000.000.',
      held: 'Rp500.000',
      creditText: null,
    })
    expect(compute(leaseId).totals.lines).toMatchObject([{ label, amount }])
    expect(finish(leaseId)).toBe(refund)
    // In all three cases the bill shrinks to the guest's part and closes, so no rent stays open on
    // it.
    expect(billOf(app, march)).toEqual({ status: 'PAID', total: 75_000, paid: 75_000 })
    expect(moneyOf(app, customerId).credit).toBe(0)
  },
)

test('what two phones took for one bill goes back', () => {
  const { leaseId, bills } = tenant()
  pay(app, { invoiceIds: bills, amountIdr: 3_000_000 })
  const [payment] = app.db.select<Row<'bill_payments'>>(
    'SELECT * FROM bill_payments WHERE invoice_id = ?',
    [bills[2]!],
  )
  // A copy of the March payment under another id and number acts as the one from the second phone.
  // The bill of 1,000,000 then has 2,000,000 on it, and the surplus goes back with the deposit of
  // 500,000.
  insertRow(app.db, 'bill_payments', {
    ...payment!,
    ...newRow(),
    number: 'KWT-H2-1',
    sale_id: null,
  })
  const overpaid = { kind: 'CREDIT', label: 'Kelebihan tagihan A1-2603', amount: 1_000_000 }
  expect(compute(leaseId).totals.lines).toMatchObject([overpaid])
  save(leaseId)
  expect(finish(leaseId)).toBe(1_500_000)
})

test('a bill that was paid gives back what others used after the last day', () => {
  const terms = { electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1000, fixed_idr: 5000 } }
  const lease = addBilledLease(app, unitId, { start_on: '2026-01-01' }, terms)
  const { leaseId, scheduleId, customerId } = lease
  addReading(app.app, unitId, '2026-01-01', 100)
  addReading(app.app, unitId, '2026-02-01', 180, { period: '2026-02' })
  addReading(app.app, unitId, '2026-03-03', 260, { period: '2026-03' })
  setMoment('2026-03-05T03:00:00Z')
  const bills = issueBills(app, scheduleId)
  // January is rent alone. February and March each add 80 kWh at 1000 and the fixed 5000, so
  // 1,000,000 + 1,085,000 + 1,085,000 is paid.
  pay(app, { invoiceIds: bills, amountIdr: 3_170_000 })
  app.core.leases.giveNotice(leaseId, '2026-02-28')
  // The closing value lies below the 260 that the March bill was made with. Up to 250 there are 70
  // kWh, which with the fixed 5000 leaves 75,000 owed. The other 10 kWh go back with the rent:
  // 1,010,000. There is no deposit here, so that is the whole refund.
  addReading(app.app, unitId, '2026-02-28', 250, { context: 'KELUAR', lease_id: leaseId })
  save(leaseId)
  expect(app.core.moveOuts.page(leaseId, nothing)).toMatchObject({
    notOwedText:
      'Sewa dan biaya bulanan sesudah 28 Feb tidak ditagih: Rp1.000.000. Pemakaian listrik sesudah 28 Feb tidak ditagih: Rp10.000.',
  })
  const label = 'Kelebihan tagihan A1-2603 (sewa dan listrik sesudah 28 Feb)'
  expect(compute(leaseId).totals.lines).toMatchObject([{ label, amount: 1_010_000 }])
  expect(finish(leaseId)).toBe(1_010_000)
  expect(billOf(app, bills[2]!)).toEqual({ status: 'PAID', total: 75_000, paid: 75_000 })
  expect(moneyOf(app, customerId).credit).toBe(0)
})

test('a lease of a month costs a month, also where bills are due on the first', () => {
  changeSetting(app.db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 1 })
  const input = newLease(unitId, { startOn: '2026-02-15', periodMonths: 1, monthlyIdr: 1_500_000 })
  const { leaseId } = createLease(app.app.store(), input)
  const payBills = (id: string) => {
    const bills = issueBills(app, findRow(app.db, 'kos_leases', id)!.schedule_id!)
    const paid = bills.map((bill) => billOf(app, bill).total)
    for (const [index, bill] of bills.entries()) {
      pay(app, { invoiceIds: [bill], amountIdr: paid[index]! })
    }
    return paid
  }
  setMoment('2026-03-14T03:00:00Z')
  // Bills due on the first split the lease by calendar month: February from the 15th is 14 of 28
  // days, half the rent, while March is billed in full.
  expect(payBills(leaseId)).toEqual([750_000, 1_500_000])
  const leaveOn = (id: string, day: string) => {
    app.core.leases.giveNotice(id, day)
    save(id)
    return compute(id).totals.refundIdr
  }
  // After 14 March 17 of 31 days are left over: 1,500,000 × 17 / 31, rounded to whole rupiah.
  expect(leaveOn(leaseId, '2026-03-14')).toBe(822_581)
  // Whoever stays has paid for these days, and gets back those after the next end.
  app.core.leases.takeNoticeBack(leaseId)
  const next = validateRenewal(app.app.store(), leaseId, { months: 1, depositTopUpIdr: 0 })
  setMoment('2026-04-14T03:00:00Z')
  expect(payBills(next.leaseId)).toEqual([1_500_000])
  // April has 30 days, 16 of them after the 14th: 1,500,000 × 16 / 30. The renewed lease issues
  // only the April bill, because March was already billed under the lease before it.
  expect(leaveOn(next.leaseId, '2026-04-14')).toBe(800_000)
  expect(finish(next.leaseId)).toBe(800_000)
})

test('a lease of a month costs no more where its bills were never sent', () => {
  changeSetting(app.db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 1 })
  const month = { startOn: '2026-02-15', periodMonths: 1, monthlyIdr: 1_500_000 }
  const { leaseId } = createLease(app.app.store(), newLease(unitId, { ...month, depositIdr: 2e6 }))
  addLeaseDeposit(app.app.store(), leaseId, 2_000_000)
  setMoment('2026-03-14T03:00:00Z')
  app.core.leases.giveNotice(leaseId, '2026-03-14')
  save(leaseId)
  // The same days are charged as with bills: half of February and 14 days of March, 677,419. That
  // leaves 572,581 of the deposit.
  expect(finish(leaseId)).toBe(2_000_000 - 750_000 - (1_500_000 - 822_581))
})

test('a settlement looks back over renewals', () => {
  const terms = { electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1000, fixed_idr: 5000 } }
  const first = addBilledLease(
    app,
    unitId,
    { start_on: '2026-01-01', end_on: '2026-02-28', number: 'KS0001' },
    terms,
  )
  addReading(app.app, unitId, '2026-01-01', 100)
  addReading(app.app, unitId, '2026-02-01', 180, { period: '2026-02' })
  setMoment('2026-02-20T03:00:00Z')
  const [january, february] = issueBills(app, first.scheduleId) as [string, string]
  const second = addBilledLease(
    app,
    unitId,
    { start_on: '2026-03-01', prev_lease_id: first.leaseId, number: 'KS0002' },
    terms,
  )
  // The helper makes a new customer for each lease, while a renewal continues with the same one,
  // so the second lease is handed to the first customer.
  updateRow(app.db, 'kos_leases', { customer_id: first.customerId }, 'id = ?', [second.leaseId])
  const guest = { lease_id: first.leaseId, unit_id: unitId, number: 'T-1', guest_name: 'Budi' }
  const stay = { from_on: '2026-02-25', to_on: '2026-02-27', nights: 2, amount_idr: 60_000 }
  insertRow(app.db, 'kos_guest_stays', { ...newRow(), ...guest, ...stay })
  setMoment('2026-03-01T03:00:00Z')
  app.core.leases.giveNotice(second.leaseId, '2026-03-01')
  addReading(app.app, unitId, '2026-03-01', 250, { context: 'KELUAR' })
  app.core.moveOuts.start(second.leaseId)

  const { openBills, totals, warnings } = compute(second.leaseId)
  expect(openBills.map(({ invoiceId }) => invoiceId).slice(0, 2)).toEqual([january, february])
  // The closing value ends the March bill, and the settlement doesn't charge the use again.
  expect(warnings).toEqual([])
  expect(totals.lines.map(({ kind }) => kind)).toEqual(['BILL', 'BILL', 'BILL'])
  // In order: January, February with 80 kWh and the fixed 5000, the March rent, 70 kWh up to the
  // closing value with the fixed 5000, and the guest from the first lease. The March rent counts
  // in full although the tenant leaves on the 1st. All of it fits in three bill lines, and without
  // a deposit all of it is left owing.
  expect(totals.leftIdr).toBe(1_000_000 + 1_085_000 + 1_000_000 + 75_000 + 60_000)
  save(second.leaseId)
  finish(second.leaseId)
  // Only the second lease was finished by id; the one it renewed has to close along with it.
  expect(findRow(app.db, 'kos_leases', first.leaseId)?.status).toBe('SELESAI')
})

test('who leaves on the last day of a month pays their share of its gas at once', () => {
  const { leaseId } = tenant()
  const { facilities } = app.core
  const [gas = ''] = facilities.add(['GAS'], findRow(app.db, 'kos_units', unitId)!.location_id!)
  facilities.changeSettings(gas, { costRule: 'PATUNGAN' })
  facilities.record(gas, { event: 'BUY', priceIdr: 60_000 })
  const share = { label: 'Iuran gas bersama Mar', amount: 60_000 }
  const shares = () => compute(leaseId).totals.lines.filter(({ code }) => code === 'GAS_SHARE')
  // Read first while the last day of March is still running and then on 1 April. The share must be
  // there both times, once, and the same. The whole price falls to this tenant.
  expect(shares()).toMatchObject([share])
  setMoment('2026-04-01T03:00:00Z')
  expect(shares()).toMatchObject([share])
})

test('guests are charged and parking is given back that no later bill will carry', () => {
  const parking = { code: 'parkir', label: 'Parkir motor', amount_idr: 310_000, per: 'ITEM' }
  const fees = [{ ...parking, label: 'Parkir motor (B 1)' }]
  const { leaseId, customerId, bills } = tenant({ fees })
  // Each of the three bills holds 1,000,000 of rent and 310,000 for parking.
  pay(app, { invoiceIds: bills, amountIdr: 3_930_000 })
  const { location_id } = findRow(app.db, 'kos_units', unitId)!
  const byDays = { needs_plate: 1, prorate: 'PRORATA' }
  insertRow(app.db, 'kos_fee_catalog', { ...newRow(), location_id, ...parking, ...byDays })
  // Parking was paid for all of March but ends on the 11th, so 20 of 31 days go back: 310,000 × 20
  // / 31 = 200,000.
  const vehicle = { fee_code: 'parkir', plate: 'B 1', from_on: '2026-01-01', to_on: '2026-03-11' }
  insertRow(app.db, 'kos_lease_vehicles', { ...newRow(), lease_id: leaseId, ...vehicle })
  const guest = { lease_id: leaseId, unit_id: unitId, number: 'T-1', guest_name: 'Budi' }
  const stay = { from_on: '2026-03-20', to_on: '2026-03-22', nights: 2, amount_idr: 60_000 }
  insertRow(app.db, 'kos_guest_stays', { ...newRow(), ...guest, ...stay })
  save(leaseId)
  // Checked with toEqual, so no other line or field may appear. The stay ends on the day the guest
  // leaves: the 20th to the 22nd is two nights, and the label closes with the 21st.
  expect(compute(leaseId).totals.lines).toEqual([
    {
      kind: 'CREDIT',
      code: 'CORRECTION',
      label: 'Parkir motor berhenti, kembali 20 hari (B 1)',
      amount: 200_000,
    },
    {
      kind: 'USAGE',
      code: 'GUEST',
      label: 'Tamu menginap: Budi, 2 malam (20 sampai 21 Mar)',
      amount: 60_000,
    },
  ])
  // What the tenant gets back stands without a minus sign, and its line comes right before the
  // guest.
  expect(app.core.moveOuts.summary(leaseId).text).toContain('(B 1): Rp200.000\nTamu menginap')
  // 500,000 deposit + 200,000 parking - 60,000 for the guest.
  expect(finish(leaseId)).toBe(640_000)
  expect(moneyOf(app, customerId).credit).toBe(0)
  expect(
    app.db.select("SELECT name_snapshot, total FROM sale_items WHERE note LIKE 'Tamu%'"),
  ).toEqual([{ name_snapshot: 'Tamu menginap', total: 60_000 }])
})

test('nobody is settled before their last day, but for who has not moved in', () => {
  const { leaseId } = tenant({}, { leaves: '2026-04-10' })
  save(leaseId)
  const warning =
    'Penghuni masih tinggal sampai 10 Apr 2026. Tunggu sampai hari itu, atau ubah tanggal keluar di halaman kontrak.'
  const settlement = () => app.core.moveOuts.page(leaseId, nothing)
  // The page switches the action off, and the call refuses by itself too, leaving the lease in
  // AKAN_KELUAR. Saving is allowed before the last day; only finishing has to wait.
  expect(settlement()).toMatchObject({ warnings: [warning], actions: { canFinish: false } })
  expect(() => finish(leaseId)).toThrow(warning)
  expect(findRow(app.db, 'kos_leases', leaseId)?.status).toBe('AKAN_KELUAR')
  setMoment('2026-04-10T03:00:00Z')
  save(leaseId)
  finish(leaseId)

  // The clock stands at 10 April and this lease starts on 1 May, so its first day is the earliest
  // last day that is offered. Even with notice for 31 May it can be finished at once, since nobody
  // lives there yet.
  const next = addBilledLease(app, unitId, { start_on: '2026-05-01', number: 'KS0002' }).leaseId
  expect(app.core.leases.page(next).leaving?.lastDay).toBe('2026-05-01')
  app.core.leases.giveNotice(next, '2026-05-31')
  save(next)
  finish(next)
  expect(findRow(app.db, 'kos_leases', next)?.status).toBe('SELESAI')
})

test('use is charged only while the room paid by its meter', () => {
  const metered = { electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1000 } }
  const { leaseId, scheduleId } = tenant(metered, { leaves: '2026-03-31' })
  expect(compute(leaseId).warnings).toContain('Isi angka meteran listrik saat keluar (cek keluar)')
  const read = (day: string, kwh: number, context: string) =>
    addReading(app.app, unitId, day, kwh, { context })
  read('2026-01-01', 100, 'MASUK')
  read('2026-02-10', 150, 'GANTI_CARA')
  // The readings cut the stay into three: metered from 100 to 150, TERMASUK from 10 February,
  // metered again from 400. The 250 kWh in between must not be charged.
  read('2026-03-10', 400, 'GANTI_CARA')
  // Starts from the earliest terms and changes only the mode, so the price of 1000 per kWh stays
  // the same through every change.
  const change = (effective_on: string, mode: string) => {
    const { terms_json } = app.db.selectOne<{ terms_json: string }>(
      'SELECT terms_json FROM bill_schedule_terms WHERE schedule_id = ? ORDER BY at LIMIT 1',
      [scheduleId],
    )!
    const terms = JSON.parse(terms_json)
    terms.electricity.mode = mode
    const row = newRow()
    insertRow(app.db, 'bill_schedule_terms', {
      ...row,
      schedule_id: scheduleId,
      effective_on,
      at: `${effective_on}T09:00:00.000Z`,
      terms_json: JSON.stringify(terms),
    })
  }
  change('2026-02-10', 'TERMASUK')
  change('2026-03-10', 'SUBMETER')
  read('2026-03-31', 390, 'KELUAR')
  expect(compute(leaseId).warnings).toContain(
    'Angka meteran listrik saat keluar lebih kecil dari sebelumnya',
  )
  // A second closing value for the same day replaces the 390, which was below the 400 before it.
  // What is charged is 50 kWh and 20 kWh, each as its own line.
  read('2026-03-31', 420, 'KELUAR')
  const usage = compute(leaseId).totals.lines.filter(({ kind }) => kind === 'USAGE')
  expect(usage.map(({ label, amount }) => [label, amount])).toEqual([
    ['Listrik 100 → 150, 50 kWh (sampai 10 Feb, ganti cara)', 50_000],
    ['Listrik 400 → 420, 20 kWh (sampai keluar)', 20_000],
  ])
})

test('a saved settlement is sent and agreed as long as nothing changes', async () => {
  const { leaseId, bills } = tenant()
  expect(() => finish(leaseId)).toThrow('Simpan hitung keluar dulu')
  const manual = [
    { label: 'AC', amount: 50_000, reason: 'Rusak' },
    { label: 'Gratis', amount: 0, reason: 'Ya begitu' },
  ]
  // This hash tells which saved state a page was opened with. The save helper passes none and
  // isn't held to it; saveOld passes one and is refused as soon as something else has been saved.
  const { savedHash } = app.core.moveOuts.start(leaseId)
  const id = save(leaseId, { manual })
  // A page that was opened before would give the money for the AC back.
  const saveOld = (hash: string) => app.core.moveOuts.save(leaseId, nothing, 'CASH', hash)
  expect(() => saveOld(savedHash)).toThrow('Rincian sudah diubah di HP lain')
  // Rejected lines are counted from one: "Gratis" is the second and falls out because its amount
  // is 0. It still belongs to what was saved, so the hash changes when it is removed although the
  // settlement stays equal.
  expect(activityLog(app, { action: 'KOS_MOVE_OUT_SAVE' })).toMatchObject([
    { after: { damage: 50_000, rejected: ['manual:2'] } },
  ])
  // Also where what was typed since comes to the same settlement.
  const { savedHash: withGratis } = app.core.moveOuts.start(leaseId)
  save(leaseId, { manual: manual.slice(0, 1) })
  expect(() => saveOld(withGratis)).toThrow('Rincian sudah diubah di HP lain')
  save(leaseId, { manual })
  const text = () => app.core.moveOuts.summary(leaseId).text
  expect(text()).toContain('Deposit dipegang: Rp500.000\nTagihan ')
  // 3,000,000 of bills and 50,000 for the AC, less the deposit of 500,000.
  expect(text()).toContain('AC: -Rp50.000\nMasih kurang: Rp2.550.000')
  // Asking for the text sends nothing.
  expect(moveOutOf(leaseId)).toMatchObject({ status: 'DRAFT', sent_at: null })
  app.core.moveOuts.markSent(leaseId)
  expect(moveOutOf(leaseId).status).toBe('DIKIRIM')
  // Saving the same figures again must not undo the sending: the page still says it was sent and
  // waits for an answer.
  save(leaseId, { manual })
  expect(app.core.moveOuts.page(leaseId, { ...nothing, manual })).toMatchObject({
    answer: 'Dikirim, belum dijawab',
    actions: { isSaved: true, canFinish: true },
  })

  // Late in the evening of the house it is still yesterday elsewhere.
  setMoment('2026-03-31T17:30:00Z')
  // atob returns a string with one character per byte, and agree takes the image as bytes, so each
  // character is turned into its code.
  const png = Uint8Array.from(
    atob(
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    ),
    (char) => char.charCodeAt(0),
  )
  await expect(app.core.moveOuts.agree(leaseId, png, ' ')).rejects.toThrow('Ketik nama penghuni')
  const agreement = await app.core.moveOuts.agree(leaseId, png, 'Sari')
  expect(
    app.db.selectOne('SELECT owner_type, kind FROM kos_photos WHERE owner_id = ?', [agreement]),
  ).toEqual({ owner_type: 'SIGNATURE', kind: 'HITUNG_KELUAR' })
  const agreed = app.core.moveOuts.page(leaseId, { ...nothing, manual })
  // At 17:30 UTC it is 00:30 on 1 April in the house. A date cut from the stored UTC time would
  // say 31 March.
  expect(agreed.answer).toBe('Sari: setuju 1 Apr 2026')

  // Paying January changes the open bills, so the saved settlement no longer fits and finishing is
  // refused. Saving again keeps the row but takes it back to DRAFT without a sending time, because
  // the tenant agreed to other figures.
  pay(app, { invoiceIds: bills.slice(0, 1) })
  expect(() => finish(leaseId)).toThrow('Rincian berubah sejak disimpan')
  const changed = app.core.moveOuts.page(leaseId, { ...nothing, manual })
  expect(changed.actions).toEqual({ isSaved: false, hasChanged: true, canFinish: false })
  expect(save(leaseId, { manual })).toBe(id)
  expect(moveOutOf(leaseId)).toMatchObject({ status: 'DRAFT', sent_at: null })

  // After the notice is withdrawn and given again, saving must bring back the same row with
  // deleted_at empty and not add a second settlement for the lease.
  app.core.leases.takeNoticeBack(leaseId)
  app.core.leases.giveNotice(leaseId, '2026-04-01')
  save(leaseId)
  expect(moveOutOf(leaseId)).toMatchObject({ id, status: 'DRAFT', deleted_at: null })
})

test('another phone, where the rows of the check came in another order, makes the same hash', () => {
  const { leaseId } = tenant()
  const checkId = app.core.inspections.start('KELUAR', leaseId)
  // A check that was started but not finished gives a warning, yet the settlement can still be
  // computed, damage rows included.
  expect(compute(leaseId).warnings).toEqual(['Selesaikan cek keluar dulu'])
  const { rows } = app.core.inspections.page(checkId)
  for (const { id, code } of rows.slice(0, 3)) {
    const damage = { condition: 'RUSAK_BARU', note: 'Penyok', deduct_idr: 10_000 + code.length }
    updateRow(app.db, 'kos_inspection_items', { ...damage, photo_ids_json: '["x"]' }, 'id = ?', [
      id,
    ])
  }
  const hash = settlementHash(compute(leaseId))
  expect(compute(leaseId).totals.lines.filter(({ kind }) => kind === 'DAMAGE')).toHaveLength(3)
  // Takes all rows in reverse and puts them back with the same ids and contents, so only the order
  // in the table differs. A hash built in the order rows are read would change here, and a saved
  // settlement would look altered on another phone.
  const items = app.db.select<Row<'kos_inspection_items'>>(
    'SELECT * FROM kos_inspection_items ORDER BY rowid DESC',
  )
  app.db.execute('DELETE FROM kos_inspection_items')
  for (const item of items) insertRow(app.db, 'kos_inspection_items', item)
  expect(settlementHash(compute(leaseId))).toBe(hash)
})

test('pictures of the room and of identity cards get their day of removal, also without a check at move-out', () => {
  const { leaseId, customerId } = tenant({}, { leaves: '2026-03-31' })
  // Only the check at moving in exists, so the removal day of its pictures can't depend on one at
  // moving out.
  const checkId = app.core.inspections.start('MASUK', leaseId)
  const [item] = app.core.inspections.page(checkId).rows
  const photo = { ...newRow(), owner_type: 'INSPECTION_ITEM', owner_id: item!.id, kind: 'MASUK' }
  insertRow(app.db, 'kos_photos', { ...photo, taken_at: photo.created_at })
  const card = { ...newRow(), captured_at: photo.created_at }
  insertRow(app.db, 'kos_identity_docs', { ...card, customer_id: customerId })
  save(leaseId)
  updateRow(app.db, 'kos_leases', { move_out_on: '2026-03-31' }, 'id = ?', [leaseId])
  finish(leaseId)
  // 17:00 UTC on 30 March is midnight at the start of 31 March 2027 in the house, one year after
  // the last day. Identity cards are kept for six months.
  expect(findRow(app.db, 'kos_photos', photo.id)?.purge_at).toBe('2027-03-30T17:00:00.000Z')
  // September has no 31st: the first day after it.
  expect(app.db.selectOne('SELECT purge_at FROM kos_identity_docs')).toEqual({
    purge_at: '2026-10-01',
  })
})

test.each([
  ['terms without a price', "bill_schedule_terms SET terms_json = '{}'"],
  ['terms that are none', "bill_schedule_terms SET terms_json = 'rusak'"],
  [
    'no price for three months',
    `bill_schedule_terms SET terms_json =
       json_remove(json_set(terms_json, '$.rent.period_months', 3), '$.rent.period_price_idr')`,
  ],
  ['no first day', "bill_schedules SET start_on = 'rusak'"],
])('a tenant whose bills have %s is told of none and leaves all the same', (_name, damage) => {
  const { leaseId } = addBilledLease(app, unitId, { start_on: '2026-01-01' })
  addLeaseDeposit(app.app.store(), leaseId, 500_000)
  expect(app.core.leases.page(leaseId).billsProblem).toBeUndefined()
  // Each table entry completes this UPDATE, which has no WHERE and so hits every row. It runs
  // before any bill is issued, so nothing is open and the full 500,000 goes back at the end.
  app.db.execute(`UPDATE ${damage}`)
  setMoment('2026-03-31T03:00:00Z')
  expect(app.core.leases.page(leaseId).billsProblem).toMatch('Tagihan tidak dibuat')
  app.core.leases.giveNotice(leaseId, '2026-03-31')
  app.core.moveOuts.start(leaseId)
  // The trouble with the bills is told on the lease page; on the settlement it must not become a
  // warning.
  expect(app.core.moveOuts.page(leaseId, nothing).warnings).toEqual([])
  save(leaseId)
  expect(finish(leaseId)).toBe(500_000)
  expect(findRow(app.db, 'kos_leases', leaseId)?.status).toBe('SELESAI')
})

test('a settlement names what is paid at the desk, and waits for none of it', () => {
  const { leaseId, customerId } = tenant()
  const stay = { lease_id: leaseId, unit_id: unitId, pay_mode: 'LANGSUNG', amount_idr: 50_000 }
  const guest = { ...newRow(), ...stay, number: 'T-1', guest_name: 'Budi' }
  insertRow(app.db, 'kos_guest_stays', { ...guest, from_on: '2026-03-03', to_on: '2026-03-04' })
  const parcel = { unit_id: unitId, cod_idr: 75_000, cod_mode: 'LANGSUNG' }
  const location_id = findRow(app.db, 'kos_units', unitId)!.location_id
  const add = (number: string, changes: object) =>
    insertRow(app.db, 'kos_packages', { ...newRow(), location_id, ...parcel, number, ...changes })
  // Only P-1 may be listed: P-2 has been picked up, P-3 belongs to another customer, and P-4 has a
  // different cod_mode.
  add('P-1', { customer_id: customerId })
  add('P-2', { customer_id: customerId, status: 'DIAMBIL' })
  add('P-3', { customer_id: 'next-tenant' })
  add('P-4', { customer_id: customerId, cod_mode: 'HUBUNGI' })
  save(leaseId)
  const { leftBehind, warnings } = app.core.moveOuts.page(leaseId, nothing)
  expect(leftBehind.map(({ text }) => text)).toEqual([
    'Paket P-1 masih di sini. Talangan COD Rp75.000 belum kembali.',
    'Tamu Budi (3 Mar) belum membayar Rp50.000.',
  ])
  // What is left behind is told apart from warnings, so neither the 75,000 nor the 50,000 holds up
  // finishing.
  expect(warnings).toEqual([])
  expect(() => finish(leaseId)).not.toThrow()
})
