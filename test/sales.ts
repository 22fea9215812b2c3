import { newId, newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import type { NewRow } from '../src/db/schema/tables'
import { openShiftOf } from '../src/pos/cash/open-shifts'
import { type SaleRequest, saleFromLines } from '../src/pos/checkout/sale-from-lines'
import { ensureServiceVariantBySku } from '../src/pos/checkout/service-variants'
import { resolveCurrentLocationId } from '../src/store/locations'
import type { TestApp } from './store'

/** A service at a listed price. */
export function addService({ db }: TestApp, name: string, price: number) {
  const id = ensureServiceVariantBySku({ db }, name, name)
  db.execute('UPDATE item_variants SET sell_price = ? WHERE id = ?', [price, id])
  return id
}

/** An open shift of the signed-in person, as it stands in the table. */
export function addShift({ app, db }: TestApp, shift: Partial<NewRow<'shifts'>> = {}) {
  const row = newRow()
  insertRow(db, 'shifts', {
    ...row,
    user_id: app.store().session.userId,
    location_id: resolveCurrentLocationId(db),
    number: `SFT-${row.id}`,
    opened_at: row.created_at,
    ...shift,
  })
  return shift.id ?? row.id
}

/** Sells one service for each fixed price, paid in cash and in a shift unless it is told otherwise. */
export function sell(
  test: TestApp,
  { prices = [100_000], ...request }: Partial<SaleRequest> & { prices?: number[] } = {},
) {
  const store = test.app.store()
  if (!openShiftOf(test.db, store.session.userId)) addShift(test)
  return saleFromLines(store, {
    customerId: null,
    idempotencyKey: newId(),
    lines: prices.map((price, index) => ({
      key: `line-${index}`,
      variantId: ensureServiceVariantBySku(store, `TEST-${index}`, `Layanan ${index + 1}`),
      qtyMilli: 1000,
      unitPriceOverride: price,
    })),
    note: null,
    payments: [{ method: 'CASH', amount: prices.reduce((sum, price) => sum + price, 0) }],
    ...request,
  })
}
