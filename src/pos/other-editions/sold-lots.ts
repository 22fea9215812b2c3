/*
 * Returns goods to their lots when a line is refunded with restock or a sale is voided. The rows
 * of sale_item_lots work as a ledger: their sum per lot is what that lot can still get back, and
 * each return adds a negative row.
 */
import { nowIso } from '../../db/clock'
import { newId } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertOther } from '../effects/other-tables'
import type { SaleEffectHandler } from '../effects/sale-effects'

/** Goods kept by lot go back to the lots that they were taken from. */
export const soldLots: SaleEffectHandler = {
  refundLine({ db }, { item, qtyMilli, restock, at }) {
    if (restock) restoreSaleItemLots(db, item.id, qtyMilli, at)
  },
  voidSale({ db }, { items, at }) {
    for (const { id, qty_milli, refunded_qty_milli } of items) {
      // What was refunded before is left out: a line of 3000 with 1000 refunded passes 2000.
      restoreSaleItemLots(db, id, qty_milli - refunded_qty_milli, at)
    }
  },
}

/** What each lot still has in a sold line, in the order in which they were taken. */
function saleItemLotBalances(db: LocalDb, saleItemId: string) {
  const balances = new Map<string, number>()
  const taken = db.select<{ lot_id: string; qty_milli: number }>(
    'SELECT lot_id, qty_milli FROM sale_item_lots WHERE sale_item_id = ? ORDER BY created_at, id',
    [saleItemId],
  )
  for (const { lot_id, qty_milli } of taken) {
    // A Map keeps a key where it was first set, so later negative rows don't change the order.
    balances.set(lot_id, (balances.get(lot_id) ?? 0) + qty_milli)
  }
  return [...balances].filter(([, qtyMilli]) => qtyMilli > 0)
}

/**
 * Fills the lots in turn, each up to its balance: if 2000 came from one lot and 1000 from the
 * next, 2500 gives back 2000 and 500.
 */
function restoreSaleItemLots(db: LocalDb, saleItemId: string, qtyMilli: number, at: string) {
  let left = qtyMilli
  for (const [lotId, balance] of saleItemLotBalances(db, saleItemId)) {
    if (left < 1) return
    const back = Math.min(balance, left)
    db.execute(
      `UPDATE stock_lots SET qty_milli = qty_milli + ?, updated_at = ?, version = version + 1
       WHERE id = ?`,
      [back, nowIso(), lotId],
    )
    insertOther(db, 'sale_item_lots', {
      id: newId(),
      sale_item_id: saleItemId,
      lot_id: lotId,
      qty_milli: -back,
      created_at: at,
    })
    left -= back
  }
}
