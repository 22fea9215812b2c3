import { type BilledPeriods, billedPeriods } from '../../billing/invoices/billed-periods'
import { entryInEffect } from '../../billing/terms/schedule-terms'
import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { addDays, type Day, monthAfter } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { isObject } from '../../values/json'
import { loadSingleStays, loadStays, type Stay, StayTerms } from '../billing/lease-stays'
import { firstMeteredMonth } from '../billing/meter-lines'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import { type Utility, type UtilityRule, unitUtilityRules } from '../settings/utility-rules'

export interface UnitMeterRules {
  electricity: UtilityRule
  water: UtilityRule
  /** null: the rules are the room's own, as nobody lives there. */
  leaseId: string | null
  /** The month under which a monthly reading is kept: that of the bill that will use it. */
  firstUnissuedPeriod: Month
}

export const unitMeterRules = (db: LocalDb, unitId: string, day: Day): UnitMeterRules =>
  unitsMeterRules(db, [loadKosUnit(db, unitId)], day)(unitId)

export const unitFirstUnissuedPeriod = (db: LocalDb, unitId: string, day: Day): Month =>
  unitMeterRules(db, unitId, day).firstUnissuedPeriod

/**
 * How rooms pay for electricity and water on a day, as their tenants agreed or else by their own rules.
 * The number of queries doesn't grow with the house.
 */
export function unitsMeterRules(
  db: LocalDb,
  units: readonly KosUnit[],
  day: Day,
): (unitId: string) => UnitMeterRules {
  const leases = billedLeases(db, units)
  const running = [...leases.values()].flat().map(({ id }) => id)
  const alone = loadSingleStays(db, running)
  const current = [...alone.values()]
  const billed = billedPeriods(
    db,
    current.map(({ scheduleId }) => scheduleId),
  )
  // Once a lease has billed its first month, the one that it renews says nothing more about the next.
  const renewing = current.filter((stay) => !hasBilledStart(stay, billed))
  const stays = new Map([
    ...alone,
    ...loadStays(
      db,
      renewing.map(({ leaseId }) => leaseId),
    ),
  ])
  const previous = renewing.flatMap(({ previousId }) => stays.get(previousId ?? '') ?? [])
  const terms = new StayTerms(db, [...current, ...previous], addDays(day, 31))
  const readingPeriod = readingPeriods(stays, terms, billed)
  const ownRule = unitUtilityRules(db)
  const byId = new Map(units.map((unit) => [unit.id, unit]))
  return (unitId) => {
    const unit = byId.get(unitId)!
    const ofUnit = (leases.get(unitId) ?? []).flatMap(({ id }) => stays.get(id) ?? [])
    const history = ofUnit[0] ? terms.historyOf(ofUnit[0]) : []
    const agreed = (entryInEffect(history, day) ?? history[0])?.document
    const rule = (utility: Utility): UtilityRule => {
      const stored = agreed ? agreed[utility] : ownRule(unit, utility)
      return { mode: 'TERMASUK', ...(isObject(stored) && stored) }
    }
    return {
      electricity: rule('electricity'),
      water: rule('water'),
      leaseId: agreed ? ofUnit[0]!.leaseId : null,
      // Takes longer than the rest, and only a room with a meter needs it.
      get firstUnissuedPeriod() {
        return readingPeriod(ofUnit) ?? day.slice(0, 7)
      },
    }
  }
}

type Billed = (scheduleId: string) => BilledPeriods

const hasBilledStart = ({ scheduleId, startOn }: Stay, billed: Billed) =>
  billed(scheduleId).issued.has(startOn.slice(0, 7))

/** For the leases of a room; undefined: nobody is billed there. */
function readingPeriods(stays: ReadonlyMap<string, Stay>, terms: StayTerms, billed: Billed) {
  const firstOpen = (stay: Stay) => {
    const { issued } = billed(stay.scheduleId)
    const before = hasBilledStart(stay, billed) ? undefined : stays.get(stay.previousId ?? '')
    const previous = before ? terms.windowsOf(before) : []
    let month = firstMeteredMonth(stay.startOn.slice(0, 7), previous.at(-1)?.period)
    while (issued.has(month)) month = monthAfter(month)
    return terms.hasPeriodIn(month, stay) ? month : undefined
  }
  return ([current, ...later]: readonly Stay[]): Month | undefined => {
    if (!current) return undefined
    const tenancy = [current, ...later.filter(({ previousId }) => previousId)]
    for (const stay of tenancy) {
      const open = firstOpen(stay)
      if (open) return open
    }
    // All bills are out: the next reading is for the lease that may renew this one.
    const last = tenancy.flatMap((stay) => terms.windowsOf(stay)).at(-1)
    return last && monthAfter(last.period)
  }
}

/** Who lives in the rooms, and who has renewed already; the earliest first. */
function billedLeases(db: LocalDb, units: readonly KosUnit[]) {
  const leases = db.select<{ id: string; unitId: string }>(
    `SELECT l.id, l.unit_id AS unitId FROM json_each(?) unit
       JOIN kos_leases l ON l.unit_id = unit.value
     WHERE l.deleted_at IS NULL AND l.status IN ('AKTIF', 'AKAN_KELUAR')
       AND l.schedule_id IS NOT NULL
     ORDER BY l.start_on, l.id`,
    [JSON.stringify(units.map(({ id }) => id))],
  )
  return groupBy(leases, ({ unitId }) => unitId)
}
