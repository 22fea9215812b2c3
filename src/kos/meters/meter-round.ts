import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { UseReading } from '../charges/use-readings'
import { listRoomBoard, type RoomBoardRow } from '../rooms/room-listing'
import type { KosUnit } from '../rooms/rooms'
import {
  meteredUtilities,
  type Utility,
  utilities,
  utilityOfMeter,
} from '../settings/utility-rules'
import {
  judgeMeterValue,
  type KnownNewMeter,
  type MeterPrice,
  type MeterValueCheck,
} from './meter-values'
import { roomsThatMayHaveMeters } from './metered-rooms'
import { metersNow } from './meters-now'
import { unitsMeterRules } from './unit-meter-rules'

/** A meter to be read this month. */
export interface MeterToRead extends MeterPrice {
  unit: KosUnit
  meter: RoomMeter
  /** Of the bill that comes next. */
  period: Month
  /** What was read for the bill that comes next. */
  current: UseReading | null
  /** Phones read different values: somebody has to choose. */
  conflicts: UseReading[]
  isDone: boolean
  /** It is the value with which somebody new begins. */
  isOpening: boolean
  /** The value that the next one has to follow. */
  last: UseReading | null
  /** What the bill takes beside the use since then. */
  unbilledMilli: number
  /** What a smaller value follows, which also puts the last one right; null: it has to be explained. */
  correction: { lastMilli: number | null } | null
  /** The same where somebody has to say that the last one was mistyped; null: nobody can any more. */
  mistyped: {
    lastMilli: number | null
    /** Above it somebody has to say which of the two is wrong. */
    usualMilli: number
  } | null
  /** The meter was replaced since that value. */
  newMeter: KnownNewMeter | null
  /** null: nobody lives there. */
  leaseId: string | null
  tenantName: string | null
}

export type RoomMeter = (typeof meteredUtilities)[Utility]['meter']

/**
 * All meters that bills wait for, room by room, or those of one room. The number of queries doesn't
 * grow with the house.
 */
export const listMeterRound = (store: StoreService, unitId?: string): MeterToRead[] =>
  metersOfRooms(store, listRoomBoard(store, { unitId }))

/** The same for whoever has read the rooms already. */
export function metersOfRooms(store: StoreService, board: readonly RoomBoardRow[]): MeterToRead[] {
  store.requirePermission('services.operate')
  const { db } = store
  const today = businessToday(db)
  const inUse = board.map(({ unit }) => unit).filter(({ status }) => status !== 'NONAKTIF')
  const rooms = roomsThatMayHaveMeters(db, inUse)
  const rulesOf = unitsMeterRules(db, rooms, today)
  const leases = new Map(board.map(({ unit, lease }) => [unit.id, lease]))
  const meters = rooms.flatMap((unit) => {
    const rules = rulesOf(unit.id)
    const tenantName = leases.get(unit.id)?.tenantName ?? null
    return utilities.flatMap((utility) => {
      const { meter, mode, price } = meteredUtilities[utility]
      const rule = rules[utility]
      if (rule.mode !== mode) return []
      const prices = { unitPriceIdr: rule[price] ?? 0, fixedIdr: rule.fixed_idr ?? 0 }
      return { unitId: unit.id, meter, rules, shown: { unit, meter, ...prices, tenantName } }
    })
  })
  const now = metersNow(db, meters, today)
  return meters.map(({ rules, shown }, index) => {
    const { last, current, periods, isDisputed, isDone, isOpening } = now[index]!
    const { correction, mistyped, newMeter } = now[index]!
    return {
      leaseId: rules.leaseId,
      period: periods[0]!,
      last: last ?? null,
      unbilledMilli: now[index]!.unbilledMilli,
      correction: correction && { lastMilli: correction.last?.valueMilli ?? null },
      mistyped: mistyped && {
        lastMilli: mistyped.newMeter?.openingMilli ?? mistyped.last?.valueMilli ?? null,
        usualMilli: mistyped.usualMilli,
      },
      current: current.at(-1) ?? null,
      newMeter,
      conflicts: isDisputed ? current : [],
      isDone,
      isOpening,
      ...shown,
    }
  })
}

/** What a typed value would mean for the bill; nothing is written. */
export function checkMeterValue(
  store: StoreService,
  line: MeterToRead,
  valueMilli: number,
): MeterValueCheck {
  const usages = billedMeterUsages(store.db, line.leaseId, line.meter)
  return judgeMeterValue(valueMilli, line.last?.valueMilli ?? null, line, usages, line)
}

/** For a screen that judges a value while it is typed. */
export const billedUsagesOf = (store: StoreService, leaseId: string | null, meter: RoomMeter) =>
  billedMeterUsages(store.db, leaseId, meter)

/** What the bills of a lease charge for a meter, oldest first. */
export function billedMeterUsages(db: LocalDb, leaseId: string | null, meter: RoomMeter): number[] {
  const { lineKind } = meteredUtilities[utilityOfMeter(meter)]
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
