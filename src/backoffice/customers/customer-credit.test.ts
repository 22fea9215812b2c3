/*
 * Tests the credit ledger on a fresh store per test: spending limits, credit shared by merged
 * customers, and how merge chains resolve. `post` books through the real function, while `merge`
 * inserts customer rows with ready-made links, so that chains and circles can be set up directly.
 */
import { beforeEach, expect, test } from 'vitest'
import { type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import {
  type CreditMovement,
  customerCreditBalance,
  customerCreditByRefTypes,
  postCustomerCredit,
} from './customer-credit'
import { createCustomer } from './customers'
import { mergedCustomerIds, resolveMergedCustomerId } from './merged-customers'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
})

const post = (customerId: string, amount: number, more: Partial<CreditMovement> = {}) =>
  postCustomerCredit(app.app.store(), { customerId, amount, kind: 'ADJUST', note: null, ...more })

const merge = (chain: Record<string, string | null>) => {
  for (const [id, merged_into] of Object.entries(chain)) {
    insertRow(app.db, 'customers', { ...newRow(), id, name: id, merged_into })
  }
}

test('credit is spent to the last rupiah and no further', () => {
  const id = createCustomer(app.app.store(), { name: 'Rina', phone: null })
  expect(post(id, 1_250_000)).toBe(1_250_000)
  // 1,250,000 less 1,250,001 would be -1, so this is refused before anything is inserted, and the
  // next line can still spend the full amount.
  expect(() => post(id, -1_250_001)).toThrow('Saldo pelanggan tidak cukup (sisa Rp 1.250.000)')
  expect(post(id, -1_250_000)).toBe(0)
  expect(() => post(id, 0)).toThrow('Nominal saldo tidak valid')
})

test('money that comes in is taken also while other phones have spent too much', () => {
  const id = createCustomer(app.app.store(), { name: 'Rina', phone: null })
  post(id, 100)
  // Overwrites the 100 with -500 to get an overdrawn balance, which posting would refuse. Adding
  // 200 then gives -300, and taking 1 more is refused.
  updateRow(app.db, 'customer_credits', { amount: -500 }, 'customer_id = ?', [id])
  expect(post(id, 200)).toBe(-300)
  expect(() => post(id, -1)).toThrow('sisa Rp -300')
})

test('merged customers share one credit, kept with who they are now', () => {
  merge({ a: 'b', b: 'c', c: null })
  expect(['a', 'b', 'c'].map((id) => resolveMergedCustomerId(app.db, id))).toEqual(['c', 'c', 'c'])
  // `a` points at `b` and not at the head `c`, so it is not in this list.
  expect(mergedCustomerIds(app.db, 'a')).toEqual(['c', 'b'])
  post('b', 300, { refType: 'kos_deposit' })
  expect(app.db.select('SELECT customer_id FROM customer_credits')).toEqual([{ customer_id: 'c' }])
  app.db.execute("UPDATE customer_credits SET customer_id = 'b'") // from before the merge
  post('c', 50)
  expect(customerCreditBalance(app.db, 'a')).toBe(350)
  expect(customerCreditByRefTypes(app.db, 'c', ['kos_deposit'])).toBe(300)
  expect(customerCreditByRefTypes(app.db, 'c', [])).toBe(0)
})

test('a circle of merges, or one too long, leaves everybody as they are', () => {
  // From 1 to 6 takes five steps, which is too long, so 1 stays itself; from 2 it takes four, and
  // 6 is found.
  merge({ x: 'y', y: 'x', 1: '2', 2: '3', 3: '4', 4: '5', 5: '6', 6: null })
  expect(['x', 'y', '1', '2'].map((id) => resolveMergedCustomerId(app.db, id))).toEqual([
    'x',
    'y',
    '1',
    '6',
  ])
})
