/*
 * Lets a member's tier lower the price of a cart, posts points once the sale is made, and takes
 * them back on a return or void. The ledger is the only memory between these steps: entries carry
 * the sale's id and a reference type for sale, refund or void, and pointsOf adds them up to tell
 * what is still to be taken. Earning reads the payments table, so the payments must be written
 * before afterSale runs. Both ways back end in takePointsBack, which also refreshes the tier.
 */
import { postLoyaltyPoints } from '../../backoffice/customers/loyalty-points'
import { resolveMergedCustomerId } from '../../backoffice/customers/merged-customers'
import { loyaltyConfig, loyaltyEnabled } from '../../backoffice/loyalty/loyalty-config'
import { GIFT_CARD, refreshCustomerTier } from '../../backoffice/loyalty/member-tiers'
import { withIdsFrom } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { groupDigits } from '../../values/money'
import { roundMoney } from '../../values/rounding'
import type { Cart, PricedCart } from '../prices/priced-cart'
import type { Promotion } from '../prices/promotions'
import type { PostedSale, SaleEffectHandler } from './sale-effects'

/** What members earn with a sale, and what their tier takes off its price. */
export const memberPoints: SaleEffectHandler = {
  pricing(store, cart) {
    const promotion = memberDiscount(store.db, cart)
    return promotion && { promotions: [promotion] }
  },
  afterSale: (store, sale, _cart, priced) => earnPoints(store, sale, priced),
  refundLine(store, { sale, refundId, at }) {
    // A total of 0 would make the share below a division by zero.
    if (!sale.customer_id || sale.grand_total <= 0) return
    const earned = pointsOf(store.db, sale.id, ['sale'], 'EARN')
    if (earned <= 0) return
    // Counted anew from all returns so far: however a sale comes back, all its points go in the end.
    const { refunded } = store.db.selectOne<{ refunded: number }>(
      `SELECT coalesce(sum(r.amount), 0) AS refunded
       FROM sale_items i JOIN refund_items r ON r.sale_item_id = i.id WHERE i.sale_id = ?`,
      [sale.id],
    )!
    // Capped at 1, so that no more than the earned points can fall due.
    const share = Math.min(sale.grand_total, refunded) / sale.grand_total
    // Earlier returns stand in the ledger below zero, so adding them subtracts what was already
    // taken. With 50 points earned, half the total refunded and 15 taken before, 25 − 15 = 10 are
    // due now.
    const due = roundMoney(earned * share) + pointsOf(store.db, sale.id, ['sale_refund'])
    const number = store.db.selectOne<{ number: string }>(
      'SELECT number FROM refunds WHERE id = ?',
      [refundId],
    )?.number
    const note = `Retur ${number ?? ''} (${sale.number})`
    takePointsBack(store, sale, { points: due, note, refType: 'sale_refund', at })
  },
  voidSale(store, { sale, at }) {
    if (!sale.customer_id) return
    // What was earned less what returns have taken: 50 − 15 leaves 35 to take back.
    const points = pointsOf(store.db, sale.id, ['sale', 'sale_refund'])
    const back = { points, note: `Void ${sale.number}`, refType: 'sale_void', at }
    // Two phones may cancel the same sale.
    withIdsFrom(`sale-void-points|${sale.id}`, () => takePointsBack(store, sale, back))
  },
}

/** A discount like any other promotion, on all that is no fee. */
function memberDiscount(db: LocalDb, { customerId, lines }: Cart): Promotion | undefined {
  if (!customerId || !loyaltyEnabled(db)) return undefined
  // The cart may still name a customer who was merged into another; the tier is read from the one
  // that remains.
  const customer = findRow(db, 'customers', resolveMergedCustomerId(db, customerId))
  const tier =
    customer &&
    !customer.deleted_at &&
    loyaltyConfig(db).tiers.find(({ key }) => key === customer.tier)
  if (!tier || tier.discountBps <= 0) return undefined
  const variantIds = lines
    .filter(({ key }) => !key.startsWith('fee:'))
    .map(({ variantId }) => variantId)
  // Archived items are left out, which includes the service variants that checkout makes for fees
  // and rent.
  const sold = db.select<{ id: string }>(
    `SELECT v.id FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND i.archived = 0`,
    [JSON.stringify(variantIds)],
  )
  // Without a target there is nothing to discount, so no promotion is made at all.
  if (sold.length === 0) return undefined
  return {
    id: `tier:${tier.key}`,
    name: `Diskon member ${tier.name}`,
    type: 'PERCENT_OFF',
    scope: 'VARIANT',
    targetIds: sold.map(({ id }) => id),
    value: tier.discountBps,
    active: true,
    usageCount: 0,
    usageLimit: null,
    buyQty: null,
    getQty: null,
    minQtyMilli: null,
    code: null,
    startsAt: null,
    endsAt: null,
    daysOfWeek: null,
    timeFrom: null,
    timeTo: null,
  }
}

/** Not for what was paid with credit, nor for gift cards. */
function earnPoints(store: StoreService, sale: PostedSale, { lines, grandTotal }: PricedCart) {
  const { db } = store
  const { id: refId, number, at, customerId } = sale
  if (!customerId || !loyaltyEnabled(db)) return
  const { tiers, minSpend, earnPerRupiah } = loyaltyConfig(db)
  // The tier is brought up to date first, and the one that comes out of it sets the multiplier for
  // this sale.
  const tier = refreshCustomerTier(db, customerId, { tiers })
  const { credit } = db.selectOne<{ credit: number }>(
    `SELECT coalesce(sum(amount), 0) AS credit FROM payments
     WHERE sale_id = ? AND method = 'STORE_CREDIT'`,
    [refId],
  )!
  const cards = lines
    .filter(({ sku }) => sku === GIFT_CARD)
    .reduce((sum, { total }) => sum + total, 0)
  // Credit and gift cards can overlap: a card of 100,000 bought with 50,000 of credit would give
  // −50,000, which becomes 0.
  const spent = Math.max(0, grandTotal - credit - cards)
  const multiplierBps = tier?.multiplierBps ?? 10_000
  // The multiplier is in ten-thousandths, so 150,000 at 12,500 with 10,000 rupiah to a point is
  // 18.75. The fraction is dropped, not rounded.
  const points = Math.floor((spent * multiplierBps) / (earnPerRupiah * 10_000))
  if (spent < minSpend || points <= 0) return
  // False or undefined without a tier or at ×1; the filter below then leaves it out of the note.
  const times = tier && multiplierBps !== 10_000 && `${tier.name} ×${multiplierBps / 10_000}`
  postLoyaltyPoints(store, {
    customerId,
    points,
    kind: 'EARN',
    refType: 'sale',
    refId,
    at,
    note: [number, `Rp${groupDigits(spent)}`, times].filter(Boolean).join(' · '),
  })
}

/**
 * Without a kind, coalesce compares the column with itself, so that earned and reversed points are
 * added together.
 */
const pointsOf = (db: LocalDb, saleId: string, refTypes: readonly string[], kind?: 'EARN') =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(points), 0) AS sum FROM loyalty_ledger
     WHERE ref_id = ?1 AND ref_type IN (SELECT value FROM json_each(?2)) AND kind = coalesce(?3, kind)`,
    [saleId, JSON.stringify(refTypes), kind ?? null],
  )!.sum

function takePointsBack(
  store: StoreService,
  { id: refId, customer_id }: Row<'sales'>,
  { points, ...back }: { points: number; note: string; refType: string; at: string },
) {
  // Both callers have returned already if the sale has no customer; the empty text only satisfies
  // the type.
  const customerId = customer_id ?? ''
  if (points > 0) {
    const movement = { customerId, points: -points, kind: 'REVERSAL', refId } as const
    postLoyaltyPoints(store, { ...movement, ...back })
  }
  // Runs even when no points were due, since a tier can hang on what was spent and not only on
  // points.
  if (loyaltyEnabled(store.db)) refreshCustomerTier(store.db, customerId)
}
