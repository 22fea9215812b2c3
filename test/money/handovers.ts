/*
 * Plans a cash handover in which the count may be right, short or over, and expects the cash
 * account to move by the difference alone.
 */
import { myCashInHand } from '../../src/pos/handover/cash-in-hand'
import { handOverCash } from '../../src/pos/handover/hand-over-cash'
import { heldIn, type Operation, openShiftIdOf, personOf } from './house'

const handover: Operation = {
  name: 'cash handed over',
  plan(house) {
    const { random, accounts } = house
    const shiftId = openShiftIdOf(house, personOf(house))
    const held = heldIn(house, `drawer ${shiftId}`)
    const difference = random.oneOf([0, 0, -held, -random.from(1, 50_000), random.from(1, 50_000)])
    // A count can't go below zero: with 20,000 held and a difference of −35,000, it is 0 and the
    // account moves by −20,000.
    const countedCash = Math.max(0, held + difference)
    return {
      run(store) {
        // As it stands on the home.
        const shown = myCashInHand(store)
        // Without an open shift nothing is shown, and the refusal is left to handOverCash.
        if (shown && shown.cash !== held) throw new Error(`${shown.cash} shown, ${held} held`)
        return handOverCash(store, { shiftId: shown?.shiftId ?? '', countedCash, note: '' })
      },
      moves: { [`account ${accounts.CASH}`]: countedCash - held },
      refused: shiftId ? undefined : 'NO_OPEN_SHIFT',
    }
  },
}

export const handoverOperations = [handover]
