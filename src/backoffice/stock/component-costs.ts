import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { updateRow } from '../../db/rows'
import { isObject, isText, readJsonList } from '../../values/json'
import { roundMoney } from '../../values/rounding'

/** What one unit of a composed item takes of one of its parts. */
export interface SaleComponent {
  variantId: string
  qtyMilli: number
  /** Rupiah for one unit of the part. */
  unitCost: number
}

/** The parts of a sold line as `sale_items.components_json` keeps them; none where it is damaged. */
export function parseSaleComponents(json: string | null): SaleComponent[] {
  const parts = readJsonList(json, 'sale_items.components_json')
    .filter(isObject)
    .map(({ variantId, qtyMilli, unitCost }) => ({ variantId, qtyMilli, unitCost: unitCost ?? 0 }))
  const areReadable = parts.every(
    ({ variantId, qtyMilli, unitCost }) =>
      isText(variantId) && typeof qtyMilli === 'number' && typeof unitCost === 'number',
  )
  if (!areReadable) return []
  return (parts as SaleComponent[]).map((part) => ({
    ...part,
    qtyMilli: Math.trunc(part.qtyMilli),
    unitCost: Math.trunc(part.unitCost),
  }))
}

/** What the parts of one composed unit cost together. */
export const roundedSum = (components: readonly SaleComponent[]) =>
  roundMoney(
    components.reduce((sum, { qtyMilli, unitCost }) => sum + (qtyMilli * unitCost) / 1000, 0),
  )

/** The parts of each composed variant at their present cost; variants without parts are left out. */
export function componentCostShares(
  db: LocalDb,
  parentIds: readonly string[],
): Map<string, SaleComponent[]> {
  const shares = new Map<string, SaleComponent[]>()
  if (parentIds.length === 0) return shares
  const rows = db.select<SaleComponent & { parentId: string }>(
    `SELECT c.parent_variant_id AS parentId, c.component_variant_id AS variantId,
       c.qty_milli AS qtyMilli, coalesce(v.cost_price, 0) AS unitCost
     FROM item_components c LEFT JOIN item_variants v ON v.id = c.component_variant_id
     WHERE c.parent_variant_id IN (SELECT value FROM json_each(?)) AND c.deleted_at IS NULL
     ORDER BY c.created_at, c.id`,
    [JSON.stringify(parentIds)],
  )
  for (const { parentId, ...component } of rows) {
    shares.set(parentId, [...(shares.get(parentId) ?? []), component])
  }
  return shares
}

/** Sets the cost of a composed variant to what its parts cost now, and gives it. */
export function recostVariant(db: LocalDb, parentId: string): number {
  const cost = roundedSum(componentCostShares(db, [parentId]).get(parentId) ?? [])
  const where = 'id = ? AND cost_price <> ?'
  updateRow(db, 'item_variants', { cost_price: cost, updated_at: nowIso() }, where, [
    parentId,
    cost,
  ])
  return cost
}

/** For a part whose cost has changed. What is made of those parents keeps its cost for now. */
export function recostParentVariants(db: LocalDb, componentId: string) {
  const parents = db.select<{ id: string }>(
    `SELECT parent_variant_id AS id FROM item_components
     WHERE component_variant_id = ? AND deleted_at IS NULL
     GROUP BY parent_variant_id ORDER BY min(created_at), min(id)`,
    [componentId],
  )
  for (const { id } of parents) recostVariant(db, id)
}
