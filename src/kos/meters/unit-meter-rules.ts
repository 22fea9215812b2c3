import { billedPeriods } from '../../billing/invoices/billed-periods'
import { entryInEffect, loadTermsOfSchedules } from '../../billing/terms/schedule-terms'
import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { addDays, type Day, monthDate } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { isObject } from '../../values/json'
import { loadStays, type Stay, StayTerms } from '../billing/lease-stays'
import { meteredPeriods } from '../billing/meter-lines'
import type { KosLease } from '../leases/lease-records'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import { type Utility, type UtilityRule, unitUtilityRule } from '../settings/utility-rules'

export interface UnitMeterRules {
  electricity: UtilityRule
  water: UtilityRule
  /** null: the rules are the room's own, as nobody lives there. */
  leaseId: string | null
}

/** How a room pays for electricity and water on a day: as its tenant agreed, or else its own rules. */
export const unitMeterRules = (db: LocalDb, unitId: string, day: Day): UnitMeterRules =>
  meterRulesOfUnits(db, [loadKosUnit(db, unitId)], day).get(unitId)!

/** The same for many rooms at once. */
export function meterRulesOfUnits(
  db: LocalDb,
  units: readonly KosUnit[],
  day: Day,
): ReadonlyMap<string, UnitMeterRules> {
  const leases = billedLeases(db, units)
  const histories = loadTermsOfSchedules(
    db,
    [...leases.values()].map(([lease]) => lease!.schedule_id),
  )
  return new Map(
    units.map((unit) => {
      const lease = leases.get(unit.id)?.[0]
      const history = histories.get(lease?.schedule_id ?? '') ?? []
      const terms = (entryInEffect(history, day) ?? history[0])?.document
      const rule = (utility: Utility): UtilityRule => {
        const agreed = terms?.[utility]
        const stored = terms ? (isObject(agreed) ? agreed : {}) : unitUtilityRule(db, unit, utility)
        return { ...stored, mode: stored.mode ? String(stored.mode) : 'TERMASUK' }
      }
      const leaseId = terms && lease ? lease.id : null
      return [unit.id, { electricity: rule('electricity'), water: rule('water'), leaseId }]
    }),
  )
}

/** The month under which a monthly reading of the room is kept: that of the bill that will use it. */
export const unitFirstUnissuedPeriod = (db: LocalDb, unitId: string, day: Day): Month =>
  readingPeriodsOfUnits(db, [{ id: unitId }], day)(unitId)

/** The same for many rooms at once. */
export function readingPeriodsOfUnits(
  db: LocalDb,
  units: readonly Pick<KosUnit, 'id'>[],
  day: Day,
): (unitId: string) => Month {
  const leases = billedLeases(db, units)
  const all = [...leases.values()].flat()
  const stays = loadStays(
    db,
    all.map(({ id }) => id),
  )
  const terms = new StayTerms(db, stays.values(), addDays(day, 31))
  const billed = billedPeriods(
    db,
    all.map(({ schedule_id }) => schedule_id),
  )
  const firstOpen = (stay: Stay) => {
    const before = stays.get(stay.previousId ?? '')
    const previous = before && terms.windowsOf(before).at(-1)
    const { issued } = billed(stay.scheduleId)
    return meteredPeriods(terms.windowsOf(stay), previous).find(({ period }) => !issued.has(period))
  }
  return (unitId) => {
    const ofUnit = (leases.get(unitId) ?? []).flatMap(({ id }) => stays.get(id) ?? [])
    const [current] = ofUnit
    if (!current) return day.slice(0, 7)
    const renewals = ofUnit.filter((stay) => stay === current || stay.previousId)
    for (const stay of renewals) {
      const open = firstOpen(stay)
      if (open) return open.period
    }
    // All bills are out: the next reading belongs to the lease that may renew this one.
    const last = renewals.flatMap((stay) => terms.windowsOf(stay)).at(-1)
    return last ? monthAfter(last.period) : day.slice(0, 7)
  }
}

const monthAfter = (month: Month) =>
  monthDate(Number(month.slice(0, 4)), Number(month.slice(5, 7)) + 1, 1).slice(0, 7)

type BilledLease = KosLease & { schedule_id: string }

/** Who lives in the rooms, and who has renewed already; the earliest first. */
function billedLeases(db: LocalDb, units: readonly Pick<KosUnit, 'id'>[]) {
  const leases = db.select<BilledLease>(
    `SELECT l.* FROM json_each(?) unit JOIN kos_leases l ON l.unit_id = unit.value
     WHERE l.deleted_at IS NULL AND l.status IN ('AKTIF', 'AKAN_KELUAR')
       AND l.schedule_id IS NOT NULL
     ORDER BY l.start_on, l.id`,
    [JSON.stringify(units.map(({ id }) => id))],
  )
  return groupBy(leases, ({ unit_id }) => unit_id)
}
