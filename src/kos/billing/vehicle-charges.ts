/*
 * Works out what a vehicle costs or gives back when it came or left in the middle of a billing
 * period. Two queries feed it: the vehicles whose fee counts days, and the lines that bills
 * already have for their leases. `vehicleCharges` then goes through the periods of one vehicle and
 * compares its days with those lines. A period yields at most one charge: the first days, or a
 * negative correction for days paid in advance. Because the billed lines are looked up first, a
 * charge that a bill in the scope has taken isn't made again.
 */
import { shareOfMonth } from '../../billing/plan/rent-lines'
import type { PeriodWindow } from '../../billing/plan/rent-plan-types'
import type { LocalDb } from '../../db/local-db'
import { currentLocationId } from '../../store/locations'
import { type Day, dayBefore, daysBetween } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { type JsonObject, readJsonObject } from '../../values/json'
import { type BillScope, billedLines, isBilledIn } from './billed-lines'
import { type Charge, oneOff } from './charge-periods'

/**
 * `toOn` is null while the vehicle has no last day. `fromOn` and `toOn` both count as days on
 * which it was there. `monthlyIdr` is the price that the catalogue has when the query runs, not
 * one kept with the vehicle.
 */
export interface ParkedVehicle {
  leaseId: string
  plate: string
  fromOn: Day
  toOn: Day | null
  feeCode: string
  feeLabel: string
  monthlyIdr: number
  createdAt: string
  updatedAt: string
}

/** Vehicles that came or left while their lease ran, where the fee counts days. */
export const loadVehicleChanges = (db: LocalDb, leaseIds: readonly string[]) =>
  db.select<ParkedVehicle>(
    `SELECT v.lease_id AS leaseId, coalesce(v.plate, '-') AS plate, v.from_on AS fromOn,
       v.to_on AS toOn, f.code AS feeCode, f.label AS feeLabel, f.amount_idr AS monthlyIdr,
       v.created_at AS createdAt, v.updated_at AS updatedAt
     FROM kos_lease_vehicles v JOIN kos_leases l ON l.id = v.lease_id
       JOIN kos_units u ON u.id = l.unit_id
       JOIN kos_fee_catalog f ON f.code = v.fee_code
         AND f.location_id IS coalesce(u.location_id, ?)
     WHERE v.lease_id IN (SELECT value FROM json_each(?)) AND v.deleted_at IS NULL
       AND f.deleted_at IS NULL AND f.prorate = 'PRORATA' AND f.needs_plate = 1
       AND (v.from_on > l.start_on OR v.to_on IS NOT NULL)
     ORDER BY f.sort, f.code, v.from_on, v.plate, v.id`,
    [currentLocationId(db) ?? null, JSON.stringify(leaseIds)],
  )

export interface BilledParking {
  leaseId: string
  kind: string
  code: string
  label: string
  /** Of the bill. */
  from: Day
  detail: JsonObject
}

/** Their lines name only the lease: the vehicle and the day stand in the details. */
export function loadBilledParking(db: LocalDb, leaseIds: readonly string[], scope: BillScope) {
  // The kind isn't filtered here, so other lines that refer to the lease come along.
  // `vehicleCharges` picks its own by kind and code.
  const lines = db.select<Omit<BilledParking, 'detail'> & { detail_json: string | null }>(
    `SELECT b.ref_id AS leaseId, b.kind, b.code, b.label, i.period_from AS "from", b.detail_json
     FROM ${billedLines}
     WHERE b.ref_id IN (SELECT value FROM json_each(?)) AND b.ref_type = 'kos_lease'
       AND ${isBilledIn(scope)}`,
    [JSON.stringify(leaseIds)],
  )
  const parkings = lines.map(
    ({ detail_json, ...line }): BilledParking => ({
      ...line,
      detail: readJsonObject(detail_json, 'bill_invoice_lines.detail_json'),
    }),
  )
  return groupBy(parkings, ({ leaseId }) => leaseId)
}

/**
 * The days of a month in which a vehicle came or left, beside the fee of the whole month in the terms.
 */
export function vehicleCharges(
  vehicle: ParkedVehicle,
  windows: readonly PeriodWindow[],
  billed: readonly BilledParking[],
): Charge[] {
  const { leaseId, plate, fromOn, toOn, feeCode, feeLabel, monthlyIdr } = vehicle
  const code = `FEE:${feeCode}`
  // Plate and day must both match, so a vehicle that went and came back on another day is charged
  // anew. A line without a plate in its details falls back to `isOld`.
  const find = (kind: string, on: Day) =>
    billed.find(
      (line) =>
        line.kind === kind &&
        line.code === code &&
        (line.detail.plate
          ? line.detail.plate === plate && line.detail.on === on
          : isOld(line, on)),
    )
  /** Before the lines had details, the label and the month of the bill told the vehicle. */
  const isOld = ({ label, from }: BilledParking, on: Day) =>
    label.endsWith(`(${plate})`) && from > on && daysBetween(on, from) <= LONGEST_PERIOD

  const came = (window: PeriodWindow): Charge => {
    // A vehicle that is gone before the first bill pays just for its stay. In a period from 15
    // January to 14 February, one that came on the 20th pays 26 days, both ends included; had it
    // left on the 30th, 11 days, and no correction is needed.
    const to = earlier(toOn, window.to)
    const days = daysFromTo(fromOn, to)
    const line = oneOff({
      kind: 'FEE',
      code,
      label: `${feeLabel} prorata ${days} hari (${plate})`,
      amountIdr: shareOfMonth(monthlyIdr, window.from, days),
      refType: 'kos_lease',
      refId: leaseId,
      detail: { plate, on: fromOn, to },
    })
    // Its bill may be any period that can still change, even one without rent or other lines.
    // `createdAt` lets `wasLeftOut` tell whether an issued bill could have known of the vehicle.
    return { leaseId, on: fromOn, notedAt: vehicle.createdAt, needsNoBill: true, line }
  }

  const left = (window: PeriodWindow, on: Day, paidTo: Day): Charge => {
    // The day of leaving is still paid. Leaving on 30 January with days paid to 14 February gives
    // back 15, which with the 11 days of the stay makes the 26 that were billed.
    const days = daysBetween(on, paidTo)
    const line = oneOff({
      kind: 'CORRECTION',
      code,
      label: `${feeLabel} berhenti, kembali ${days} hari (${plate})`,
      amountIdr: -shareOfMonth(monthlyIdr, window.from, days),
      refType: 'kos_lease',
      refId: leaseId,
      detail: { plate, on },
    })
    // The time of the last change counts here, since a day of leaving can be entered long after
    // the row was created.
    return { leaseId, on, notedAt: vehicle.updatedAt, needsNoBill: true, line }
  }

  return windows.flatMap((window) => {
    // The first day of a period is left out: a vehicle that is there from then on pays the whole
    // month through the terms. Likewise, leaving on the last day gives nothing back.
    const cameIn = window.from < fromOn && fromOn <= window.to
    const leftIn = toOn !== null && window.from <= toOn && toOn < window.to
    const start = cameIn && find('FEE', fromOn)
    if (cameIn && !start) return [came(window)]
    if (!leftIn || find('CORRECTION', toOn)) return []
    // It left after the bill with its first days had gone out.
    const paidTo = start ? (start.detail.to as Day | undefined) : window.to
    return paidTo && paidTo > toOn ? [left(window, toOn, paidTo)] : []
  })
}

/**
 * In days. For a vehicle that came on 20 January, an old line counts on a bill from 15 February,
 * 26 days later, but not on one from 15 March, 54 days later.
 */
const LONGEST_PERIOD = 31
const earlier = (day: Day | null, other: Day) => (day && day < other ? day : other)
const daysFromTo = (from: Day, to: Day) => daysBetween(dayBefore(from), to)
