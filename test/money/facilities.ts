/*
 * Plans purchases of gas and leaves it to `spent` and `heldForCosts` to foretell who pays.
 */
import { recordFacilityEvent } from '../../src/kos/facilities/facility-events'
import { heldForCosts, someAmount, spent } from './cash'
import type { Operation } from './house'

const purchase: Operation = {
  name: 'gas bought',
  plan(house) {
    const { random, facilityId } = house
    const quantity = random.from(1, 3)
    // A price of 0 spreads `false`, which adds neither moves nor a refusal.
    const priceIdr = random.percent(20) ? 0 : someAmount(house)
    return {
      run: (store) => recordFacilityEvent(store, facilityId, { event: 'BUY', quantity, priceIdr }),
      ...(priceIdr > 0 && spent(house, priceIdr, heldForCosts(house))),
    }
  },
}

export const facilityOperations = [purchase]
