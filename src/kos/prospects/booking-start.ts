import { findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day } from '../../values/days'
import { loadKosUnit } from '../rooms/room-records'
import { effectiveKosSettings } from '../settings/effective-settings'

export interface BookingStart {
  name: string
  phone: string
  /** The room is held until then, or until somebody who asked for it wants to move in. */
  bookedUntil: Day
}

/** What the form for booking a room starts from. */
export function bookingStart(
  { db }: StoreService,
  unitId: string,
  prospectId?: string | null,
): BookingStart {
  const { bookingDays } = effectiveKosSettings(db, loadKosUnit(db, unitId).location_id)
  const prospect = findRow(db, 'kos_prospects', prospectId)
  const heldUntil = addDays(businessToday(db), bookingDays ?? 7)
  const plan = prospect?.move_in_plan
  const movesInLater = plan && plan > heldUntil
  return {
    name: prospect?.name ?? '',
    phone: prospect?.phone ?? '',
    bookedUntil: movesInLater ? plan : heldUntil,
  }
}
