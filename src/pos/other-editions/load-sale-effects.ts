import type { LocalDb } from '../../db/local-db'
import { presentTables } from '../effects/other-tables'
import type { SaleEffectHandler } from '../effects/sale-effects'

/** What sales do in other kinds of business, by the table without which nothing of it exists. */
const byTable: Record<string, () => Promise<SaleEffectHandler>> = {
  sale_item_lots: async () => (await import('./sold-lots')).soldLots,
  appointments: async () => (await import('./salon-visits')).salonVisits,
  laundry_quota_txns: async () => (await import('./service-orders')).serviceOrders,
  online_orders: async () => (await import('./qr-table-bills')).qrTableBills,
}

/** Once for a file that was opened, as a sale can't wait for code. Most stores load none. */
export async function loadSaleEffects(db: LocalDb) {
  const present = presentTables(db, Object.keys(byTable))
  if (present.length === 0) return
  const { addSaleEffects } = await import('../effects/sale-effects')
  addSaleEffects(db, await Promise.all(present.map((table) => byTable[table]!())))
}
