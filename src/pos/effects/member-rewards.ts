/*
 * Redeems rewards and uses up a voucher when a sale is made, and undoes this when the sale comes
 * back. A return gives points back in proportion to the quantity, while a void gives back the
 * points of each redemption still COMPLETED and frees the vouchers. The status column guards
 * against doing things twice, as each step looks only for rows in the state it is about to change.
 * The points refer to the redemption and not to the sale, which keeps them out of the sums that
 * member-points makes by sale.
 */
import { postLoyaltyPoints } from '../../backoffice/customers/loyalty-points'
import { redeemRewards } from '../../backoffice/loyalty/redeem-rewards'
import { laterThan } from '../../db/clock'
import { withIdsFrom } from '../../db/ids'
import { updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { roundMoney } from '../../values/rounding'
import type { PostedSale, ReturnedLine, SaleEffectHandler, VoidedSale } from './sale-effects'

/** What was taken for points or paid with a voucher, on whatever device: it is given back with the sale. */
export const memberRewards: SaleEffectHandler = {
  afterSale(store, sale, { lines }, { voucherCode }) {
    const taken = lines.flatMap(({ rewardId, ...line }) => (rewardId ? { ...line, rewardId } : []))
    redeemRewards(store, sale, taken)
    if (voucherCode) takeVoucher(store, sale, voucherCode)
  },
  refundLine(store, returned) {
    // A line that cost something was no reward, so the redemptions need not be searched for it.
    if (returned.item.unit_price === 0 && returned.qtyMilli > 0) returnReward(store, returned)
  },
  voidSale(store, voided) {
    // Two phones may cancel the same sale.
    withIdsFrom(`sale-void-rewards|${voided.sale.id}`, () => voidRedemptions(store, voided))
    freeVouchers(store, voided)
  },
}

/** Once: a sale of another phone may have come in between. */
function takeVoucher({ db }: StoreService, { id: used_sale_id, at }: PostedSale, code: string) {
  // Only the stored code is put in capitals, so the code passed in must already be in capitals to
  // match.
  const voucher = db.selectOne<{ id: string; updated_at: string }>(
    "SELECT id, updated_at FROM loyalty_vouchers WHERE upper(code) = ? AND status = 'ACTIVE'",
    [code],
  )
  if (!voucher) throw new AppError('VOUCHER_INVALID', `Voucher ${code} sudah dipakai`)
  const used = { status: 'USED', used_sale_id, used_at: at }
  const changes = { ...used, updated_at: laterThan(voucher.updated_at, at) }
  updateRow(db, 'loyalty_vouchers', changes, 'id = ?', [voucher.id])
}

type Redemption = Row<'reward_redemptions'>

function returnReward(store: StoreService, { sale, item, qtyMilli, at }: ReturnedLine) {
  const { db } = store
  // If one sale holds several redemptions of the article, the oldest open one is dealt with first.
  const redemption = db.selectOne<Redemption>(
    `SELECT * FROM reward_redemptions WHERE sale_id = ? AND status = 'COMPLETED' AND channel = 'POS'
       AND variant_id = ? ORDER BY at, id LIMIT 1`,
    [sale.id, item.variant_id],
  )
  // Also keeps a quantity of 0 out of the division below.
  if (!redemption?.qty_milli) return
  const { points: all, reward_name, id: refId, customer_id: customerId } = redemption
  const refType = 'reward_redemption_refund'
  const { before } = db.selectOne<{ before: number }>(
    `SELECT coalesce(sum(points), 0) AS before FROM loyalty_ledger
     WHERE ref_id = ? AND ref_type = ?`,
    [refId, refType],
  )!
  // Each return is rounded by itself, and the cap keeps the sum from passing what was paid. For
  // 200 points and three units returned singly, this gives 67, 67 and then 66 instead of 67.
  const points = Math.min(roundMoney((qtyMilli * all) / redemption.qty_milli), all - before)
  if (points <= 0) return
  const note = `Retur ${sale.number} · ${reward_name}`
  postLoyaltyPoints(store, { customerId, points, kind: 'REVERSAL', note, refType, refId, at })
  // Once RETURNED, the redemption is found neither by a further return nor by a void.
  if (before + points >= all) changeRedemption(store, redemption, at, { status: 'RETURNED' })
}

function voidRedemptions(store: StoreService, { sale, at }: VoidedSale) {
  const redemptions = store.db.select<Redemption>(
    `SELECT * FROM reward_redemptions WHERE sale_id = ? AND status = 'COMPLETED' ORDER BY at, id`,
    [sale.id],
  )
  for (const redemption of redemptions) {
    const { id: refId, customer_id: customerId, points, reward_name } = redemption
    postLoyaltyPoints(store, {
      customerId,
      points,
      kind: 'REVERSAL',
      at,
      refType: 'reward_redemption_void',
      refId,
      note: `Void ${sale.number} · ${reward_name}`,
    })
    changeRedemption(store, redemption, at, {
      status: 'VOIDED',
      voided_at: at,
      voided_by: store.session.userId,
      void_reason: `Void ${sale.number}`,
    })
  }
}

/**
 * Takes the row as it was read, because the new updated_at is worked out from the old one.
 */
const changeRedemption = (
  { db }: StoreService,
  { id, updated_at }: Redemption,
  at: string,
  changes: Partial<Redemption>,
) =>
  updateRow(
    db,
    'reward_redemptions',
    { ...changes, updated_at: laterThan(updated_at, at) },
    'id = ?',
    [id],
  )

/**
 * Clearing used_sale_id with the status means that a second run for the same sale finds nothing.
 * Returns don't come here, so a voucher stays used even if all goods are brought back.
 */
function freeVouchers({ db }: StoreService, { sale, at }: VoidedSale) {
  const vouchers = db.select<{ id: string; updated_at: string }>(
    "SELECT id, updated_at FROM loyalty_vouchers WHERE used_sale_id = ? AND status = 'USED'",
    [sale.id],
  )
  for (const { id, updated_at } of vouchers) {
    const free = { status: 'ACTIVE', used_sale_id: null, used_at: null }
    const changes = { ...free, updated_at: laterThan(updated_at, at) }
    updateRow(db, 'loyalty_vouchers', changes, 'id = ?', [id])
  }
}
