import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { Day } from '../../values/days'

export type MeterKind = 'LISTRIK' | 'AIR' | 'TOKEN_KWH'

/** Values are in thousandths of the meter's unit. */
export interface MeterReading {
  id: string
  unitId: string
  meter: MeterKind
  context: string
  /** Of a monthly reading; null for every other. */
  period: string | null
  takenOn: Day
  at: string
  deviceCode: string
  valueMilli: number
  /** The meter ran past its highest value since the reading before. */
  rollover: boolean
}

const meterReadingFromRow = (row: Row<'kos_meter_readings'>): MeterReading => ({
  id: row.id,
  unitId: row.unit_id,
  meter: row.meter as MeterKind,
  context: row.context,
  period: row.period,
  takenOn: row.taken_on,
  at: row.at,
  deviceCode: row.device_code ?? '',
  valueMilli: row.value_milli,
  rollover: row.rollover === 1,
})

/** The readings of some rooms in the order in which they were taken, without replaced ones. */
export const listMeterReadings = (
  db: LocalDb,
  unitIds: readonly string[],
  meter?: MeterKind,
): MeterReading[] =>
  db
    .select<Row<'kos_meter_readings'>>(
      `SELECT * FROM kos_meter_readings
       WHERE unit_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
         ${meter ? 'AND meter = ?' : ''}
       ORDER BY taken_on, at, coalesce(device_code, ''), id`,
      [JSON.stringify(unitIds), ...(meter ? [meter] : [])],
    )
    .map(meterReadingFromRow)
