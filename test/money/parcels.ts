/*
 * Plans a parcel for which the courier is paid in cash at once, so the drawer and the cash account
 * fall by the same amount.
 */
import { recordPackage } from '../../src/kos/parcels/intake'
import { isAutomaticShift } from '../../src/pos/cash/kos-cash'
import { openShifts } from '../../src/pos/cash/open-shifts'
import { heldIn, type Operation, personOf } from './house'
import { withoutShift } from './sales'

const advance: Operation = {
  name: 'courier paid for a parcel',
  plan(house) {
    const { db, random, accounts } = house
    const [shift, another] = openShifts(db, personOf(house))
    // With two open shifts there is no single drawer to reckon with.
    if (another) return undefined
    const held = shift && !isAutomaticShift(shift) ? heldIn(house, `drawer ${shift.id}`) : undefined
    // With 50,000 held, 50,000 passes and 50,001 is refused. An empty drawer would give 0, hence
    // at least 1.
    const amount = Math.max(1, random.oneOf([held ?? 0, (held ?? 0) + 1, random.from(1, 300_000)]))
    const parcel = { kind: 'MAKANAN', recipientName: 'Budi', unitId: null, customerId: null }
    const cod = { codIdr: amount, codMode: 'LANGSUNG' }
    return {
      run: (store) =>
        recordPackage(store, { ...parcel, courier: null, shelf: '', awb: '', ...cod }),
      moves: { drawer: -amount, [`account ${accounts.CASH}`]: -amount },
      refused:
        withoutShift(house, 'NO_OPEN_SHIFT') ??
        (held !== undefined && held < amount ? 'INVALID' : undefined),
    }
  },
}

export const parcelOperations = [advance]
