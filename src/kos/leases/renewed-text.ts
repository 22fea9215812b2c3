import type { StoreService } from '../../store/store-service'
import { leaseTenantLink } from '../messages/tenant-link'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { holderName, loadLeaseBundle } from './lease-bundle'

/** Tells the tenant of a renewal; the lease is the new one. */
export function renewedWaText(store: StoreService, leaseId: string): string {
  const bundle = loadLeaseBundle(store, leaseId)
  return fillWaTemplate(billingWaTemplate(store.db, 'renewed'), {
    nama: holderName(bundle),
    kamar: bundle.unit.code,
    tautan: leaseTenantLink(store, leaseId),
  })
}
