import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { roundMoney } from '../../values/rounding'
import { type LoyaltyTier, loyaltyConfig } from './loyalty-config'

const YEAR_DAYS = 365
export const GIFT_CARD = 'SYS-GIFTCARD'

/** The same time of the day, so many days later on the clock of this phone. */
export function plusDays(moment: Date, days: number) {
  const later = new Date(moment)
  later.setDate(later.getDate() + days)
  return later
}

/** What a customer bought in the last year and kept, without gift cards. */
export function customerYearSpend(db: LocalDb, customerId: string, now = appClock()): number {
  const { spent, cards } = db.selectOne<{ spent: number; cards: number }>(
    `WITH own AS (SELECT id, grand_total - refunded_total AS kept FROM sales
       WHERE customer_id = ? AND status = 'COMPLETED' AND at >= ?)
     SELECT (SELECT coalesce(sum(kept), 0) FROM own) AS spent,
       (SELECT coalesce(sum(i.total * (i.qty_milli - i.refunded_qty_milli) * 1.0 / i.qty_milli), 0)
        FROM own JOIN sale_items i ON i.sale_id = own.id WHERE i.sku = ?) AS cards`,
    [customerId, isoUtc(plusDays(now, -YEAR_DAYS)), GIFT_CARD],
  )!
  return Math.max(0, spent - roundMoney(cards))
}

/** The highest that was reached; of two with the same threshold the later one. */
export const pickTier = (tiers: readonly LoyaltyTier[], spend: number) =>
  tiers
    .filter(({ minSpendYear }) => spend >= minSpendYear)
    .reduce<LoyaltyTier | undefined>(
      (held, tier) => (held && held.minSpendYear > tier.minSpendYear ? held : tier),
      undefined,
    )

/** Each phone finds the tier for itself, so it's no new version of the customer. */
export function refreshCustomerTier(
  db: LocalDb,
  customerId: string,
  { tiers = loyaltyConfig(db).tiers, now = appClock() } = {},
): LoyaltyTier | undefined {
  const tier = pickTier(tiers, customerYearSpend(db, customerId, now))
  const key = tier?.key ?? null
  db.execute('UPDATE customers SET tier = ? WHERE id = ? AND tier IS NOT ?', [key, customerId, key])
  return tier
}

/** But for the accounts of staff; says how many changed. */
export function refreshAllCustomerTiers(db: LocalDb, now: Date): number {
  const { tiers } = loyaltyConfig(db)
  return db
    .select<{ id: string; tier: string | null }>(
      `SELECT id, tier FROM customers WHERE deleted_at IS NULL AND iif(json_valid(flags_json),
         json_extract(flags_json, '$.staffKasbon'), NULL) IS NULL`,
    )
    .filter(
      ({ id, tier }) => refreshCustomerTier(db, id, { tiers, now })?.key !== (tier ?? undefined),
    ).length
}
