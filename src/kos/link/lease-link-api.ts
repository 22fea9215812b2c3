/*
 * Offers renewing an occupant's link and publishing the agreement through `signedIn`.
 */
import { signedIn } from '../../store/calls'
import { publishAgreementToLink, rotateOccupantLink } from './lease-link'

export const leaseLinksApi = signedIn({
  rotate: rotateOccupantLink,
  publishAgreement: publishAgreementToLink,
})
