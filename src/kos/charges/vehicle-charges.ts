import type { PeriodWindow } from '../../billing/plan/rent-plan-types'
import type { Terms } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { currentLocationId } from '../../store/locations'
import { addDays, type Day, laterDay } from '../../values/days'
import type { Charge } from './charge-periods'
import { daysFromTo, daysToMakeUp, type MadeUpDays, type MonthlyBill } from './monthly-days'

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
  /** It came or left, or was noted, while its lease ran. */
  hasChanged: boolean | number
}

/**
 * Where the fee counts days: vehicles whose days a bill may have wrong. One that was there all the time
 * is among them only where a bill of the lease before has the first days of its own.
 */
export const loadVehicleChanges = (db: LocalDb, leaseIds: readonly string[]) =>
  db.select<ParkedVehicle>(
    `SELECT v.lease_id AS leaseId, coalesce(v.plate, '-') AS plate, v.from_on AS fromOn,
       v.to_on AS toOn, f.code AS feeCode, f.label AS feeLabel, f.amount_idr AS monthlyIdr,
       v.created_at AS createdAt, v.updated_at AS updatedAt, ${hasChanged} AS hasChanged
     FROM kos_lease_vehicles v JOIN kos_leases l ON l.id = v.lease_id
       LEFT JOIN bill_schedules s ON s.id = l.schedule_id
       JOIN kos_units u ON u.id = l.unit_id
       JOIN kos_fee_catalog f ON f.code = v.fee_code
         AND f.location_id IS coalesce(u.location_id, ?)
     WHERE v.lease_id IN (SELECT value FROM json_each(?)) AND v.deleted_at IS NULL
       AND f.deleted_at IS NULL AND f.prorate = 'PRORATA' AND f.needs_plate = 1
       AND (${hasChanged} OR (l.prev_lease_id IS NOT NULL AND s.start_on > l.start_on))
     ORDER BY f.sort, f.code, v.from_on, v.plate, v.id`,
    [currentLocationId(db) ?? null, JSON.stringify(leaseIds)],
  )

const hasChanged = `(v.from_on > l.start_on OR v.to_on IS NOT NULL
  OR substr(v.created_at, 1, 16) > substr(l.created_at, 1, 16))`

interface ParkingBills {
  /** Those of the lease that can't change any more. */
  bills: readonly MonthlyBill[]
  madeUp: readonly MadeUpDays[]
  termsOn: (day: Day) => Terms | undefined
}

/** What bills have to make up for a vehicle; it may have come back, and then has several rows. */
export function vehicleCharges(
  leaseId: string,
  rows: readonly ParkedVehicle[],
  windows: readonly PeriodWindow[],
  { bills, madeUp, termsOn }: ParkingBills,
): Charge[] {
  const { plate, feeCode, feeLabel, monthlyIdr } = rows[0]!
  const item = { leaseId, kind: 'FEE', code: `FEE:${feeCode}`, name: feeLabel, plate } as const
  const firstDay = rows.map(({ fromOn }) => fromOn).sort()[0]!
  // One that stayed is in the terms of the next period, also where the tenant leaves before it, unless
  // parking had no price by then.
  const hadPrice = ({ toOn }: ParkedVehicle, { from, to }: PeriodWindow) =>
    (toOn !== null && toOn <= to) ||
    [addDays(to, 1), addDays(from, 31), addDays(from, 62)].some((day) =>
      termsOn(day)?.fees.some(({ code, label }) => code === feeCode && timesIn(label, plate) > 0),
    )
  return windows
    .filter(({ to }) => to >= firstDay)
    .flatMap((window) => {
      const there = rows.filter(({ fromOn }) => fromOn <= window.to)
      const spans = there.map(({ fromOn, toOn }) => ({
        from: laterDay(fromOn, window.from),
        to: toOn && toOn < window.to ? toOn : window.to,
      }))
      const fee = termsOn(window.from)?.fees.find(({ code }) => code === feeCode)
      const planned = fee && timesIn(fee.label, plate) > 0 ? fee.amountIdr : undefined
      const bill = bills.find(({ from }) => from === window.from)
      const asked = bill
        ? bill.lines.find(({ code }) => code === item.code)
        : fee && { label: fee.label, monthlyIdr: fee.amountIdr }
      const count = asked ? timesIn(asked.label, plate) : 0
      const ended = there.flatMap(({ toOn }) => (toOn && toOn <= window.to ? [toOn] : []))
      const use = {
        window,
        days: spans.reduce((sum, { from, to }) => sum + Math.max(0, daysFromTo(from, to)), 0),
        billed: asked && count > 0 ? { monthlyIdr: asked.monthlyIdr, count } : undefined,
        issuedAt: bill?.issuedAt ?? null,
        isCancelled: bill?.isCancelled ?? false,
        monthlyIdr: planned,
        cameFor: there.some((row) => row.fromOn > window.from && hadPrice(row, window))
          ? monthlyIdr
          : undefined,
        from: spans.map(({ from }) => from).sort()[0]!,
        until: laterDay(ended.sort().at(-1) ?? window.from, window.from),
        cameAt: last(there.map(({ createdAt }) => createdAt)),
        leftAt: last(there.map(({ updatedAt }) => updatedAt)),
      }
      return daysToMakeUp(item, use, madeUp)
    })
}

const last = (times: string[]) => times.sort().at(-1)!

/** "Parkir motor × 2 (B 1, B 2)"; without plates the fee is for all that are there. */
function timesIn(label: string, plate: string) {
  const plates = /\(([^()]*)\)$/.exec(label)?.[1]?.split(', ')
  if (!plates) return 1
  // Some were noted with two in one field.
  const parts = plate.split(', ')
  return Math.min(...parts.map((part) => plates.filter((other) => other === part).length))
}
