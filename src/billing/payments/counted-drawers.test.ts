/*
 * Checks from whose drawer cash goes when the owner cancels a payment that a caretaker noted.
 * While his shift is open it leaves his drawer; after he has handed over, it leaves hers, except
 * for what the count found missing. drawerOf tells what a person's open shifts should hold and
 * cashOf the cash on the books. Cash goes by who is signed in, so the order of the signInAs calls
 * matters. The last test does the same on two phones that act before they sync.
 */
import { expect, test } from 'vitest'
import { moneyOf, pay, setMoment, tenantWithBills } from '../../../test/bills'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { addStaff, emptyApp, ownerPin, signInAs, type TestApp } from '../../../test/store'
import type { Phone } from '../../platform/phone'
import { openShifts } from '../../pos/cash/open-shifts'
import { shiftSummary } from '../../pos/cash/shift-summary'
import { changeSetting } from '../../store/settings'
import { joinStore } from '../../sync/membership/join-store'
import { switchSyncOn } from '../../sync/membership/switch-sync'
import { newsFollowedUp } from '../../sync/news-listeners'
import { runSync } from '../../sync/sync-run'

/** Three bills of a tenant, and a caretaker who is at work; the owner cancels. */
async function houseOfPakJoko(phone?: Partial<Phone>) {
  const house = await tenantWithBills({}, phone)
  const caretaker = addStaff(house, 'PETUGAS', { name: 'Pak Joko' })
  signInAs(house, caretaker)
  return { ...house, caretaker }
}

/** Of all open shifts of a person; undefined: they have none. */
const drawerOf = ({ db }: TestApp, userId: string) =>
  openShifts(db, userId)
    .map((shift) => shiftSummary(db, shift).expectedCash)
    .reduce<number | undefined>((sum, cash) => (sum ?? 0) + cash, undefined)

const cashOf = (house: TestApp & { customerId: string }) => moneyOf(house, house.customerId).cash

const cancel = ({ core }: TestApp, paymentId: string) =>
  core.payments.cancelPayment({ paymentId, reason: 'Salah catat', pin: ownerPin })

function handOver({ core }: TestApp, countedCash: number) {
  // Whoever is signed in must have cash in hand: the shift to close is read from their own home
  // view.
  const { shiftId } = core.kosHome.view().house!.cashInHand!
  core.handover.handOverCash({ shiftId, countedCash, note: '' })
}

test.each([
  ['the wrong tenant', 1_000_000],
  ['a nought too many', 10_000_000],
])('cash noted wrongly, %s, leaves the drawer into which it was noted', async (_, typed) => {
  const house = await houseOfPakJoko()
  const { core, db, bills, caretaker, ownerId } = house
  // With this off the caretaker opens his shift himself and the owner is left without one.
  changeSetting(db, 'kos', { autoCash: false })
  core.cash.openShift(0)
  const [payment] = pay(house, { invoiceIds: bills.slice(0, 1), amountIdr: typed })
  signInAs(house, ownerId)
  // She keeps cash by shifts and has none open.
  const [note] = core.payments.cancelNotes(payment!.paymentId)
  expect(note).toContain('Uangnya keluar dari "Kas saya" Pak Joko.')
  await cancel(house, payment!.paymentId)
  // He is back at 0 whichever amount was typed. Hers is undefined, not 0: cancelling must not open
  // a shift for her.
  expect([drawerOf(house, caretaker), drawerOf(house, ownerId)]).toEqual([0, undefined])
  signInAs(house, caretaker)
  pay(house, { invoiceIds: bills.slice(1, 2) })
  expect([drawerOf(house, caretaker), cashOf(house)]).toEqual([1_000_000, 1_000_000])
})

test('what was missing at the count never came in', async () => {
  const house = await houseOfPakJoko()
  const { core, bills, ownerId } = house
  const [payment] = pay(house, { invoiceIds: bills.slice(0, 1), amountIdr: 10_000_000 })
  handOver(house, 1_000_000)
  signInAs(house, ownerId)
  const [note] = core.payments.cancelNotes(payment!.paymentId)
  expect(note).toContain('"Kas hari ini" Anda')
  await cancel(house, payment!.paymentId)
  // 10,000,000 was noted and 1,000,000 counted. Her drawer owes just what was counted, not the
  // 9,000,000 that was missing, and noting the payment anew brings it back to 0.
  expect([drawerOf(house, ownerId), cashOf(house)]).toEqual([-1_000_000, 0])
  pay(house, { invoiceIds: bills.slice(0, 1) })
  expect([drawerOf(house, ownerId), cashOf(house)]).toEqual([0, 1_000_000])
})

test('what was a transfer is not missing any more, and the rest still is', async () => {
  const house = await houseOfPakJoko()
  const { bills, customerId, ownerId } = house
  const payments = pay(house, { invoiceIds: bills.slice(0, 2), amountIdr: 2_000_000 })
  handOver(house, 950_000)
  signInAs(house, ownerId)
  // Of 2,000,000 noted, 1,050,000 was missing at the count. The cancelled 1,000,000 comes off
  // that, so her drawer stays at 0 and 50,000 is still missing.
  await cancel(house, payments[1]!.paymentId)
  pay(house, { invoiceIds: bills.slice(1, 2), method: 'TRANSFER' })
  expect(moneyOf(house, customerId)).toMatchObject({ cash: 950_000, bank: 1_000_000, drawer: 0 })
})

test('what was counted right is with who cancels it, until they note it anew', async () => {
  const house = await houseOfPakJoko()
  const { bills, ownerId } = house
  const [payment] = pay(house, { invoiceIds: bills.slice(0, 1) })
  handOver(house, 1_000_000)
  signInAs(house, ownerId)
  await cancel(house, payment!.paymentId)
  // Nothing was missing here, so the full 1,000,000 counts against her until it is noted again, be
  // it on another bill.
  expect([drawerOf(house, ownerId), cashOf(house)]).toEqual([-1_000_000, 0])
  pay(house, { invoiceIds: bills.slice(1, 2) })
  expect([drawerOf(house, ownerId), cashOf(house)]).toEqual([0, 1_000_000])
})

test.each([
  ['a bill', 'cancelled first', false],
  ['a bill', 'counted first', true],
  ['early rent', 'cancelled first', false],
  ['early rent', 'counted first', true],
])('cash for %s, %s, before the phones hear of each other', async (what, _, isCountedFirst) => {
  const { cloud, connect } = await cloudOfOwner()
  const his = await houseOfPakJoko({ network: cloud.network })
  // The order of the spreads matters: her own app and database replace his, while the ids of
  // bills, tenant and people stay, as they are the same on both phones once synced.
  const hers = { ...his, ...(await emptyApp({ network: cloud.network })) }
  const { bills, caretaker, ownerId } = his
  for (const phone of [his, hers]) await connect(phone)
  signInAs(his, ownerId)
  const isEarly = what === 'early rent'
  // With all three bills paid, the cash that follows can only be early rent. A transfer keeps this
  // out of the drawers and the cash that are checked.
  if (isEarly) pay(his, { invoiceIds: bills, amountIdr: 3_000_000, method: 'TRANSFER' })
  await switchSyncOn(his.app.store(), 'H1')
  signInAs(his, caretaker)
  const invoiceIds = isEarly ? bills.slice(2) : bills.slice(0, 1)
  const [payment] = pay(his, { invoiceIds, amountIdr: 10_000_000, isEarly })
  // The payment has to be in the cloud before she joins, since she cancels it on her own phone by
  // its id.
  await runSync(his.app)
  await joinStore(hers.app, 'H2')
  signInAs(hers, ownerId)

  const steps = [() => cancel(hers, payment!.paymentId), async () => handOver(his, 1_000_000)]
  // No sync runs between the two steps, so neither phone knows what the other did. The minute
  // between them fixes which came first.
  for (const [minute, step] of (isCountedFirst ? steps.toReversed() : steps).entries()) {
    setMoment(`2026-02-27T04:0${minute}:00Z`)
    await step()
  }
  // The phones take turns several times, because what one writes when it follows up news has to
  // reach the other as well.
  for (const phone of [his, hers, his, hers, his]) {
    await runSync(phone.app)
    await newsFollowedUp(phone.db)
  }
  for (const phone of [his, hers]) {
    const held = [drawerOf(phone, caretaker), drawerOf(phone, ownerId), cashOf(phone)]
    // Either order ends alike on both phones: his shift is closed, and her drawer owes the
    // 1,000,000 that was counted.
    expect(held).toEqual([undefined, -1_000_000, 0])
    const [counted] = phone.db.select<never>("SELECT * FROM shifts WHERE status = 'CLOSED'")
    // The closed shift still expects the 10,000,000 noted, even where the payment was cancelled a
    // minute before the count.
    expect(shiftSummary(phone.db, counted!).expectedCash).toBe(10_000_000)
  }
  pay(hers, { invoiceIds, isEarly })
  expect([drawerOf(hers, ownerId), cashOf(hers)]).toEqual([0, 1_000_000])
})
