import { deedTables, placeOfDeeds } from '../db/deeds'
import { deedOfRow, EVERY_VERSION, isStableId, versionOfRow } from '../db/ids'
import type { LocalDb } from '../db/local-db'
import type { ContractTableName } from '../db/schema/tables'
import {
  type DeedRow,
  deedRow,
  exchange,
  forgetSetAside,
  type Moved,
  rowsAside,
  rowsOf,
  setAside,
} from './deed-rows'
import { columnsOf, type PulledChange } from './pulled-change'
import type { StoredRow } from './synced-tables'

/** They have no sums of their own there, but say which version they tell of. */
const isAboutDeed = (table: ContractTableName) =>
  table === 'kos_moveouts' || deedTables.includes(table)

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
  if (!data || !isStableId(rowId) || !deedTables.includes(table.name)) return false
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
  for (const table of deedTables) {
    // The ids of bills' payments follow from what other devices know, too.
    if (table === 'bill_payments') continue
    for (const { id } of db.select<{ id: string }>(
      `SELECT min(t.id) AS id FROM ${placeOfDeeds(table)} GROUP BY substr(t.id, 1, 23)`,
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
  return exchange(db, deed, rows, ({ version }) => [standing, EVERY_VERSION].includes(version))
}

/**
 * That which the documents tell of, as all phones have the same ones; if they fit several, the latest.
 * Every phone finds the same, in whatever order the rows came.
 */
function standingVersion(db: LocalDb, deed: string, rows: readonly DeedRow[]) {
  const versions = new Map<string, DeedRow[]>()
  for (const row of rows) {
    if (row.version === EVERY_VERSION) continue
    versions.set(row.version, [...(versions.get(row.version) ?? []), row])
  }
  const shared = rows.filter(({ version }) => version === EVERY_VERSION)
  const refund = db.selectOne<{ refund: number }>(
    `SELECT t.refund_idr AS refund FROM ${placeOfDeeds('kos_moveouts')}`,
    [JSON.stringify([deed])],
  )?.refund
  const ranked = [...versions].map(([version, own]) => {
    const times = own.map(({ row }) => String(row.created_at ?? '')).sort()
    const isRefunded = refund === undefined || refund === paidBack(own)
    return { version, faults: untold(shared, own) + (isRefunded ? 0 : 1), at: times.at(-1) ?? '' }
  })
  ranked.sort(
    (one, other) =>
      one.faults - other.faults ||
      (one.at === other.at ? (one.version < other.version ? 1 : -1) : one.at < other.at ? 1 : -1),
  )
  return ranked[0]?.version ?? EVERY_VERSION
}

const sumOf = (rows: readonly DeedRow[], column: string) =>
  rows.reduce((sum, { row }) => sum + Number(row[column]), 0)

/** At the move-out itself; what was returned of its sales later is no part of it. */
const paidBack = (own: readonly DeedRow[]) =>
  sumOf(
    own.filter(
      ({ table, row }) =>
        table === 'account_transactions' &&
        row.direction === 'OUT' &&
        row.ref_type === 'kos_deposit',
    ),
    'amount',
  )

/** In how many ways the documents that all versions share don't tell of this one. */
function untold(shared: readonly DeedRow[], own: readonly DeedRow[]) {
  let faults = 0
  for (const { table, row } of shared) {
    // The payment of a bill names its sale.
    if (table === 'bill_payments' && !own.some(({ id }) => id === row.sale_id)) faults += 4
    if (table !== 'sales') continue
    const worth = Number(row.grand_total) - Number(row.rounding_adjustment)
    const paid = Number(row.paid_total) + Number(row.change_amount)
    const sold = own.filter((other) => other.table === 'sale_items')
    if (sumOf(sold, 'total') !== worth) faults += 2
    const payments = own.filter((other) => other.table === 'payments')
    if (sumOf(payments, 'amount') !== paid) faults++
  }
  return faults
}
