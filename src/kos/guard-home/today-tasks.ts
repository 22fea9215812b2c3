/*
 * Puts the caretaker's daily work into short texts for the home card. With 12 meters of which 3
 * are done the line reads "Meteran: 3 dari 12"; with no meters it is undefined, as are parcels
 * while their feature is off.
 */
import type { StoreService } from '../../store/store-service'
import { facilityTaskTiles } from '../facilities/checks-due'
import type { MeterToRead } from '../meters/meter-round'
import { kosFeatureOn } from '../settings/kos-settings'
import { countOpenTickets } from '../tickets/open-tickets'
import { waitingParcelsLine } from './waiting-parcels'

export type TodayTasks = ReturnType<typeof todayTasks>

/** What a caretaker does on a round through the house. */
export const todayTasks = (store: StoreService, meters: readonly MeterToRead[]) => ({
  tickets: `Gangguan terbuka: ${countOpenTickets(store.db)}`,
  meters:
    meters.length > 0
      ? `Meteran: ${meters.filter(({ isDone }) => isDone).length} dari ${meters.length}`
      : undefined,
  parcels: kosFeatureOn(store.db, 'packages') ? waitingParcelsLine(store.db) : undefined,
  checks: facilityTaskTiles(store),
})
