/*
 * Checks that one person entered on two phones ends as a single customer, whichever phone syncs
 * first and whichever way each one merged. The tests start from enteredTwice, which joins two test
 * apps to one shared store and gives each its own customer row with the same phone number. They
 * let the phones exchange changes through agree, which also proves that both have settled, and
 * then look at the surviving row and the joint credit.
 */
import { expect, test } from 'vitest'
import { addBilledLease } from '../../test/leases'
import { addRoom } from '../../test/rooms'
import { sharedStore, sync } from '../../test/shared-store'
import type { TestApp } from '../../test/store'
import { customerCreditBalance, postCustomerCredit } from '../backoffice/customers/customer-credit'
import { createCustomer } from '../backoffice/customers/customers'
import { autoMergeCustomersByPhone } from '../backoffice/customers/merge-customers'
import { changeRow, findRow, updateRow } from '../db/rows'
import type { Row } from '../db/schema/tables'
import { listTenants } from '../kos/tenants/tenant-search'

const phone = '081234567890'

/** Each phone enters the person, with some money, before it hears of the other. */
async function enteredTwice() {
  const { cloud, first, join } = await sharedStore()
  const second = await join()
  // No sync runs between the two calls below, so neither phone knows the other's row when it
  // creates its own.
  const enter = ({ app }: TestApp, name: string, amount: number) => {
    const store = app.store()
    const customerId = createCustomer(store, { name, phone })
    postCustomerCredit(store, { customerId, amount, kind: 'TOPUP', note: null })
    return customerId
  }
  const older = enter(first, 'Rina', 100)
  const younger = enter(second, 'Rina Amelia', 50)
  const agree = async (...phones: TestApp[]) => {
    // Four rounds let merges and the rows that follow from them travel both ways. One more round
    // must then leave the cloud's log cursor where it was, or the phones would still be answering
    // each other's changes.
    for (let round = 0; round < 4; round++) await sync(...phones)
    const { cursor } = cloud.sync.log()
    await sync(...phones)
    expect(cloud.sync.log().cursor).toBe(cursor)
    const rows = ({ db }: TestApp) =>
      ['customers', 'receivables', 'customer_credits', 'customer_chain_fixes', 'audit_logs'].map(
        (table) => db.select(`SELECT * FROM ${table} ORDER BY id`),
      )
    expect(rows(second)).toEqual(rows(first))
  }
  // A row is main while its merged_into is empty. A row that is absent passes the filter too, so
  // the result is compared with one exact id.
  const mainOf = ({ db }: TestApp) =>
    [older, younger].filter((id) => !findRow(db, 'customers', id)?.merged_into)
  return { first, second, older, younger, agree, mainOf }
}

test.each([false, true])(
  'who was entered on two phones is one person (second first: %s)',
  async (isReversed) => {
    const { first, second, older, younger, agree, mainOf } = await enteredTwice()
    await agree(...(isReversed ? [second, first] : [first, second]))
    for (const one of [first, second]) {
      expect(mainOf(one)).toEqual([older])
      // 100 from one phone plus 50 from the other: asking by the merged id must still give the
      // sum.
      expect(customerCreditBalance(one.db, younger)).toBe(150)
    }
  },
)

test('a lease that comes after the merge makes its tenant the main record everywhere', async () => {
  const { first, second, older, younger, agree, mainOf } = await enteredTwice()
  await agree(first, second)
  // As it was on a phone that had not heard of the merge.
  addBilledLease(second, addRoom(second), { start_on: '2026-01-01', customer_id: younger })
  await agree(second, first)
  for (const one of [first, second]) {
    expect(mainOf(one)).toEqual([younger])
    expect(customerCreditBalance(one.db, older)).toBe(150)
    const tenants = listTenants(one.app.store()).map(({ id }) => id)
    expect([older, younger].filter((id) => tenants.includes(id))).toEqual([younger])
  }
})

test('phones that merged in opposite directions agree, and what one changed meanwhile stands', async () => {
  const { first, second, older, younger, agree, mainOf } = await enteredTwice()
  await sync(first, second, first)
  const customer = ({ db }: TestApp, id: string) => findRow(db, 'customers', id) as Row<'customers'>
  for (const [one, from, into] of [
    [first, older, younger],
    [second, younger, older],
  ] as const) {
    // The target is cleared first: had the sync already merged it into the other row, both would
    // point at each other and mainOf would find none.
    updateRow(one.db, 'customers', { merged_into: null }, 'id = ?', [into])
    changeRow(one.db, 'customers', customer(one, from), { merged_into: into })
  }
  await agree(first, second)
  expect([mainOf(first), mainOf(second)]).toEqual([[older], [older]])

  changeRow(second.db, 'customers', customer(second, older), { address: 'Jl. Mawar 1' })
  const third = createCustomer(first.app.store(), { name: 'Rina', phone: '0899999999' })
  // Only now does the third customer share the number, so the full merge finds a new match before
  // this phone has heard of the address changed on the other.
  updateRow(first.db, 'customers', { phone, email: 'rina@example.com' }, 'id = ?', [third])
  autoMergeCustomersByPhone(first.db, { full: true })
  await agree(first, second)
  expect(customer(first, older)).toMatchObject({ address: 'Jl. Mawar 1' })
})
