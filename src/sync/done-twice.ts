import { parseAllocJson } from '../billing/invoices/payment-record'
import { deedOfRow, EVERY_VERSION, isStableId, versionOfRow } from '../db/ids'
import type { LocalDb } from '../db/local-db'
import { updateRow } from '../db/rows'
import { readJsonObject } from '../values/json'
import { queueRow } from './outbox'
import { columnsOf, type PulledChange } from './pulled-change'
import { type StoredRow, type SyncedTable, syncedTables } from './synced-tables'
import { afterBoth } from './versions'

/** Where the money of one deed stands. All rows of it begin alike, as `withIdsFrom` has it. */
const tables = [
  ...['sales', 'sale_items', 'payments', 'receivables', 'refunds', 'refund_items'],
  ...['account_transactions', 'customer_credits', 'cash_movements', 'bill_payments'],
]

/** They have no sums of their own there, but say which version they tell of. */
const isAboutDeed = (table: string) => table === 'kos_moveouts' || tables.includes(table)

interface DeedRow {
  table: string
  id: string
  version: string
  row: StoredRow
  isAside: boolean
}

type Moved = Pick<PulledChange, 'table' | 'rowId' | 'data'>

/**
 * Two phones may do one thing with different sums before they hear of each other. Only what was written
 * with one of the versions counts. The rest is set aside, not deleted: the other version may still take
 * its place, such as when it was cancelled elsewhere. Gives what came into the books or left them.
 */
export function keepToOneVersion(db: LocalDb, changes: readonly PulledChange[]): Moved[] {
  const deeds = new Set<string>()
  const shiftIds = new Set<string>()
  for (const { table, rowId, data } of changes) {
    if (table.name === 'shifts') shiftIds.add(rowId)
    else if (data?.ref_type === 'shift_close') shiftIds.add(String(data.ref_id))
    if (!isAboutDeed(table.name)) continue
    for (const id of [rowId, String(data?.sale_id ?? '')]) {
      if (isStableId(id)) deeds.add(deedOfRow(id))
    }
  }
  return [
    ...(deeds.size > 0 ? doneTwice(db, [...deeds]).flatMap((deed) => settle(db, deed)) : []),
    ...(shiftIds.size > 0 ? keepToCounts(db, [...shiftIds]) : []),
  ]
}

/**
 * A row with a number or key that the other version has taken; false: it is no version of anything
 * here.
 */
export function setAsideAtOnce(db: LocalDb, { table, rowId, data }: PulledChange) {
  if (!data || !isStableId(rowId) || !tables.includes(table.name)) return false
  const deed = deedOfRow(rowId)
  setAside(db, deed, deedRow(table.name, columnsOf(table, data).known, false))
  if (doneTwice(db, [deed]).length > 0) return true
  forgetSetAside(db, table.name, rowId)
  return false
}

/** Of a drawer that was counted on two phones, only the difference that its shift tells of. */
function keepToCounts(db: LocalDb, shiftIds: readonly string[]): Moved[] {
  const list = JSON.stringify(shiftIds)
  const rows = db
    .select<StoredRow>(
      `SELECT * FROM account_transactions WHERE ref_type = 'shift_close'
         AND ref_id IN (SELECT value FROM json_each(?)) AND substr(id, 15, 1) = '8'`,
      [list],
    )
    .map((row) => deedRow('account_transactions', row, false))
  const stands = ({ row }: DeedRow) => {
    const shift = db.selectOne<{ cash_diff: number | null }>(
      'SELECT cash_diff FROM shifts WHERE id = ?',
      [String(row.ref_id)],
    )
    const difference = row.direction === 'IN' ? row.amount : -Number(row.amount)
    return typeof shift?.cash_diff !== 'number' || shift.cash_diff === difference
  }
  return shiftIds.flatMap((id) =>
    exchange(
      db,
      id,
      [...rows.filter(({ row }) => row.ref_id === id), ...rowsAside(db, id)],
      stands,
    ),
  )
}

const placeOfDeeds = (table: string) =>
  `json_each(?) deed CROSS JOIN ${table} t ON t.id >= deed.value || '-' AND t.id < deed.value || '.'
   WHERE substr(t.id, 15, 1) = '8'`

/** Hardly any: most things are done on one phone. */
function doneTwice(db: LocalDb, deeds: readonly string[]) {
  const list = JSON.stringify(deeds)
  const versions = new Map<string, Set<string>>()
  const add = (id: string) => {
    const deed = deedOfRow(id)
    const version = versionOfRow(id)
    if (version !== EVERY_VERSION)
      versions.set(deed, (versions.get(deed) ?? new Set()).add(version))
  }
  for (const table of tables) {
    // The ids of bills' payments follow from what other devices know, too.
    if (table === 'bill_payments') continue
    for (const { id } of db.select<{ id: string }>(
      `SELECT min(t.id) AS id FROM ${placeOfDeeds(table)} GROUP BY substr(t.id, 1, 18)`,
      [list],
    )) {
      add(id)
    }
  }
  for (const { id } of db.select<{ id: string }>(
    'SELECT row_id AS id FROM sync_other_versions WHERE deed IN (SELECT value FROM json_each(?))',
    [list],
  )) {
    add(id)
  }
  return deeds.filter((deed) => (versions.get(deed)?.size ?? 0) > 1)
}

function settle(db: LocalDb, deed: string): Moved[] {
  const rows = rowsOf(db, deed)
  const standing = standingVersion(db, deed, rows)
  const lines = rows.filter(({ table }) => table === 'sale_items')
  const salesOf = (isStanding: boolean) =>
    new Set(
      lines
        .filter(({ version }) => (version === standing) === isStanding)
        .map(({ row }) => row.sale_id),
    )
  const [sold, soldElsewhere] = [salesOf(true), salesOf(false)]
  /** Some of what was sold may be in one version only. */
  const stands = ({ table, id, version, row }: DeedRow) => {
    const saleId = table === 'sales' ? id : table === 'bill_payments' ? row.sale_id : null
    if (saleId) return sold.has(saleId) || !soldElsewhere.has(saleId)
    return version === standing || version === EVERY_VERSION
  }
  const moved = exchange(db, deed, rows, stands)
  const own = rows.filter(({ version }) => version === standing)
  const others = rows.filter(({ version }) => version !== standing)
  const mended = rows
    .filter((row) => isBillPayment(row) && sold.has(row.row.sale_id))
    .flatMap((payment) => followSale(db, payment, own, others) ?? [])
  return [...moved, ...mended]
}

/** What leaves goes first: it may have a key that what comes back needs. */
function exchange(
  db: LocalDb,
  deed: string,
  rows: readonly DeedRow[],
  stands: (row: DeedRow) => boolean,
): Moved[] {
  const leaving = rows.filter((row) => !row.isAside && !stands(row))
  const returning = rows.filter((row) => row.isAside && stands(row))
  for (const row of leaving) setAside(db, deed, row)
  for (const row of returning) bringBack(db, row)
  return [...leaving, ...returning].map(({ table, id, row }) => ({
    table: syncedTables().get(table)!,
    rowId: id,
    data: row,
  }))
}

/**
 * That which the documents tell of, as all phones have the same ones; if they fit several, the latest.
 * Every phone finds the same, in whatever order the rows came.
 */
function standingVersion(db: LocalDb, deed: string, rows: readonly DeedRow[]) {
  const versions = new Map<string, DeedRow[]>()
  for (const row of rows) {
    if (row.version === EVERY_VERSION || isBillPayment(row)) continue
    versions.set(row.version, [...(versions.get(row.version) ?? []), row])
  }
  const refund = db.selectOne<{ refund: number }>(
    `SELECT t.refund_idr AS refund FROM ${placeOfDeeds('kos_moveouts')}`,
    [JSON.stringify([deed])],
  )?.refund
  const ranked = [...versions].map(([version, own]) => {
    const times = own.map(({ row }) => String(row.created_at ?? '')).sort()
    const faults = untold(rows, own) + (refund === undefined || refund === paidBack(own) ? 0 : 1)
    return { version, faults, at: times.at(-1) ?? '' }
  })
  ranked.sort(
    (one, other) =>
      one.faults - other.faults ||
      (one.at === other.at ? (one.version < other.version ? 1 : -1) : one.at < other.at ? 1 : -1),
  )
  return ranked[0]?.version
}

/** Not the correction of one, which has the id of its version. */
const isBillPayment = ({ table, row }: DeedRow) => table === 'bill_payments' && row.sale_id !== null

const sumOf = (rows: readonly DeedRow[], column: string) =>
  rows.reduce((sum, { row }) => sum + Number(row[column]), 0)

const paidBack = (own: readonly DeedRow[]) =>
  sumOf(
    own.filter(({ table, row }) => table === 'account_transactions' && row.direction === 'OUT'),
    'amount',
  )

/** What a version says that a payment of a bill came to. */
function takenFor({ id, row }: DeedRow, version: readonly DeedRow[]) {
  const isOf = (table: string, column: string, value: unknown) => (other: DeedRow) =>
    other.table === table && other.row[column] === value
  const excess = version
    .filter(isOf('account_transactions', 'ref_id', id))
    .filter(({ row: { ref_type } }) => ref_type === 'kos_titipan')
  const paid = sumOf(version.filter(isOf('payments', 'sale_id', row.sale_id)), 'amount')
  return { amount: paid + sumOf(excess, 'amount'), excess: sumOf(excess, 'amount') }
}

/**
 * A sale may have been changed since, such as by a return, and its payment not: then the payment is
 * still that of another version. Every phone writes the same here.
 */
function followSale(
  db: LocalDb,
  payment: DeedRow,
  own: readonly DeedRow[],
  others: readonly DeedRow[],
): Moved | undefined {
  const { id, row } = payment
  const { amount, excess } = takenFor(payment, own)
  const versions = new Set(others.map(({ version }) => version))
  const isOfOther = [...versions].some(
    (version) =>
      takenFor(
        payment,
        others.filter((other) => other.version === version),
      ).amount === row.amount_idr,
  )
  if (amount === row.amount_idr || !isOfOther) return undefined
  const lines = own.filter(
    (line) => line.table === 'sale_items' && line.row.sale_id === row.sale_id,
  )
  const before = parseAllocJson({ alloc_json: String(row.alloc_json) })
  const parts = lines.map(({ row: { sku, total } }) => {
    // "BILL-KOS-RENT-SEWA_KAMAR"
    const kind = String(sku).split('-')[2] ?? ''
    const line = before.parts?.find((part) => part.kind === kind)?.line ?? ''
    return { line, kind, amount: Number(total) }
  })
  const changes = {
    amount_idr: amount,
    alloc_json: JSON.stringify({ ...before, parts, excess }),
    updated_at: afterBoth(row.updated_at, undefined),
  }
  updateRow(db, 'bill_payments', changes, 'id = ?', [id])
  queueRow(db, 'bill_payments', id)
  return { table: syncedTables().get('bill_payments')!, rowId: id, data: { ...row, ...changes } }
}

/** In how many ways the sales and payments don't tell of a version. */
function untold(rows: readonly DeedRow[], own: readonly DeedRow[]) {
  const of = (table: string, column: string, id: unknown) =>
    own.filter((other) => other.table === table && other.row[column] === id)
  let faults = 0
  for (const { id, row: sale } of rows.filter(({ table }) => table === 'sales')) {
    const lines = of('sale_items', 'sale_id', id)
    if (lines.length === 0) continue
    const worth = Number(sale.grand_total) - Number(sale.rounding_adjustment)
    const paid = Number(sale.paid_total) + Number(sale.change_amount)
    if (sumOf(lines, 'total') !== worth) faults += 2
    if (sumOf(of('payments', 'sale_id', id), 'amount') !== paid) faults++
    for (const payment of rows.filter((row) => isBillPayment(row) && row.row.sale_id === id)) {
      if (takenFor(payment, own).amount !== payment.row.amount_idr) faults++
    }
  }
  return faults
}

function rowsOf(db: LocalDb, deed: string) {
  const read = (table: string, sql: string, value: string) =>
    db.select<StoredRow>(sql, [value]).map((row) => deedRow(table, row, false))
  const rows = tables.flatMap((table) =>
    read(table, `SELECT t.* FROM ${placeOfDeeds(table)}`, JSON.stringify([deed])),
  )
  const aside = rowsAside(db, deed)
  const known = new Set(rows.map(({ id }) => id))
  // Those of a move-out have ids of their own.
  const payments = read(
    'bill_payments',
    'SELECT * FROM bill_payments WHERE sale_id IN (SELECT value FROM json_each(?))',
    JSON.stringify(
      [...rows, ...aside].filter(({ table }) => table === 'sales').map(({ id }) => id),
    ),
  )
  return [...rows, ...payments.filter(({ id }) => !known.has(id)), ...aside]
}

const rowsAside = (db: LocalDb, deed: string) =>
  db
    .select<{ table_name: string; data_json: string }>(
      'SELECT table_name, data_json FROM sync_other_versions WHERE deed = ?',
      [deed],
    )
    .map(({ table_name, data_json }) => deedRow(table_name, readAside(data_json), true))

function deedRow(table: string, row: StoredRow, isAside: boolean): DeedRow {
  const id = String(row.id)
  return { table, id, version: versionOfRow(id), row, isAside }
}

const readAside = (json: string) =>
  readJsonObject(json, 'sync_other_versions.data_json') as StoredRow

function setAside(db: LocalDb, deed: string, { table, id, row }: DeedRow) {
  db.execute('INSERT OR REPLACE INTO sync_other_versions VALUES (?, ?, ?, ?)', [
    ...[table, id, deed],
    JSON.stringify(row),
  ])
  db.execute(`DELETE FROM ${table} WHERE id = ?`, [id])
}

function bringBack(db: LocalDb, { table, id, row }: DeedRow) {
  const columns = Object.keys(row).filter((name) => syncedTables().get(table)?.columns.has(name))
  db.execute(
    `INSERT OR IGNORE INTO ${table} (${columns.map((name) => `"${name}"`).join(', ')})
     VALUES (${columns.map(() => '?').join(', ')})`,
    columns.map((name) => row[name] ?? null),
  )
  forgetSetAside(db, table, id)
}

/** It has still to reach the other phones if it was not sent before. */
export function readSetAside(db: LocalDb, { name }: SyncedTable, rowId: string) {
  const kept = db.selectOne<{ data_json: string }>(
    'SELECT data_json FROM sync_other_versions WHERE table_name = ? AND row_id = ?',
    [name, rowId],
  )
  return kept && readAside(kept.data_json)
}

export const forgetSetAside = (db: LocalDb, table: string, rowId: string) =>
  db.execute('DELETE FROM sync_other_versions WHERE table_name = ? AND row_id = ?', [table, rowId])
