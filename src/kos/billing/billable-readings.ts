import type { PeriodWindow } from '../../billing/plan/rent-plan-types'
import type { LocalDb } from '../../db/local-db'
import { addDays, type Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import type { MeterKind } from '../meters/meter-readings'
import { isBilled } from './billed-lines'
import type { Stay, StayTerms } from './lease-stays'
import type { BillableReading } from './meter-lines'

/** Before the first bill that can change: the reading it counts from, and three more to compare. */
const DAYS_BEFORE = 160

interface ReadingRow extends Omit<BillableReading, 'rollover' | 'isBilled' | 'isDeleted'> {
  rollover: number | null
  isBilled: number
  isDeleted: number
}

/** The readings of rooms that bills may count from or to; nothing is read where no bill needs them. */
export class BillableReadings {
  readonly #db: LocalDb
  readonly #unitIds: readonly string[]
  readonly #since: Day
  #recent: ReadonlyMap<string, BillableReading[]> | undefined

  constructor(db: LocalDb, tenancies: readonly (readonly Stay[])[], terms: StayTerms, until: Day) {
    this.#db = db
    this.#unitIds = tenancies
      .filter((tenancy) => terms.countsUse(tenancy))
      .map(([stay]) => stay!.unitId)
    this.#since = addDays(until, -DAYS_BEFORE - 93)
  }

  /** Of the room since the tenant came, as far back as the first open bill needs them. */
  of(tenancy: readonly Stay[], firstOpen: PeriodWindow | undefined): BillableReading[] {
    if (!firstOpen) return []
    const [{ unitId, movedInOn }] = tenancy as readonly [Stay]
    const needed = addDays(firstOpen.from, -DAYS_BEFORE)
    if (needed < this.#since && movedInOn < this.#since) {
      return this.#load([unitId], movedInOn).get(unitId) ?? []
    }
    this.#recent ??= this.#load(this.#unitIds, this.#since)
    return (this.#recent.get(unitId) ?? []).filter(({ takenOn }) => takenOn >= movedInOn)
  }

  #load(unitIds: readonly string[], since: Day) {
    const rows = this.#db.select<ReadingRow>(
      `SELECT id, unit_id AS unitId, meter, context, period, taken_on AS takenOn, at,
         coalesce(device_code, '') AS deviceCode, value_milli AS valueMilli, rollover,
         deleted_at IS NOT NULL AS isDeleted,
         context IN ('BULANAN', 'GANTI_CARA') AND ${isBilled('m.id', 'FIXED')} AS isBilled
       FROM kos_meter_readings m
       WHERE unit_id IN (SELECT value FROM json_each(?)) AND meter IN ('LISTRIK', 'AIR')
         AND taken_on >= ?
       ORDER BY taken_on, at, coalesce(device_code, ''), id`,
      [JSON.stringify(unitIds), since],
    )
    const readings = rows.map(
      (row): BillableReading => ({
        ...row,
        meter: row.meter as MeterKind,
        rollover: row.rollover === 1,
        isBilled: row.isBilled === 1,
        isDeleted: row.isDeleted === 1,
      }),
    )
    return groupBy(
      readings.filter(({ isDeleted, isBilled }) => !isDeleted || isBilled),
      ({ unitId }) => unitId,
    )
  }
}
