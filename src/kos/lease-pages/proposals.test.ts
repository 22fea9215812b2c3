/*
 * Plays tenancies from moving in to moving out under a clock set by hand, and checks that whoever
 * accepts what the app proposes is not charged for a month that begins as they leave. moveIn and
 * moveOut act for a user who types as little as possible: the proposed last day goes straight into
 * the notice, so a wrong proposal shows up in the refund. The clock is moved between the steps,
 * because both bills and proposals depend on the day. The last test reads the proposed day itself
 * and stops before any notice.
 */
import { afterEach, expect, test } from 'vitest'
import { billOf, issueBills, moneyOf, pay, payInFull, setMoment } from '../../../test/bills'
import { receiveRequest } from '../../../test/cloud/tenants'
import { noon } from '../../../test/rent'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import { type Day, laterDay } from '../../values/days'
import type { NewLeaseOrigin } from '../leases/new-lease-form'
import { validateMoveOutFinish } from '../move-out/finish-move-out'
import { saveKosSettings } from '../settings/kos-settings'
import { leaseInput, type TypedLease, usualLease } from './screens/new-lease/typed-lease'

// Gives the clock back, so that no test begins on the day where the one before it stopped.
afterEach(() => setAppClock(undefined))

/** Nobody changes more than they have to. */
function moveIn({ core }: TestApp, unitId: string, typed: Partial<TypedLease>) {
  const from: NewLeaseOrigin = { unitId, bookingId: null, prospectId: null }
  const { values, room } = core.leases.newForm(from)
  // Later spreads win: the usual answers give way to what the form proposes, and that to the name
  // and phone, and last to what the test types.
  const form = { ...usualLease, ...values, name: 'Rina', phone: '0812345678', ...typed }
  return core.leases.create(leaseInput(form, room!, from)).leaseId
}

function moveOut({ app, core }: TestApp, leaseId: string) {
  // The proposed day is passed on unseen, which is what makes the refund a check of the proposal.
  core.leases.giveNotice(leaseId, core.leases.page(leaseId).leaving!.lastDay)
  const { choices, refundMethod } = core.moveOuts.start(leaseId)
  core.moveOuts.save(leaseId, choices, refundMethod)
  // The result is the sum that the tests compare with the deposit.
  return validateMoveOutFinish(app.store(), leaseId, { refundMethod, roomAfter: 'KOSONG' })
}

/**
 * With a fixed day the month begins on one date for all tenants. Null leaves it to the day each of
 * them came, taken from the list below.
 */
const settings: [string, Parameters<typeof saveKosSettings>[1], monthBegins: Day | null][] = [
  ['by the day of moving in', {}, null],
  ['on the 1st', { dueRule: 'FIXED_DAY', fixedDay: 1 }, '2027-03-01'],
  ['on the 10th', { dueRule: 'FIXED_DAY', fixedDay: 10 }, '2027-03-10'],
  [
    'on the 10th, and days are counted',
    { dueRule: 'FIXED_DAY', fixedDay: 10, prorateIn: true, prorateOut: true },
    '2027-03-10',
  ],
]
/**
 * The last one came on 25 January but was only noted on 1 February, so that lease starts in the
 * past.
 */
const comings: [cameOn: Day, notedOn: Day, monthBegins: Day][] = [
  ['2027-01-02', '2027-01-02', '2027-03-02'],
  ['2027-01-10', '2027-01-10', '2027-03-10'],
  ['2027-01-25', '2027-02-01', '2027-03-25'],
]

// Four rules by three arrivals make twelve cases. Whoever came on 25 January leaves on 10 March
// under the rule of the 10th, but on 25 March where the month follows the day of moving in.
test.each(
  settings.flatMap(([rent, rules, fixed]) =>
    comings.map(([cameOn, notedOn, own]) => ({
      rent,
      rules,
      cameOn,
      notedOn,
      leaves: fixed ?? own,
    })),
  ),
)(
  'all pay $rent: who comes on $cameOn pays from then on, and leaves on $leaves without another month',
  async ({ rules, cameOn, notedOn, leaves }) => {
    setMoment(noon('2026-10-01'))
    const house = await testStore()
    saveKosSettings(house.app.store(), rules)
    const unitId = addRoom(house, { code: '101' })
    setMoment(noon(notedOn))
    const [monthlyIdr, depositIdr] = [1_000_000, 500_000]
    const deposit = { monthlyIdr, depositIdr, depositPaidIdr: depositIdr }
    const leaseId = moveIn(house, unitId, { startOn: cameOn, ...deposit })
    const { schedule_id, customer_id } = findRow(house.db, 'kos_leases', leaseId)!
    // No rent has been paid yet, so the cash is the deposit and nothing else.
    expect(moneyOf(house, customer_id)).toMatchObject({ cash: depositIdr, held: depositIdr })

    // This is the awkward day: the bill for the month that begins today is already out when the
    // tenant goes.
    setMoment(noon(leaves))
    const bills = issueBills(house, schedule_id!).map(
      (id) => findRow(house.db, 'bill_invoices', id)!,
    )
    expect(bills[0]!.period_from).toBe(cameOn)
    expect(bills.at(-1)!.period_from).toBe(leaves)
    // Every bill but the last is paid, and none before the lease was noted: what fell due on 25
    // January is paid on 1 February.
    for (const { id, due_on } of bills.slice(0, -1)) {
      setMoment(noon(laterDay(due_on, notedOn)))
      payInFull(house, [id])
    }
    // Paying moved the clock to the due days, so it has to come back to the day of leaving.
    setMoment(noon(leaves))
    expect(moveOut(house, leaseId)).toBe(depositIdr)
    expect(billOf(house, bills.at(-1)!.id)).toMatchObject({ total: 0, paid: 0 })
  },
)

test.each([
  ['2027-02-10', false],
  // They said so themselves, and the owner notes it a day late.
  ['2027-02-11', true],
])(
  'who leaves as a month begins and pays only what they used owes no rent, noted on %s',
  async (notedOn, isAnnounced) => {
    setMoment(noon('2026-10-01'))
    const house = await testStore()
    const unitId = addRoom(house, { code: '101' })
    setMoment(noon('2027-01-10'))
    const deposit = { monthlyIdr: 1_000_000, depositIdr: 500_000, depositPaidIdr: 500_000 }
    const leaseId = moveIn(house, unitId, { startOn: '2027-01-10', ...deposit })
    const { schedule_id } = findRow(house.db, 'kos_leases', leaseId)!
    payInFull(house, issueBills(house, schedule_id!))
    setMoment(noon('2027-02-10'))
    const [, february] = issueBills(house, schedule_id!)
    // A fee is neither rent nor discount, so it counts as use: 1,085,000 less 1,000,000 rent
    // leaves 85,000. Paying just that does not count as having paid for the new month, and the
    // proposal is 9 February.
    const use = { invoiceId: february!, kind: 'FEE', label: 'Listrik Januari', amountIdr: 85_000 }
    house.core.payments.addInvoiceLine(use)
    pay(house, { invoiceIds: [february!], amountIdr: 85_000 })
    // A day late no bill begins today, so only the tenant's own message leads back to the 10th,
    // and from there to the 9th.
    if (isAnnounced) receiveRequest(house, { leaseId }, 'KELUAR', { date: '2027-02-10' })
    setMoment(noon(notedOn))
    expect(moveOut(house, leaseId)).toBe(500_000)
  },
)

test('the day that a tenant wrote on their page is proposed, unless they have paid for later', async () => {
  setMoment(noon('2026-10-01'))
  const house = await testStore()
  const unitId = addRoom(house, { code: '101' })
  setMoment(noon('2027-01-10'))
  const leaseId = moveIn(house, unitId, { startOn: '2027-01-10', monthlyIdr: 1_000_000 })
  // A function, because the page has to be read anew after every change of clock or request.
  const lastDay = () => house.core.leases.page(leaseId).leaving!.lastDay
  expect(lastDay()).toBe('2027-01-10')
  receiveRequest(house, { leaseId }, 'KELUAR', { date: '2027-02-03' })
  // No month begins on 3 February, so the day stands as it was written.
  expect(lastDay()).toBe('2027-02-03')
  // As a month begins, which is still weeks ahead.
  setMoment(noon('2027-01-11'))
  receiveRequest(house, { leaseId }, 'KELUAR', { date: '2027-02-10' })
  expect(lastDay()).toBe('2027-02-09')
  setMoment(noon('2027-02-12'))
  // This pays the month from 10 February too. Its paid sum is now more than its use, so the
  // announced day no longer counts and today is proposed.
  payInFull(house, issueBills(house, findRow(house.db, 'kos_leases', leaseId)!.schedule_id!))
  // Weeks later they are still there.
  expect(lastDay()).toBe('2027-02-12')
})
