/*
 * Fills the 'welcome' template with the holder's name, the room code and the tenant's link, all
 * taken from the lease as it is stored when the message is made.
 */
import type { StoreService } from '../../store/store-service'
import { leaseTenantLink } from '../messages/tenant-link'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { holderName, loadLeaseBundle } from './lease-bundle'

/** The first message to a new tenant. */
export function welcomeWaText(store: StoreService, leaseId: string): string {
  const bundle = loadLeaseBundle(store, leaseId)
  return fillWaTemplate(billingWaTemplate(store.db, 'welcome'), {
    nama: holderName(bundle),
    kamar: bundle.unit.code,
    tautan: leaseTenantLink(store, leaseId),
  })
}
