/*
 * Plays out cases where one phone records a notice or a settlement for a lease while the other
 * renews it, and checks what both agree on once they have met. Each test acts on the phones
 * separately, moves the clock between the acts, lets the phones meet and then compares both. The
 * order of the acts is what is tested: a renewal made after the notice cancels it, unless another
 * customer has signed for the room. The lease in room 102 runs from 8 March to 7 April, so its
 * renewal would begin on 8 April.
 */
import { afterEach, expect, test } from 'vitest'
import { pay, setMoment } from '../../../test/bills'
import { newLease } from '../../../test/leases'
import { noon, twoPhones, wakeOn } from '../../../test/rent'
import { addRoom } from '../../../test/rooms'
import { ownerPin, type TestApp } from '../../../test/store'
import { refreshes, runPasses } from '../../app/passes'
import { setAppClock } from '../../db/clock'
import { changeSetting } from '../../store/settings'
import type { JsonObject } from '../../values/json'
import { readMoveOutChoices } from '../move-out/move-out-choices'

// The clock belongs to the whole app, so a date left set would carry over into the next test.
afterEach(() => setAppClock(undefined))

const nothing = readMoveOutChoices({})

/**
 * The three calls build on each other: the move-out is started, its choices are saved, and only
 * then is it finished. What finish returns is summed below as the rupiah paid back.
 */
async function leave({ core }: TestApp, leaseId: string) {
  core.moveOuts.start(leaseId)
  core.moveOuts.save(leaseId, nothing, 'CASH')
  const finish = { refundMethod: 'CASH', roomAfter: 'KOSONG', pin: ownerPin } as const
  return core.moveOuts.finish(leaseId, finish)
}

/** Somebody who moved into room 102 for a month from the 8th of March, and paid for it. */
async function roomLetForAMonth(settings?: JsonObject) {
  // The settings are changed before the lease is created, so its first bill already follows them.
  // The phones meet at the end because the second one needs the lease in order to renew it.
  const phones = await twoPhones()
  const { first, meet } = phones
  if (settings) changeSetting(first.db, 'kos', settings)
  const unitId = addRoom(first, { code: '102' })
  const { leaseId, firstInvoiceId } = first.core.leases.create(
    newLease(unitId, { startOn: '2026-03-08', periodMonths: 1 }),
  )
  pay(first, { invoiceIds: [firstInvoiceId!] })
  await meet()
  return { ...phones, unitId, leaseId }
}

test.each([
  ['gives notice of', false],
  ['settles', true],
])(
  'who leaves on one phone owes no renewal: it %s the lease that another one renews',
  async (_, isSettled) => {
    const { first, second, meet, both, march } = await twoPhones()
    pay(first, { invoiceIds: [march] })
    const { leaseId, firstInvoiceId } = first.core.leases.create(
      newLease(addRoom(first, { code: '102' }), {
        startOn: '2026-03-08',
        periodMonths: 1,
        depositIdr: 500_000,
        depositPaidIdr: 500_000,
      }),
    )
    pay(first, { invoiceIds: [firstInvoiceId!] })
    await meet()
    // The renewal is entered first and the notice after it, so the notice stands. The renewal then
    // takes over 7 April as its leaving day, which is before its own start.
    setMoment(noon('2026-04-06'))
    second.core.leases.renew(leaseId, { months: 3, depositTopUpIdr: 0 })
    first.core.leases.giveNotice(leaseId, '2026-04-07')
    wakeOn('2026-04-07', first, second)
    const refunds = isSettled ? [await leave(first, leaseId)] : []
    await meet()
    wakeOn('2026-04-10', first, second)
    await meet()
    both(({ core }) => core.bills.payers().filter(({ title }) => title.startsWith('102')), [])
    const ended = first.core.kosHome.view().house!.endedLeases
    // From 7 to 10 April makes the 3 days, and just one entry may ask to be settled, even where a
    // settlement was already made on the 7th.
    expect(ended.map(({ details }) => details)).toEqual(['Keluar 3 hari lalu, belum dihitung'])
    refunds.push(await leave(first, ended[0]!.id))
    await meet()
    // With one settlement or two, the deposit goes back exactly once.
    expect(refunds.reduce((sum, idr) => sum + idr)).toBe(500_000)
    both(({ core }) => core.kosHome.view().house!.endedLeases, [])
  },
)

test('who changes her mind and renews on another phone stays, and pays for each month', async () => {
  const rules = { dueRule: 'FIXED_DAY', fixedDay: 1 }
  const { first, second, meet, both, unitId, leaseId } = await roomLetForAMonth(rules)
  setMoment(noon('2026-03-28'))
  first.core.leases.giveNotice(leaseId, '2026-03-31')
  setMoment(noon('2026-03-29'))
  second.core.leases.renew(leaseId, { months: 1, depositTopUpIdr: 0 })
  // That changes the lease, too, but nobody has given notice anew.
  setMoment(noon('2026-03-30'))
  second.core.contracts.recordAgreement(leaseId, 'Sari')
  await meet()
  both(({ core }) => core.rooms.detail(unitId).statusText, 'Terisi')
  // The days fall after 1 April, after the old lease's last day and after 1 May. Each phone runs
  // its passes before they meet, so both may plan the same bill, and it must still count once.
  for (const day of ['2026-04-02', '2026-04-09', '2026-05-02']) {
    setMoment(noon(day))
    for (const { app } of [first, second]) await runPasses(app, refreshes)
    await meet()
  }
  // Searching by room takes in the old lease and its renewal, so a month billed by both would
  // appear twice.
  const months = `SELECT i.period FROM bill_invoices i JOIN kos_leases l ON l.schedule_id = i.schedule_id
    WHERE l.unit_id = ? AND i.deleted_at IS NULL ORDER BY i.period`
  both(
    ({ db }) => db.select<{ period: string }>(months, [unitId]).map(({ period }) => period),
    ['2026-03', '2026-04', '2026-05'],
  )
  const renewal = 'SELECT status, move_out_on AS leavesOn FROM kos_leases WHERE prev_lease_id = ?'
  both(({ db }) => db.select(renewal, [leaseId]), [{ status: 'AKTIF', leavesOn: null }])
})

test('who was renewed elsewhere leaves after all where somebody else has signed for the room', async () => {
  const { first, second, meet, both, unitId, leaseId } = await roomLetForAMonth()
  setMoment(noon('2026-03-28'))
  first.core.leases.giveNotice(leaseId, '2026-04-07')
  // Budi starts on 8 April, after the leaving day of the 7th. That outweighs the renewal, though
  // it is a day younger than the notice.
  const next = { name: 'Budi', phone: '0899', startOn: '2026-04-08' }
  first.core.leases.create(newLease(unitId, next))
  setMoment(noon('2026-03-29'))
  second.core.leases.renew(leaseId, { months: 1, depositTopUpIdr: 0 })
  await meet()
  const renewal = 'SELECT move_out_on AS leavesOn FROM kos_leases WHERE prev_lease_id = ?'
  both(({ db }) => db.select(renewal, [leaseId]), [{ leavesOn: '2026-04-07' }])
})
