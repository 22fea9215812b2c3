import { shareOfMonth } from '../../billing/plan/rent-lines'
import type { PeriodWindow } from '../../billing/plan/rent-plan-types'
import type { LocalDb } from '../../db/local-db'
import { addDays, type Day, dayBefore, daysBetween } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { type JsonObject, readJsonObject } from '../../values/json'
import { type BillScope, billedLines, wasAskedIn } from './billed-lines'
import { type Charge, oneOff, wasKnown } from './charge-periods'

/**
 * What is paid by the month but comes or goes on some day, such as parking. A bill asks for its whole
 * period, and may have gone out before: later ones make up for the days by which that was wrong.
 */
export interface MonthlyItem {
  leaseId: string
  kind: 'FEE' | 'WATER'
  code: string
  /** "Parkir motor" */
  name: string
  /** "B 4821 KQ" where there are several of its kind */
  plate?: string
}

/** One period of it, days counted for each item of that name. */
export interface MonthlyUse {
  window: PeriodWindow
  days: number
  /** What the bill of the period asked for it, or will; undefined: nothing. */
  billed: { monthlyIdr: number; count: number } | undefined
  /** When that bill went out; null: it can still change. */
  issuedAt: string | null
  /** Nobody pays it: there is nothing to give back. */
  isCancelled: boolean
  /** What a month costs now; undefined: nobody asks for it on the first day of the period. */
  monthlyIdr: number | undefined
  /** It came inside the period, for that price: no bill of a whole month ever asks for these days. */
  cameFor: number | undefined
  /** The first of its days, and the last before it left. */
  from: Day
  until: Day
  /** When people noted that it came, and that it left. */
  cameAt: string
  leftAt: string
}

/** The days of a period that a later bill still has to charge, or to give back. */
export function daysToMakeUp(
  item: MonthlyItem,
  use: MonthlyUse,
  madeUp: readonly MadeUpDays[],
): Charge[] {
  const { window, billed } = use
  const length = daysFromTo(window.from, window.to)
  const asked = (billed?.count ?? 0) * length
  const paidDays = use.isCancelled ? Math.min(asked, use.days) : asked
  const made = madeUpIn(window, item, madeUp)
  const standing = made.filter(({ isCancelled }) => !isCancelled)
  const madeUpDays = standing.reduce((sum, line) => sum + line.days, 0)
  const days = use.days - paidDays - madeUpDays
  // A fee that is newer than the bill which left it out costs nothing for that time.
  const isOwed =
    // Given back for a bill that was cancelled only afterwards.
    (use.isCancelled && madeUpDays < 0) ||
    use.cameFor !== undefined ||
    (use.monthlyIdr !== undefined && use.issuedAt !== null && !wasKnown(use.cameAt, use.issuedAt))
  if (days === 0 || (days > 0 && !isOwed)) return []
  const priceIdr = billed?.monthlyIdr ?? use.monthlyIdr ?? use.cameFor ?? 0
  const count = Math.abs(days)
  const shareIdr =
    count % length === 0 ? (count / length) * priceIdr : shareOfMonth(priceIdr, window.from, count)
  // The first period may have more days than the month that is paid for it: no more comes back than was
  // paid, nor is more asked for again than came back.
  const askedIdr = use.isCancelled ? 0 : (billed?.count ?? 0) * priceIdr
  const madeUpIdr = standing.reduce((sum, line) => sum + line.amountIdr, 0)
  const mostIdr =
    days < 0 ? askedIdr + madeUpIdr : madeUpDays < 0 ? -madeUpIdr : Number.POSITIVE_INFINITY
  const amountIdr = Math.min(shareIdr, Math.max(0, mostIdr))
  const on = days > 0 ? use.from : use.until
  const { leaseId, kind, code, name, plate } = item
  const suffix = plate ? ` (${plate})` : ''
  const line = oneOff({
    kind: days > 0 ? kind : 'CORRECTION',
    code,
    label: `${name} ${days > 0 ? 'prorata' : 'berhenti, kembali'} ${count} hari${suffix}`,
    amountIdr: days > 0 ? amountIdr : -amountIdr,
    refType: 'kos_lease',
    refId: leaseId,
    detail: {
      ...(plate && { plate }),
      on,
      ...(days > 0 && { to: addDays(on, days - 1) }),
      days: count,
    },
  })
  const notedAt = days > 0 ? use.cameAt : use.leftAt
  const wasAsked = use.isCancelled || standing.length < made.length
  return [{ leaseId, on, ...(!wasAsked && { notedAt }), needsNoBill: true, line }]
}

export interface MadeUpDays {
  leaseId: string
  code: string
  label: string
  /** In the period that they belong to. */
  on: Day
  /** Below 0: given back. */
  days: number
  amountIdr: number
  plate: string | undefined
  /** The bill was cancelled: another one has to make up for them. */
  isCancelled: boolean
}

const madeUpIn = (
  { from, to }: PeriodWindow,
  { code, plate }: MonthlyItem,
  madeUp: readonly MadeUpDays[],
) =>
  madeUp
    .filter((line) => line.code === code && from <= line.on && line.on <= to)
    .filter((line) => !plate || (line.plate ?? plateAtEnd(line.label)) === plate)

const plateAtEnd = (label: string) => /\(([^()]*)\)$/.exec(label)?.[1]

/** Their lines name only the lease: all else stands in the details, or on older ones in the label. */
export function loadMadeUpDays(db: LocalDb, leaseIds: readonly string[], scope: BillScope) {
  const lines = db.select<{
    leaseId: string
    code: string
    label: string
    from: Day
    amountIdr: number
    detail_json: string | null
    isCancelled: number
  }>(
    `SELECT b.ref_id AS leaseId, b.code, b.label, i.period_from AS "from",
       b.amount_idr AS amountIdr, b.detail_json, i.status = 'VOID' AS isCancelled
     FROM ${billedLines}
     WHERE b.ref_id IN (SELECT value FROM json_each(?)) AND b.ref_type = 'kos_lease'
       AND b.deleted_at IS NULL AND ${wasAskedIn(scope)}`,
    [JSON.stringify(leaseIds)],
  )
  const madeUp = lines.map((line): MadeUpDays => {
    const { leaseId, code, label, from, amountIdr } = line
    const detail: JsonObject = readJsonObject(line.detail_json, 'bill_invoice_lines.detail_json')
    const {
      on = dayBefore(from),
      plate,
      days = Number(/(\d+) hari(?: \([^()]*\))?$/.exec(label)?.[1] ?? 0),
    } = detail as { on?: Day; plate?: string; days?: number }
    return {
      leaseId,
      code,
      label,
      on,
      plate,
      days: amountIdr < 0 ? -days : days,
      amountIdr,
      isCancelled: line.isCancelled === 1,
    }
  })
  return groupBy(madeUp, ({ leaseId }) => leaseId)
}

/** What a bill that counts asks for its whole period beside the rent. */
export interface MonthlyBill {
  scheduleId: string
  from: Day
  issuedAt: string | null
  isCancelled: boolean
  lines: { code: string; label: string; count: number; monthlyIdr: number }[]
}

/** Also those that were cancelled: their months are asked for no more. */
export function loadMonthlyBills(db: LocalDb, scheduleIds: readonly string[], scope: BillScope) {
  const rows = db.select<{
    scheduleId: string
    from: Day
    issuedAt: string | null
    isCancelled: number
    code: string | null
    label: string
    qtyMilli: number
    monthlyIdr: number
  }>(
    `SELECT i.schedule_id AS scheduleId, i.period_from AS "from", i.issued_at AS issuedAt,
       i.status = 'VOID' AS isCancelled, b.code, b.label, b.qty_milli AS qtyMilli, b.unit_price_idr AS monthlyIdr
     FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
       LEFT JOIN bill_invoice_lines b ON b.invoice_id = i.id AND b.deleted_at IS NULL
         AND b.source = 'AUTO' AND b.ref_id IS NULL AND b.kind IN ('FEE', 'WATER') AND b.qty_milli > 0
     WHERE i.schedule_id IN (SELECT value FROM json_each(?)) AND ${wasAskedIn(scope)}`,
    [JSON.stringify(scheduleIds)],
  )
  const bills = new Map<string, MonthlyBill>()
  for (const { code, label, qtyMilli, monthlyIdr, ...row } of rows) {
    const key = `${row.scheduleId} ${row.from}`
    const bill = bills.get(key) ?? { ...row, isCancelled: row.isCancelled === 1, lines: [] }
    bills.set(key, bill)
    if (code) bill.lines.push({ code, label, count: qtyMilli / 1000, monthlyIdr })
  }
  return groupBy(bills.values(), ({ scheduleId }) => scheduleId)
}

export const daysFromTo = (from: Day, to: Day) => daysBetween(dayBefore(from), to)
