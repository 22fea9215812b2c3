/*
 * Takes random sales back in random pieces and checks that the pieces come to the same money as
 * one return of everything. Each round makes a sale, notes the preview for the whole, refunds
 * until nothing is left, and then compares totals, debt and bookings. The rounds share one store
 * and one customer, so the sums are read by sale id.
 */
import { expect, test } from 'vitest'
import { randomFrom } from '../../../test/money/random'
import { addService, sell } from '../../../test/sales'
import { testStore } from '../../../test/store'
import { createCustomer } from '../../backoffice/customers/customers'
import { newId } from '../../db/ids'
import type { Row } from '../../db/schema/tables'
import { unreturnedLines } from './refund-plan'
import { type RefundMethod, refundApprovedSale, refundPreview } from './refund-sale'

test('whatever comes back in whatever pieces, it adds up to what was paid', async () => {
  const app = await testStore()
  const { db } = app
  const store = app.app.store()
  // The fixed seed gives the same draws on each run, so a failure can be repeated. One draw more
  // or less shifts all that follow.
  const random = randomFrom(20_260_301).below
  const customerId = createCustomer(store, { name: 'Rina', phone: null })
  // Very low prices give shares that round to nothing, and odd ones leave remainders: 1.5 units at
  // 333 come to 499.5.
  const prices = [0, 1, 2, 7, 45, 333, 10_000, 49_999]
  const services = prices.map((price) => addService(app, `Layanan ${price}`, price))
  const saleOf = (id: string) =>
    db.selectOne<Row<'sales'>>('SELECT * FROM sales WHERE id = ?', [id])!
  const sumOf = (sql: string, id: string) => db.selectOne<{ v: number }>(sql, [id])!.v

  for (let round = 0; round < 120; round++) {
    // With a rounding unit the grand total can differ from the sum of the lines, and that
    // difference must come back too.
    db.execute('UPDATE business_profile SET rounding_unit = ?', [[0, 100, 500][random(3)]!])
    // About half the rounds pay 4,999 at most, which often leaves a debt. The 1,000,000 of the
    // others covers the dearest basket: four lines of 5 units at 49,999 are 999,980.
    const owes = random(2) === 0
    const { saleId } = sell(app, {
      customerId,
      lines: Array.from({ length: 1 + random(4) }, (_, index) => ({
        key: `${index}`,
        variantId: services[random(services.length)]!,
        qtyMilli: [1000, 2000, 3000, 1 + random(5000)][random(4)]!,
      })),
      payments: [{ method: 'CASH', amount: owes ? random(5000) : 1_000_000 }],
      allowPartial: true,
    })
    const sale = saleOf(saleId)
    if (owes && random(3) === 0) {
      // Another phone collected some of the debt.
      db.execute('UPDATE receivables SET paid_amount = amount / 3 WHERE sale_id = ?', [saleId])
    }
    // Read after the possible collection above, so it is the debt that the return will meet. A
    // sale without a receivable sums to null, which `coalesce` makes 0.
    const owed = sumOf(
      'SELECT coalesce(sum(amount - paid_amount), 0) AS v FROM receivables WHERE sale_id = ?',
      saleId,
    )
    const everything = unreturnedLines(db, saleId, { restock: false })
    const whole = refundPreview(store, saleId, everything)
    // Debt is cleared before money goes back: a sale of 10,000 with 6,000 still owed has a total
    // of 10,000 and a payout of 4,000.
    expect(whole).toMatchObject({ total: sale.grand_total, payout: sale.grand_total - owed })

    let [total, payout] = [0, 0]
    for (
      let left = everything;
      left.length > 0;
      left = unreturnedLines(db, saleId, { restock: false })
    ) {
      // A line is taken two times in three, then whole or in part with even odds. The shuffle
      // matters because the last line of a request is the first to take up a rounding difference.
      const piece = left
        .filter(() => random(3) > 0)
        .map((line) => ({
          ...line,
          qtyMilli: random(2) ? line.qtyMilli : 1 + random(line.qtyMilli),
        }))
        .sort(() => random(3) - 1)
      // Nothing was drawn. `continue` still runs the loop's update, so the same lines are read and
      // drawn from again.
      if (piece.length === 0) continue
      const returned = refundApprovedSale(store, {
        saleId,
        lines: piece,
        method: (['CASH', 'TRANSFER', 'STORE_CREDIT'] as RefundMethod[])[random(3)]!,
        reason: 'Tidak jadi',
        idempotencyKey: newId(),
        approvedBy: app.ownerId,
      })
      total += returned.total
      payout += returned.payout
      // Checked after each piece, since a total that is too high midway could be hidden by a
      // smaller last piece.
      expect(total).toBeLessThanOrEqual(sale.grand_total)
      expect(saleOf(saleId).refunded_total).toBe(total)
    }
    // `round` is on both sides so that a failure shows which round it was.
    expect({ round, total, payout }).toEqual({ round, total: whole.total, payout: whole.payout })
    expect(saleOf(saleId)).toMatchObject({ due_amount: 0, payment_status: 'PAID' })
    // A payout is booked as an account transaction or as customer credit, depending on the method,
    // so both tables are summed. The part that cleared debt is in neither, which is why the sum
    // equals `payout` and not `total`.
    const booked = `SELECT coalesce(sum(t.amount), 0) AS v FROM refunds r JOIN`
    const where = `t ON t.ref_type = 'refund' AND t.ref_id = r.id WHERE r.sale_id = ?`
    expect(
      sumOf(`${booked} account_transactions ${where}`, saleId) +
        sumOf(`${booked} customer_credits ${where}`, saleId),
    ).toBe(payout)
  }
})
