/*
 * Plays a tenant's money through a test house and reads back what bills, credit and receipts say.
 * Most scenarios start from aniWithCredit, which leaves the bills up to March paid, a chosen sum
 * free and an April bill of Rp1.000.000 ready but not issued. Issuing that bill, or noting money
 * on it, lets credit flow in without a further call, and cancelling a payment shows which part
 * flows back. The clock set by setMoment is shared state: bills are planned and payments dated by
 * it, so the order of those calls is part of each scenario.
 */
import { expect, test } from 'vitest'
import {
  billOf,
  issueBills,
  moneyOf,
  pay,
  payInFull,
  setMoment,
  tenantWithBills,
} from '../../../../test/bills'
import { cloudOfOwner } from '../../../../test/cloud/owner'
import { addBilledLease, newLease } from '../../../../test/leases'
import { addRoom } from '../../../../test/rooms'
import {
  addStaff,
  emptyApp,
  ownerPin,
  signInAs,
  type TestApp,
  testStore,
} from '../../../../test/store'
import type { Phone } from '../../../platform/phone'
import { openShifts } from '../../../pos/cash/open-shifts'
import { changeSetting } from '../../../store/settings'
import { joinStore } from '../../../sync/membership/join-store'
import { switchSyncOn } from '../../../sync/membership/switch-sync'
import { newsFollowedUp } from '../../../sync/news-listeners'
import { runSync } from '../../../sync/sync-run'
import { validateAndBook } from '../../leases/book-room'
import { createLease } from '../../leases/create-lease'
import { validateRenewal } from '../../leases/renew-lease'
import { refreshAllKosInvoices } from '../refresh-invoices'

/**
 * A fine of 10.000 for a day with no days of grace, so a bill that wrongly counts as late shows at
 * once in its total.
 */
const late = { late: { mode: 'PER_DAY', amount_idr: 10_000 }, grace_days: 0 }

/** The day on which the next bill is made. */
function planOn(house: TestApp, day: string) {
  setMoment(`${day}T03:00:00Z`)
  // The refresh hands errors to this callback. Throwing again makes a failed refresh fail the
  // test, which would otherwise go on without an April bill.
  refreshAllKosInvoices(house.app.store(), (error) => {
    throw error
  })
}

/** Ani owes nothing up to March, and has brought as much more. */
async function aniWithCredit(creditIdr: number, phone?: Partial<Phone>) {
  // The order matters: older bills are paid first, then the extra sum comes in February while
  // April has no bill yet, so it has nothing to pay and stays credit.
  const house = await tenantWithBills(late, phone)
  payInFull(house, house.bills)
  setMoment('2026-02-27T04:00:00Z')
  // The extra sum is noted on the March bill, which is already paid, hence isEarly. With a credit
  // of 0 nothing is noted and `early` is undefined, so callers that passed a sum assert it with
  // `!`.
  const [early] =
    creditIdr > 0
      ? pay(house, { invoiceIds: house.bills.slice(2), amountIdr: creditIdr, isEarly: true })
      : []
  planOn(house, '2026-03-28')
  // The cast only quiets the type checker. If planning made no ready bill for April, `april` would
  // be undefined and the tests would fail further on.
  const [april] = house.core.bills.list('2026-04').readyIds as [string]
  return { ...house, april, early }
}

const cancel = ({ core }: TestApp, paymentId: string) =>
  core.payments.cancelPayment({ paymentId, reason: 'Salah catat', pin: ownerPin })

// Credit of 1.000.000 meets a bill of 1.000.000, so issuing alone turns it to PAID and leaves 0
// free. The message then shows a total of Rp0 and no longer says where to pay.
test('what a tenant has with the house pays the bill as it goes out', async () => {
  const house = await aniWithCredit(1_000_000)
  const { core, db, april, customerId, ownerId } = house
  // Nobody needs a drawer for it.
  changeSetting(db, 'kos', { autoCash: false })
  // With drawers closed and autoCash off, a payment that needed a drawer would fail or open one.
  // The empty list of open shifts after issuing shows that credit moves no cash.
  db.execute("UPDATE shifts SET status = 'CLOSED'")
  core.payments.issueInvoice(april)
  expect(openShifts(db, ownerId)).toEqual([])
  expect(billOf(house, april)).toEqual({ status: 'PAID', total: 1_000_000, paid: 1_000_000 })
  expect(moneyOf(house, customerId)).toMatchObject({ free: 0, credit: 0 })
  const { text } = core.payments.invoiceWaText(april)
  expect(text).toContain('Sewa kamar: Rp1.000.000\nSudah dibayar: -Rp1.000.000\nTotal Rp0,')
  expect(text).not.toContain('Bayar ke')
  // Well past the due date of 1 April, so an unpaid bill would turn up in both lists.
  setMoment('2026-04-20T03:00:00Z')
  expect([core.bills.reminders(), core.bills.payers()]).toEqual([[], []])
})

// The lease takes over the booking through bookingLeaseId, and with it the 300.000 already paid:
// 1.000.000 - 300.000 leaves the Rp700.000 that the message asks for.
test('booking money cuts the first rent, and its bill asks for the rest', async () => {
  setMoment('2026-02-27T03:00:00Z')
  const house = await testStore()
  const unitId = addRoom(house)
  const guest = { customerId: null, name: 'Ani', phone: '081234567890', prospectId: null }
  const money = { amount: 300_000, method: 'CASH', bookedUntil: '2026-03-09', note: '' }
  const bookingLeaseId = validateAndBook(house.app.store(), { unitId, ...guest, ...money })
  const { leaseId } = createLease(
    house.app.store(),
    newLease(unitId, { startOn: '2026-03-01', bookingLeaseId }),
  )
  // A lease may have several bills. Ordering by period puts the first rent in front, which is the
  // one that the booking money cuts.
  const { id } = house.db.selectOne<{ id: string }>(
    `SELECT i.id FROM bill_invoices i JOIN kos_leases l ON l.schedule_id = i.schedule_id
     WHERE l.id = ? ORDER BY i.period`,
    [leaseId],
  )!
  house.core.payments.issueInvoices([id])
  expect(house.core.payments.invoiceWaText(id).text).toContain('Total Rp700.000')
})

// While the bill is only ready, the 500.000 of credit is shown beside the full 1.000.000 and not
// yet taken off. Noting 500.000 in cash brings both together: cash is applied in full, credit
// fills the other 500.000, and the bill is PAID.
test('cash for a bill that was not sent comes first, and credit pays the rest', async () => {
  const house = await aniWithCredit(500_000)
  const { core, april, customerId } = house
  expect(core.bills.payers()).toMatchObject([
    { details: '1 tagihan · Rp1.000.000 · saldo Rp500.000 · jatuh tempo 1 Apr 2026' },
  ])
  const results = pay(house, { invoiceIds: [april], amountIdr: 500_000 })
  // Half by credit and half in cash is nothing that was noted twice.
  expect(results).toMatchObject([{ appliedIdr: 500_000, status: 'PAID', maybeTwice: false }])
  // Both payments carry the same sum, so they are told apart by method. arrayContaining leaves
  // their order open.
  expect(core.bills.detail(april)).toMatchObject({
    payments: expect.arrayContaining(
      ['Tunai', 'Saldo'].map((method) => expect.objectContaining({ method })),
    ),
    twicePaid: undefined,
  })
  expect(moneyOf(house, customerId).free).toBe(0)
})

// April is paid from two early sums, 600.000 and 400.000. Cancelling the first leaves 400.000 on
// the bill, not 0, because only the part that lost its source is taken back.
test('cancelling what paid a later bill opens that again, as far as needed', async () => {
  const house = await aniWithCredit(600_000)
  const { core, april, bills, customerId, early } = house
  setMoment('2026-03-28T04:00:00Z')
  // Noted a month after the first sum, so the two stay distinct payments that can be cancelled one
  // by one.
  const [more] = pay(house, { invoiceIds: bills.slice(2), amountIdr: 400_000, isEarly: true })
  core.payments.issueInvoices([april])
  expect(billOf(house, april)).toMatchObject({ status: 'PAID' })
  expect(core.payments.cancelNotes(early!.paymentId)).toContainEqual(
    'Tagihan lain yang sudah dibayar dari kelebihannya jadi terbuka lagi.',
  )
  await cancel(house, early!.paymentId)
  expect(billOf(house, april)).toMatchObject({ status: 'PART', paid: 400_000 })
  expect(moneyOf(house, customerId).free).toBe(0)
  // Noted anew with its full sum, it pays that bill again.
  pay(house, { invoiceIds: [april], amountIdr: 600_000 })
  expect(billOf(house, april)).toMatchObject({ status: 'PAID', paid: 1_000_000 })
  // Now the 400.000 goes as well. What stays is the 600.000 in cash noted a moment ago on April
  // itself, and credit ends at 0, not below it.
  await cancel(house, more!.paymentId)
  expect(billOf(house, april)).toMatchObject({ status: 'PART', paid: 600_000 })
  expect(moneyOf(house, customerId).credit).toBe(0)
})

// Cancelling a payment by credit must not be undone at once by the rule that spends free credit.
// The 300.000 therefore stays free while the bill is open, until money is noted again.
test('a cancelled payment by credit leaves it free until the next payment', async () => {
  const house = await aniWithCredit(300_000)
  const { core, april } = house
  core.payments.issueInvoices([april])
  const [paid] = core.bills.detail(april).payments
  await cancel(house, paid!.id)
  expect(core.bills.detail(april).totals).toMatchObject({ paid: null, credit: 'Rp300.000' })
  setMoment('2026-03-28T04:00:00Z')
  const byHand = { invoiceIds: [april], method: 'SALDO' }
  // One rupiah more than the 300.000 that is free is refused.
  expect(() => pay(house, { ...byHand, amountIdr: 300_001 })).toThrow('Saldo bebas')
  // Only 100.000 is noted by hand, yet the bill ends at 300.000 paid: noting a payment sets the
  // rule going again, and it adds the other 200.000.
  pay(house, { ...byHand, amountIdr: 100_000 })
  expect(billOf(house, april)).toMatchObject({ status: 'PART', paid: 300_000 })
})

// Both phones issue April without syncing in between, so each pays it from the same 1.000.000.
// Once they have met, one payment is left on both, and credit is 0, not 1.000.000 below it.
test('two phones that send one bill pay it once', async () => {
  const { cloud, connect } = await cloudOfOwner()
  const one = await aniWithCredit(1_000_000, { network: cloud.network })
  // The second phone keeps the ids of the first, such as april and customerId, but has an app and
  // database of its own. It gets the data itself only when it joins the store.
  const other = { ...one, ...(await emptyApp({ network: cloud.network })) }
  for (const phone of [one, other]) await connect(phone)
  await switchSyncOn(one.app.store(), 'H1')
  await runSync(one.app)
  await joinStore(other.app, 'H2')
  signInAs(other, one.ownerId)
  one.core.payments.issueInvoices([one.april])
  setMoment('2026-03-28T04:00:00Z')
  other.core.payments.issueInvoices([one.april])
  // Two rounds are needed: in the first, `one` syncs before `other` has sent anything. Waiting for
  // newsFollowedUp lets the correction that follows from the news be made before the next phone's
  // turn.
  for (const phone of [one, other, one, other]) {
    await runSync(phone.app)
    await newsFollowedUp(phone.db)
  }
  for (const phone of [one, other]) {
    expect(billOf(phone, one.april)).toMatchObject({ status: 'PAID', paid: 1_000_000 })
    expect(phone.core.bills.detail(one.april).payments).toHaveLength(1)
    expect(moneyOf(phone, one.customerId).credit).toBe(0)
  }
})

// Follows one early rent from the list and the form to its receipt, through the issued April bill,
// and back out by a cancellation.
test('rent that comes early is credit for the next bill, with a receipt', async () => {
  const house = await aniWithCredit(0)
  const { core, customerId, april, ownerId, bills } = house
  // Sets the status of April directly, to reach states that otherwise need a meter reading or a
  // check by someone.
  const waits = (status: string) =>
    house.db.execute('UPDATE bill_invoices SET status = ? WHERE id = ?', [status, april])
  // It comes early where a meter has still to be read, or the bill to be checked.
  expect([core.bills.payers().length, core.bills.earlyPayers().length]).toEqual([1, 0])
  waits('WAITING_METER')
  const caretaker = addStaff(house, 'PETUGAS', { name: 'Pak Joko' })
  signInAs(house, caretaker)
  expect(core.bills.payers()).toEqual([])
  expect(core.bills.earlyPayers()).toMatchObject([
    {
      customerId,
      title: '101 · Sari Wijaya',
      details: 'Menunggu meteran · jatuh tempo 1 Apr 2026',
    },
  ])
  // There is no open bill to pay, so the form offers the paid March bill as the one on which to
  // note the early rent.
  const form = core.bills.payForm({ customerId })
  expect(form).toMatchObject({
    bills: [],
    early: { billId: bills[2], amountIdr: 1_000_000 },
    heldUpText: 'Menunggu meteran · jatuh tempo 1 Apr 2026',
  })
  expect(form.methods.map(({ code }) => code)).toEqual(['CASH'])
  const payment = { invoiceIds: [bills[2]!], amountIdr: 1_000_000, method: 'CASH' }
  const key = { idempotencyKey: 'layar-1' }
  // Without a word that it is for the next bill, another phone has paid this one.
  expect(() => core.payments.notePayment({ ...payment, ...key })).toThrow('sudah lunas')
  core.payments.notePayment({ ...payment, ...key, isEarly: true })
  const [stored] = core.payments.storeNotedPayment('layar-1')
  // Nothing is applied, as March needs nothing. The whole 1.000.000 is excess, and PAID is the
  // status of March, not of April.
  expect(stored).toMatchObject({ appliedIdr: 0, excessIdr: 1_000_000, status: 'PAID' })
  // Storing the same key once more gives back the stored payment and adds no second one. From then
  // on it can't be undone, only cancelled.
  expect(core.payments.storeNotedPayment('layar-1')).toEqual([stored])
  expect(core.payments.undoPayment('layar-1')).toBe(false)
  const { text } = core.payments.receiptWaText(stored!.paymentId)
  expect(text).toContain('Untuk tagihan berikutnya\nDibayar lebih awal (jadi saldo): Rp1.000.000')
  expect(text.split('KUITANSI')[1]).not.toMatch(/periode|Sisa tagihan/)
  expect(moneyOf(house, customerId)).toMatchObject({ drawer: 1_000_000, free: 1_000_000 })
  expect(core.bills.earlyPayers()).toMatchObject([
    { details: 'Menunggu meteran · jatuh tempo 1 Apr 2026 · saldo Rp1.000.000' },
  ])
  waits('DRAFT')
  // What has come for it is not asked for again.
  expect(core.bills.payers()).toEqual([])
  // As a draft the bill has a known sum, and the credit of 1.000.000 covers it. The tenant moves
  // from those who owe to the early list, marked "Lunas".
  expect(core.bills.earlyPayers()).toMatchObject([{ details: 'Lunas · saldo Rp1.000.000' }])
  signInAs(house, ownerId)
  core.payments.issueInvoices([april])
  expect(billOf(house, april)).toMatchObject({ status: 'PAID' })
  await cancel(house, stored!.paymentId)
  expect(billOf(house, april)).toMatchObject({ status: 'ISSUED' })
  // The cash was taken by the caretaker, so their drawer is looked at: it goes back from 1.000.000
  // to 0 although the owner did the cancelling.
  signInAs(house, caretaker)
  expect(moneyOf(house, customerId)).toMatchObject({ cash: expect.anything(), drawer: 0 })
})

// Three leases with February paid: 101 gets renewed, 102 just runs to its end date, and 103 is
// given notice. Only who may still get another bill belongs in the early list.
test('early rent is taken before and after a renewal, and not from who leaves before another bill', async () => {
  setMoment('2026-02-20T03:00:00Z')
  const house = await testStore()
  const { core, app } = house
  const lease = (code: string, end_on: string | null) => {
    const added = addBilledLease(house, addRoom(house, { code }), {
      start_on: '2026-02-01',
      end_on,
      number: code,
    })
    const bills = issueBills(house, added.scheduleId)
    payInFull(house, bills.slice(0, 1))
    return { ...added, bills }
  }
  const renewed = lease('101', '2026-02-28')
  lease('102', '2026-02-28')
  const leaving = lease('103', null)
  // An open-ended lease may already have its March bill. Left unpaid, it would make 103 an
  // ordinary payer instead of an early one.
  if (leaving.bills[1]) payInFull(house, [leaving.bills[1]])
  const listed = () => core.bills.earlyPayers().map(({ title }) => title.slice(0, 3))
  expect(listed()).toEqual(['101', '102', '103'])
  core.leases.giveNotice(leaving.leaseId, '2026-02-28')
  validateRenewal(app.store(), renewed.leaseId, { months: 1, depositTopUpIdr: 0 })
  // The bill of the new lease is there, and waits for the meter.
  expect(listed()).toEqual(['102'])
  // The draft of the renewed lease now waits for its meter, so 101 can only pay early and is
  // listed again.
  house.db.execute("UPDATE bill_invoices SET status = 'WAITING_METER' WHERE status = 'DRAFT'")
  expect(listed()).toEqual(['101', '102'])
})

// The payment of 1 March is cancelled ten days later. The bill still asks for 1.000.000, without
// 10.000 for each day since, so correcting a note costs the tenant nothing.
test('who paid in time is not fined when their payment is noted anew', async () => {
  const house = await tenantWithBills(late)
  payInFull(house, house.bills.slice(0, 2))
  const march = house.bills[2]!
  setMoment('2026-03-01T03:00:00Z')
  const [payment] = pay(house, { invoiceIds: [march] })
  setMoment('2026-03-11T03:00:00Z')
  await cancel(house, payment!.paymentId)
  const due = () => house.core.bills.payForm({ invoiceId: march }).bills[0]!.dueIdr
  expect(due()).toBe(1_000_000)
  pay(house, { invoiceIds: [march] })
  expect(billOf(house, march)).toEqual({ status: 'PAID', total: 1_000_000, paid: 1_000_000 })
})
