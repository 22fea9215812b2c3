import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { listRoomBoard, type RoomBoardRow } from '../rooms/room-listing'
import type { KosUnit } from '../rooms/rooms'
import { meteredUtilities, type Utility } from '../settings/utility-rules'
import { type MeterReading, selectMeterReadings } from './meter-readings'
import { judgeMeterValue, type MeterPrice, type MeterValueCheck } from './meter-values'
import { unitsMeterRules } from './unit-meter-rules'

/** A meter to be read this month. */
export interface MeterToRead extends MeterPrice {
  unit: KosUnit
  meter: RoomMeter
  /** Of the bill that comes next. */
  period: Month
  /** What was read for the bill that comes next. */
  current: MeterReading | null
  /** Phones read different values: somebody has to choose. */
  conflicts: MeterReading[]
  isDone: boolean
  /** null: nobody lives there. */
  leaseId: string | null
  tenantName: string | null
}

export interface UnitMeterSummary extends MeterToRead {
  /** Where the use is counted from. */
  last: MeterReading | null
}

export type RoomMeter = (typeof meteredUtilities)[Utility]['meter']

/** A reading is taken for a bill that is planned, and bills are planned so far ahead. */
const PLANNED_DAYS = 62

const utilities = Object.keys(meteredUtilities) as Utility[]

/**
 * All meters that bills wait for, room by room, or those of one room. The number of queries doesn't
 * grow with the house.
 */
export function listMeterRound(store: StoreService, unitId?: string): UnitMeterSummary[] {
  const meters = metersOfRooms(store, listRoomBoard(store, { unitId }))
  const last = lastReadings(store.db, meters)
  return meters.map((meter, index) => ({ ...meter, last: last.get(index) ?? null }))
}

/** The same for whoever has read the rooms already, and asks only what is done. */
export function metersOfRooms(store: StoreService, board: readonly RoomBoardRow[]): MeterToRead[] {
  store.requirePermission('services.operate')
  const { db } = store
  const rooms = board.filter(({ unit }) => unit.status !== 'NONAKTIF')
  const units = rooms.map(({ unit }) => unit)
  const rulesOf = unitsMeterRules(db, units, businessToday(db))
  const meters = rooms.flatMap(({ unit, lease }) => {
    const rules = rulesOf(unit.id)
    const { leaseId } = rules
    const tenantName = lease?.tenantName ?? null
    return utilities.flatMap((utility) => {
      const { meter, mode, price } = meteredUtilities[utility]
      const rule = rules[utility]
      if (rule.mode !== mode) return []
      const prices = { unitPriceIdr: rule[price] ?? 0, fixedIdr: rule.fixed_idr ?? 0 }
      const period = rules.firstUnissuedPeriod
      return { unit, meter, ...prices, leaseId, tenantName, period }
    })
  })
  const readings = readingsOfPeriod(db, meters)
  return meters.map((meter, index) => {
    const ofPeriod = readings.get(index) ?? []
    const current = ofPeriod.at(-1) ?? null
    const isAgreed = ofPeriod.every(({ valueMilli }) => valueMilli === current?.valueMilli)
    return {
      ...meter,
      current,
      conflicts: isAgreed ? [] : ofPeriod,
      isDone: current !== null && isAgreed,
    }
  })
}

type RoundMeter = Pick<MeterToRead, 'unit' | 'meter' | 'period'>

/** By the place of a meter in the round. Of years of readings only these few are touched. */
function readingsOfPeriod(db: LocalDb, meters: readonly RoundMeter[]) {
  const [firstPeriod = '9999-12'] = meters.map(({ period }) => period).sort()
  const readings = selectForRound(
    db,
    meters,
    `m.unit_id = round.unit_id AND m.meter = round.meter AND m.deleted_at IS NULL
       AND m.context = 'BULANAN' AND m.period = round.period AND m.taken_on >= ?`,
    [addDays(`${firstPeriod}-01`, -PLANNED_DAYS)],
  )
  return groupBy(readings, ({ place }) => place)
}

/** The latest before what was read for the next bill, by the place of the meter in the round. */
function lastReadings(db: LocalDb, meters: readonly RoundMeter[]) {
  const readings = selectForRound(
    db,
    meters,
    `m.id = (SELECT id FROM kos_meter_readings
       WHERE unit_id = round.unit_id AND meter = round.meter AND deleted_at IS NULL
         AND (context <> 'BULANAN' OR period IS NOT round.period)
       ORDER BY taken_on DESC, at DESC, coalesce(device_code, '') DESC, id DESC LIMIT 1)`,
  )
  return new Map(readings.map((reading) => [reading.place, reading]))
}

function selectForRound(
  db: LocalDb,
  meters: readonly RoundMeter[],
  join: string,
  parameters: readonly string[] = [],
) {
  const keys = JSON.stringify(meters.map(({ unit, meter, period }) => [unit.id, meter, period]))
  // The limit keeps SQLite from parsing a key again for every reading it looks at.
  const round = `(SELECT key AS place, value ->> 0 AS unit_id, value ->> 1 AS meter,
      value ->> 2 AS period FROM json_each(?) LIMIT -1) round`
  return selectMeterReadings<{ place: number }>(
    db,
    `${round} JOIN kos_meter_readings m ON ${join}`,
    [keys, ...parameters],
    ', round.place',
  )
}

/** What a typed value would mean for the bill; nothing is written. */
export function checkMeterValue(
  store: StoreService,
  { leaseId, meter, last, unitPriceIdr, fixedIdr }: UnitMeterSummary,
  valueMilli: number,
): MeterValueCheck {
  const usages = billedMeterUsages(store.db, leaseId, meter)
  const prices = { unitPriceIdr, fixedIdr }
  return judgeMeterValue(valueMilli, last?.valueMilli ?? null, prices, usages)
}

/** For a screen that judges a value while it is typed. */
export const billedUsagesOf = (store: StoreService, leaseId: string | null, meter: RoomMeter) =>
  billedMeterUsages(store.db, leaseId, meter)

/** What the bills of a lease charge for a meter, oldest first. */
export function billedMeterUsages(db: LocalDb, leaseId: string | null, meter: RoomMeter): number[] {
  const { lineKind } = Object.values(meteredUtilities).find((utility) => utility.meter === meter)!
  return db
    .select<{ qty_milli: number; detail_json: string | null }>(
      `SELECT line.qty_milli, line.detail_json FROM kos_leases l
       JOIN bill_invoices i ON i.schedule_id = l.schedule_id AND i.deleted_at IS NULL
       JOIN bill_invoice_lines line ON line.invoice_id = i.id AND line.deleted_at IS NULL
       WHERE l.id = ? AND line.kind = ? AND line.ref_type = 'kos_meter_reading'
       ORDER BY i.period, line.sort, line.id`,
      [leaseId, lineKind],
    )
    .filter(({ detail_json }) => !detail_json?.includes('"closing"'))
    .map(({ qty_milli }) => qty_milli)
}
