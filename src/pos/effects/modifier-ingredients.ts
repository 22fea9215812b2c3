/*
 * Puts the ingredients of chosen modifiers back into stock when a line is returned or its sale is
 * voided. Both paths build the document that the movements refer to and pass it to giveBack, which
 * reads the choices from the line's JSON and posts one movement for each ingredient.
 */
import { postStockMovement, type StockMovement } from '../../backoffice/stock/stock-movements'
import type { Row } from '../../db/schema/tables'
import { defaultLocationId } from '../../store/location-access'
import type { StoreService } from '../../store/store-service'
import { saleHasStockMovements } from '../sale-records/returned-stock'
import { modifierIngredientQtys, parseModifierChoices } from './modifier-choices'
import type { SaleEffectHandler } from './sale-effects'

type Document = Pick<StockMovement, 'type' | 'refType' | 'refId' | 'at'>

/** What was chosen beside the goods goes back to stock with them. */
export const modifierIngredients: SaleEffectHandler = {
  refundLine(store, { refundId, at, qtyMilli, restock, sale, item }) {
    if (!restock) return
    const document = { type: 'REFUND', refType: 'refund', refId: refundId, at } as const
    giveBack(store, sale, item, qtyMilli, document)
  },
  voidSale(store, { sale, items, at }) {
    const chosen = items.filter(({ modifiers_json }) => modifiers_json)
    // If the sale has no stock movements, nothing was taken, and giving back would create stock
    // from nothing.
    if (chosen.length === 0 || !saleHasStockMovements(store.db, sale.id)) return
    const document = { type: 'VOID', refType: 'sale_void', refId: sale.id, at } as const
    for (const item of chosen) giveBack(store, sale, item, item.qty_milli, document)
  },
}

function giveBack(
  { db, session }: StoreService,
  { location_id }: Row<'sales'>,
  { modifiers_json }: Row<'sale_items'>,
  lineQtyMilli: number,
  document: Document,
) {
  if (!modifiers_json) return
  // A sale without a location falls back on the store's default one.
  const locationId = location_id ?? defaultLocationId(db) ?? ''
  const choices = parseModifierChoices(modifiers_json)
  // For 3,000 of the line (three units) and 250 of an ingredient per unit, 750 goes back. Choices
  // without an ingredient yield nothing here.
  for (const { name, ...ingredient } of modifierIngredientQtys(choices, lineQtyMilli)) {
    const movement = { ...document, ...ingredient, locationId, userId: session.userId }
    postStockMovement(db, { ...movement, reason: `Modifier: ${name}` })
  }
}
