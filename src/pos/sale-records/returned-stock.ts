import { parseSaleComponents } from '../../backoffice/stock/component-costs'
import { postStockMovement } from '../../backoffice/stock/stock-movements'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { defaultLocationId } from '../../store/location-access'
import { roundMoney } from '../../values/rounding'

/** A sale of services took nothing from stock, so nothing of it goes back there. */
export const saleHasStockMovements = (db: LocalDb, saleId: string) =>
  db.selectOne("SELECT id FROM stock_movements WHERE ref_type = 'sale' AND ref_id = ? LIMIT 1", [
    saleId,
  ]) !== undefined

interface GoodsReturn {
  type: 'REFUND' | 'VOID'
  /** The document that brings them back. */
  refType: string
  refId: string
  /** Of the sale. */
  locationId: string | null
  at: string
  reason: string
  userId: string
}

interface ReturnedItem {
  item: Row<'sale_items'>
  qtyMilli: number
}

export function returnToStock(
  db: LocalDb,
  line: ReturnedItem,
  { locationId, ...movement }: GoodsReturn,
) {
  for (const goods of returnedGoods(line)) {
    postStockMovement(db, {
      ...goods,
      ...movement,
      locationId: locationId ?? defaultLocationId(db) ?? '',
    })
  }
}

function returnedGoods({ item, qtyMilli }: ReturnedItem) {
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
