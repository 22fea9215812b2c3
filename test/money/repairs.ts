import { writeTicketReport } from '../../src/kos/tickets/report-ticket'
import { addTicketCost } from '../../src/kos/tickets/ticket-costs'
import { someAmount, spent } from './cash'
import { anyRow, heldIn, type Operation, openShiftIdOf, personOf } from './house'

const tap = { unitId: null, area: 'DAPUR', category: 'AIR', urgency: 'BIASA', note: 'Keran bocor' }

const repair: Operation = {
  name: 'repair paid by the house',
  weight: 15,
  plan(house) {
    const reported = house.random.percent(80)
      ? anyRow<{ id: string }>(house, 'kos_tickets')
      : undefined
    const cost = { amountIdr: someAmount(house), mode: 'GEDUNG', reason: '' }
    const shiftId = openShiftIdOf(house, personOf(house))
    const held = shiftId === undefined ? undefined : heldIn(house, `drawer ${shiftId}`)
    return {
      run: (store) =>
        store.db.transaction(() =>
          addTicketCost(store, reported?.id ?? writeTicketReport(store, tap), cost),
        ),
      ...spent(house, cost.amountIdr, held),
    }
  },
}

export const repairOperations = [repair]
