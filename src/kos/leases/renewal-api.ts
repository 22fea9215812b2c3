import type { StoreService } from '../../store/store-service'
import { loadLeaseBundle } from './lease-bundle'
import { type RenewalRequest, validateRenewal } from './renew-lease'
import { renewalQuote } from './renewal-quote'
import { renewedWaText } from './renewed-text'

/** Part of what screens may ask about leases. */
export const renewalCalls = { renewalOffers, renew }

/** What a renewal of each length comes to; the longest first. */
function renewalOffers(store: StoreService, leaseId: string) {
  return [12, 6, 3, 1, 0].map((months) => ({ months, ...renewalQuote(store, leaseId, months) }))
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
