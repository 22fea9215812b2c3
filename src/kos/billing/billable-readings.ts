/*
 * Loads the electricity and water readings of many rooms in one query and groups them by room.
 * Within a room they run by day, time, device code and id, so that equal moments still have a
 * fixed order.
 */
import type { LocalDb } from '../../db/local-db'
import { groupBy } from '../../values/group-by'
import { isBilled } from './billed-lines'
import type { Stay } from './lease-stays'
import type { BillableReading } from './meter-lines'

/**
 * SQLite has no booleans: flags arrive as 0, 1 or null and are converted below.
 */
interface ReadingRow extends Omit<BillableReading, 'rollover' | 'isBilled' | 'isDeleted'> {
  rollover: number | null
  isBilled: number
  isDeleted: number
}

/**
 * The readings of rooms since their tenants came, by room. All of them: after months without a reading
 * the next one still counts from the last that a bill took.
 */
export function loadBillableReadings(
  db: LocalDb,
  tenancies: readonly (readonly Stay[])[],
): ReadonlyMap<string, BillableReading[]> {
  // One entry for each room, with the day its first stay began. An empty tenancy becomes [null,
  // null] in JSON and joins nothing.
  const rooms = new Map(tenancies.map(([first]) => [first?.unitId, first?.movedInOn]))
  const rows = db.select<ReadingRow>(
    `SELECT m.id, m.unit_id AS unitId, m.meter, m.context, m.period, m.taken_on AS takenOn, m.at,
       coalesce(m.device_code, '') AS deviceCode, m.value_milli AS valueMilli, m.rollover,
       m.deleted_at IS NOT NULL AS isDeleted,
       m.context IN ('BULANAN', 'GANTI_CARA') AND ${isBilled('m.id', 'FIXED')} AS isBilled
     FROM json_each(?) room
       JOIN kos_meter_readings m ON m.unit_id = room.value ->> 0
         AND m.meter IN ('LISTRIK', 'AIR') AND m.taken_on >= room.value ->> 1
     ORDER BY m.taken_on, m.at, coalesce(m.device_code, ''), m.id`,
    [JSON.stringify([...rooms])],
  )
  const readings = rows.map(
    (row): BillableReading => ({
      ...row,
      rollover: row.rollover === 1,
      isBilled: row.isBilled === 1,
      isDeleted: row.isDeleted === 1,
    }),
  )
  // A deleted reading stays if a bill took it, because the next one counts from there.
  return groupBy(
    readings.filter((reading) => !reading.isDeleted || reading.isBilled),
    ({ unitId }) => unitId,
  )
}
