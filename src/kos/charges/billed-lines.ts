import type { LocalDb } from '../../db/local-db'
import type { Day } from '../../values/days'

/**
 * Which bills count as having taken a charge. FIXED: those that the plan doesn't change any more, as
 * they were issued or their lease is over. ANY: also drafts. A cancelled bill never does.
 */
export type BillScope = 'FIXED' | 'ANY'

/** For bills `i` of schedules `s` with lines `b`. */
export const isBilledIn = (scope: BillScope) => `b.deleted_at IS NULL AND ${countsIn(scope)}`

/** The same for the bills alone. */
export const countsIn = (scope: BillScope) =>
  `i.deleted_at IS NULL AND i.status <> 'VOID'${
    scope === 'ANY'
      ? ''
      : " AND (i.status NOT IN ('DRAFT', 'WAITING_METER', 'READY') OR s.status <> 'ACTIVE')"
  }`

/** With the bills that were cancelled since: they tell what was not forgotten. */
export const wasAskedIn = (scope: BillScope) =>
  `i.deleted_at IS NULL AND (i.status = 'VOID' OR (${countsIn(scope)}))`

export const billedLines = `bill_invoice_lines b JOIN bill_invoices i ON i.id = b.invoice_id
  JOIN bill_schedules s ON s.id = i.schedule_id`

/** Whether a bill has a line for the row with that id. */
export const isBilled = (id: string, scope: BillScope) =>
  `EXISTS (SELECT 1 FROM ${billedLines} WHERE b.ref_id = ${id} AND ${isBilledIn(scope)})`

export interface IssuedBill {
  scheduleId: string
  from: Day
  issuedAt: string
}

export const loadIssuedBills = (db: LocalDb, scheduleIds: readonly string[], since: Day) =>
  db.select<IssuedBill>(
    `SELECT schedule_id AS scheduleId, period_from AS "from", issued_at AS issuedAt
     FROM bill_invoices
     WHERE schedule_id IN (SELECT value FROM json_each(?)) AND period_from > ?
       AND deleted_at IS NULL AND issued_at IS NOT NULL
       AND status NOT IN ('DRAFT', 'WAITING_METER', 'READY', 'VOID')`,
    [JSON.stringify(scheduleIds), since],
  )
