/*
 * Tests the choice of public prices through store.core, on a new store for each test. Items and
 * sales are inserted straight into the tables, and results are read from the calls, the items
 * table, the push state and the activity log. Together the tests cover saving, the order of
 * candidates, the best sellers, permissions and a failing read.
 */
import { beforeEach, expect, test } from 'vitest'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { appClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { readPushState } from '../push/push-state'

let store: TestApp

beforeEach(async () => {
  store = await testStore()
})

/**
 * An item with a single variant. Without a default variant it can't be a candidate, because that
 * query joins on is_default = 1.
 */
function addItem(id: string, item: Partial<NewRow<'items'>> = {}, is_default = true) {
  insertRow(store.db, 'items', { ...newRow(), id, name: id, item_type: 'SERVICE', ...item })
  insertRow(store.db, 'item_variants', {
    ...newRow(),
    id: `${id}-v`,
    item_id: id,
    sell_price: 7_000,
    is_default,
  })
}

const { stringify } = JSON
const listed = () =>
  store.db
    .select<{ id: string; public_sort: number }>(
      'SELECT id, public_sort FROM items WHERE public_price = 1 ORDER BY public_sort',
    )
    .map(({ id, public_sort }) => `${public_sort} ${id}`)

const ids = (count: number) => Array.from({ length: count }, (_, index) => `i${index}`)

test('the choice is kept in its order, each item once, up to twenty', () => {
  for (const id of ids(25)) addItem(id)
  // Archived but still flagged as public. It isn't in the saved list, yet save has to find it by
  // its flag and clear it, or it would take a place in listed().
  addItem('lama', { archived: true, public_price: true, public_sort: 0 })
  // Repeats go before the cut at twenty: i3, then i0 to i2, then i4 to i19.
  expect(store.core.publicPrices.save(['i3', 'i3', ...ids(25)])).toBe(20)
  expect(listed().slice(0, 3)).toEqual(['0 i3', '1 i0', '2 i1'])
  expect(listed()).toHaveLength(20)
  expect(readPushState(store.db).due).toBe(true)

  // Save passes over deleted items, so i1 keeps its old flag and the filter below leaves it out.
  // i2 still gets place 2, its index in the list that was sent; gaps are allowed.
  updateRow(store.db, 'items', { deleted_at: '-' }, 'id = ?', ['i1'])
  store.core.publicPrices.save(['i0', 'i1', 'i2'])
  expect(listed().filter((item) => !item.endsWith('i1'))).toEqual(['0 i0', '2 i2'])
  store.core.publicPrices.save([])
  // The log holds the list after the cut, not the rows changed, so the second entry counts 3 with
  // the deleted i1 in it.
  const log = activityLog(store, { entityId: 'public_price' })
  expect(stringify(log.map(({ after }) => after.items.length))).toBe('[20,3,0]')
})

test('what can be chosen starts with what is shown', () => {
  addItem('sabun')
  addItem('Galon')
  addItem('laundry', { public_price: true, public_sort: 1 })
  addItem('parkir', { public_price: true, public_sort: 0 })
  addItem('lama', { archived: true })
  addItem('tanpa harga', {}, false)
  const names = store.core.publicPrices.candidates().map(({ name }) => name)
  // Public ones follow public_sort, 0 before 1. The others go by name without regard to case;
  // plain byte order would also put "Galon" first, but only for its capital.
  expect(names).toEqual(['parkir', 'laundry', 'Galon', 'sabun'])
})

test('the best sellers are what most buyers took lately, or the first of the list', () => {
  for (const id of ids(7)) addItem(id)
  expect(store.core.publicPrices.topSellers()).toEqual(ids(5))
  const sell = (items: string[], daysAgo = 0, status = 'COMPLETED') => {
    const { id, created_at, updated_at } = newRow()
    // Counted back from appClock, the clock that topSellingItemIds measures its 30 days with.
    const at = new Date(appClock().getTime() - daysAgo * 24 * 60 * 60 * 1000).toISOString()
    const stamps = { id, created_at, updated_at }
    insertRow(store.db, 'sales', { ...stamps, number: id, idempotency_key: id, status, at })
    for (const item of items) {
      const line = { id: newRow().id, sale_id: id, variant_id: `${item}-v`, name_snapshot: item }
      insertRow(store.db, 'sale_items', line)
    }
  }
  // i5 stands twice in one sale and counts once, so i6 leads by two sales to one.
  sell(['i6', 'i5', 'i5'])
  sell(['i6'])
  sell(['i4'], 31)
  sell(['i3'], 0, 'VOIDED')
  // i4 is a day too old and i3 was voided. Once there is any sale that counts, the list isn't
  // filled up to five.
  expect(store.core.publicPrices.topSellers()).toEqual(['i6', 'i5'])
})

test('who may not see or change prices is refused', () => {
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(() => store.core.publicPrices.save([])).toThrow('akses')
})

test('prices that cannot be read are no empty choice', () => {
  // The candidates query joins units, so without that table it must throw; an empty list would
  // look like a store with nothing to show.
  store.db.execute('DROP TABLE units')
  expect(() => store.core.publicPrices.candidates()).toThrow('units')
})
