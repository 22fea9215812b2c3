import type { LocalDb } from '../../src/db/local-db'
import type { Pots } from './house'

/**
 * What each row says of money: the pot it belongs to and what it adds there. A table that moves
 * money in a new way adds its line.
 */
const entries = {
  account_transactions: ["'account ' || account_id", "iif(direction = 'IN', amount, -amount)"],
  customer_credits: ["'credit ' || customer_id", 'amount'],
  receivables: ["'debt'", "iif(status = 'CANCELLED', 0, amount - paid_amount)"],
  shifts: ["'drawer ' || id", 'opening_cash'],
  sales: [
    "'drawer ' || shift_id",
    `CASE WHEN status = 'COMPLETED' THEN coalesce((SELECT sum(amount) FROM payments
       WHERE sale_id = sales.id AND method = 'CASH'), 0) - change_amount END`,
  ],
  refunds: ["'drawer ' || shift_id", "iif(method = 'CASH', receivable_credit - total, 0)"],
  receivable_payments: [
    `'drawer ' || (SELECT id FROM shifts s WHERE s.user_id = receivable_payments.user_id
       AND coalesce(note, '') NOT LIKE 'Laci harian otomatis%' AND opened_at <= receivable_payments.at
       AND coalesce(closed_at, '9999') >= receivable_payments.at ORDER BY opened_at, id LIMIT 1)`,
    `iif((SELECT type FROM cash_accounts WHERE id = account_id) = 'CASH_DRAWER', amount, 0)`,
  ],
  cash_movements: ["'drawer ' || shift_id", "iif(type = 'IN', amount, -amount)"],
} as const

interface Entry {
  row: number
  pot: string
  amount: number
}

const entriesOf = (db: LocalDb, table: keyof typeof entries, where = '') => {
  const [pot, amount] = entries[table]
  return db.select<Entry>(
    `SELECT rowid AS row, ${pot} AS pot, ${amount} AS amount FROM ${table} ${where}`,
  )
}

const tables = Object.keys(entries) as (keyof typeof entries)[]

/** Adds, and forgets a pot in which nothing is left, so that an empty one equals none. */
export function add(pots: Pots, pot: string, amount: number) {
  const sum = (pots[pot] ?? 0) + amount
  if (sum === 0) delete pots[pot]
  else pots[pot] = sum
}

/** Counts the pots from all rows. */
export function countAll(db: LocalDb): Pots {
  const pots: Pots = {}
  for (const table of tables) {
    for (const { pot, amount } of entriesOf(db, table)) if (amount) add(pots, pot, amount)
  }
  return pots
}

/**
 * Notes in the database itself which rows are written, whatever writes them. A note is undone with
 * its row, so what is noted is what remained.
 */
export function watchRows(db: LocalDb) {
  db.execute('CREATE TEMP TABLE written (name TEXT, row INTEGER)')
  const all = db.select<{ name: string }>(
    "SELECT name FROM main.sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
  )
  for (const { name } of all) {
    for (const [event, row] of Object.entries({ INSERT: 'new', UPDATE: 'new', DELETE: 'old' })) {
      db.execute(
        `CREATE TEMP TRIGGER "${event} ${name}" AFTER ${event} ON main."${name}"
         BEGIN INSERT INTO written VALUES ('${name}', ${row}.rowid); END`,
      )
    }
  }
  const counted = new Map<string, Entry>()

  return {
    /** The tables written since it was last asked, and what that added to the pots. */
    changes() {
      const names = db
        .select<{ name: string }>('SELECT DISTINCT name FROM written ORDER BY name')
        .map(({ name }) => name)
      const moves: Pots = {}
      for (const table of tables.filter((name) => names.includes(name))) {
        const rows = `(SELECT row FROM written WHERE name = '${table}')`
        for (const entry of entriesOf(db, table, `WHERE rowid IN ${rows}`)) {
          const key = `${table} ${entry.row}`
          const before = counted.get(key)
          if (before?.amount) add(moves, before.pot, -before.amount)
          if (entry.amount) add(moves, entry.pot, entry.amount)
          counted.set(key, entry)
        }
      }
      db.execute('DELETE FROM written')
      return { tables: names, moves }
    },
  }
}
