/*
 * Plans a repair cost that the house bears, on a ticket already there or on one reported in the
 * same transaction. The moves and the refusal come from the helper for money spent.
 */
import { writeTicketReport } from '../../src/kos/tickets/report-ticket'
import { addTicketCost } from '../../src/kos/tickets/ticket-costs'
import { heldForCosts, someAmount, spent } from './cash'
import { anyRow, type Operation } from './house'

const tap = { unitId: null, area: 'DAPUR', category: 'AIR', urgency: 'BIASA', note: 'Keran bocor' }

const repair: Operation = {
  name: 'repair paid by the house',
  weight: 15,
  plan(house) {
    // One time in five, or where no ticket exists, a new one is written.
    const reported = house.random.percent(80)
      ? anyRow<{ id: string }>(house, 'kos_tickets')
      : undefined
    const cost = { amountIdr: someAmount(house), mode: 'GEDUNG', reason: '' }
    return {
      run: (store) =>
        store.db.transaction(() =>
          addTicketCost(store, reported?.id ?? writeTicketReport(store, tap), cost),
        ),
      ...spent(house, cost.amountIdr, heldForCosts(house)),
    }
  },
}

export const repairOperations = [repair]
