/*
 * Checks how transfer proofs are listed, accepted and refused, and what that does to bills,
 * balances and the activity log. Most cases run on one phone with a tenant who has several bills
 * of 1,000,000. The last ones let two phones decide about the same proof before they sync, and
 * expect both to end with the same books and the same answer.
 */
import { expect, test } from 'vitest'
import { billOf, moneyOf, setMoment, tenantWithBills } from '../../../test/bills'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { receiveRequest } from '../../../test/cloud/tenants'
import { activityLog, addStaff, emptyApp, signInAs, type TestApp } from '../../../test/store'
import { findRow } from '../../db/rows'
import { joinStore } from '../../sync/membership/join-store'
import { switchSyncOn } from '../../sync/membership/switch-sync'
import { newsFollowedUp } from '../../sync/news-listeners'
import { runSync } from '../../sync/sync-run'
import { kosInvoiceById } from '../billing/kos-invoices'
import { jsonMapOrEmpty } from '../link-requests/link-requests'

type House = Awaited<ReturnType<typeof tenantWithBills>>

/**
 * Sends a proof for the first bill unless told otherwise; the changes are spread last so that they
 * win over the defaults.
 */
const send = (house: House, changes: Partial<{ invoiceId: string; amount: number }> = {}) =>
  receiveRequest(
    house,
    house,
    'BUKTI',
    { invoiceId: house.bills[0]!, amount: 1_000_000, ...changes },
    { typedName: 'Siti' },
  )

const toldBy = ({ db }: TestApp, id: string) =>
  jsonMapOrEmpty(findRow(db, 'kos_link_requests', id)!.payload_json)

test('what arrived in the bank pays the bill, once, and the proof is gone from the list', async () => {
  const house = await tenantWithBills()
  const { core, bills, customerId } = house
  // The fraction shows that the written amount is cut to whole rupiah: 1,050,000 is expected
  // below.
  const id = send(house, { amount: 1_050_000.7 })
  expect(core.links.proofs()).toMatchObject([
    { id, details: expect.stringMatching(/^Rp1\.050\.000 · tagihan 101-2601 · 27 Feb 2026/) },
  ])
  expect(core.links.proof(id)).toMatchObject({
    amountIdr: 1_050_000,
    open: 'Sisa tagihan Rp1.000.000',
    problem: null,
    fileIds: [],
  })
  // The checker's amount counts, not the tenant's 1,050,000. Of the 1,200,000 the first bill takes
  // 1,000,000, and the other 200,000 goes on to the second.
  const paid = core.links.acceptProof(id, 1_200_000)
  expect(paid).toMatchObject({ appliedIdr: 1_000_000, excessIdr: 200_000 })
  expect(() => core.links.acceptProof(id, 1_200_000)).toThrow('Bukti ini sudah diputuskan')
  expect(() => core.links.rejectProof(id, 'Belum masuk')).toThrow('Bukti ini sudah diputuskan')
  expect(billOf(house, bills[0]!)).toMatchObject({ status: 'PAID' })
  expect(billOf(house, bills[1]!)).toMatchObject({ status: 'PART', paid: 200_000 })
  // All of it is in the bank and none in the drawer. Nothing is left free, because the excess
  // already went into the next bill.
  expect(moneyOf(house, customerId)).toMatchObject({ bank: 1_200_000, free: 0, drawer: 0 })
  expect(toldBy(house, id)).toMatchObject({ decision: 'ACCEPTED', amount: 1_200_000 })
  expect([core.links.proofs(), core.links.proof(id)]).toEqual([[], null])
  expect(activityLog(house, { entityId: id })).toMatchObject([
    { action: 'KOS_PROOF_ACCEPT', after: { amount: 1_200_000, invoice: bills[0] } },
  ])
})

test('money counts from the day on which the tenant sent it, however late somebody looks', async () => {
  // A fine of 10,000 for each day and no days of grace, so every late day shows in the totals.
  const late = { late: { mode: 'PER_DAY', amount_idr: 10_000 }, grace_days: 0 }
  const house = await tenantWithBills(late)
  const [, february, march] = house.bills as [string, string, string]
  setMoment('2026-03-01T03:00:00Z')
  const inTime = send(house, { invoiceId: march })
  const fourWeeksLate = send(house, { invoiceId: february })
  // A week passes before anybody looks. Counted from today, the March bill would carry a fine by
  // now; counted from the day of sending, it is still 1,000,000.
  setMoment('2026-03-08T03:00:00Z')
  expect(house.core.links.proof(inTime)!.open).toBe('Sisa tagihan Rp1.000.000')
  house.core.links.acceptProof(inTime, 1_000_000)
  expect(billOf(house, march)).toEqual({ status: 'PAID', total: 1_000_000, paid: 1_000_000 })
  house.core.links.acceptProof(fourWeeksLate, 1_000_000)
  // Moved on once more to show that the fine has stopped growing. It stays at 28 days of 10,000,
  // which makes 1,280,000 in total and leaves 280,000 open after the payment.
  setMoment('2026-03-20T03:00:00Z')
  expect(billOf(house, february)).toEqual({ status: 'PART', total: 1_280_000, paid: 1_000_000 })
  expect(kosInvoiceById(house.app.store(), february)).toMatchObject({
    balanceIdr: 280_000,
    pendingLateFeeIdr: 0,
  })
})

test('a proof that is refused says why', async () => {
  const house = await tenantWithBills()
  const id = send(house)
  // Two characters between spaces are too short for a reason, and the proof still waits for the
  // proper refusal below.
  expect(() => house.core.links.rejectProof(id, ' x> ')).toThrow('Tulis alasan singkat')
  // Comes to 155 characters, more than the 120 that the tenant is shown. The request keeps the
  // shortened text and the activity log the whole one.
  const reason = 'Belum masuk. '.repeat(12).trim()
  house.core.links.rejectProof(id, reason)
  expect(toldBy(house, id)).toMatchObject({ decision: 'REJECTED', reason: reason.slice(0, 120) })
  expect(activityLog(house, { entityId: id })).toMatchObject([{ note: reason }])
  expect(billOf(house, house.bills[0]!)).toMatchObject({ status: 'ISSUED', paid: 0 })
})

test('money for which no bill is open is told and not lost: the proof waits', async () => {
  const house = await tenantWithBills()
  const { core, db, bills, customerId } = house
  const [paid, cancelled] = bills as [string, string]
  db.execute("UPDATE bill_invoices SET status = 'VOID' WHERE id = ?", [cancelled])
  // Pays the first bill in full, so that a second proof for it meets a bill without anything open.
  // The balances are noted only after this, as nothing further may change them.
  core.links.acceptProof(send(house), 1_000_000)
  const before = moneyOf(house, customerId)
  for (const [invoiceId, problem] of [
    [paid, 'Tagihan ini sudah lunas'],
    [cancelled, 'Tagihan ini sudah dibatalkan'],
    ['gone', 'Tagihan ini belum ada di HP ini'],
  ] as const) {
    const id = send(house, { invoiceId })
    expect(core.links.proof(id)!.problem).toContain(problem)
    // Advice to refuse is given for paid and cancelled bills, but not for one that isn't on this
    // phone, since that one may still arrive and be paid.
    expect(core.links.proof(id)!.problem?.includes('tolak')).toBe(invoiceId !== 'gone')
    expect(() => core.links.acceptProof(id, 1_000_000)).toThrow(problem)
    // A failed acceptance must not count as a decision, or the money would drop out of sight.
    expect(core.links.proof(id)).not.toBeNull()
  }
  // This bill is open, so it is the amount of 0 that gets refused.
  expect(() => core.links.acceptProof(send(house, { invoiceId: bills[2]! }), 0)).toThrow('Nominal')
  expect(moneyOf(house, customerId)).toEqual(before)
})

test('only the owner and managers check the bank account', async () => {
  const house = await tenantWithBills()
  const id = send(house)
  // A request of another kind can't be accepted as a proof, even by the owner, who is still signed
  // in here.
  const guest = receiveRequest(house, house, 'TAMU', { fromOn: '2026-03-01', toOn: '2026-03-02' })
  expect(() => house.core.links.acceptProof(guest, 1)).toThrow('Bukti transfer tidak ditemukan')
  const guard = addStaff(house, 'PETUGAS')
  // The guard's role gets permissions for other work, and these don't open the proofs: accepting,
  // refusing and listing are all refused.
  house.db.execute(`UPDATE roles SET permissions_json = '["services.operate","sales.checkout"]'
    WHERE system_role = 'PETUGAS'`)
  signInAs(house, guard)
  const refusal = 'Hanya Pemilik atau Pengelola yang mengecek bukti transfer'
  expect(() => house.core.links.acceptProof(id, 1_000_000)).toThrow(refusal)
  expect(() => house.core.links.rejectProof(id, 'Belum masuk')).toThrow(refusal)
  expect(() => house.core.links.proofs()).toThrow(refusal)
})

/**
 * The tables in which a payment leaves rows; a proof that was booked twice would show up in at
 * least one of them.
 */
const moneyTables = [
  ...['sales', 'sale_items', 'payments', 'account_transactions'],
  ...['customer_credits', 'bill_payments'],
]

/**
 * Sorted by id, so two phones compare as equal whatever the order in which their rows arrived.
 */
const bookedOn = ({ db }: TestApp) =>
  moneyTables.map((table) => db.select(`SELECT * FROM ${table} ORDER BY id`))

/** Both know of the proof; from then on neither hears of the other until they sync. */
async function twoPhones() {
  const { cloud, connect } = await cloudOfOwner()
  const one = await tenantWithBills({}, { network: cloud.network })
  const other = await emptyApp({ network: cloud.network })
  await connect(one)
  await connect(other)
  // Sent before sync is switched on, so the request is part of what the second phone receives when
  // it joins.
  const id = send(one)
  await switchSyncOn(one.app.store(), 'H1')
  await runSync(one.app)
  await joinStore(other.app, 'H2')
  signInAs(other, one.ownerId)
  const syncAll = async () => {
    // The phones take turns more than once, because what one of them makes out of the news has to
    // travel back to the other. Waiting for the follow-up makes sure that it is there before the
    // next turn.
    for (const phone of [one, other, one, other, one]) {
      await runSync(phone.app)
      await newsFollowedUp(phone.db)
    }
  }
  return { one, other, id, syncAll }
}

test('two phones that accept one proof book it once', async () => {
  const { one, other, id, syncAll } = await twoPhones()
  one.core.links.acceptProof(id, 1_200_000)
  // Counts the rows after a single acceptance and before any sync, as the measure for the books
  // once both have been merged.
  const alone = bookedOn(one).map((rows) => rows.length)
  setMoment('2026-02-27T03:05:00Z')
  other.core.links.acceptProof(id, 1_200_000)
  await syncAll()
  // Whole rows are compared here, ids included, so equal sums under different ids wouldn't do. The
  // next check adds that the second acceptance left no extra rows.
  expect(bookedOn(other)).toEqual(bookedOn(one))
  expect(bookedOn(one).map((rows) => rows.length)).toEqual(alone)
  for (const phone of [one, other]) {
    expect(billOf(phone, one.bills[0]!)).toMatchObject({ status: 'PAID', paid: 1_000_000 })
    expect(billOf(phone, one.bills[1]!)).toMatchObject({ status: 'PART', paid: 200_000 })
    expect(moneyOf(phone, one.customerId)).toMatchObject({ bank: 1_200_000, free: 0 })
  }
})

test.each([
  ['accepted first', 0],
  ['refused first', 1],
])('a proof %s on one phone and not on the other is paid, and says so', async (_, refusedAt) => {
  const { one, other, id, syncAll } = await twoPhones()
  const accept = () => one.core.links.acceptProof(id, 900_000)
  const refuse = () => other.core.links.rejectProof(id, 'Belum masuk')
  // With 0 the acceptance comes first, with 1 the refusal. Both orders must end the same way, so
  // it isn't simply the later decision that wins.
  const [first, second] = refusedAt ? [refuse, accept] : [accept, refuse]
  first()
  setMoment('2026-02-27T03:05:00Z')
  second()
  await syncAll()
  for (const phone of [one, other]) {
    expect(toldBy(phone, id)).toMatchObject({ decision: 'ACCEPTED', amount: 900_000 })
    // The reason belongs to the refusal that lost, and the tenant must not read it next to an
    // accepted payment.
    expect(toldBy(phone, id)).not.toHaveProperty('reason')
    // 900,000 of 1,000,000 was accepted, so the bill is paid in part on both phones.
    expect(billOf(phone, one.bills[0]!)).toMatchObject({ status: 'PART', paid: 900_000 })
  }
  expect(toldBy(one, id)).toEqual(toldBy(other, id))
})
