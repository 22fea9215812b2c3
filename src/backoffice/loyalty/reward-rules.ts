/*
 * Decides whether a member may take a reward and words the refusal. The checks run from state and
 * period through tier and points to member limit and stock, and the first failure is returned.
 * Past use is added up from completed redemptions when it is needed, rather than kept in a
 * counter.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { readJsonList } from '../../values/json'
import { customerPointsBalance } from '../customers/loyalty-points'
import { mergedCustomerIds } from '../customers/merged-customers'

export type Reward = Row<'loyalty_rewards'>

export interface RewardWish {
  reward: Reward
  customer: Pick<Row<'customers'>, 'id' | 'tier'>
  quantity: number
  now: Date
  /** Points that other rewards of the same sale take. */
  needed: number
}

/** Why the member can't have the reward; undefined: they can. */
export function rewardProblem(db: LocalDb, wish: RewardWish): string | undefined {
  const { reward, customer, quantity, now } = wish
  if (reward.active !== 1 || reward.deleted_at) return 'Hadiah tidak aktif'
  if (!isInRewardPeriod(reward, now)) return 'Hadiah di luar periode penukaran'
  const tiers = readJsonList(reward.tier_keys_json, 'loyalty_rewards.tier_keys_json').map(String)
  // An empty list admits members of any tier.
  if (tiers.length > 0 && !tiers.includes(customer.tier ?? '')) {
    return `Hadiah khusus tier ${tiers.join(', ')}`
  }
  const need = wish.needed + quantity * reward.points_cost
  const balance = customerPointsBalance(db, customer.id)
  if (balance < need) return `Poin tidak cukup (butuh ${need}, sisa ${balance})`
  const { per_member_limit: limit, stock } = reward
  // The limit covers what was redeemed under all ids that mergedCustomerIds returns. With a limit
  // of 3 and 2 already redeemed, a wish for 2 fails because 3 < 4.
  const own = limit === null ? 0 : redeemedQty(db, reward.id, mergedCustomerIds(db, customer.id))
  if (limit !== null && limit < quantity + own) {
    return `Batas penukaran ${limit}× per member sudah tercapai`
  }
  // The stock column is the total on offer, not what remains: 10 with 8 redeemed leaves 2. Without
  // a stock, left equals the wish and passes.
  const left = stock === null ? quantity : Math.max(0, stock - redeemedQty(db, reward.id))
  if (left < quantity) return left > 0 ? `Stok hadiah tersisa ${left}` : 'Stok hadiah habis'
  return undefined
}

/** Bare dates are whole days on the clock of this phone; what can't be read sets no bound. */
export function isInRewardPeriod(
  { starts_at, ends_at }: Pick<Reward, 'starts_at' | 'ends_at'>,
  now: Date,
) {
  const moment = (text: string | null, time: string) =>
    Date.parse(/^\d{4}-\d{2}-\d{2}$/.test(text ?? '') ? `${text}T${time}` : (text ?? ''))
  const isBefore = now.getTime() < moment(starts_at, '00:00:00')
  // The end is tested as a negated "after" because an unreadable date gives NaN, and comparisons
  // with NaN are false; a plain now <= NaN would close the period.
  return !isBefore && !(now.getTime() > moment(ends_at, '23:59:59.999'))
}

/** undefined: by everybody. */
const redeemedQty = (db: LocalDb, rewardId: string, customerIds?: readonly string[]) =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(qty), 0) AS sum FROM reward_redemptions
     WHERE reward_id = ?1 AND status = 'COMPLETED'
       AND (?2 IS NULL OR customer_id IN (SELECT value FROM json_each(?2)))`,
    [rewardId, customerIds ? JSON.stringify(customerIds) : null],
  )!.sum
