import type { BilledPeriods } from '../../billing/invoices/billed-periods'
import { hasPeriodIn, walkPeriods } from '../../billing/plan/rent-plan'
import type { PeriodWindow } from '../../billing/plan/rent-plan-types'
import {
  entryToGoBy,
  loadScheduleTerms,
  loadTermsOfSchedules,
  termsInEffect,
} from '../../billing/terms/schedule-terms'
import type { Month, ScheduleTerms, Terms } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { type Day, isDay, monthAfter } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { RUNNING } from '../tenancies/lease-statuses'
import { tenancies } from '../tenancies/same-tenancy'

/** A lease as its bills see it. */
export interface Stay {
  leaseId: string
  leaseNumber: string
  leaseStatus: string
  unitId: string
  roomCode: string | null
  locationId: string | null
  previousId: string | null
  /** Another running lease renews it. */
  isRenewed: boolean
  scheduleId: string
  numberBase: string | null
  /** Its bills still follow the plan. */
  isActive: boolean
  movedInOn: Day
  /** No later than the day on which the tenant signed. */
  signedOn: Day
  /** When the app heard of them. */
  enteredOn: Day
  /** The first and last day billed. */
  startOn: Day
  endOn: Day | null
  moveOutOn: Day | null
}

const stayColumns = `l.id AS leaseId, l.number AS leaseNumber, l.status AS leaseStatus,
  l.unit_id AS unitId, u.code AS roomCode, u.location_id AS locationId,
  l.prev_lease_id AS previousId, s.id AS scheduleId, s.number_base AS numberBase,
  s.status = 'ACTIVE' AS isActive, coalesce(l.start_on, s.start_on) AS movedInOn,
  min(coalesce(l.start_on, s.start_on), substr(l.created_at, 1, 10)) AS signedOn,
  substr(l.created_at, 1, 10) AS enteredOn,
  s.start_on AS startOn, s.end_on AS endOn, l.move_out_on AS moveOutOn,
  EXISTS (SELECT 1 FROM kos_leases next WHERE next.prev_lease_id = l.id
    AND next.deleted_at IS NULL AND next.status IN ${RUNNING}) AS isRenewed`

/** What they used before that was paid without the app. */
export const isBilledLater = (first: Stay | undefined) =>
  first !== undefined && !first.previousId && first.movedInOn < first.startOn

/** The last day of a lease; null: it runs on. */
export const lastDayOf = ({ endOn, moveOutOn }: Pick<Stay, 'endOn' | 'moveOutOn'>) =>
  moveOutOn && endOn ? (moveOutOn < endOn ? moveOutOn : endOn) : (moveOutOn ?? endOn)

export const livedThereOn = (stay: Stay, day: Day) => {
  const last = lastDayOf(stay)
  return stay.movedInOn <= day && (!last || last >= day)
}

/** The given leases, all that they renew and the next that renews them, by lease id. */
export const loadStays = (db: LocalDb, leaseIds: readonly string[]) =>
  selectStays(
    db,
    // Another room has other meters.
    tenancies("SELECT '', value FROM json_each(?)", 'AND before.unit_id = l.unit_id'),
    leaseIds,
  )

/** The given leases alone, by lease id. */
export const loadSingleStays = (db: LocalDb, leaseIds: readonly string[]) =>
  selectStays(db, 'WITH tenancy(id) AS (SELECT value FROM json_each(?))', leaseIds)

function selectStays(db: LocalDb, tenancy: string, leaseIds: readonly string[]): Map<string, Stay> {
  const stays = db.select<Stay>(
    `${tenancy} SELECT ${stayColumns} FROM tenancy
       JOIN kos_leases l ON l.id = tenancy.id
       JOIN bill_schedules s ON s.id = l.schedule_id
       LEFT JOIN kos_units u ON u.id = l.unit_id`,
    [JSON.stringify(leaseIds)],
  )
  for (const stay of stays) {
    // No bill is planned from a damaged first day, but the meters of the house are read all the same.
    if (!isDay(stay.startOn))
      stay.startOn = isDay(stay.movedInOn) ? stay.movedInOn : businessToday(db)
  }
  return new Map(stays.map((stay) => [stay.leaseId, stay]))
}

/** A lease after those that it renews, the first one first. */
export function tenancyOf(stays: ReadonlyMap<string, Stay>, leaseId: string): Stay[] {
  const tenancy: Stay[] = []
  let stay = stays.get(leaseId)
  while (stay && !tenancy.includes(stay)) {
    tenancy.unshift(stay)
    stay = stays.get(stay.previousId ?? '')
  }
  return tenancy
}

/** The lease in which the last day of a tenant lies, and those that were to follow it. */
export function leasesFrom(tenancy: readonly Stay[], lastDay: Day): readonly Stay[] {
  const at = tenancy.findIndex(({ endOn }) => !endOn || endOn >= lastDay)
  return tenancy.slice(at)
}

/** The same with those that renew it in turn. */
export function wholeTenancyOf(stays: ReadonlyMap<string, Stay>, leaseId: string): Stay[] {
  const tenancy = tenancyOf(stays, leaseId)
  const renewals = new Map([...stays.values()].map((stay) => [stay.previousId, stay]))
  let next = renewals.get(leaseId)
  while (next && !tenancy.includes(next)) {
    tenancy.push(next)
    next = renewals.get(next.leaseId)
  }
  return tenancy
}

/** The first month of a tenant whose bill can still change; all later ones where none can. */
export function firstOpenMonth(
  tenancy: readonly Stay[],
  billed: (scheduleId: string) => BilledPeriods,
): Month {
  const open = tenancy
    .filter(({ isActive }) => isActive)
    .map(({ startOn, scheduleId }) => {
      const { issued } = billed(scheduleId)
      let month = startOn.slice(0, 7)
      while (issued.has(month)) month = monthAfter(month)
      return month
    })
  return open.sort()[0] ?? '9999-12'
}

export interface Neighbour extends Stay {
  /** The month of the last bill that went out, maybe for a time after the tenant had left. */
  lastSent: Month | null
}

const lastSent = `(SELECT max(i.period) FROM bill_invoices i WHERE i.schedule_id = s.id
  AND i.deleted_at IS NULL AND i.status NOT IN ('DRAFT', 'WAITING_METER', 'READY'))`

/**
 * Leases whose bills may carry the same number as one of these: in the same room, or in one with the
 * same code, and around the same time.
 */
export function loadNeighbours(
  db: LocalDb,
  stays: readonly Stay[],
  until: Day,
): ReadonlyMap<string, Neighbour[]> {
  const roomsOf = roomsByNumber(db)
  const places = stays.flatMap((stay) => {
    const last = lastDayOf(stay) ?? until
    return (roomsOf.get(numberBase(stay.roomCode ?? '')) ?? []).map((unitId) => [
      stay.leaseId,
      unitId,
      stay.startOn.slice(0, 7),
      (last < until ? last : until).slice(0, 7),
    ])
  })
  const rows = db.select<Neighbour & { besides: string }>(
    `SELECT place.value ->> 0 AS besides, ${stayColumns}, ${lastSent} AS lastSent
     FROM json_each(?) place
       JOIN kos_leases l ON l.unit_id = place.value ->> 1
       JOIN bill_schedules s ON s.id = l.schedule_id
       LEFT JOIN kos_units u ON u.id = l.unit_id
     WHERE l.id <> place.value ->> 0 AND l.deleted_at IS NULL AND l.status <> 'BATAL'
       AND substr(s.start_on, 1, 7) <= place.value ->> 3
       AND (substr(coalesce(l.move_out_on, s.end_on, '9999-12'), 1, 7) >= place.value ->> 2
         OR ${lastSent} >= place.value ->> 2)`,
    [JSON.stringify(places)],
  )
  return groupBy(rows, ({ besides }) => besides)
}

/** As bills are numbered: "a-1" and "A1" are one. */
const numberBase = (code: string) => code.replace(/[^a-z0-9]/gi, '').toUpperCase()

function roomsByNumber(db: LocalDb) {
  const rooms = db.select<{ id: string; code: string }>('SELECT id, code FROM kos_units')
  const byNumber = groupBy(rooms, ({ code }) => numberBase(code))
  return new Map([...byNumber].map(([number, same]) => [number, same.map(({ id }) => id)]))
}

/**
 * The dated terms of stays and the periods that follow from them. What is given is read at once; a
 * lease of long ago is read when a bill still depends on it.
 */
export class StayTerms {
  readonly #db: LocalDb
  readonly #histories: Map<string, ScheduleTerms[]>
  readonly #windows = new Map<string, PeriodWindow[]>()
  readonly #until: Day

  constructor(db: LocalDb, stays: Iterable<Stay>, until: Day) {
    const ids = new Set([...stays].map(({ scheduleId }) => scheduleId))
    this.#db = db
    this.#histories = loadTermsOfSchedules(db, [...ids])
    this.#until = until
  }

  historyOf({ scheduleId }: Stay): readonly ScheduleTerms[] {
    let history = this.#histories.get(scheduleId)
    if (!history) {
      history = loadScheduleTerms(this.#db, scheduleId)
      this.#histories.set(scheduleId, history)
    }
    return history
  }

  on(stay: Stay, day: Day): Terms | undefined {
    return termsInEffect(this.historyOf(stay), day)
  }

  /**
   * Of a whole tenancy. On a fixed day a renewal is billed weeks after it begins, and until then has no
   * terms but what was changed since. Before the first terms hold, somebody may have read the meters.
   */
  ofTenancy(tenancy: readonly Stay[], day: Day): Terms | undefined {
    for (const stay of tenancy.toReversed()) {
      const terms = stay.movedInOn <= day && this.on(stay, day)
      if (terms) return terms
    }
    const [first] = tenancy
    return first && entryToGoBy(this.historyOf(first), day)?.terms
  }

  /** Whether the bills of the last lease may have a line for electricity or water. */
  countsUse(tenancy: readonly Stay[]) {
    return tenancy
      .slice(-2)
      .flatMap((stay) => this.historyOf(stay))
      .some(
        ({ terms: { electricity, water } }) =>
          electricity.mode === 'SUBMETER' || water.mode === 'METERAN' || water.mode === 'TETAP',
      )
  }

  /** None where the terms are damaged: the lease's own bills tell of that. */
  windowsOf(stay: Stay): PeriodWindow[] {
    const known = this.#windows.get(stay.leaseId)
    if (known) return known
    const terms = this.on(stay, stay.startOn)
    const windows = terms && !terms.missing ? walkPeriods(stay, terms, this.#until) : []
    this.#windows.set(stay.leaseId, windows)
    return windows
  }

  /** Whether a lease has a period of that month. */
  hasPeriodIn(month: Month, stay: Stay) {
    const terms = this.on(stay, stay.startOn)
    return terms !== undefined && !terms.missing && hasPeriodIn(month, stay, terms, this.#until)
  }

  /** Whether both have a bill of one month. */
  shareMonth(one: Stay, other: Neighbour) {
    const [first, second] = [monthsOf(this.windowsOf(one)), monthsOf(this.windowsOf(other))]
    // Somebody who never came has no periods any more, but maybe a bill that had gone out.
    const from = second.to ? second.from : other.startOn.slice(0, 7)
    const lastOfOther = [second.to, other.lastSent ?? ''].sort().at(-1)!
    return first.from <= lastOfOther && from <= first.to
  }
}

const monthsOf = (windows: readonly PeriodWindow[]): { from: Month; to: Month } => ({
  from: windows[0]?.period ?? '9999-12',
  to: windows.at(-1)?.period ?? '',
})
