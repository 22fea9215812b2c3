import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone, minutesInZone } from '../../store/business-zone'
import { addDays, type Day } from '../../values/days'
import { gateConfig } from '../settings/gate-config'
import { effectiveHouseRules } from '../settings/house-rules'
import type { Direction } from './gate-events'

/** "22:00" → 1320 */
export function clockTextMinutes(clock: string) {
  const [hours, minutes] = clock.split(':')
  return Number(hours) * 60 + Number(minutes)
}

const opensAt = clockTextMinutes(gateConfig.limits.gateOpensAt)

/** Whether the night that begins at that time has begun; it ends at four in the morning. */
export function isAfterGateTime(moment: Date, closingTime: string | null, zone: string) {
  if (!closingTime) return false
  const minutes = minutesInZone(moment, zone)
  const closing = clockTextMinutes(closingTime)
  if (closing < opensAt) return closing <= minutes && minutes < opensAt
  return minutes >= closing || minutes < opensAt
}

/** The day on which the night began that goes on, or else today: at one in the morning it is yesterday. */
export function currentNight(db: LocalDb): Day {
  const today = businessToday(db)
  return minutesInZone(appClock(), businessZone(db)) < opensAt ? addDays(today, -1) : today
}

/** When a building closes its gate; null: never. */
export const gateClosingTime = (db: LocalDb, locationId: string | null) =>
  effectiveHouseRules(db, { location_id: locationId }).gate

/** Whether a movement is a return after the gate had closed. */
export const isAfterGate = (
  db: LocalDb,
  { locationId, direction, at }: { locationId: string; direction: Direction; at: string },
) =>
  direction === 'MASUK' &&
  isAfterGateTime(new Date(at), gateClosingTime(db, locationId), businessZone(db))
