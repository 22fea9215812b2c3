/*
 * Splits the gas that a place bought in a month among the rooms let on its last day, and charges
 * the tenants who were there. Costs are first summed by month, then months that a tenant was
 * already asked for are dropped, and only for the rest are the rooms counted and the shares worked
 * out. The `GasMonth` objects themselves are the keys that tie a month to its share, so they must
 * be passed on and not copied.
 */
import type { Month } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import { addDays, type Day, dayBefore, monthDate, monthNames } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { isText, readJsonObject } from '../../values/json'
import { type BillScope, billedLines, wasAskedIn } from './billed-lines'
import { type Charge, oneOff } from './charge-periods'
import { livedThereOn, type Stay } from './lease-stays'

/** What a building paid for gas in a month that is over. */
interface GasMonth {
  facilityId: string
  locationId: string
  month: Month
  lastDay: Day
  totalIdr: number
  /** When the whole cost was known. */
  notedAt: string
}

/**
 * The shares of tenants in the gas that their building bought, where the rooms share it. A bill takes those of
 * months that are over; who leaves on the last day of one, when no bill will follow, pays for it that day.
 */
export function gasCharges(
  db: LocalDb,
  tenancies: readonly (readonly Stay[])[],
  scope: BillScope,
): Charge[] {
  const today = businessToday(db)
  // A settlement may take a month that ends today; for the scope FIXED it must have ended
  // yesterday or before.
  const until = scope === 'ANY' ? today : dayBefore(today)
  const months = groupBy(sharedGasMonths(db, until), ({ locationId }) => locationId)
  // Stays that another one follows. A tenancy ending in such a stay is the beginning of a longer
  // one in the list: with [A] and [A, B], only [A, B] is charged, so the months of A aren't asked
  // twice. The stays are compared as objects, so both lists must hold the same ones.
  const renewed = new Set(tenancies.flatMap((tenancy) => tenancy.slice(0, -1)))
  const sharing = tenancies.filter(
    (tenancy) => months.has(tenancy[0]?.locationId ?? '') && !renewed.has(tenancy.at(-1)!),
  )
  if (sharing.length === 0) return []
  const asked = gasMonthsAsked(db, sharing.flat(), scope)
  const owed = sharing.flatMap((tenancy) =>
    months.get(tenancy[0]?.locationId ?? '')!.flatMap((month) => {
      const stay = tenancy.find((lease) => livedThereOn(lease, month.lastDay))
      // All leases of the tenancy are searched, as the share for a month under the old lease may
      // stand on a bill of its renewal.
      const bills = tenancy.flatMap((lease) => asked(lease, month.month))
      // True as well when no bill ever asked for the month. One bill that isn't cancelled is
      // enough to settle it.
      const isOwed = stay && bills.every(({ isCancelled }) => isCancelled)
      return isOwed ? [{ stay, month, wasAsked: bills.length > 0 }] : []
    }),
  )
  const shares = gasShares(db, new Set(owed.map(({ month }) => month)))
  return owed.flatMap(({ stay, month, wasAsked }) => {
    const amountIdr = shares.get(month) ?? 0
    if (amountIdr <= 0) return []
    const { notedAt } = month
    // A share that a cancelled bill had asked for gets no `notedAt`. `wasLeftOut` then returns
    // false, and later bills that were issued without it don't keep it from being charged again.
    return [{ ...gasCharge(stay, month, amountIdr), ...(!wasAsked && { notedAt }) }]
  })
}

/** What each room pays that was let on the last day of the month. */
function gasShares(db: LocalDb, months: ReadonlySet<GasMonth>): ReadonlyMap<GasMonth, number> {
  // One query covers all the months, from the earliest last day to the latest. Without months, the
  // two fallbacks match no lease.
  const days = [...months].map(({ lastDay }) => lastDay).sort()
  const leases = db.select<{ unitId: string; locationId: string; from: Day; to: Day }>(
    `SELECT l.unit_id AS unitId, coalesce(u.location_id, '') AS locationId, l.start_on AS "from",
       coalesce(l.move_out_on, l.end_on, '9999') AS "to"
     FROM kos_leases l JOIN kos_units u ON u.id = l.unit_id
     WHERE u.deleted_at IS NULL AND l.deleted_at IS NULL AND l.status NOT IN ('BATAL', 'DIPESAN')
       AND l.start_on <= ? AND coalesce(l.move_out_on, l.end_on, '9999') >= ?`,
    [days.at(-1) ?? '', days[0] ?? '9999'],
  )
  // Counts rooms, not leases: a room with two leases that include the day counts once. Rooms of
  // tenants who aren't being billed now count too, so the share doesn't depend on who is asked.
  const roomsOn = ({ locationId, lastDay }: GasMonth) =>
    new Set(
      leases
        .filter((lease) => lease.locationId === locationId)
        .filter(({ from, to }) => from <= lastDay && lastDay <= to)
        .map(({ unitId }) => unitId),
    ).size
  return new Map([...months].map((month) => [month, gasShare(month.totalIdr, roomsOn(month))]))
}

/** Whole rupiah; nobody pays the rest. */
export const gasShare = (totalIdr: number, rooms: number) =>
  totalIdr > 0 && rooms > 0 ? Math.floor(totalIdr / rooms) : 0

const gasCharge = (
  { leaseId }: Stay,
  { facilityId, month, lastDay }: GasMonth,
  amountIdr: number,
): Charge => ({
  leaseId,
  on: lastDay,
  line: oneOff({
    kind: 'GAS_SHARE',
    code: 'GAS_SHARE',
    label: `Iuran gas bersama ${monthNames[Number(month.slice(5)) - 1]}`,
    amountIdr,
    refType: 'kos_facility',
    refId: facilityId,
    detail: { month },
  }),
})

function sharedGasMonths(db: LocalDb, until: Day): GasMonth[] {
  const facilities = db.select<{ id: string; locationId: string; cost_rule: string }>(
    `SELECT id, coalesce(location_id, '') AS locationId, cost_rule FROM kos_facilities
     WHERE kind = 'GAS' AND deleted_at IS NULL ORDER BY created_at, id`,
  )
  const byPlace = groupBy(facilities, ({ locationId }) => locationId)
  // The oldest gas facility of a place that isn't deleted decides for the whole place whether the
  // cost is shared.
  const shared = [...byPlace.values()].flatMap(([first]) =>
    first?.cost_rule === 'PATUNGAN' ? [first] : [],
  )
  return shared.flatMap(({ id, locationId }) => gasMonths(db, { id, locationId, until }))
}

function gasMonths(
  db: LocalDb,
  { id: facilityId, locationId, until }: { id: string; locationId: string; until: Day },
): GasMonth[] {
  // Costs are found by the place of the link and not by `facilityId`, so those of other gas
  // facilities there are in the sum, also of deleted ones.
  const costs = db.select<{ amount: number; at: string; created_at: string }>(
    `SELECT e.amount, e.at, e.created_at FROM kos_facilities f
       JOIN kos_cost_links c ON c.facility_id = f.id JOIN expenses e ON e.id = c.expense_id
     WHERE f.kind = 'GAS' AND coalesce(c.location_id, '') = ? AND c.deleted_at IS NULL
       AND e.voided_at IS NULL`,
    [locationId],
  )
  const zone = businessZone(db)
  // The month is that of the business's own calendar. A purchase at 20:00 UTC on 31 January
  // belongs to February where the clock is seven hours ahead.
  const byMonth = groupBy(costs, ({ at }) => localDateInZone(new Date(at), zone).slice(0, 7))
  return [...byMonth]
    .map(([month, some]) => {
      const lastDay = lastDayOfMonth(month)
      // A month is known at the earliest on the day after it ends, and later if a cost was entered
      // later. Gas for February entered on the 10th gives 2025-03-01; entered on 5 March, that
      // time.
      const noted = some.map(({ created_at }) => created_at)
      return {
        facilityId,
        locationId,
        month,
        lastDay,
        totalIdr: some.reduce((total, { amount }) => total + amount, 0),
        notedAt: [addDays(lastDay, 1), ...noted].sort().at(-1)!,
      }
    })
    .filter(({ lastDay }) => lastDay <= until)
    .sort((a, b) => (a.month < b.month ? -1 : 1))
}

const lastDayOfMonth = (month: Month) =>
  monthDate(Number(month.slice(0, 4)), Number(month.slice(5, 7)), 31)

/** Their lines name only the facility: the month stands in the details, or comes before the bill's. */
function gasMonthsAsked(db: LocalDb, stays: readonly Stay[], scope: BillScope) {
  const lines = db.select<GasLine>(
    `SELECT i.schedule_id, i.period_from, b.detail_json, i.status = 'VOID' AS isCancelled
     FROM ${billedLines}
     WHERE i.schedule_id IN (SELECT value FROM json_each(?)) AND b.kind = 'GAS_SHARE'
       AND b.deleted_at IS NULL AND ${wasAskedIn(scope)}`,
    [JSON.stringify(stays.map(({ scheduleId }) => scheduleId))],
  )
  const asked = groupBy(lines, ({ schedule_id, period_from, detail_json }) => {
    const { month } = readJsonObject(detail_json, 'bill_invoice_lines.detail_json')
    // For lines without a month in their details: a bill from 2025-03-15 asked for 2025-02.
    const before = dayBefore(`${period_from.slice(0, 7)}-01`).slice(0, 7)
    return `${schedule_id} ${isText(month) ? month : before}`
  })
  return ({ scheduleId }: Stay, month: Month) => asked.get(`${scheduleId} ${month}`) ?? []
}

/**
 * `isCancelled` is the result of an SQL comparison, so 0 or 1.
 */
interface GasLine {
  schedule_id: string
  period_from: Day
  detail_json: string | null
  isCancelled: number
}
