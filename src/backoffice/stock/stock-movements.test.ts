/*
 * Checks how stock movements change the quantity and average cost, and how bundles take their cost
 * from their parts. Each test starts with a store of its own in `app`. The helpers write goods and
 * bundles straight into the tables, and the tests then read back the rows that movements and sales
 * leave behind.
 */
import { beforeEach, expect, test } from 'vitest'
import { addShift, sell } from '../../../test/sales'
import { type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { findRow, insertRow } from '../../db/rows'
import { parseSaleComponents, roundedSum } from './component-costs'
import { movingAverageCost, postStockMovement } from './stock-movements'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
})

function addGoods(cost_price: number, item_type = 'STOCKED_GOOD') {
  const [item, row] = [newRow(), newRow()]
  insertRow(app.db, 'items', { ...item, name: 'Barang', item_type })
  insertRow(app.db, 'item_variants', { ...row, item_id: item.id, cost_price })
  return row.id
}

/** Made of parts, each given with its thousandths. */
function addBundle(parts: Record<string, number>, cost = 1) {
  // Adding the parts below computes nothing, so the given cost stays until something recosts the
  // bundle.
  const id = addGoods(cost, 'COMPOSITE')
  for (const [component_variant_id, qty_milli] of Object.entries(parts)) {
    insertRow(app.db, 'item_components', {
      ...newRow(),
      parent_variant_id: id,
      component_variant_id,
      qty_milli,
    })
  }
  return id
}

const costOf = (id: string) => findRow(app.db, 'item_variants', id)?.cost_price

test('stock and its average cost follow each movement, and so does what is made of it', () => {
  const id = addGoods(4_000)
  const bundle = addBundle({ [id]: 1_500 })
  const outer = addBundle({ [bundle]: 1_000 })
  const move = (qtyMilli: number, unitCost?: number) =>
    postStockMovement(app.db, {
      variantId: id,
      locationId: 'here',
      type: 'REFUND',
      refType: 'refund',
      refId: 'r',
      qtyMilli,
      ...(unitCost !== undefined && { unitCost }),
    })
  // No stock level exists yet, so the average starts from the variant's own cost.
  expect(move(-500)).toEqual({ avgCost: 4_000, onHandMilli: -500 })
  // With stock below 0 there is nothing to average with, and the incoming cost is taken as it is.
  expect(move(2_500, 5_000)).toEqual({ avgCost: 5_000, onHandMilli: 2_000 })
  // (2,000 * 5,000 + 1,000 * 6,500) / 3,000 = 5,500.
  expect(move(1_000, 6_500)).toEqual({ avgCost: 5_500, onHandMilli: 3_000 })
  // The cost given with outgoing stock is kept on the movement but leaves the average alone.
  expect(move(-1_000, 9_000)).toEqual({ avgCost: 5_500, onHandMilli: 2_000 })
  expect(move(1_000)).toEqual({ avgCost: 5_500, onHandMilli: 3_000 })
  // The bundle takes 1,500 thousandths at 5,500, which is 8,250. The outer one keeps its 1,
  // because recosting goes up one level only.
  expect([id, bundle, outer].map(costOf)).toEqual([5_500, 8_250, 1])
  // The expected order relies on later ids sorting after earlier ones.
  expect(
    app.db.select(
      'SELECT qty_milli, unit_cost, balance_after_milli FROM stock_movements ORDER BY id',
    ),
  ).toEqual([
    { qty_milli: -500, unit_cost: 4_000, balance_after_milli: -500 },
    { qty_milli: 2_500, unit_cost: 5_000, balance_after_milli: 2_000 },
    { qty_milli: 1_000, unit_cost: 6_500, balance_after_milli: 3_000 },
    { qty_milli: -1_000, unit_cost: 9_000, balance_after_milli: 2_000 },
    { qty_milli: 1_000, unit_cost: 5_500, balance_after_milli: 3_000 },
  ])
})

test('an average is rounded to whole rupiah', () => {
  // The exact average is 1,000.5. Below, nothing comes in, so the other cost has no effect.
  expect(movingAverageCost(1_000, 1_000, 1_000, 1_001)).toBe(1_001)
  expect(movingAverageCost(1_000, 1_000, 0, 9_999)).toBe(1_000)
})

test('a sold bundle keeps what its parts cost, and no stock moves', () => {
  // 500 thousandths of 2,000 and 2,000 of 3,000 make 1,000 + 6,000 = 7,000. The part without a
  // variant adds 0.
  const bundle = addBundle({ [addGoods(2_000)]: 500, [addGoods(3_000)]: 2_000, unknown: 1_000 })
  const empty = addBundle({}, 800)
  addShift(app)
  const line = { unitPriceOverride: 10_000 }
  sell(app, {
    lines: [
      { ...line, key: 'a', variantId: bundle, qtyMilli: 3_000 },
      { ...line, key: 'b', variantId: empty, qtyMilli: 1_000 },
    ],
  })
  // Three bundles at 7,000 and one empty one at 800.
  expect(app.db.selectOne('SELECT cost_total FROM sales')).toEqual({ cost_total: 21_800 })
  // The sale has recosted both variants: the empty one falls to 0, while its sold line below keeps
  // 800.
  expect([bundle, empty].map(costOf)).toEqual([7_000, 0])
  const items = app.db.select<{ cost_snapshot: number; components_json: string }>(
    'SELECT cost_snapshot, components_json FROM sale_items ORDER BY id',
  )
  expect(items.map(({ cost_snapshot }) => cost_snapshot)).toEqual([7_000, 800])
  const parts = items.map(({ components_json }) => parseSaleComponents(components_json))
  expect(parts.map(roundedSum)).toEqual([7_000, 0])
  // The unknown part is still listed, at cost 0.
  expect(parts[0]).toHaveLength(3)
  expect(app.db.select('SELECT * FROM stock_movements')).toEqual([])
})

// Entries that aren't objects are skipped, fractions are cut off and a missing cost is 0. One
// object with a wrong type empties the whole list, since a partial one would give too low a cost.
test.each([
  ['[1, {"variantId": "a", "qtyMilli": 500.7}]', [{ variantId: 'a', qtyMilli: 500, unitCost: 0 }]],
  ['[{"variantId": "a", "qtyMilli": 1}, {"variantId": 2, "qtyMilli": 1}]', []],
  ['[{"variantId": "a", "qtyMilli": 1, "unitCost": "5"}]', []],
  ['{"variantId": "a", "qtyMilli": 1}', []],
  [null, []],
])('the parts in %s', (json, parts) => {
  expect(parseSaleComponents(json)).toEqual(parts)
})
