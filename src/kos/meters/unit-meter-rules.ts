import { type BilledPeriods, billedPeriods } from '../../billing/invoices/billed-periods'
import { draftDay } from '../../billing/plan/rent-plan'
import { entryToGoBy } from '../../billing/terms/schedule-terms'
import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { addDays, type Day, monthAfter } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { isObject } from '../../values/json'
import {
  firstOpenMonth,
  loadSingleStays,
  loadStays,
  type Stay,
  StayTerms,
} from '../charges/lease-stays'
import { firstMeteredMonth } from '../charges/meter-lines'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import {
  meteredUtilities,
  type Utility,
  type UtilityRule,
  unitUtilityRules,
} from '../settings/utility-rules'
import { hasRoom } from '../tenancies/who-lives-there'

export interface UnitMeterRules {
  electricity: UtilityRule
  water: UtilityRule
  /** null: the rules are the room's own, as nobody lives there. */
  leaseId: string | null
  /** The month under which a monthly reading is kept: that of the bill that will use it. */
  firstUnissuedPeriod: Month
  /** The same with the months of all other bills that are there and can still change. */
  openPeriods: readonly Month[]
  /** All bills of earlier months are out, those without use as well. */
  firstOpen: Month
  /** Of the lease that was renewed: those of its bills that can still change. */
  earlierPeriods: readonly Month[]
  /** Those of them whose bill is there, and waits where nobody has read the meter. */
  drafted: ReadonlySet<Month>
  /** The leases of who lives there, as far as they matter for the next reading. */
  tenancy: readonly Stay[]
  /** When the tenant signed who lives there or will; null: nobody has. */
  signedOn: Day | null
  isMeteredOn: (utility: Utility, day: Day) => boolean
  /** Their bills may depend on what is read in the room. */
  billedLeaseIds: readonly string[]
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
  const leases = billedLeases(db, units, day)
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
  const billedBefore = billedPeriods(
    db,
    previous.filter(({ isActive }) => isActive).map(({ scheduleId }) => scheduleId),
  )
  const currentSchedules = new Set(current.map(({ scheduleId }) => scheduleId))
  const billedOf = (scheduleId: string) =>
    (currentSchedules.has(scheduleId) ? billed : billedBefore)(scheduleId)
  const openPeriodsOf = readingPeriods(stays, terms, billed, day)
  const ownRule = unitUtilityRules(db)
  const byId = new Map(units.map((unit) => [unit.id, unit]))
  return (unitId) => {
    const unit = byId.get(unitId)!
    const ofUnit = (leases.get(unitId) ?? []).flatMap(({ id }) => stays.get(id) ?? [])
    const history = ofUnit[0] ? terms.historyOf(ofUnit[0]) : []
    const agreed = entryToGoBy(history, day)?.document
    const rule = (utility: Utility): UtilityRule => {
      const stored = agreed ? agreed[utility] : ownRule(unit, utility)
      return { mode: 'TERMASUK', ...(isObject(stored) && stored) }
    }
    const [current] = ofUnit
    // Who has signed for a later day has no bill that could use a value of today.
    const isHere = current !== undefined && current.movedInOn <= day
    const before = isHere ? stays.get(current.previousId ?? '') : undefined
    const tenancy = isHere ? [...(before ? [before] : []), ...tenancyFrom(ofUnit)] : []
    const open = new OpenPeriods(() => (isHere ? openPeriodsOf(tenancyFrom(ofUnit)) : []), day)
    return Object.assign(open, {
      electricity: rule('electricity'),
      water: rule('water'),
      leaseId: agreed ? current!.leaseId : null,
      billedLeaseIds: ofUnit.map(({ leaseId }) => leaseId),
      tenancy,
      signedOn: current?.signedOn ?? null,
      firstOpen: firstOpenMonth(tenancy, billedOf),
      earlierPeriods: before?.isActive ? [...billedBefore(before.scheduleId).open].sort() : [],
      drafted: new Set(tenancy.flatMap(({ scheduleId }) => [...billed(scheduleId).open])),
      isMeteredOn: (utility: Utility, on: Day) => {
        const { mode } = meteredUtilities[utility]
        return terms.ofTenancy(tenancy, on)?.[utility].mode === mode
      },
    })
  }
}

/** Takes longer than the rest of the rules, and only a room with a meter needs it. */
class OpenPeriods {
  readonly #find: () => readonly Month[]
  readonly #day: Day
  #found: readonly Month[] | undefined

  constructor(find: () => readonly Month[], day: Day) {
    this.#find = find
    this.#day = day
  }

  get openPeriods(): readonly Month[] {
    this.#found ??= this.#find()
    return this.#found.length > 0 ? this.#found : [this.#day.slice(0, 7)]
  }

  get firstUnissuedPeriod(): Month {
    return this.openPeriods[0]!
  }
}

type Billed = (scheduleId: string) => BilledPeriods

const hasBilledStart = ({ scheduleId, startOn }: Stay, billed: Billed) =>
  billed(scheduleId).issued.has(startOn.slice(0, 7))

/** Of the leases of a room the first one, with those that renew it. */
const tenancyFrom = ([current, ...later]: readonly Stay[]) =>
  current ? [current, ...later.filter(({ previousId }) => previousId)] : []

/** For the leases of a tenant; none: there is no bill that could use a value. */
function readingPeriods(
  stays: ReadonlyMap<string, Stay>,
  terms: StayTerms,
  billed: Billed,
  day: Day,
) {
  const firstOpen = (stay: Stay) => {
    const { issued } = billed(stay.scheduleId)
    const before = hasBilledStart(stay, billed) ? undefined : stays.get(stay.previousId ?? '')
    const previous = before ? terms.windowsOf(before) : []
    let month = firstMeteredMonth(stay.startOn.slice(0, 7), previous.at(-1)?.period)
    while (issued.has(month)) month = monthAfter(month)
    return terms.hasPeriodIn(month, stay) ? month : undefined
  }
  /** A renewal that was signed early has a bill for a month of which nobody can read the meter yet. */
  const waitingAfter = (stay: Stay, after: Month) => {
    const open = [...billed(stay.scheduleId).open].filter((period) => period > after)
    if (open.length === 0) return []
    return terms.windowsOf(stay).flatMap(({ period, from }) => {
      const due = terms.on(stay, from)
      return open.includes(period) && due && draftDay(from, due) <= day ? [period] : []
    })
  }
  return (tenancy: readonly Stay[]): Month[] => {
    const first = tenancy.flatMap((stay) => firstOpen(stay) ?? [])[0]
    if (first) {
      const later = tenancy.flatMap((stay) => waitingAfter(stay, first))
      return [first, ...new Set(later.sort())]
    }
    // All bills are out: the next reading is for the lease that may renew this one.
    const last = tenancy.flatMap((stay) => terms.windowsOf(stay)).at(-1)
    return last ? [monthAfter(last.period)] : []
  }
}

/** Who lives in the rooms or has signed for them, and who has renewed already; the earliest first. */
function billedLeases(db: LocalDb, units: readonly KosUnit[], day: Day) {
  const leases = db.select<{ id: string; unitId: string }>(
    `SELECT l.id, l.unit_id AS unitId FROM json_each(?2) unit
       JOIN kos_leases l ON l.unit_id = unit.value
     WHERE ${hasRoom('?1')} AND l.status <> 'DIPESAN' AND l.schedule_id IS NOT NULL
     ORDER BY l.start_on, l.id`,
    [day, JSON.stringify(units.map(({ id }) => id))],
  )
  return groupBy(leases, ({ unitId }) => unitId)
}
