import { sell } from '../sales'
import type { TestApp } from '../store'

/** Little enough to be sent and fetched in a moment. */
export function storeWithSale(store: TestApp) {
  sell(store, { prices: [12_000, 8000], payments: [{ method: 'TRANSFER', amount: 20_000 }] })
}
