import { recordFacilityEvent } from '../../src/kos/facilities/facility-events'
import { autoCashOn, isAutomaticShift } from '../../src/pos/cash/kos-cash'
import type { Shift } from '../../src/pos/cash/open-shifts'
import { businessToday, businessZone, localDateInZone } from '../../src/store/business-zone'
import { someAmount, spent } from './cash'
import { type House, heldIn, type Operation, personOf } from './house'

const purchase: Operation = {
  name: 'gas bought',
  plan(house) {
    const { random, facilityId } = house
    const quantity = random.from(1, 3)
    const priceIdr = random.percent(20) ? 0 : someAmount(house)
    return {
      run: (store) => recordFacilityEvent(store, facilityId, { event: 'BUY', quantity, priceIdr }),
      ...(priceIdr > 0 && spent(house, priceIdr, heldInShift(house))),
    }
  },
}

/** With automatic cash there always is a shift, and the owner's is a new one each day. */
function heldInShift(house: House) {
  const { db, app } = house
  const isAutomatic = autoCashOn(db)
  const isOver = (shift: Shift) =>
    isAutomatic &&
    app.store().session.systemRole === 'OWNER' &&
    isAutomaticShift(shift) &&
    localDateInZone(new Date(shift.opened_at), businessZone(db)) < businessToday(db)
  const shift = db
    .select<Shift>(
      `SELECT * FROM shifts WHERE user_id = ? AND status = 'OPEN'
         AND coalesce(note, '') NOT LIKE 'Laci harian otomatis%' ORDER BY opened_at, id`,
      [personOf(house)],
    )
    .find((open) => !isOver(open))
  return shift ? heldIn(house, `drawer ${shift.id}`) : isAutomatic ? 0 : undefined
}

export const facilityOperations = [purchase]
