import type { StoreService } from '../../store/store-service'
import { loadKosLease } from '../tenancies/lease-records'
import { loadLeaseBundle } from './lease-bundle'
import { type RenewalRequest, validateRenewal } from './renew-lease'
import { renewalQuote } from './renewal-quote'
import { renewedWaText } from './renewed-text'
import { otherTenantUntil } from './room-availability'

/** Part of what screens may ask about leases. */
export const renewalCalls = { renewalOffers, renew }

/** What a renewal of each length comes to, until somebody else has the room; the longest first. */
function renewalOffers(store: StoreService, leaseId: string) {
  const lease = loadKosLease(store.db, leaseId)
  return [12, 6, 3, 1, 0]
    .map((months) => ({ months, ...renewalQuote(store, leaseId, months) }))
    .filter(({ endOn }) => !otherTenantUntil(store.db, lease, endOn))
}

export type RenewalOffer = ReturnType<typeof renewalOffers>[number]

/** With the message that tells the tenant. */
function renew(store: StoreService, leaseId: string, request: RenewalRequest) {
  const { leaseId: newLeaseId, quotaNotes } = validateRenewal(store, leaseId, request)
  const { occupants } = loadLeaseBundle(store, newLeaseId)
  return {
    quotaNotes,
    phone: occupants.find(({ role }) => role === 'PENANGGUNG')?.phone,
    text: renewedWaText(store, newLeaseId),
  }
}
