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
  readonly #tenancies: readonly (readonly Stay[])[]
  readonly #since: Day
  #recent: ReadonlyMap<string, BillableReading[]> | undefined

  constructor(db: LocalDb, tenancies: readonly (readonly Stay[])[], terms: StayTerms, until: Day) {
    this.#db = db
    this.#tenancies = tenancies.filter((tenancy) =>
      tenancy.slice(-1).some((stay) => terms.countsUse(stay)),
    )
    this.#since = addDays(until, -DAYS_BEFORE - 93)
  }

  /** Of the room since the tenant came, as far back as the first open bill needs them. */
  of(tenancy: readonly Stay[], firstOpen: PeriodWindow | undefined): BillableReading[] {
    if (!firstOpen) return []
    const [{ unitId, movedInOn }] = tenancy as readonly [Stay]
    const needed = addDays(firstOpen.from, -DAYS_BEFORE)
    if (needed < this.#since && movedInOn < this.#since) {
      return this.#load([[unitId, movedInOn]]).get(unitId) ?? []
    }
    this.#recent ??= this.#load(this.#tenancies.map(([first]) => [first!.unitId, this.#since]))
    return (this.#recent.get(unitId) ?? []).filter(({ takenOn }) => takenOn >= movedInOn)
  }

  #load(rooms: readonly (readonly [unitId: string, since: Day])[]) {
    const rows = this.#db.select<ReadingRow>(
      `SELECT DISTINCT m.id, m.unit_id AS unitId, m.meter, m.context, m.period, m.taken_on AS takenOn, m.at,
         coalesce(m.device_code, '') AS deviceCode, m.value_milli AS valueMilli, m.rollover,
         m.deleted_at IS NOT NULL AS isDeleted,
         m.context IN ('BULANAN', 'GANTI_CARA') AND ${isBilled('m.id', 'FIXED')} AS isBilled
       FROM json_each(?) room
         JOIN kos_meter_readings m ON m.unit_id = room.value ->> 0
           AND m.meter IN ('LISTRIK', 'AIR') AND m.taken_on >= room.value ->> 1
       ORDER BY takenOn, at, deviceCode, id`,
      [JSON.stringify(rooms)],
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
