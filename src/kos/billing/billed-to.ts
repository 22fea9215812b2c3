/** For a query: the newest bill of a schedule in one of these states. */
export const latestBill = (schedule: string, statuses: string) =>
  `(SELECT id FROM bill_invoices WHERE schedule_id = ${schedule} AND deleted_at IS NULL
      AND status IN (${statuses}) ORDER BY period DESC LIMIT 1)`

/** For a query that names the lease "l": the last day that a bill of it has which went out. */
export const BILLED_TO = `(SELECT period_to FROM bill_invoices
  WHERE id = ${latestBill('l.schedule_id', "'ISSUED', 'PART', 'PAID'")})`
