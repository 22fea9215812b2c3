/*
 * Bundles the calls for public prices behind signedIn, reached as core.publicPrices.
 */
import { signedIn } from '../../store/calls'
import { publicPriceCandidates, setPublicPriceItems, topSellingItemIds } from './public-prices'

export const publicPricesApi = signedIn({
  candidates: publicPriceCandidates,
  save: setPublicPriceItems,
  topSellers: topSellingItemIds,
})
