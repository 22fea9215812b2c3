/*
 * Adds tables of other editions to a test database and fills them with rows. A table has to be
 * made by addTables before addRow can write to it, and the sale effects are loaded once the tables
 * exist.
 */
import type { LocalDb } from '../src/db/local-db'
import { loadSaleEffects } from '../src/pos/other-editions/load-sale-effects'

/** Tables that a boarding house doesn't have, with the columns that sales touch. */
const tables = {
  stock_lots: 'qty_milli, updated_at, version DEFAULT 1',
  sale_item_lots: 'sale_item_id, lot_id, qty_milli, created_at',
  appointments: 'status, sale_id, done_at, updated_at',
  sale_tips: 'sale_id, amount, method, voided_at, updated_at, version DEFAULT 1',
  service_orders: `number, status, sale_id, received_at, picked_up_at, prepaid_sale_id, paid_full_at, updated_at`,
  service_order_events: 'order_id, at, status, note, channel, user_id',
  laundry_quota_txns: `customer_id, package_id, kind, qty_milli, grant_id, expires_at, ref_type,
    ref_id, note, user_id, at, created_at, updated_at`,
  modifier_options: 'price_delta, deleted_at',
  fnb_orders: 'customer_id, service_charge_bps DEFAULT 0',
  fnb_order_items: `order_id, variant_id, qty_milli DEFAULT 1000, uom_id, note,
    modifiers_json DEFAULT '[]', status DEFAULT 'NEW', sale_id, created_at`,
  online_orders: `number, channel DEFAULT 'QR_TABLE', status DEFAULT 'ACCEPTED', fnb_order_id,
    bill_json, history_json, updated_at`,
  online_order_items: 'order_id, fnb_item_id',
}

/** Makes the file one of an edition that has these tables. */
export async function addTables(db: LocalDb, ...names: (keyof typeof tables)[]) {
  // There is no IF NOT EXISTS, so naming a table twice for one database fails.
  for (const name of names)
    db.execute(`CREATE TABLE ${name} (id TEXT PRIMARY KEY, ${tables[name]})`)
  await loadSaleEffects(db)
}

export function addRow(
  db: LocalDb,
  table: keyof typeof tables,
  row: Record<string, string | number>,
) {
  // Names and values come from the same object and so in the same order. For stock_lots, { id:
  // 'a', qty_milli: 500 } becomes (id, qty_milli) VALUES (?, ?), and version takes its default of
  // 1; columns left out without a default are null.
  const columns = Object.keys(row)
  db.execute(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(row),
  )
}
