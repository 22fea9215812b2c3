/*
 * Checks the joined bill rows against a store whose clock stands at 12 February 2025. Each test
 * builds its own house, where every lease began on 15 January and so has a January and a February
 * bill. The tests then change rows by SQL to reach the state they need, and read them back through
 * the list or by id.
 */
import { expect, test } from 'vitest'
import { addRunningLease, byMeter } from '../../../test/billed-leases'
import { monthlyTerms } from '../../../test/billing'
import { addRoom } from '../../../test/rooms'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { kosInvoiceById, listKosInvoices } from './kos-invoices'
import { refreshAllKosInvoices } from './refresh-invoices'

async function houseWithBills(rooms: number) {
  setAppClock(() => new Date('2025-02-12T03:00:00.000Z'))
  const store = await testStore()
  const late = { mode: 'PER_DAY', amount_idr: 5000 }
  for (let index = 0; index < rooms; index++) {
    // Just the first room is billed by meter, so its February bill waits for a reading while the
    // others are ready.
    const terms = monthlyTerms({ late, ...(index === 0 && byMeter) })
    const room = addRoom(store, { code: `A-${index + 1}`, floor: 2 })
    addRunningLease(store.app, room, { start_on: '2025-01-15', terms })
  }
  store.db.execute("UPDATE customers SET phone = '0812'")
  // Rethrown, so that a bill that can't be made fails the test at once.
  refreshAllKosInvoices(store.app.store(), (error) => {
    throw error
  })
  // February stays unissued, which gives the tests both kinds of bill.
  store.db.execute("UPDATE bill_invoices SET status = 'ISSUED' WHERE period = '2025-01'")
  return store
}

test('a bill comes with its room, its tenant, what to check and how late it is', async () => {
  const store = await houseWithBills(2)
  const list = (
    ...args: Parameters<typeof listKosInvoices> extends [unknown, ...infer R] ? R : []
  ) => listKosInvoices(store.app.store(), ...args)
  const [issued] = list({ period: '2025-01', statuses: ['ISSUED'] })
  // The list has no order, so either room may come first. Grace ends on 18 January; from there to
  // 12 February is 25 days, at 5,000 each 125,000.
  expect(issued).toMatchObject({
    unitCode: expect.stringMatching(/^A-[12]$/),
    unitFloor: 2,
    tenantName: 'Sari Wijaya',
    tenantPhone: '0812',
    checks: [],
    displayStatus: 'ISSUED',
    balanceIdr: 1_000_000,
    // Due on 15 January with three days of grace.
    daysLate: 25,
    pendingLateFeeIdr: 125_000,
  })
  const waiting = list({ period: '2025-02' }).map(({ displayStatus }) => displayStatus)
  expect(waiting.sort()).toEqual(['READY', 'WAITING'])
  expect(list({ leaseId: issued!.leaseId })).toHaveLength(2)
  const { id } = issued!.invoice
  // 18 January is the last day of grace, which doesn't count as late yet.
  expect(kosInvoiceById(store.app.store(), id, '2025-01-18')).toMatchObject({ daysLate: 0 })
  // The phone depends on the permission of whoever is signed in, so the same bill now comes
  // without it.
  signInAs(store, addStaff(store, 'PETUGAS'))
  expect(kosInvoiceById(store.app.store(), id).tenantPhone).toBeNull()
  store.db.execute("UPDATE bill_invoices SET deleted_at = '2025'")
  expect(() => kosInvoiceById(store.app.store(), id)).toThrow('Tagihan tidak ditemukan')
})

test('a late fee is a part of what the other lines come to', async () => {
  const { app, db } = await houseWithBills(1)
  const [bill] = listKosInvoices(app.store(), { statuses: ['ISSUED'] })
  const { id } = bill!.invoice
  db.execute(`UPDATE bill_invoices SET late_rule_json = '{"mode":"PERCENT","bps":1000}'`)
  const fee = { kind: 'LATE_FEE', label: 'Denda', amount_idr: 50_000, source: 'MANUAL' }
  insertRow(db, 'bill_invoice_lines', { ...newRow(), invoice_id: id, ...fee })
  // Ten percent of 1,000,000. With the fee line of 50,000 in the base it would be 105,000.
  expect(kosInvoiceById(app.store(), id).pendingLateFeeIdr).toBe(100_000)
})

test('many bills take as many queries as one', async () => {
  const queries = async (rooms: number) => {
    const store = await houseWithBills(rooms)
    const service = store.app.store()
    const { select } = service.db
    let count = 0
    // Replaced on the very object that the list reads through, so each select it makes is counted.
    service.db.select = (...args: Parameters<typeof select>) => {
      count++
      return select.apply(service.db, args) as never
    }
    expect(listKosInvoices(service, {})).toHaveLength(2 * rooms)
    return count
  }
  // 24 bills against 2: a query made per bill would set the counts apart.
  expect(await queries(12)).toBe(await queries(1))
})
