/*
 * Checks that documents which came to one number on several phones end up with numbers of their
 * own, and that none is lost. The first two tests hand a single change to applyChanges; the others
 * sync whole test phones through a shared cloud. For those, phonesOfOneCopy restores one backup on
 * two more phones and parallelPhones lets all three go on from it unsynced, so that they count to
 * the same numbers. Numbers contain the date, so the moment is set before anything is issued.
 */
import { expect, test } from 'vitest'
import { issueBills, payInFull, setMoment } from '../../test/bills'
import { cloudOfOwner } from '../../test/cloud/owner'
import { addBilledLease } from '../../test/leases'
import { addRoom } from '../../test/rooms'
import { sell } from '../../test/sales'
import { sharedStore, sync } from '../../test/shared-store'
import { restart, signInAs, type TestApp, testStore } from '../../test/store'
import { recordExpense } from '../backoffice/accounts/expenses'
import type { Row } from '../db/schema/tables'
import { updateSyncSettings } from '../store/sync-settings'
import { applyChanges } from './apply-changes'
import { switchSyncOn } from './membership/switch-sync'
import { pullChanges } from './pull-changes'
import { pushChanges } from './push-changes'

test('after an old backup, a number that was given again goes back to its first sale', async () => {
  const phone = await testStore()
  const { db } = phone
  updateSyncSettings(db, { enabled: true, deviceCode: 'H1' })
  const [lost, later, next] = [sell(phone), sell(phone), sell(phone)].map(({ saleId }) =>
    db.selectOne<{ id: string; number: string }>('SELECT * FROM sales WHERE id = ?', [saleId]),
  ) as [{ id: string; number: string }, { id: string; number: string }, { number: string }]
  db.execute('DELETE FROM sales WHERE id = ?', [lost.id])
  // The stored sale now has the first number, while the object `later` keeps the number it had,
  // which is the one it should get back.
  db.execute('UPDATE sales SET number = ? WHERE id = ?', [lost.number, later.id])
  // Emptied so that the check at the end sees just what applyChanges queues.
  db.execute('DELETE FROM sync_outbox')
  const sent = { table: 'sales', id: lost.id, op: 'UPSERT', updatedAt: '2026-01-01T00:00:00.000Z' }
  // The first sale comes back under its own id and keeps its number. The holder counts up from
  // there: the first number is taken, the second is free, the third is never reached.
  applyChanges(db, [{ ...sent, deviceId: 'dev-2', data: lost }], 'dev-1')
  const numbers = db
    .select<{ number: string }>('SELECT number FROM sales ORDER BY number')
    .map(({ number }) => number)
  // The one in between is free now.
  expect(numbers).toEqual([lost.number, later.number, next.number])
  expect(db.selectOne('SELECT number FROM sales WHERE id = ?', [later.id])).toEqual({
    number: later.number,
  })
  // The renumbered sale has to reach the other phones; the one that just came is not sent back.
  expect(db.select('SELECT table_name, row_id FROM sync_outbox')).toEqual([
    { table_name: 'sales', row_id: later.id },
  ])
})

// Room and phone share the code H1, yet the bill that was here keeps its number: bills are not
// renumbered, even when another with the same number comes in.
test('two bills of one month for room H1 keep their number on the phone H1', async () => {
  setMoment('2026-02-27T03:00:00Z')
  const phone = await testStore()
  const { db } = phone
  updateSyncSettings(db, { enabled: true, deviceCode: 'H1' })
  const { scheduleId } = addBilledLease(phone, addRoom(phone, { code: 'H1' }), {
    start_on: '2026-03-01',
  })
  const [id = ''] = issueBills(phone, scheduleId)
  const bill = db.selectOne<Row<'bill_invoices'>>('SELECT * FROM bill_invoices WHERE id = ?', [id])!
  const data = { ...bill, id: 'next' }
  const sent = { table: 'bill_invoices', id: data.id, op: 'UPSERT', updatedAt: bill.updated_at }
  applyChanges(db, [{ ...sent, deviceId: 'dev-2', data }], 'dev-1')
  const numbers = db.select('SELECT number FROM bill_invoices WHERE period = ?', [bill.period])
  expect(numbers).toEqual([{ number: bill.number }, { number: bill.number }])
})

test('phones that sold while sync was switched off on both have all sales in the end', async () => {
  const { first, join } = await sharedStore()
  const second = await join()
  const phones = [first, second]
  for (const { core } of phones) core.sync.switchOff()
  const numbers = phones.map((phone) => sell(phone).number).sort()
  for (const [at, { core }] of phones.entries()) await core.sync.switchOn(`H${at + 1}`, false)
  // The first phone syncs again because the sale of the second was not in the cloud yet at its
  // first turn.
  await sync(first, second, first)
  for (const { db } of phones) {
    const sales = db.select<{ number: string }>('SELECT number FROM sales ORDER BY number')
    expect(sales.map(({ number }) => number)).toEqual(numbers)
  }
})

/** The old phone and a new one with its copy; `join` adds one more. Each of three tenants owes March. */
async function phonesOfOneCopy() {
  const { connect, cloud } = await cloudOfOwner()
  const { network } = cloud
  setMoment('2026-02-27T03:00:00Z')
  const old = await testStore({ network })
  const bills = [1, 2, 3].map(() => {
    const { scheduleId } = addBilledLease(old, addRoom(old), { start_on: '2026-03-01' })
    return issueBills(old, scheduleId)[0]!
  })
  // Made after the bills were issued and before any phone connects, so all three phones hold the
  // same bills under the same ids.
  const copy = await old.core.backups.file(await old.core.backups.make())
  async function copied(androidId: string) {
    // Each copy reports an id of its own, or the phones would pass for one device.
    const device = { ...old.app.phone.device, info: async () => ({ androidId }) }
    const phone = await testStore({ network, device })
    phone.db.execute("UPDATE business_profile SET id = 'toko-lain'")
    await phone.core.backups.restore(copy)
    const opened = await restart(phone)
    // The restored data is in use from the restart on, so signing in and connecting go through
    // `opened` and not `phone`.
    signInAs(opened, old.ownerId)
    await connect(opened)
    return opened
  }
  await connect(old)
  return { old, next: await copied('baru'), third: await copied('ketiga'), bills }
}

/** On 1 March each takes the rent of another tenant, and both old and new pay for something. */
async function parallelPhones() {
  const { old, next, third, bills } = await phonesOfOneCopy()
  setMoment('2026-03-01T03:00:00Z')
  // The bills differ, so the three payments are separate income, although each phone gives its
  // receipt the same number.
  for (const [at, phone] of [old, next, third].entries()) payInFull(phone, [bills[at]!])
  recordExpense(old.app.store(), { amount: 5000, category: 'Air' })
  recordExpense(next.app.store(), { amount: 7000, category: 'Gas' })
  return { old, next, third }
}

/**
 * Sorted within each table and without the date, so that phones can be compared as plain lists.
 * Numbers without a code sort before those with H2 or H3.
 */
const numbersOf = ({ db }: TestApp) =>
  ['shifts', 'sales', 'expenses', 'bill_payments'].flatMap((table) =>
    db
      .select<{ number: string }>(`SELECT number FROM ${table} ORDER BY number`)
      .map(({ number }) => number.replace('20260301-', '')),
  )

/**
 * The reason quotes the number of the expense, so it has to follow when that is renumbered. By
 * amount, Air at 5000 comes before Gas at 7000 whatever their numbers are.
 */
const textsOf = ({ db }: TestApp) =>
  db
    .select<{ reason: string }>('SELECT reason FROM cash_movements ORDER BY amount')
    .map(({ reason }) => reason.replace('20260301-', ''))

test.each([
  ['next', 'old', ['EXP-H2-0001 · Air', 'EXP-0001 · Gas']],
  ['old', 'next', ['EXP-0001 · Air', 'EXP-H2-0001 · Gas']],
] as const)(
  'phones that went on from one copy have all income when first the %s one shares it, then the %s one',
  async (one, other, texts) => {
    const { third, ...two } = await parallelPhones()
    const phones = [two[one], two[other], third]
    for (const [at, phone] of phones.entries()) {
      // Each phone is switched on and synced before the next one, so the first keeps its plain
      // numbers and the others find them taken. If `next` goes first, its Gas stays EXP-0001 and
      // Air on the old phone becomes EXP-H2-0001.
      await switchSyncOn(phone.app.store(), `H${at + 1}`, true)
      await sync(phone)
    }
    // Another round brings the earlier phones what the later ones sent after them.
    await sync(...phones)
    for (const phone of phones) {
      expect(numbersOf(phone)).toEqual([
        ...['SFT-0001', 'SFT-H2-0001', 'SFT-H3-0001'],
        ...['INV-0001', 'INV-H2-0001', 'INV-H3-0001'],
        ...['EXP-0001', 'EXP-H2-0001'],
        ...['KWT-0001', 'KWT-H2-0001', 'KWT-H3-0001'],
      ])
      expect(textsOf(phone)).toEqual(texts)
    }
    // The count goes on after the renumbered sale INV-H2-0001, so the next sale doesn't meet it.
    expect(sell(phones[1]!).number).toBe('INV-H2-20260301-0002')
  },
)

test('phones that all sent one number before they heard of each other tell them apart afterwards', async () => {
  const phones = Object.values(await parallelPhones())
  const all = async (step: (app: TestApp['app']) => unknown) => {
    for (const { app } of phones) await step(app)
  }
  for (const [at, { app }] of phones.entries()) await switchSyncOn(app.store(), `H${at + 1}`)
  for (let round = 0; round < 4; round++) {
    // All pull before any of them pushes, so in the first round none has seen the numbers of the
    // others when it sends its own. The later rounds spread the new numbers.
    await all(pullChanges)
    await all(pushChanges)
  }
  const numbers = numbersOf(phones[0]!)
  // Three shifts, three sales, two expenses and three payments make 11 documents; a number still
  // held twice would make the set smaller.
  expect(new Set(numbers).size).toBe(11)
  // Two more turns for each phone must leave the numbers as they are, and the same on all three.
  await sync(...phones, ...phones)
  for (const phone of phones) expect(numbersOf(phone)).toEqual(numbers)
})
