import { nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import { roundMoney } from '../../values/rounding'
import { recostParentVariants } from './component-costs'

export interface StockMovement {
  variantId: string
  locationId: string
  type: 'SALE' | 'USAGE' | 'VOID' | 'REFUND' | 'INITIAL'
  /** Thousandths of the unit; above 0 comes in, below 0 goes out. */
  qtyMilli: number
  /** Rupiah for one unit that comes in; left out: what the stock costs now. */
  unitCost?: number
  /** The document that moved the stock. */
  refType: string
  refId: string
  reason?: string | null
  userId?: string | null
  at?: string
}

/**
 * Stock that came in or went out, with the average cost that follows from it. Belongs in the
 * transaction of its document. Stock may fall below 0: whether that is allowed, callers decide.
 */
export function postStockMovement(db: LocalDb, movement: StockMovement) {
  const { variantId, locationId, qtyMilli, unitCost, at = nowIso() } = movement
  const before = stockAt(db, variantId, locationId)
  const avgCost =
    unitCost === undefined
      ? before.avgCost
      : movingAverageCost(before.onHandMilli, before.avgCost, qtyMilli, unitCost)
  const onHandMilli = before.onHandMilli + qtyMilli
  insertRow(db, 'stock_movements', {
    id: newId(),
    variant_id: variantId,
    location_id: locationId,
    at,
    type: movement.type,
    qty_milli: qtyMilli,
    unit_cost: unitCost ?? avgCost,
    balance_after_milli: onHandMilli,
    ref_type: movement.refType,
    ref_id: movement.refId,
    reason: movement.reason ?? null,
    user_id: movement.userId ?? null,
    created_at: nowIso(),
  })
  db.execute(
    `INSERT INTO stock_levels (variant_id, location_id, on_hand_milli, avg_cost, updated_at)
     VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (variant_id, location_id) DO UPDATE SET on_hand_milli = excluded.on_hand_milli,
       avg_cost = excluded.avg_cost, updated_at = excluded.updated_at`,
    [variantId, locationId, onHandMilli, avgCost, at],
  )
  if (before.costPrice !== undefined && before.costPrice !== avgCost) {
    updateRow(db, 'item_variants', { cost_price: avgCost, updated_at: at }, 'id = ?', [variantId])
    recostParentVariants(db, variantId)
  }
  return { avgCost, onHandMilli }
}

/** `costPrice` is undefined for a variant that this phone doesn't know. */
function stockAt(db: LocalDb, variantId: string, locationId: string) {
  const level = db.selectOne<{ on_hand_milli: number; avg_cost: number | null }>(
    'SELECT on_hand_milli, avg_cost FROM stock_levels WHERE variant_id = ? AND location_id = ?',
    [variantId, locationId],
  )
  const costPrice = db.selectOne<{ cost_price: number }>(
    'SELECT cost_price FROM item_variants WHERE id = ?',
    [variantId],
  )?.cost_price
  return {
    costPrice,
    avgCost: level?.avg_cost ?? costPrice ?? 0,
    onHandMilli: level?.on_hand_milli ?? 0,
  }
}

/** What a unit costs on average once stock came in; what goes out leaves the average as it is. */
export function movingAverageCost(
  onHandMilli: number,
  avgCost: number,
  incomingMilli: number,
  unitCost: number,
): number {
  if (incomingMilli < 1) return avgCost
  if (onHandMilli <= 0) return unitCost
  const value = onHandMilli * avgCost + incomingMilli * unitCost
  return roundMoney(value / (onHandMilli + incomingMilli))
}
