/*
 * Plans the renewal of a running lease that has an end, with a deposit top-up that may be nothing,
 * fitting or too much. The refusals are listed in the order in which they are expected, so the
 * first that applies wins.
 */
import { validateRenewal } from '../../src/kos/leases/renew-lease'
import { depositHeld } from '../../src/kos/tenancies/held-money'
import type { Operation } from './house'
import { forbidden, heldMoney, isRenewed, leasesOf, noDrawer } from './leases'

const renewal: Operation = {
  name: 'lease renewed',
  weight: 15,
  plan(house) {
    const { db, random } = house
    const running = leasesOf(house, ['AKTIF'])
    const ending = running.filter(({ end_on }) => end_on)
    if (ending.length === 0) return undefined
    const lease = random.oneOf(ending)
    const shortfall = Math.max(0, lease.deposit_idr - depositHeld(db, lease.id))
    // With 1,000,000 agreed and 700,000 held the shortfall is 300,000: that much is accepted, and
    // 300,001 is expected to be 'INVALID'.
    const depositTopUpIdr = random.oneOf([0, shortfall, random.from(0, shortfall), shortfall + 1])
    const request = { months: random.oneOf([0, 1, 6]), depositTopUpIdr }
    return {
      run: (store) => validateRenewal(store, lease.id, request),
      // A deposit that moves along, or is more than was agreed, stays with the tenant.
      moves: heldMoney(house, lease.customer_id, depositTopUpIdr),
      refused:
        forbidden(house, 'services.manage') ??
        (isRenewed(house, lease.id) || depositTopUpIdr > shortfall ? 'INVALID' : undefined) ??
        (depositTopUpIdr > 0 ? forbidden(house, 'sales.checkout') : undefined) ??
        noDrawer(house, depositTopUpIdr),
    }
  },
}

export const renewalOperations = [renewal]
