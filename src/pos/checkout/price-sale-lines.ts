/*
 * Turns a cart into a priced cart: it checks the lines, gathers prices, notes and promotions from
 * the effect handlers, then works out discount, tax and rounding and adds them up. Handler prices
 * go into priceLines first, and its result is split into listed lines and lines with a fixed
 * price. Only listed lines get an entry in the discounts map, so having a key there later decides
 * which lines count for the rounding of the total. Whole amounts and unique line keys are
 * preconditions for all of this, which is why the check runs before any handler is called.
 */
import { appClock } from '../../db/clock'
import { businessProfile } from '../../store/business-profile'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { bpsOf, roundMoney } from '../../values/rounding'
import { saleEffectHandlers } from '../effects/sale-effects'
import { hasFixedPrice, type LinePrice, priceLines } from '../prices/line-prices'
import type { Cart, PricedCart, PricedCartLine, SaleLineInput } from '../prices/priced-cart'
import {
  bestPromotion,
  isPromotionActive,
  locationPromotions,
  type Promotion,
} from '../prices/promotions'

interface TaxRule {
  /**
   * In basis points: 1100 means 11 %, as 10_000 is the whole.
   */
  rateBps: number
  /** Prices hold the tax already. */
  inclusive: boolean
}

/**
 * The amount is raised in place while handlers add to it; the promotion stays the one picked
 * first.
 */
interface LineDiscount {
  amount: number
  promotionId: string | null
}

/** Prices a sale and writes nothing. */
export function priceSaleLines(store: StoreService, cart: Cart, now = appClock()): PricedCart {
  const profile = businessProfile(store.db)
  checkLines(cart.lines)
  const locationId = resolveCurrentLocationId(store.db)
  const added = saleEffectHandlers.flatMap((handler) => handler.pricing?.(store, cart, now) ?? [])
  // If two handlers price the same key, the later handler wins, as a Map keeps the last entry. The
  // notes below follow the same rule.
  const handlerPrices = new Map(added.flatMap(({ prices = [] }) => [...prices]))
  const handlerNotes = new Map(added.flatMap(({ notes = [] }) => [...notes]))
  const prices = priceLines(store.db, cart, locationId, handlerPrices)

  // A fixed price was agreed with somebody, so it stays as it is, to the rupiah.
  const listed = prices.filter(({ line }) => !hasFixedPrice(line))
  // Without a listed line nothing could take a promotion, so the read is skipped.
  const promotions = listed.length > 0 ? locationPromotions(store.db, locationId) : []
  // Promotions brought by handlers pass the same check of time and state as those of the location.
  const active = [...promotions, ...added.flatMap((more) => more.promotions ?? [])].filter(
    (promotion) => isPromotionActive(promotion, now),
  )
  const discounts = lineDiscounts(store, cart, now, listed, active)

  const tax = { rateBps: profile.tax_rate_bps, inclusive: profile.tax_inclusive === 1 }
  const lines = prices.map((price) =>
    pricedLine(price, discounts.get(price.line.key), handlerNotes.get(price.line.key), tax),
  )
  // Only listed lines are rounded. With a unit of 100, listed lines of 10_130 and a fixed line of
  // 5_555 give an adjustment of -30 and a grand total of 15_655.
  const listedTotal = sum(lines.filter(({ key }) => discounts.has(key)).map(({ total }) => total))
  const roundingAdjustment = roundingOf(listedTotal, profile.rounding_unit)
  // A promotion used on several lines appears once in promotionIds, so the sale counts it as one
  // use.
  return {
    lines,
    subtotal: sum(lines.map(({ gross }) => gross)),
    discountTotal: sum(lines.map(({ lineDiscount }) => lineDiscount)),
    taxTotal: sum(lines.map((line) => line.tax)),
    taxInclusive: tax.inclusive,
    roundingAdjustment,
    grandTotal: sum(lines.map(({ total }) => total)) + roundingAdjustment,
    promotionIds: [...new Set(lines.flatMap(({ promotionId }) => promotionId ?? []))],
  }
}

const sum = (amounts: readonly number[]) => amounts.reduce((a, b) => a + b, 0)

function checkLines(lines: readonly SaleLineInput[]) {
  // A line without an override is checked as 0 and passes.
  for (const { qtyMilli, unitPriceOverride: price = 0 } of lines) {
    if (qtyMilli < 1) throw new AppError('INVALID', 'Jumlah barang harus lebih dari 0')
    // Catches fractions such as 1.5, and also NaN, which slips through the comparison above.
    if (!Number.isSafeInteger(qtyMilli)) throw new AppError('INVALID', 'Jumlah barang tidak valid')
    if (!Number.isSafeInteger(price) || price < 0) {
      throw new AppError('INVALID', 'Harga barang tidak valid')
    }
  }
  // Discounts and prices are given by key: two lines of one name would share them.
  if (new Set(lines.map(({ key }) => key)).size < lines.length) {
    throw new AppError('INVALID', 'Baris penjualan tercatat dua kali')
  }
}

/** What each listed line gives away, by key: its best promotion, then what effect handlers add. */
function lineDiscounts(
  store: StoreService,
  cart: Cart,
  now: Date,
  prices: readonly LinePrice[],
  promotions: readonly Promotion[],
) {
  // Each listed line gets an entry, even with an amount of 0, so the lookups by key below find
  // one.
  const discounts = new Map(
    prices.map((price) => [price.line.key, promotionDiscount(price, promotions)]),
  )
  for (const handler of saleEffectHandlers) {
    if (!handler.lineDiscount) continue
    // Built anew for each handler, so the second one sees the discount that the first one left.
    const lines = prices.map(({ line: { key, variantId }, gross }) => ({
      key,
      variantId,
      gross,
      discount: discounts.get(key)!.amount,
    }))
    const more = handler.lineDiscount(store, cart, now, lines)
    for (const { key, gross, discount } of lines) {
      // A handler can only add, and never beyond the gross: with a gross of 10_000 and a discount
      // of 8_000, 5_000 more ends at 10_000, and -500 changes nothing.
      discounts.get(key)!.amount = Math.min(gross, discount + Math.max(0, more?.get(key) ?? 0))
    }
  }
  return discounts
}

function promotionDiscount(
  { goods, unit, unitPrice, qtyMilli, gross }: LinePrice,
  promotions: readonly Promotion[],
): LineDiscount {
  // Quantities are in base units, so the price must be too: a unit with factor_milli 12_000 sold
  // at 60_000 is compared at 5_000.
  const best = bestPromotion(promotions, {
    variantId: goods.id,
    categoryId: goods.category_id,
    unitPrice: unit ? roundMoney((unitPrice * 1000) / unit.factor_milli) : unitPrice,
    qtyMilli,
  })
  return { amount: Math.min(best?.discount ?? 0, gross), promotionId: best?.id ?? null }
}

function pricedLine(
  { line, goods, unit, gross, ...price }: LinePrice,
  discount: LineDiscount | undefined,
  handlerNote: string | undefined,
  tax: TaxRule,
): PricedCartLine {
  const lineDiscount = discount?.amount ?? 0
  const net = gross - lineDiscount
  // Tax is taken after the discount, on what the customer really pays for the line.
  const lineTax = goods.taxable === 1 ? taxOf(net, tax) : 0
  const isNamed = goods.name && goods.is_default !== 1
  return {
    key: line.key,
    variantId: goods.id,
    itemType: goods.item_type,
    displayName: isNamed ? `${goods.item_name} - ${goods.name}` : goods.item_name,
    sku: goods.sku,
    note: line.note ?? handlerNote ?? null,
    qtyMilli: price.qtyMilli,
    basePrice: price.basePrice,
    unitPrice: price.unitPrice,
    costPrice: goods.cost_price,
    uomCode: unit?.code ?? null,
    uomFactorMilli: unit?.factor_milli ?? null,
    promotionId: discount?.promotionId ?? null,
    gross,
    lineDiscount,
    net,
    tax: lineTax,
    total: tax.inclusive ? net : net + lineTax,
  }
}

/**
 * An inclusive net already contains the tax, so the part without it is subtracted: at 1100, a net
 * of 11_100 holds 10_000 of goods and 1_100 of tax.
 */
const taxOf = (net: number, { rateBps, inclusive }: TaxRule) =>
  inclusive ? net - roundMoney((net * 10_000) / (rateBps + 10_000)) : bpsOf(net, rateBps)

/**
 * A unit of 0 or 1 means no rounding, which also keeps 0 out of the division. With a unit of 100,
 * 10_170 gives +30.
 */
const roundingOf = (total: number, unit: number) =>
  unit > 1 ? unit * roundMoney(total / unit) - total : 0
