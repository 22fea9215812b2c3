import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { addDays, type Day, dayBefore, laterDay } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { isObject, isText, readJsonObject } from '../../values/json'
import { meteredUtilities, utilityOfMeter } from '../settings/utility-rules'
import { type BillScope, billedLines, isBilledIn } from './billed-lines'
import { isBilledLater, lastDayOf, type Stay } from './lease-stays'
import type { MeterHistory } from './meter-account'
import { type MeterKind, selectMeterReadings } from './meter-readings'
import { type UseReading, withNewMeters } from './use-readings'

/** A meter of a room while somebody has it. */
export interface HeldMeter {
  unitId: string
  meter: MeterKind
  /**
   * The leases of the tenant one after another, or the last of them, as long as a bill of these took
   * some use; none: nobody lives there.
   */
  tenancy: readonly Stay[]
  /** Where nobody lives there: what was read from this day on belongs to the house. */
  since?: Day
  /** All bills of earlier months are out. */
  firstOpen: Month
}

interface ReadingRow extends Omit<UseReading, 'newMeters' | 'billed' | 'isDeleted'> {
  place: number
  billed: string | null
  isDeleted: number
}

/** Settled with somebody who never lived there: what was read and billed under it binds nobody. */
const isUndone = (leaseId: string) => `EXISTS (SELECT 1 FROM kos_leases undone
  WHERE undone.id = ${leaseId} AND undone.status = 'SELESAI' AND undone.prev_lease_id IS NULL
    AND undone.move_out_on < undone.start_on)`

const columns = (
  scope: BillScope,
) => `, iif(${isUndone('m.lease_id')}, NULL, m.lease_id) AS leaseId,
  m.lease_id IS NULL AS isOfNoLease, place.place,
  m.deleted_at IS NOT NULL AS isDeleted, (
    SELECT json_object('lineId', b.id, 'period', i.period, 'milli', b.qty_milli,
      'detail', json(iif(json_valid(b.detail_json), b.detail_json, '{}')))
    FROM ${billedLines} WHERE b.ref_id = m.id AND ${isBilledIn(scope)}
      AND NOT ${isUndone('s.ref_id')} LIMIT 1) AS billed`

/** Readings are taken for bills that are planned, and bills are planned so far ahead. */
const PLANNED_DAYS = 62

/**
 * Of who left before that, the closing value counts as well. The settlement looks at all: what the first
 * bill had of the use of somebody else is made up for at the latest there.
 */
function firstDayRead({ firstOpen, tenancy }: HeldMeter, scope: BillScope) {
  if (scope === 'ANY') return tenancy[0]?.signedOn ?? ''
  const planned = addDays(`${firstOpen}-01`, -PLANNED_DAYS)
  const lastDay = tenancy.at(-1)?.moveOutOn
  return lastDay && lastDay < planned ? lastDay : planned
}

/**
 * The readings of each meter from the last one on up to which all use is billed, in the order in which
 * the meters are given. Of all that was read before nothing counts any more.
 */
export function loadMeterHistories(
  db: LocalDb,
  held: readonly HeldMeter[],
  scope: BillScope = 'FIXED',
): MeterHistory[] {
  const meters = sinceCancelledBills(db, held)
  const owners = meters.map(ownerOf)
  const rows = selectMeterReadings<ReadingRow>(
    db,
    `(SELECT key AS place, value ->> 0 AS unit_id, value ->> 1 AS meter, value ->> 2 AS first_open,
        value ->> 3 AS planned_on, value ->> 4 AS since, value ->> 5 AS lease,
        value ->> 6 AS earlier, value ->> 7 AS later
      FROM json_each(?) LIMIT -1) place
     CROSS JOIN kos_meter_readings m ON m.unit_id = place.unit_id AND m.meter = place.meter
       AND m.taken_on >= coalesce((
         SELECT min(r.taken_on, place.planned_on) FROM kos_meter_readings r
         WHERE r.unit_id = place.unit_id AND r.meter = place.meter AND r.taken_on >= place.since
           AND EXISTS (SELECT 1 FROM ${billedLines} WHERE b.ref_id = r.id AND ${isBilledIn('FIXED')}
             AND s.ref_id IN (place.lease, place.earlier, place.later)
             AND i.period < place.first_open)
         ORDER BY r.taken_on DESC LIMIT 1), place.since)`,
    [
      JSON.stringify(
        meters.map((held, index) => {
          const { unitId, meter, firstOpen } = held
          return [unitId, meter, firstOpen, firstDayRead(held, scope), ...owners[index]!.key]
        }),
      ),
    ],
    columns(scope),
  )
  const further = furtherUses(db, meters, rows, scope)
  const byPlace = groupBy(rows, ({ place }) => place)
  const histories = meters.map(({ firstOpen }, index) => {
    const readings = withNewMeters(
      (byPlace.get(index) ?? []).map((row) => readingOf(row, further.get(row.id))),
    )
    const { isOwn, from } = owners[index]!
    return { readings, own: readings.filter(isOwn), movedInOn: from, firstOpen }
  })
  const before = loadValuesBefore(db, meters, owners, histories.flatMap(placeIfNew))
  return histories.map((history, index): MeterHistory => {
    const { value: last, leftOn = '' } = before.get(index) ?? {}
    const value = last && isTheirStart(last, meters[index]!, history.own) ? last : undefined
    const known = history.readings.find(({ id }) => id === value?.id)
    const readings = value && !known ? [value, ...history.readings] : history.readings
    return { ...history, readings, before: known ?? value, leftOn }
  })
}

/** The value with which a tenant came may still count for a bill. */
function placeIfNew(
  { own, movedInOn, firstOpen }: Pick<MeterHistory, 'own' | 'movedInOn' | 'firstOpen'>,
  place: number,
) {
  const billed = own.flatMap((reading) => reading.billed ?? [])
  const isNew = billed.every(({ period }) => period >= firstOpen)
  return isNew || billed[0]!.fromOn <= movedInOn ? [place] : []
}

/**
 * Who was entered late has paid without the app what they used before: they begin with what was read for their
 * first bill, or else in their room while it counted as empty.
 */
function isTheirStart(
  { takenOn }: UseReading,
  { tenancy: [first] }: HeldMeter,
  own: readonly UseReading[],
) {
  if (!first || !isBilledLater(first)) return true
  return takenOn > first.movedInOn && !own.some((reading) => reading.takenOn <= first.startOn)
}

/** The use of a cancelled bill is open again, also where later bills are out. */
function sinceCancelledBills(db: LocalDb, meters: readonly HeldMeter[]): readonly HeldMeter[] {
  const scheduleIds = meters.flatMap(({ tenancy }) => tenancy.map(({ scheduleId }) => scheduleId))
  const cancelled = db.select<{ scheduleId: string; kind: string; period: Month }>(
    `SELECT i.schedule_id AS scheduleId, b.kind, i.period
     FROM bill_invoices i CROSS JOIN bill_invoice_lines b ON b.invoice_id = i.id
     WHERE i.schedule_id IN (SELECT value FROM json_each(?)) AND i.deleted_at IS NULL
       AND i.status = 'VOID' AND b.deleted_at IS NULL AND b.ref_type = 'kos_meter_reading'
       AND b.qty_milli > 0`,
    [JSON.stringify([...new Set(scheduleIds)])],
  )
  if (cancelled.length === 0) return meters
  return meters.map((held) => {
    const { lineKind } = meteredUtilities[utilityOfMeter(held.meter)]
    const periods = cancelled
      .filter((line) => line.kind === lineKind)
      .filter((line) => held.tenancy.some(({ scheduleId }) => scheduleId === line.scheduleId))
      .map(({ period }) => period)
    return { ...held, firstOpen: [held.firstOpen, ...periods].sort()[0]! }
  })
}

/**
 * The value with which a room left the meter ends all bills that were still open, and stands on the line
 * of one of them. What the others took up to it, by reading.
 */
function furtherUses(
  db: LocalDb,
  meters: readonly HeldMeter[],
  rows: readonly ReadingRow[],
  scope: BillScope,
): ReadonlyMap<string, number> {
  const places = rows.flatMap(({ context, billed, place }) =>
    context === 'GANTI_CARA' && billed ? place : [],
  )
  if (places.length === 0) return new Map()
  const scheduleIds = places.flatMap((place) =>
    meters[place]!.tenancy.map(({ scheduleId }) => scheduleId),
  )
  const uses = db.select<{ readingId: string; milli: number }>(
    `SELECT b.detail_json ->> 'readingId' AS readingId, sum(b.qty_milli) AS milli
     FROM bill_schedules s CROSS JOIN bill_invoices i ON i.schedule_id = s.id
       CROSS JOIN bill_invoice_lines b ON b.invoice_id = i.id
     WHERE s.id IN (SELECT value FROM json_each(?)) AND b.ref_id IS NULL AND b.qty_milli > 0
       AND instr(b.detail_json, '"closing"') > 0 AND json_valid(b.detail_json)
       AND ${isBilledIn(scope)} GROUP BY 1`,
    [JSON.stringify([...new Set(scheduleIds)])],
  )
  return new Map(uses.map(({ readingId, milli }) => [readingId, milli]))
}

function readingOf(row: ReadingRow, furtherMilli = 0): Omit<UseReading, 'newMeters'> {
  const { lineId, period, milli, detail } = readJsonObject(row.billed, 'billed')
  const { fromOn, fromMilli } = isObject(detail) ? detail : {}
  return {
    ...row,
    isDeleted: row.isDeleted === 1,
    billed: isText(period)
      ? {
          lineId: String(lineId),
          period,
          milli: Number(milli) + furtherMilli,
          fromOn: isText(fromOn) ? fromOn : row.takenOn,
          fromMilli: Number(fromMilli ?? row.valueMilli),
        }
      : null,
  }
}

/**
 * Whose a reading is. It belongs to the lease for which it was taken; where a phone knew of none, to who
 * lived there that day.
 */
function ownerOf({ tenancy, since = '' }: HeldMeter) {
  const [first, last] = [tenancy[0], tenancy.at(-1)]
  if (!first || !last) {
    const isOwn = ({ takenOn }: UseReading) => takenOn >= since
    // What others read until the day before: nobody's values are among them.
    const others = [since && dayBefore(since), null]
    return { from: since, others, key: [since, '', '', ''], isOwn }
  }
  // Until somebody who came long ago is entered, the room counts as empty.
  const emptyUntil = isBilledLater(first)
    ? laterDay(first.movedInOn, dayBefore(first.enteredOn))
    : first.movedInOn
  const leaseIds = new Set(tenancy.map(({ leaseId }) => leaseId)).add(first.previousId ?? '')
  const end = last.leaseStatus === 'SELESAI' ? lastDayOf(last) : null
  const current = tenancy.findLast(({ isActive }) => isActive) ?? last
  const at = tenancy.indexOf(current)
  const around = [
    current.leaseId,
    tenancy[at - 1]?.leaseId ?? current.previousId ?? '',
    tenancy[at + 1]?.leaseId ?? '',
  ]
  return {
    from: first.movedInOn,
    others: [first.movedInOn, first.leaseId, emptyUntil],
    key: [first.signedOn, ...around],
    isOwn: ({ leaseId, takenOn, isOfNoLease }: UseReading) =>
      leaseId === null
        ? takenOn > (isOfNoLease ? emptyUntil : first.movedInOn) && (end === null || takenOn <= end)
        : leaseIds.has(leaseId),
  }
}

interface ValueBefore {
  value: UseReading
  /** When the tenant before was read out; empty: nobody was. */
  leftOn: Day
}

/** What the meters showed last when their tenants came, by the place of the meter. */
function loadValuesBefore(
  db: LocalDb,
  meters: readonly HeldMeter[],
  owners: readonly ReturnType<typeof ownerOf>[],
  places: readonly number[],
): ReadonlyMap<number, ValueBefore> {
  if (places.length === 0) return new Map()
  const keys = places.map((place) => {
    const { unitId, meter } = meters[place]!
    return [place, unitId, meter, ...owners[place]!.others]
  })
  const rows = selectMeterReadings<ReadingRow & { leftOn: Day }>(
    db,
    `(SELECT value ->> 0 AS place, value ->> 1 AS unit_id, value ->> 2 AS meter,
        value ->> 3 AS moved_in_on, value ->> 4 AS lease, value ->> 5 AS empty_until
      FROM json_each(?) LIMIT -1) place
     CROSS JOIN kos_meter_readings m ON m.id = (
       SELECT r.id FROM ${othersUntilThen}
         AND r.context NOT IN ('GANTI_METER_TUTUP', 'GANTI_METER_BUKA')
       ORDER BY r.taken_on DESC, r.at DESC, coalesce(r.device_code, '') DESC, r.id DESC LIMIT 1)`,
    [JSON.stringify(keys)],
    `${columns('FIXED')}, coalesce(
       (SELECT max(r.taken_on) FROM ${othersUntilThen} AND r.context = 'KELUAR'), '') AS leftOn`,
  )
  return new Map(
    rows.map((row) => [
      row.place,
      { value: { ...readingOf(row), newMeters: [] }, leftOn: row.leftOn },
    ]),
  )
}

/** Who had left by then may have been read out only afterwards: up to that value they pay. */
const othersUntilThen = `kos_meter_readings r
  WHERE r.unit_id = place.unit_id AND r.meter = place.meter AND r.deleted_at IS NULL
    AND coalesce(r.lease_id, '') IS NOT place.lease
    AND (r.taken_on <= place.moved_in_on
      OR (r.lease_id IS NULL AND r.taken_on <= place.empty_until)
      OR (r.context = 'KELUAR' AND NOT ${isUndone('r.lease_id')} AND EXISTS (
        SELECT 1 FROM kos_leases gone WHERE gone.id = r.lease_id
          AND coalesce(gone.move_out_on, gone.end_on) <= place.moved_in_on)))`
