/*
 * Prices the lines of a cart from the local database, before any discount. Goods, sale units and
 * price tiers are read once for all lines, and each line is then worked out from these results in
 * memory. Quantities are turned into base units to find the tiers they reach, while the unit price
 * and gross stay in the unit that is sold. One unknown product or unsuitable unit throws and fails
 * the whole cart.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { AppError } from '../../values/app-error'
import { roundMoney } from '../../values/rounding'
import type { Cart, SaleLineInput } from './priced-cart'

/** A line with its goods and its price, before any discount. */
export interface LinePrice {
  line: SaleLineInput
  goods: SoldGoods
  /** undefined: sold in the base unit. */
  unit: SaleUnit | undefined
  /** In thousandths of the base unit. */
  qtyMilli: number
  /**
   * For one sale unit, before tiers, a fixed price or modifiers.
   */
  basePrice: number
  unitPrice: number
  gross: number
}

type SoldGoods = Row<'item_variants'> & {
  item_name: string
  item_type: string
  taxable: number
  category_id: string | null
  location_price: number | null
}

type SaleUnit = Row<'variant_units'> & { code: string }

/**
 * A price of 0 is fixed too; only a missing one is not.
 */
export const hasFixedPrice = ({ unitPriceOverride }: SaleLineInput) =>
  unitPriceOverride !== undefined

/** The prices of effect handlers replace every other one, by line key. */
export function priceLines(
  db: LocalDb,
  { lines, customerId }: Cart,
  locationId: string,
  handlerPrices: ReadonlyMap<string, number>,
): LinePrice[] {
  const goods = byId(soldGoods(db, variantIdsOf(lines), locationId))
  const units = byId(saleUnits(db, variantIdsOf(lines.filter(({ unitId }) => unitId))))
  const listed = variantIdsOf(lines.filter((line) => !hasFixedPrice(line)))
  // Without a customer the group lookup finds nothing, which leaves the tiers that are for
  // everyone.
  const tiers = priceTiers(db, listed, customerId)
  return lines.map((line) => {
    const sold = goods.get(line.variantId)
    if (!sold) throw new AppError('INVALID', 'Produk tidak ditemukan di katalog')
    const unit = line.unitId ? saleUnitOf(line, units.get(line.unitId)) : undefined
    // Scales quantities and prices alike: with a factor of 12000, a quantity of 2000 becomes 24000
    // and a base unit price of 500 becomes 6000.
    const inUnit = (amount: number) => roundMoney((amount * (unit?.factor_milli ?? 1000)) / 1000)
    const qtyMilli = inUnit(line.qtyMilli)
    // The location's own price goes first, even when it is 0; goods with no price at all count as
    // 0.
    const listPrice = sold.location_price ?? sold.sell_price ?? 0
    const basePrice = unit?.sell_price ?? inUnit(listPrice)
    // Tier prices are for one base unit, so they are compared with the list price before they are
    // scaled. Each line reaches tiers by its own quantity; lines of the same goods are not added
    // up.
    const lowerPrices = tiers
      .filter((tier) => tier.variant_id === sold.id && tier.min_qty_milli <= qtyMilli)
      .filter(({ price }) => price < listPrice)
      .map(({ price }) => inUnit(price))
    // A handler's price is final and takes no modifiers. Otherwise, with a base price of 6000, a
    // tier of 450 at factor 12000 and modifiers of 1000, the result is 5400 + 1000 = 6400.
    const unitPrice =
      handlerPrices.get(line.key) ??
      (line.unitPriceOverride ?? Math.min(basePrice, ...lowerPrices)) + (line.modifierTotal ?? 0)
    // Takes the quantity in sale units, as the price is for one of those; qtyMilli would count the
    // factor twice.
    const gross = roundMoney((unitPrice * line.qtyMilli) / 1000)
    return { line, goods: sold, unit, qtyMilli, basePrice, unitPrice, gross }
  })
}

const byId = <R extends { id: string }>(rows: readonly R[]) =>
  new Map(rows.map((row) => [row.id, row]))

const variantIdsOf = (lines: readonly SaleLineInput[]) => [
  ...new Set(lines.map(({ variantId }) => variantId)),
]

/** Archived goods still sell. */
const soldGoods = (db: LocalDb, variantIds: readonly string[], locationId: string) =>
  db.select<SoldGoods>(
    `SELECT v.*, i.name AS item_name, i.item_type, i.taxable, i.category_id,
       (SELECT price FROM location_prices p
         WHERE p.variant_id = v.id AND p.location_id = ? AND p.deleted_at IS NULL
         ORDER BY p.id DESC LIMIT 1) AS location_price
     FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND v.deleted_at IS NULL`,
    [locationId, JSON.stringify(variantIds)],
  )

const saleUnits = (db: LocalDb, variantIds: readonly string[]) =>
  variantIds.length === 0
    ? []
    : db.select<SaleUnit>(
        `SELECT vu.*, u.code FROM variant_units vu JOIN units u ON u.id = vu.unit_id
         WHERE vu.variant_id IN (SELECT value FROM json_each(?)) AND vu.deleted_at IS NULL`,
        [JSON.stringify(variantIds)],
      )

/**
 * A unit that was not found fails the first check as well, since its variant_id is undefined.
 */
function saleUnitOf(line: SaleLineInput, unit: SaleUnit | undefined) {
  if (unit?.variant_id !== line.variantId || unit.for_sale !== 1) {
    throw new AppError('INVALID', 'Satuan jual tidak ditemukan untuk produk ini')
  }
  // Units are sold whole: 2000 passes, 1500 does not.
  if (line.qtyMilli % 1000 !== 0) {
    throw new AppError('INVALID', `Jumlah ${unit.code} harus bilangan bulat`)
  }
  return unit
}

/** Lower prices for larger quantities, for everyone or for the customer's group. */
const priceTiers = (db: LocalDb, variantIds: readonly string[], customerId: string | null) =>
  variantIds.length === 0
    ? []
    : db.select<Row<'price_tiers'>>(
        `SELECT * FROM price_tiers
         WHERE variant_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
           AND (coalesce(customer_group, '') = ''
             OR customer_group = (SELECT customer_group FROM customers WHERE id = ?))`,
        [JSON.stringify(variantIds), customerId],
      )
