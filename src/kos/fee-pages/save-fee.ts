/*
 * Wraps the saving of a fee and the billing that may follow from it in one transaction.
 */
import { findRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { type FeeInput, saveFeeCatalogEntry } from '../fees/fee-catalog'
import { billUnpricedParking } from '../leases/lease-vehicles'

/** Saves a fee; parking that had no price until now is billed where vehicles stand already. */
export function saveFee(
  store: StoreService,
  locationId: string,
  entryId: string | null,
  fee: FeeInput,
): string {
  const { db } = store
  return db.transaction(() => {
    // Must come before the save, which would overwrite the old price.
    const before = findRow(db, 'kos_fee_catalog', entryId)
    const id = saveFeeCatalogEntry(store, locationId, entryId, fee)
    const saved = findRow(db, 'kos_fee_catalog', id)!
    // From 0 to 50000 counts; from 50000 to 60000 doesn't. A new fee has no `before`, so it
    // doesn't count either.
    const isPriced = before?.amount_idr === 0 && saved.amount_idr > 0 && saved.needs_plate === 1
    // Without this permission the fee is still saved, just not billed.
    if (isPriced && store.hasPermission('services.manage')) billUnpricedParking(store, saved)
    return id
  })
}
