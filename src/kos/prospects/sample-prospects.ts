/*
 * Fills a sample store with three prospects at different stages, using the same functions as the
 * app, so checks, notes and log entries arise as usual. hoursAgo sets each step back in time, and
 * the id that one step returns feeds the next. The room and the lease must exist beforehand, and
 * the signed-in user needs the right to operate services.
 */
import { hoursAgo } from '../../db/clock'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays } from '../../values/days'
import { loadKosUnit } from '../rooms/room-records'
import { loadKosLease } from '../tenancies/lease-records'
import { prospectMovedIn, setProspectStatus } from './prospect-progress'
import { saveProspect } from './save-prospect'

/** One who asked, one who came to look at a room, and one who lives here by now. */
export function seedSampleProspects(
  store: StoreService,
  { vacantRoomId, leaseId }: { vacantRoomId: string; leaseId: string },
) {
  // The wanted type is taken from the room, so the two can't disagree.
  const ask = (name: string, phone: string, source: string, unitId: string, note = '') =>
    saveProspect(store, {
      name,
      source,
      note,
      wantedUnitId: unitId,
      phone,
      wantedTypeId: loadKosUnit(store.db, unitId).type_id,
      moveInPlan: addDays(businessToday(store.db), 7),
    })
  const { unit_id } = loadKosLease(store.db, leaseId)
  const moved = hoursAgo(200, () => ask('Bayu Setiawan', '081200000009', 'TEMAN', unit_id))
  // Links the prospect to the existing lease, whose room they had asked for.
  prospectMovedIn(store.db, moved, leaseId)
  const visitor = hoursAgo(50, () => ask('Nadia Lestari', '081200000071', 'SPANDUK', vacantRoomId))
  // 26 hours lies between the request 50 hours ago and now, so the visit follows the asking.
  hoursAgo(26, () => setProspectStatus(store, visitor, 'SURVEI', 'suka kamarnya, tanya orang tua'))
  hoursAgo(4, () => ask('Hendra Wijaya', '081200000072', 'FB', vacantRoomId, 'Tanya parkir motor'))
}
