import type { StoreService } from '../../store/store-service'

/**
 * Whatever takes back a sale runs in here, so that phones which share a store can take turns at it.
 * While sync is off this phone is the only one that knows the sale, and nothing has to be asked.
 */
export const withSaleLock = <Result>(
  _store: StoreService,
  _saleId: string,
  action: () => Promise<Result>,
): Promise<Result> => action()
