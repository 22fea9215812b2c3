import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { listRoomBoard } from '../rooms/room-listing'
import type { KosUnit } from '../rooms/rooms'
import { meteredUtilities, type Utility } from '../settings/utility-rules'
import { type MeterReading, type MeterReadingRow, meterReadingFromRow } from './meter-readings'
import { judgeMeterValue, type MeterPrice, type MeterValueCheck } from './meter-values'
import { unitsMeterRules } from './unit-meter-rules'

/** A meter to be read this month. */
export interface UnitMeterSummary extends MeterPrice {
  unit: KosUnit
  meter: RoomMeter
  /** Where the use is counted from. */
  last: MeterReading | null
  /** What was read for the bill that comes next. */
  current: MeterReading | null
  /** Phones read different values: somebody has to choose. */
  conflicts: MeterReading[]
  isDone: boolean
  /** null: nobody lives there. */
  leaseId: string | null
  tenantName: string | null
}

type RoomMeter = (typeof meteredUtilities)[Utility]['meter']

/** A reading is taken for a bill that is planned, and bills are planned so far ahead. */
const PLANNED_DAYS = 62

const utilities = Object.keys(meteredUtilities) as Utility[]

/** All meters that bills wait for, room by room. The number of queries doesn't grow with the house. */
export function listMeterRound(store: StoreService): UnitMeterSummary[] {
  store.requirePermission('services.operate')
  const { db } = store
  const rooms = listRoomBoard(store).filter(({ unit }) => unit.status !== 'NONAKTIF')
  const units = rooms.map(({ unit }) => unit)
  const rulesOf = unitsMeterRules(db, units, businessToday(db))
  const meters = rooms.flatMap(({ unit, lease }) => {
    const { leaseId, firstUnissuedPeriod: period, ...rules } = rulesOf(unit.id)
    const tenantName = lease?.tenantName ?? null
    return utilities.flatMap((utility) => {
      const { meter, mode, price } = meteredUtilities[utility]
      const rule = rules[utility]
      if (rule.mode !== mode) return []
      const prices = { unitPriceIdr: rule[price] ?? 0, fixedIdr: rule.fixed_idr ?? 0 }
      return { unit, meter, ...prices, leaseId, tenantName, period }
    })
  })
  const readings = readingsForRound(db, meters)
  return meters.map(({ period: _, ...meter }, index) => {
    const ofPeriod = readings.ofPeriod.get(index) ?? []
    const current = ofPeriod.at(-1) ?? null
    const isAgreed = ofPeriod.every(({ valueMilli }) => valueMilli === current?.valueMilli)
    return {
      ...meter,
      last: readings.last.get(index)?.[0] ?? null,
      current,
      conflicts: isAgreed ? [] : ofPeriod,
      isDone: current !== null && isAgreed,
    }
  })
}

interface RoundMeter {
  unit: KosUnit
  meter: RoomMeter
  period: Month
}

/** By the place of a meter in the round. Of years of readings only these few are touched. */
function readingsForRound(db: LocalDb, meters: readonly RoundMeter[]) {
  const keys = JSON.stringify(
    meters.map(({ unit, meter, period }) => [
      unit.id,
      meter,
      period,
      addDays(`${period}-01`, -PLANNED_DAYS),
    ]),
  )
  const select = (join: string): ReadonlyMap<number, MeterReading[]> => {
    const rows = db.select<MeterReadingRow & { place: number }>(
      `SELECT m.*, round.key AS place FROM json_each(?) round JOIN kos_meter_readings m ON ${join}
       ORDER BY m.taken_on, m.at, coalesce(m.device_code, ''), m.id`,
      [keys],
    )
    const byPlace = [...groupBy(rows, ({ place }) => place)]
    return new Map(byPlace.map(([place, ofMeter]) => [place, ofMeter.map(meterReadingFromRow)]))
  }
  const isOfPeriod = `context = 'BULANAN' AND period = round.value ->> 2`
  return {
    ofPeriod: select(
      `m.unit_id = round.value ->> 0 AND m.meter = round.value ->> 1
       AND m.taken_on >= round.value ->> 3 AND m.deleted_at IS NULL AND ${isOfPeriod}`,
    ),
    last: select(
      `m.id = (SELECT id FROM kos_meter_readings
         WHERE unit_id = round.value ->> 0 AND meter = round.value ->> 1 AND deleted_at IS NULL
           AND (${isOfPeriod}) IS NOT 1
         ORDER BY taken_on DESC, at DESC, coalesce(device_code, '') DESC, id DESC LIMIT 1)`,
    ),
  }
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
