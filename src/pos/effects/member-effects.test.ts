/*
 * Runs sales, returns and cancellations against a fresh test store and checks what they leave in
 * the points ledger, the redemptions and the vouchers. Most tests go through the real checkout,
 * return and void, so the handlers run as part of them; the voucher test calls afterSale by hand.
 * The expected numbers depend on the one tier set up here and on the order of the sales within a
 * test, as the balance carries over from step to step.
 */
import { beforeEach, expect, test } from 'vitest'
import { addService, sell } from '../../../test/sales'
import { type TestApp, testStore } from '../../../test/store'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { createCustomer } from '../../backoffice/customers/customers'
import { customerPointsBalance } from '../../backoffice/customers/loyalty-points'
import { newId, newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { writeSetting } from '../../store/settings'
import { priceSaleLines } from '../checkout/price-sale-lines'
import { unreturnedLines } from '../returns/refund-plan'
import { memberRewards } from './member-rewards'

let app: TestApp
let customerId: string

/**
 * The yearly minimum of 0 lets a first sale reach this tier. Its points count 1.25 times, and its
 * discount is 5%.
 */
const gold = { key: 'GOLD', name: 'Gold', minSpendYear: 0, multiplierBps: 12_500, discountBps: 500 }

beforeEach(async () => {
  app = await testStore()
  customerId = createCustomer(app.app.store(), { name: 'Rina', phone: null })
  writeSetting(app.db, 'loyalty', { enabled: true, tiers: [gold] })
})

const points = () => customerPointsBalance(app.db, customerId)
const notes = () => app.db.select('SELECT note, points FROM loyalty_ledger ORDER BY id')

/**
 * Returns part of the first line that still has something to return. The key is new on each call,
 * so that two equal returns count as two and not as a repeat of one.
 */
const giveBack = (saleId: string, qtyMilli: number) =>
  app.core.returns.refund({
    saleId,
    method: 'CASH',
    reason: 'Salah catat',
    idempotencyKey: newId(),
    lines: [{ ...unreturnedLines(app.db, saleId, { restock: false })[0]!, qtyMilli }],
  })

const cancel = (saleId: string) => app.core.voids.cancelSale({ saleId, reason: 'Salah input' })

test('a sale earns points on what was paid with money, and a cancelled one takes them back', async () => {
  postCustomerCredit(app.app.store(), { customerId, amount: 50_000, kind: 'TOPUP', note: null })
  const payments = [
    { method: 'CASH', amount: 150_000 },
    { method: 'STORE_CREDIT', amount: 50_000 },
  ] as const
  // Only the 150,000 in cash counts: 150,000 × 1.25 / 10,000 is 18.75, cut down to 18 points.
  const { saleId, number } = sell(app, { customerId, prices: [200_000], payments })
  expect(notes()).toEqual([{ note: `${number} · Rp150.000 · Gold ×1.25`, points: 18 }])
  // Neither of these two sales adds a point: 7,999 × 1.25 stays just under 10,000, and the second
  // sale has no customer.
  sell(app, { customerId, prices: [7_999] })
  sell(app, { prices: [200_000] })
  expect(points()).toBe(18)
  await cancel(saleId)
  expect(points()).toBe(0)
})

test('however a sale comes back, all its points go in the end', async () => {
  const { saleId } = sell(app, { customerId, prices: [400_000] })
  expect(points()).toBe(50)
  const left = []
  // The sale earned 50 points. After 30% is returned 15 are due, after 50% 25 in all, and after
  // the rest all 50, so the three returns take 15, 10 and 25.
  for (const qtyMilli of [300, 200, 500]) {
    await giveBack(saleId, qtyMilli)
    left.push(points())
  }
  expect(left).toEqual([35, 25, 0])
})

test('the tier of a member takes something off, but not off fees', () => {
  const variantId = addService(app, 'Cuci', 100_000)
  // What only bills use is hidden from the catalog, and has no member price.
  app.db.execute('UPDATE items SET archived = 0')
  const total = (key: string, buyer: string | null = customerId) =>
    priceSaleLines(app.app.store(), {
      customerId: buyer,
      lines: [{ key, variantId, qtyMilli: 1000 }],
    }).grandTotal
  // A new customer has no tier yet, although the minimum is 0: it is a sale that sets it.
  expect(total('a')).toBe(100_000)
  app.db.execute("UPDATE customers SET tier = 'GOLD'")
  // The same article three times: 5% off for the member, nothing off under a fee key, nothing off
  // without a customer.
  expect([total('a'), total('fee:a'), total('a', null)]).toEqual([95_000, 100_000, 100_000])
  // Written without enabled, the setting turns the program off, and the tier that the customer
  // still has no longer lowers the price.
  writeSetting(app.db, 'loyalty', { tiers: [gold] })
  expect(total('a')).toBe(100_000)
})

test('what was taken for points or paid with a voucher comes back with the sale', async () => {
  // The price has to be 0, because a return looks for a redemption only if the line cost nothing.
  // Such sales earn no points either, so the balance starts at 0.
  const sold = [sell(app, { customerId, prices: [0] }), sell(app, { customerId, prices: [0] })]
  for (const { saleId } of sold) {
    const { variant_id } = app.db.selectOne<{ variant_id: string }>(
      'SELECT variant_id FROM sale_items WHERE sale_id = ?',
      [saleId],
    )!
    // Two units, so that the first sale can come back in two halves.
    app.db.execute('UPDATE sale_items SET qty_milli = 2000 WHERE sale_id = ?', [saleId])
    const at = newRow().created_at
    // Written straight to the table: no points were taken for it, and the balances below show just
    // what is given back.
    insertRow(app.db, 'reward_redemptions', {
      ...newRow(),
      at,
      number: saleId,
      reward_id: 'r',
      customer_id: customerId,
      sale_id: saleId,
      variant_id,
      reward_name: 'Kopi',
      type: 'FREE_PRODUCT',
      points: 100,
      qty: 2,
      qty_milli: 2000,
      channel: 'POS',
    })
    insertRow(app.db, 'loyalty_vouchers', {
      ...newRow(),
      id: saleId,
      code: saleId,
      kind: 'AMOUNT',
      value: 1,
      status: 'USED',
      used_sale_id: saleId,
    })
  }
  const states = () =>
    app.db
      .select<{ status: string }>(
        `SELECT status FROM reward_redemptions UNION ALL SELECT status FROM loyalty_vouchers`,
      )
      .map(({ status }) => status)
  const [returned, voided] = sold
  await giveBack(returned!.saleId, 1000)
  // Half of the quantity gives back 50 of the 100 points, and the redemption stays COMPLETED until
  // the rest is back.
  expect([points(), ...states()]).toEqual([50, 'COMPLETED', 'COMPLETED', 'USED', 'USED'])
  await giveBack(returned!.saleId, 1000)
  await cancel(voided!.saleId)
  // The second half brings 50 and the cancelled sale 100, which makes 200. The voucher of the
  // returned sale stays USED, since only a cancellation frees vouchers.
  expect([points(), ...states()]).toEqual([200, 'RETURNED', 'VOIDED', 'USED', 'ACTIVE'])
})

test('a voucher is taken by one sale, and is free again when that is cancelled', async () => {
  // Stored in mixed case and asked for in capitals, to show that the lookup ignores the case in
  // which a code was saved.
  const voucher = { ...newRow(), id: 'v', code: 'Hbd1', kind: 'AMOUNT', value: 5000 }
  insertRow(app.db, 'loyalty_vouchers', voucher)
  const cart = { customerId, lines: [] }
  const priced = { ...priceSaleLines(app.app.store(), cart), voucherCode: 'HBD1' }
  const { saleId, number } = sell(app, { customerId, prices: [10_000] })
  const sale = { id: saleId, number, at: newRow().created_at, customerId, locationId: '' }
  // The cart has no lines and so no rewards, which leaves the voucher as the only thing to take.
  const take = () => memberRewards.afterSale!(app.app.store(), sale, cart, priced)
  const state = () => app.db.select('SELECT status, used_sale_id FROM loyalty_vouchers')
  take()
  expect(state()).toEqual([{ status: 'USED', used_sale_id: saleId }])
  // The first call left the voucher USED, so the second finds no active one.
  expect(take).toThrow('Voucher HBD1 sudah dipakai')
  await cancel(saleId)
  expect(state()).toEqual([{ status: 'ACTIVE', used_sale_id: null }])
})

test('a reward costs its points with the sale that gives it away, or refuses the sale', () => {
  const variantId = addService(app, 'Kopi', 10_000)
  const addReward = (id: string, reward: Partial<NewRow<'loyalty_rewards'>> = {}) => {
    const coffee = {
      id,
      name: 'Kopi',
      type: 'FREE_PRODUCT',
      points_cost: 40,
      variant_id: variantId,
    }
    insertRow(app.db, 'loyalty_rewards', { ...coffee, ...reward })
  }
  const take = (rewardId: string, qtyMilli = 1000, buyer: string | null = customerId) =>
    sell(app, {
      customerId: buyer,
      lines: [{ key: 'a', variantId, qtyMilli, unitPriceOverride: 0, rewardId }],
      payments: [],
    })
  // 1,000,000 × 1.25 / 10,000 gives the 125 points that the rest of the test spends.
  sell(app, { customerId, prices: [1_000_000] })
  expect(points()).toBe(125)
  addReward('coffee', { per_member_limit: 3 })
  // Two units at 40 points cost 80 and leave 45. The line is free, so it earns nothing back.
  const { number } = take('coffee', 2000)
  expect(points()).toBe(45)
  expect(app.db.select('SELECT note, points, qty, status FROM reward_redemptions')).toEqual([
    { note: number, points: 80, qty: 2, status: 'COMPLETED' },
  ])

  // Each of these differs from the coffee reward in one column, so that each refusal has one
  // cause. The last costs 46, a single point more than the 45 left.
  addReward('inactive', { active: 0 })
  addReward('gone', { deleted_at: '2026' })
  addReward('over', { ends_at: '2020-01-01' })
  addReward('silver', { tier_keys_json: '["SILVER"]' })
  addReward('few', { stock: 0 })
  addReward('other', { variant_id: 'x' })
  addReward('dear', { points_cost: 46 })
  const refusals = [
    ...[
      ['gone', 'Hadiah tidak ditemukan'],
      ['inactive', 'Kopi: Hadiah tidak aktif'],
    ],
    ...[
      ['over', 'di luar periode'],
      ['silver', 'khusus tier SILVER'],
      ['few', 'Stok hadiah habis'],
    ],
    ...[
      ['other', 'tidak sesuai'],
      ['dear', 'Kopi: Poin tidak cukup (butuh 46, sisa 45)'],
    ],
  ] as const
  for (const [id, message] of refusals) expect(() => take(id)).toThrow(message)
  expect(() => take('coffee', 1500)).toThrow('harus kelipatan 1')
  expect(() => take('coffee', 1000, null)).toThrow('Pilih member')
  // Brings the points to 170, so that the next refusal comes from the limit: two were taken
  // before, and two more would pass three.
  sell(app, { customerId, prices: [1_000_000] })
  expect(() => take('coffee', 2000)).toThrow('Batas penukaran 3×')
  writeSetting(app.db, 'loyalty', { enabled: false })
  expect(() => take('coffee')).toThrow('Program poin tidak aktif')
})
