/*
 * Checks that rent for the time after a tenant's last day is not owed, even where a second phone
 * planned, sent or took it before hearing of the settlement. Mostly one phone settles while the
 * other still works on the April bill; then the two meet, wake on a later day and must agree. Two
 * cases also call takeBackBillsAfterLeaving directly, to reach states that this course does not
 * give. Dates matter throughout, as a bill counts only if its period begins after the last day.
 */
import { afterEach, expect, test } from 'vitest'
import { billOf, issueBills, moneyOf, pay, payInFull, setMoment } from '../../../test/bills'
import { newLease } from '../../../test/leases'
import { billFor, noon, twoPhones, wakeOn } from '../../../test/rent'
import { addRoom } from '../../../test/rooms'
import { ownerPin, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { findRow } from '../../db/rows'
import { changeSetting } from '../../store/settings'
import { readMoveOutChoices } from '../move-out/move-out-choices'
import { takeBackBillsAfterLeaving } from './bills-after-leaving'

// The clock outlives a single test, so a date left in it would carry into the next one.
afterEach(() => setAppClock(undefined))

const nothing = { count: 0, totalOwed: 'Belum bayar Rp0', ready: 0, reminders: 0, tooMuch: [] }

function asked({ core }: TestApp) {
  const { unpaid, ready, reminders, twicePaid } = core.kosHome.view().house!.money!
  const tooMuch = twicePaid.map(({ details }) => details)
  return { count: unpaid.count, totalOwed: unpaid.title, ready, reminders, tooMuch }
}

/**
 * Takes the three steps in order: takeBackBillsAfterLeaving looks for a finished row in
 * kos_moveouts, and notice alone leaves none.
 */
async function settle({ core }: TestApp, leaseId: string) {
  core.moveOuts.start(leaseId)
  core.moveOuts.save(leaseId, readMoveOutChoices({}), 'CASH')
  const finish = { refundMethod: 'CASH', roomAfter: 'KOSONG', pin: ownerPin } as const
  await core.moveOuts.finish(leaseId, finish)
}

// A planned bill is dropped whole, while one that went out gets a correction line. Where 1,000,000
// was paid, the total falls to 0 and the home reports that sum as paid too much.
test.each([
  ['planned', () => {}, []],
  ['sent', ({ core }: TestApp, bill: string) => core.payments.issueInvoices([bill]), []],
  [
    'took money for',
    (phone: TestApp, bill: string) => pay(phone, { invoiceIds: [bill] }),
    ['Tagihan 101-2604 dibayar lebih Rp1.000.000.'],
  ],
])(
  'nobody owes the rent that one phone %s after another one settled the lease',
  async (_, work, tooMuch) => {
    const { first, second, meet, both, leaseId, scheduleId, march } = await twoPhones()
    pay(first, { invoiceIds: [march] })
    await meet()
    first.core.leases.giveNotice(leaseId, '2026-04-09')
    wakeOn('2026-04-09', first, second)
    await settle(first, leaseId)
    // The phones have not met since the notice, so the second one still bills a running lease.
    work(second, billFor(second, scheduleId, '2026-04'))
    await meet()
    wakeOn('2026-04-20', first, second)
    both(asked, { ...nothing, tooMuch })
    both(({ core }) => core.bills.payers(), [])
  },
)

test('a last day that was mistyped takes nothing off bills, as nobody has settled anything', async () => {
  setMoment(noon('2026-03-10'))
  const house = await testStore()
  const { core, db } = house
  changeSetting(db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 1 })
  const lease = newLease(addRoom(house), { startOn: '2026-03-10', periodMonths: 1 })
  const { leaseId } = core.leases.create(lease)
  setMoment(noon('2026-04-01'))
  const [, april] = issueBills(house, findRow(db, 'kos_leases', leaseId)!.schedule_id!)
  payInFull(house, [april!])
  core.leases.renew(leaseId, { months: 1, depositTopUpIdr: 0 })
  const renewal = db.selectOne<{ id: string }>(
    'SELECT id FROM kos_leases WHERE prev_lease_id = ?',
    [leaseId],
  )!
  setMoment(noon('2026-04-12'))
  issueBills(house, findRow(db, 'kos_leases', renewal.id)!.schedule_id!)
  // This day lies before the renewal begins, so it becomes the last day of the lease before it,
  // too.
  core.leases.giveNotice(renewal.id, '2026-03-30')
  takeBackBillsAfterLeaving(db, '2026-04-12')
  // April's bill now begins after the last day of a closed lease. It still stays paid in full,
  // because no move-out was finished for the lease or its renewal.
  expect(findRow(db, 'kos_leases', leaseId)).toMatchObject({
    status: 'SELESAI',
    move_out_on: '2026-03-30',
  })
  expect(billOf(house, april!)).toEqual({ status: 'PAID', total: 1_000_000, paid: 1_000_000 })
})

test('who leaves before their renewal begins owes no rent that another phone took for the month before it', async () => {
  const { first, second, meet, both } = await twoPhones()
  changeSetting(first.db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 1 })
  const lease = newLease(addRoom(first, { code: '102' }), {
    startOn: '2026-03-08',
    periodMonths: 1,
  })
  const { leaseId, firstInvoiceId } = first.core.leases.create(lease)
  pay(first, { invoiceIds: [firstInvoiceId!] })
  setMoment(noon('2026-03-29'))
  first.core.leases.renew(leaseId, { months: 1, depositTopUpIdr: 0 })
  await meet()
  const renewal = first.db.selectOne<{ id: string }>(
    'SELECT id FROM kos_leases WHERE prev_lease_id = ?',
    [leaseId],
  )!
  first.core.leases.giveNotice(renewal.id, '2026-03-31')
  setMoment(noon('2026-04-01'))
  // The move-out belongs to the renewal, but the April bill to the lease before it. The query has
  // to follow prev_lease_id onwards from that lease to find the settlement.
  await settle(first, renewal.id)
  const april = billFor(second, findRow(second.db, 'kos_leases', leaseId)!.schedule_id!, '2026-04')
  pay(second, { invoiceIds: [april] })
  await meet()
  wakeOn('2026-04-02', first, second)
  both((phone) => billOf(phone, april).total, 0)
})

test('a key that a tenant lost is paid, though the rent on its bill is not owed', async () => {
  const { first, second, meet, both, leaseId, scheduleId, march, customerId } = await twoPhones()
  pay(first, { invoiceIds: [march] })
  await meet()
  first.core.leases.giveNotice(leaseId, '2026-04-09')
  wakeOn('2026-04-09', first, second)
  await settle(first, leaseId)
  const april = billFor(second, scheduleId, '2026-04')
  second.core.payments.issueInvoices([april])
  const key = { invoiceId: april, kind: 'FEE', label: 'Kunci hilang', amountIdr: 150_000 }
  second.core.payments.addInvoiceLine(key)
  await meet()
  wakeOn('2026-04-20', first, second)
  // The correction takes off all but what people wrote: 1,150,000 less the 150,000 for the key is
  // 1,000,000, which leaves 150,000 to pay. Nothing was paid on this bill, so no credit may arise
  // either.
  both((phone) => [billOf(phone, april).total, moneyOf(phone, customerId).credit], [150_000, 0])
})

test('half of a settlement takes the rent off once', async () => {
  const { first, second, meet, both, leaseId, scheduleId, march } = await twoPhones()
  pay(first, { invoiceIds: [march] })
  wakeOn('2026-04-08', first, second)
  const april = billFor(first, scheduleId, '2026-04')
  first.core.payments.issueInvoices([april])
  await meet()
  first.core.leases.giveNotice(leaseId, '2026-04-09')
  wakeOn('2026-04-09', first, second)
  // This phone knows the April bill, so its own settlement already takes the rent off.
  await settle(first, leaseId)
  // The lines of the bill are on the next page of the news.
  for (const table of ['kos_leases', 'kos_moveouts'] as const) {
    for (const row of first.db.select(`SELECT * FROM ${table}`)) {
      const names = Object.keys(row as object)
      // An array in a template is joined with commas, so two columns give "(a,b)" and "(?,?)".
      // REPLACE is needed as the second phone already has the lease.
      second.db.execute(
        `INSERT OR REPLACE INTO ${table} (${names}) VALUES (${names.map(() => '?')})`,
        Object.values(row as object),
      )
    }
  }
  // Without the settlement's line here, this phone writes its own. Both must end up as one line
  // after the meeting, or the total would be -1,000,000 instead of 0.
  takeBackBillsAfterLeaving(second.db, '2026-04-09')
  await meet()
  both((phone) => billOf(phone, april).total, 0)
})
