/*
 * Turns the reward lines of a sale into redemption records and points deductions. Lines are
 * gathered by reward, each reward is checked by rewardProblem against the member's points, limit
 * and stock, and writing begins when all have passed. A refusal thrown while checking therefore
 * comes before the first insert here. Each redemption row is followed by its own points posting,
 * which refers back to that row.
 */
import { newRow } from '../../db/ids'
import { findRow, insertRow, requireRow } from '../../db/rows'
import { nextDocumentNumber } from '../../store/document-numbers'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { groupBy } from '../../values/group-by'
import { postLoyaltyPoints } from '../customers/loyalty-points'
import { loyaltyEnabled } from './loyalty-config'
import { type Reward, rewardProblem } from './reward-rules'

export interface RewardLine {
  rewardId: string
  variantId: string
  qtyMilli: number
}

interface RewardSale {
  id: string
  number: string
  at: string
  customerId: string | null
  locationId: string
}

/** Takes the points for what a sale gives away, or refuses the whole sale. */
export function redeemRewards(store: StoreService, sale: RewardSale, lines: readonly RewardLine[]) {
  if (lines.length === 0) return
  const { db } = store
  if (!loyaltyEnabled(db)) {
    throw new AppError('INVALID', 'Program poin tidak aktif — hapus baris hadiah dari keranjang')
  }
  if (!sale.customerId) throw new AppError('INVALID', 'Pilih member untuk menukar hadiah')
  const customer = requireRow(db, 'customers', sale.customerId, 'Pelanggan')
  // Rewards are judged by the time of the sale, not by the clock at the moment of this call.
  const now = new Date(sale.at)
  let needed = 0
  // Lines of the same reward are added up first, so two lines can't each pass a limit that they
  // exceed together.
  const wishes = [...groupBy(lines, ({ rewardId }) => rewardId)].map(([rewardId, ofReward]) => {
    const reward = findReward(store, rewardId)
    const quantity = ofReward.reduce((sum, line) => sum + rewardQuantity(reward, line), 0)
    const problem = rewardProblem(db, { reward, customer, quantity, now, needed })
    if (problem) {
      // The error code hangs on the opening words of rewardProblem's message, so a new wording
      // there must be matched here.
      const isPoor = problem.startsWith('Poin tidak cukup')
      const code = isPoor ? 'INSUFFICIENT_POINTS' : 'REWARD_UNAVAILABLE'
      throw new AppError(code, `${reward.name}: ${problem}`)
    }
    // Nothing is posted yet, so the balance still looks full to the next reward. After two rewards
    // of 50 points, one of 30 is checked against 130.
    needed += reward.points_cost * quantity
    return { reward, quantity }
  })
  for (const { reward, quantity } of wishes) {
    insertRedemption(store, sale, customer.id, reward, quantity)
  }
}

/**
 * A deleted reward counts as missing, though its row is still there.
 */
function findReward({ db }: StoreService, id: string): Reward {
  const reward = findRow(db, 'loyalty_rewards', id)
  if (!reward || reward.deleted_at) throw notFound('Hadiah')
  return reward
}

function rewardQuantity({ name, type, ...reward }: Reward, { variantId, qtyMilli }: RewardLine) {
  if (type !== 'FREE_PRODUCT' || reward.variant_id !== variantId) {
    throw new AppError('INVALID', `Baris hadiah "${name}" tidak sesuai`)
  }
  // A reward of nothing has no multiples.
  if (reward.qty_milli < 1 || qtyMilli % reward.qty_milli !== 0) {
    throw new AppError(
      'INVALID',
      `Jumlah hadiah "${name}" harus kelipatan ${reward.qty_milli / 1000}`,
    )
  }
  // With qty_milli 2000, a line of 6000 makes 3 rewards; one of 5000 was refused above.
  return qtyMilli / reward.qty_milli
}

function insertRedemption(
  store: StoreService,
  { id: saleId, number: saleNumber, at, locationId }: RewardSale,
  customerId: string,
  { id: rewardId, name, type, points_cost, variant_id, qty_milli }: Reward,
  quantity: number,
) {
  const { db, session } = store
  const row = newRow()
  const number = nextDocumentNumber(db, 'RDM', 'reward_redemptions')
  const points = quantity * points_cost
  insertRow(db, 'reward_redemptions', {
    ...row,
    number,
    at,
    created_at: at,
    updated_at: at,
    user_id: session.userId,
    reward_id: rewardId,
    reward_name: name,
    type,
    points,
    qty: quantity,
    customer_id: customerId,
    sale_id: saleId,
    note: saleNumber,
    channel: 'POS',
    variant_id,
    qty_milli: quantity * qty_milli,
    location_id: locationId,
  })
  // The minus turns the cost into a deduction: 2 rewards of 50 points post -100.
  postLoyaltyPoints(store, {
    customerId,
    points: -points,
    kind: 'REDEEM',
    at,
    refType: 'reward_redemption',
    refId: row.id,
    note: `${number} · ${name}${quantity > 1 ? ` ×${quantity}` : ''}`,
  })
}
