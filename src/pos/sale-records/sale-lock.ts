import type { StoreService } from '../../store/store-service'
import { withClaim } from '../../sync/claims/edit-claim'

/**
 * Whatever takes back a sale runs in here, so that phones which share a store take turns at it.
 * `notice` says of what was done that the others don't know it yet.
 */
export async function withSaleLock<Result extends object>(
  store: StoreService,
  saleId: string,
  action: () => Promise<Result>,
): Promise<Result & { notice?: string }> {
  const { result, isTold } = await withClaim(store, `sale:${saleId}`, action)
  return isTold ? result : { ...result, notice }
}

const notice = 'Internet terputus: HP lain baru tahu setelah HP ini tersambung lagi.'
