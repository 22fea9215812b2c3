/*
 * Moves the rows that are still going on from a merged customer record to the one that took it
 * over. A table of kinds says where such rows are and which count as open; the move and the search
 * for late rows both go by it, so they agree on what is open. The counts end up in the activity
 * log, where a later parting of the two records reads them.
 */
import { justAfter, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { presentTables, updateOther } from '../../pos/effects/other-tables'

/**
 * The condition is put into queries that call the table "row" and give the present time as
 * moment.now. A quota grant needs both: 5000 granted and -5000 used add up to 0, so that grant
 * stays behind.
 */
interface Reference {
  table: string
  /** Which rows are still going on, as SQL. */
  open: string
  /** For what names the customer once more. */
  follow?: (db: LocalDb, rowIds: string, person: { id: string; name: string }) => void
}

/** What is going on moves to who the customer is now; what is finished stays where it was written. */
const references: Record<string, Reference> = {
  heldSales: {
    table: 'held_sales',
    open: "status IN ('OPEN', 'READY')",
    // The cart holds its own copy of the customer. json_replace changes only members that are
    // there, so a cart without a customer name gets none.
    follow: (db, rowIds, { id, name }) =>
      db.execute(
        `UPDATE held_sales SET cart_json = json_replace(cart_json, '$.customerId', ?, '$.customerName', ?)
         WHERE id IN (SELECT value FROM json_each(?))`,
        [id, name, rowIds],
      ),
  },
  openReceivables: { table: 'receivables', open: "status = 'OPEN'" },
  serviceOrders: {
    table: 'service_orders',
    open: "status NOT IN ('PICKED_UP', 'CANCELLED')",
    // Trips hang on the order and are no kind of their own, so whether their table exists is asked
    // here. Those that name the person already keep their time.
    follow(db, rowIds, { id }) {
      if (presentTables(db, ['service_trips']).length === 0) return
      db.execute(
        `UPDATE service_trips SET customer_id = ?, updated_at = ?
         WHERE order_id IN (SELECT value FROM json_each(?)) AND customer_id <> ?`,
        [id, nowIso(), rowIds, id],
      )
    },
  },
  quotaGrants: {
    table: 'laundry_quota_txns',
    open: `kind = 'GRANT' AND expires_at > moment.now AND qty_milli + coalesce(
      (SELECT sum(used.qty_milli) FROM laundry_quota_txns used WHERE used.grant_id = row.id), 0) > 0`,
  },
  vehicles: {
    table: 'vehicles',
    open: 'deleted_at IS NULL',
    follow: (db, rowIds) =>
      db.execute(
        `UPDATE vehicles SET version = version + 1
         WHERE id IN (SELECT value FROM json_each(?))`,
        [rowIds],
      ),
  },
  vouchers: { table: 'loyalty_vouchers', open: "status = 'ACTIVE'" },
  fnbOrders: { table: 'fnb_orders', open: "status NOT IN ('PAID', 'CANCELLED')" },
}

/** Gives how many of each kind moved, for those of which any did. */
export function repointOpenReferences(
  db: LocalDb,
  fromId: string,
  person: { id: string; name: string },
): Record<string, number> {
  const moved: Record<string, number> = {}
  for (const [kind, { table, open, follow }] of presentReferences(db)) {
    // Read before anything moves: afterwards the rows no longer name the old customer, and the
    // follow-up needs their ids.
    const rows = db.select<{ id: string; updated_at: string }>(
      `WITH moment(now) AS (SELECT ?) SELECT row.id, row.updated_at FROM ${table} row, moment
       WHERE row.customer_id = ? AND ${open}`,
      [nowIso(), fromId],
    )
    // A kind without rows gets no entry, not even 0: hasMixedMoney takes any entry as a sign that
    // something moved.
    if (rows.length === 0) continue
    for (const { id, updated_at } of rows) {
      updateOther(db, table, id, { customer_id: person.id, updated_at: justAfter(updated_at) })
    }
    follow?.(db, JSON.stringify(rows.map(({ id }) => id)), person)
    moved[kind] = rows.length
  }
  return moved
}

/** The merged records that rows from other phones still name although it is going on. */
export const mergedWithOpenReferences = (db: LocalDb): string[] => [
  ...new Set(
    presentReferences(db).flatMap(([, { table, open }]) =>
      db
        .select<{ id: string }>(
          `WITH moment(now) AS (SELECT ?) SELECT DISTINCT row.customer_id AS id
           FROM ${table} row, moment
           WHERE row.customer_id IN (SELECT id FROM customers WHERE merged_into IS NOT NULL)
             AND ${open}`,
          [nowIso()],
        )
        .map(({ id }) => id),
    ),
  ),
]

/**
 * A query on a table that this database lacks would fail. Sorted by kind, the counts come out in
 * the same order each time, from fnbOrders to vouchers.
 */
function presentReferences(db: LocalDb) {
  const tables = presentTables(
    db,
    Object.values(references).map(({ table }) => table),
  )
  return Object.entries(references)
    .filter(([, { table }]) => tables.includes(table))
    .sort(([one], [other]) => (one < other ? -1 : 1))
}
