import type { LocalDb } from '../../db/local-db'
import { groupBy } from '../../values/group-by'
import { isText, readJsonObject } from '../../values/json'
import { mergeGroup } from './merge-group'
import {
  flattenMergeChains,
  openMergeCircles,
  partMergedTenants,
  purgeCustomerChainFixes,
  repointLateReferences,
} from './merge-repairs'
import type { Customer } from './merged-values'
import { phoneKey } from './phone-key'
import { tenantsAmong } from './tenants-among'
import { walkInCustomer } from './walk-in-customer'

const CURSOR = 'customer_auto_merge_cursor'

interface MergeScope {
  /** Who was just added or changed. */
  ids?: readonly string[]
  /** Looks at everybody, not only at who has changed since the last time. */
  full?: boolean
}

/**
 * The same person is often entered twice, on two phones or by an import: live customers of one number
 * become one. Says how many were merged, and how many earlier merges had to be mended.
 */
export function autoMergeCustomersByPhone(
  db: LocalDb,
  { ids = [], full = false }: MergeScope = {},
): { repaired: number; merged: number } {
  return db.transaction(() => {
    const cursor = readCursor(db)
    const parted = [...openMergeCircles(db), ...partMergedTenants(db)]
    const isEverybody = full || !cursor
    const numbers = new Set(
      [...(isEverybody ? [] : changedPhones(db, cursor, ids)), ...parted].flatMap(
        (phone) => phoneKey(phone) ?? [],
      ),
    )
    if (full) purgeCustomerChainFixes(db)
    const merged = isEverybody || numbers.size > 0 ? mergeByPhone(db, isEverybody || numbers) : 0
    const repaired = parted.length + flattenMergeChains(db)
    repointLateReferences(db)
    writeCursor(db)
    return { repaired, merged }
  })
}

/** For who was added or changed just now: nothing that goes wrong here may hold that up. */
export function mergeCustomersQuietly(db: LocalDb, ids: readonly string[]) {
  try {
    autoMergeCustomersByPhone(db, { ids })
  } catch {
    // The next pass tries again.
  }
}

const LIVE = `deleted_at IS NULL AND merged_into IS NULL AND phone IS NOT NULL
  AND id <> '${walkInCustomer.id}'`

interface Cursor {
  /** The latest change that was looked at. */
  at: string
  /** Rows from other phones may be new here and old by their time. */
  rowid: number
}

const changedPhones = (db: LocalDb, { at, rowid }: Cursor, ids: readonly string[]) =>
  db
    .select<{ phone: string }>(
      `SELECT phone FROM customers WHERE ${LIVE} AND (updated_at > ? OR rowid > ?
         OR id IN (SELECT value FROM json_each(?)))`,
      [at, rowid, JSON.stringify(ids)],
    )
    .map(({ phone }) => phone)

/** `numbers`: only these; true: all. */
function mergeByPhone(db: LocalDb, numbers: ReadonlySet<string> | true): number {
  const people = db
    .select<{ id: string; phone: string }>(`SELECT id, phone FROM customers WHERE ${LIVE}`)
    .flatMap(({ id, phone }) => {
      const number = phoneKey(phone)
      return number && (numbers === true || numbers.has(number)) ? { id, number } : []
    })
  const groups = [...groupBy(people, ({ number }) => number)]
    .filter(([, { length }]) => length > 1)
    .sort(([one], [other]) => (one < other ? -1 : 1))
  return groups.reduce(
    (merged, [, group]) =>
      merged +
      mergeOnePerson(
        db,
        group.map(({ id }) => id),
      ),
    0,
  )
}

/**
 * The oldest record stays, or that of the tenant, as leases don't move. Tenants who share a number, such
 * as couples, are several people, and nobody can tell whose the other records are.
 */
function mergeOnePerson(db: LocalDb, ids: readonly string[]): number {
  const tenants = tenantsAmong(db, ids)
  if (tenants.size > 1) return 0
  const group = db.select<Customer>(
    `SELECT * FROM customers WHERE id IN (SELECT value FROM json_each(?)) ORDER BY created_at, id`,
    [JSON.stringify(ids)],
  )
  const main = group.find(({ id }) => tenants.has(id)) ?? group[0]!
  const others = group.filter((customer) => customer !== main)
  mergeGroup(db, main, others)
  return others.length
}

/** undefined: it never ran. */
function readCursor(db: LocalDb): Cursor | undefined {
  const { at, rowid } = readJsonObject(db.readMeta(CURSOR), CURSOR)
  return isText(at) && Number.isInteger(rowid) ? { at, rowid: rowid as number } : undefined
}

/** After the merges, so that they don't count as changes the next time. */
function writeCursor(db: LocalDb) {
  const { at, rowid } = db.selectOne<{ at: string | null; rowid: number | null }>(
    `SELECT (SELECT max(updated_at) FROM customers) AS at,
       (SELECT max(rowid) FROM customers) AS rowid`,
  )!
  db.writeMeta(CURSOR, JSON.stringify({ at: at ?? '', rowid: rowid ?? 0 }))
}
