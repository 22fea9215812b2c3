import { parseSaleComponents } from '../../backoffice/stock/component-costs'
import { postStockMovement } from '../../backoffice/stock/stock-movements'
import type { LocalDb } from '../../db/local-db'
import { defaultLocationId } from '../../store/location-access'
import { roundMoney } from '../../values/rounding'
import type { RefundLine } from './refund-plan'

/** A sale of services took nothing from stock, so nothing of it goes back there. */
export const saleHasStockMovements = (db: LocalDb, saleId: string) =>
  db.selectOne("SELECT id FROM stock_movements WHERE ref_type = 'sale' AND ref_id = ? LIMIT 1", [
    saleId,
  ]) !== undefined

interface GoodsReturn {
  refundId: string
  /** Of the sale. */
  locationId: string | null
  at: string
  reason: string
  userId: string
}

export function returnToStock(
  db: LocalDb,
  line: RefundLine,
  { refundId, locationId, ...rest }: GoodsReturn,
) {
  for (const goods of returnedGoods(line)) {
    postStockMovement(db, {
      ...goods,
      ...rest,
      type: 'REFUND',
      refType: 'refund',
      refId: refundId,
      locationId: locationId ?? defaultLocationId(db) ?? '',
    })
  }
}

function returnedGoods({ item, qtyMilli }: RefundLine) {
  if (item.item_type === 'STOCKED_GOOD' && item.variant_id) {
    return [{ variantId: item.variant_id, qtyMilli, unitCost: item.cost_snapshot }]
  }
  if (item.item_type !== 'COMPOSITE') return []
  const before = item.refunded_qty_milli
  return parseSaleComponents(item.components_json)
    .map((part) => {
      // From running totals, so that several returns bring back as much as a single one.
      const upTo = (qty: number) => roundMoney((qty * part.qtyMilli) / 1000)
      return { ...part, qtyMilli: upTo(before + qtyMilli) - upTo(before) }
    })
    .filter((part) => part.qtyMilli !== 0)
}
