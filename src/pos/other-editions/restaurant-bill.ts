import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { bpsOf } from '../../values/rounding'
import { priceSaleLines } from '../checkout/price-sale-lines'
import { type ModifierChoice, parseModifierChoices } from '../effects/modifier-choices'
import type { Cart, SaleLineInput } from '../prices/priced-cart'
import { ensureServiceChargeVariant } from './restaurant-settings'

/** A line on the open bill of a table. */
export interface BillItem {
  id: string
  order_id: string
  variant_id: string
  qty_milli: number
  uom_id: string | null
  note: string | null
  modifiers_json: string | null
  status: string
  /** null: not paid yet. */
  sale_id: string | null
}

export const SERVICE_CHARGE = 'fnb-service-charge'

/** What is still to be paid on the bill of a table, ready to be priced and sold. */
export function fnbBillLines(store: StoreService, orderId: string) {
  const { db } = store
  const bill = db.selectOne<{ customer_id: string | null; service_charge_bps: number }>(
    'SELECT customer_id, service_charge_bps FROM fnb_orders WHERE id = ?',
    [orderId],
  )
  if (!bill) throw notFound('Pesanan')
  const unpaid = db.select<BillItem>(
    `SELECT * FROM fnb_order_items WHERE order_id = ? AND status <> 'VOID' AND sale_id IS NULL
     ORDER BY created_at, id`,
    [orderId],
  )
  if (unpaid.length === 0) {
    throw new AppError('INVALID', 'Tidak ada item yang belum dibayar pada bill ini')
  }
  const cart: Cart = { customerId: bill.customer_id, lines: saleLines(db, unpaid) }
  return { unpaid, cart: withServiceCharge(store, cart, bill.service_charge_bps) }
}

function saleLines(db: LocalDb, unpaid: readonly BillItem[]): SaleLineInput[] {
  const choices = new Map(
    unpaid.map(({ id, modifiers_json }) => [id, parseModifierChoices(modifiers_json)]),
  )
  const prices = optionPrices(
    db,
    [...choices.values()].flat().map(({ optionId }) => optionId),
  )
  return unpaid.map((item) => ({
    key: item.id,
    variantId: item.variant_id,
    qtyMilli: item.qty_milli,
    unitId: item.uom_id,
    note: item.note,
    modifierTotal: modifierTotal(choices.get(item.id)!, prices),
  }))
}

/** What the options cost today; one that is gone is not among them. */
const optionPrices = (db: LocalDb, ids: readonly string[]): ReadonlyMap<string, number> =>
  ids.length === 0
    ? new Map()
    : new Map(
        db
          .select<{ id: string; price_delta: number | null }>(
            `SELECT id, price_delta FROM modifier_options
             WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
            [JSON.stringify(ids)],
          )
          .map(({ id, price_delta }) => [id, price_delta ?? 0]),
      )

/** A line with an option that is gone keeps the price at which it was ordered. */
function modifierTotal(choices: readonly ModifierChoice[], prices: ReadonlyMap<string, number>) {
  const isOffered = choices.every(({ optionId }) => prices.has(optionId))
  return choices.reduce(
    (sum, { optionId, priceDelta }) => sum + (isOffered ? prices.get(optionId)! : priceDelta),
    0,
  )
}

function withServiceCharge(store: StoreService, cart: Cart, rateBps: number): Cart {
  if (rateBps <= 0) return cart
  const net = priceSaleLines(store, cart).lines.reduce((sum, line) => sum + line.net, 0)
  const charge = bpsOf(net, rateBps)
  if (charge <= 0) return cart
  const variantId = ensureServiceChargeVariant(store.db)
  // A fixed price, so that no promotion touches it.
  const line = { key: SERVICE_CHARGE, variantId, qtyMilli: 1000, unitPriceOverride: charge }
  return { ...cart, lines: [...cart.lines, line] }
}
