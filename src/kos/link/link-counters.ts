import type { StoreService } from '../../store/store-service'
import { countLinkInbox, listLinkInbox } from './link-inbox'

/** Taking a transfer as paid is cashier's work, but no cashier decides alone that the money came. */
export const mayCheckProofs = (store: StoreService) =>
  store.hasPermission('sales.checkout') &&
  (store.hasPermission('services.manage') || store.hasPermission('settings.manage'))

/** What came from the pages of tenants and waits for somebody here, but for their guests. */
export const linkCounters = (store: StoreService) => ({
  proofs: mayCheckProofs(store) ? countLinkInbox(store.db) : 0,
  requests: listLinkInbox(store.db).length,
})
