import { laterThan } from '../../db/clock'
import { newId } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { BindValue } from '../../db/table'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import type { Day } from '../../values/days'
import { isText, readJsonObject } from '../../values/json'
import type { KosUnit } from '../rooms/rooms'
import { isBilled } from './billed-lines'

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

/** For a query that selects from the table as `m`; rows come in the order in which they were taken. */
export function selectMeterReadings<More = unknown>(
  db: LocalDb,
  from: string,
  parameters: readonly BindValue[],
  more = '',
): (MeterReading & More)[] {
  const rows = db.select<Omit<MeterReading, 'rollover'> & More & { rollover: number }>(
    `SELECT m.id, m.unit_id AS unitId, m.meter, m.context, m.period, m.taken_on AS takenOn, m.at,
       coalesce(m.device_code, '') AS deviceCode, m.value_milli AS valueMilli, m.rollover ${more}
     FROM ${from} ORDER BY m.taken_on, m.at, deviceCode, m.id`,
    parameters,
  )
  return rows.map((row) => ({ ...row, rollover: row.rollover === 1 }))
}

/** The readings of some rooms, without replaced ones. */
export const listMeterReadings = (
  db: LocalDb,
  unitIds: readonly string[],
  meter?: MeterKind,
): MeterReading[] =>
  selectMeterReadings(
    db,
    `kos_meter_readings m WHERE m.unit_id IN (SELECT value FROM json_each(?))
       AND m.deleted_at IS NULL ${meter ? 'AND m.meter = ?' : ''}`,
    [JSON.stringify(unitIds), ...(meter ? [meter] : [])],
  )

/**
 * The values of a meter that the next one has to follow: not those that another phone read for a bill
 * that was out by then, which nobody can put right any more.
 */
export const listKnownReadings = (db: LocalDb, unitId: string, meter: MeterKind): MeterReading[] =>
  selectMeterReadings(
    db,
    `kos_meter_readings m WHERE m.unit_id = ? AND m.meter = ? AND m.deleted_at IS NULL
       AND NOT (m.context = 'BULANAN' AND NOT ${isBilled('m.id', 'FIXED')} AND EXISTS (
         SELECT 1 FROM kos_meter_readings r
         WHERE r.unit_id = m.unit_id AND r.meter = m.meter AND r.context = 'BULANAN'
           AND r.period = m.period AND r.lease_id IS m.lease_id AND ${isBilled('r.id', 'FIXED')}))`,
    [unitId, meter],
  )

export const lastReadingUntil = (db: LocalDb, unitId: string, meter: MeterKind, day: Day) =>
  listKnownReadings(db, unitId, meter).findLast(({ takenOn }) => takenOn <= day)

export interface NewMeterReading {
  /** Where something else has to name it first. */
  id?: string
  unit: KosUnit
  leaseId: string | null
  meter: MeterKind
  context: string
  period?: string | null
  takenOn: Day
  valueMilli: number
  rollover?: boolean
  photoId?: string | null
}

/** Belongs in the transaction of what it was read for; gives the reading's id. */
export function insertMeterReading(store: StoreService, reading: NewMeterReading): string {
  const { db, session } = store
  const { id = newId(), unit, meter, takenOn } = reading
  // It comes last on its day, also when this phone's clock is behind the one that read before.
  const { last } = db.selectOne<{ last: string | null }>(
    'SELECT max(at) AS last FROM kos_meter_readings WHERE unit_id = ? AND meter = ? AND taken_on = ?',
    [unit.id, meter, takenOn],
  )!
  const at = laterThan(last ?? '')
  insertRow(db, 'kos_meter_readings', {
    id,
    unit_id: unit.id,
    lease_id: reading.leaseId,
    meter,
    meter_no: unitMeterNumber(unit, meter),
    context: reading.context,
    period: reading.period ?? null,
    value_milli: reading.valueMilli,
    rollover: reading.rollover ? 1 : 0,
    photo_id: reading.photoId ?? null,
    taken_on: takenOn,
    user_id: session.userId,
    device_code: syncDeviceCode(db),
    at,
    created_at: at,
    updated_at: at,
  })
  return id
}

const numberKeys = { LISTRIK: 'submeter_no', AIR: 'water_no', TOKEN_KWH: 'token_no' }

/** As it stands on the meter; empty when the room has none noted. */
export function unitMeterNumber({ meter_json }: Pick<KosUnit, 'meter_json'>, meter: MeterKind) {
  const number = readJsonObject(meter_json, 'kos_units.meter_json')[numberKeys[meter]]
  return isText(number) ? number : ''
}
