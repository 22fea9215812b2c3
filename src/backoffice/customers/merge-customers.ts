import type { LocalDb } from '../../db/local-db'
import { groupBy } from '../../values/group-by'
import { isText, readJsonObject } from '../../values/json'
import { mergeOnePerson } from './merge-group'
import {
  flattenMergeChains,
  openMergeCircles,
  partMergedTenants,
  purgeCustomerChainFixes,
  repointLateReferences,
} from './merge-repairs'
import { phoneKey, phonePattern } from './phone-key'
import { walkInCustomer } from './walk-in-customer'

const CURSOR = 'customer_auto_merge_cursor'

/**
 * The same person is often entered twice, on two phones or by an import: live customers of one number
 * become one. Looks at everybody or at who has changed since the last time, and says how many were
 * merged and how many earlier merges had to be mended.
 */
export function autoMergeCustomersByPhone(
  db: LocalDb,
  { full = false } = {},
): { repaired: number; merged: number } {
  return db.transaction(() => {
    const cursor = readCursor(db)
    const repaired = openMergeCircles(db) + partMergedTenants(db)
    if (full) purgeCustomerChainFixes(db)
    const merged = mergeByPhone(db, full || !cursor ? undefined : changedSince(db, cursor))
    const flattened = flattenMergeChains(db)
    repointLateReferences(db)
    writeCursor(db)
    return { repaired: repaired + flattened, merged }
  })
}

/**
 * For who was added or changed just now, in the same transaction: whatever goes wrong here may not hold
 * that up, and the next pass tries again. Nobody else's record changes under the hands of the caller,
 * unless it changed so many that it names none.
 */
export function mergeCustomersQuietly(db: LocalDb, ids?: readonly string[]) {
  try {
    mergeByPhone(db, ids && phonesOf(db, ids))
  } catch {}
}

// Nearly everybody is live: that index would only lead astray.
const LIVE = `deleted_at IS NULL AND +merged_into IS NULL AND phone IS NOT NULL
  AND id <> '${walkInCustomer.id}'`

interface Cursor {
  /** The latest change that was looked at. */
  at: string
  /** Rows from other phones may be new here and old by their time. */
  rowid: number
}

const changedSince = (db: LocalDb, { at, rowid }: Cursor) =>
  db.select<{ phone: string }>(
    `SELECT phone FROM customers WHERE ${LIVE} AND (updated_at > ? OR rowid > ?)`,
    [at, rowid],
  )

const phonesOf = (db: LocalDb, ids: readonly string[]) =>
  db.select<{ phone: string }>(
    `SELECT phone FROM customers WHERE ${LIVE} AND id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  )

/** undefined: whatever their number. */
function mergeByPhone(db: LocalDb, changed?: readonly { phone: string }[]): number {
  const numbers = changed && new Set(changed.flatMap(({ phone }) => phoneKey(phone) ?? []))
  const people = withPhoneLike(db, numbers).flatMap(({ id, phone }) => {
    const number = phoneKey(phone)
    return number && (!numbers || numbers.has(number)) ? { id, number } : []
  })
  return [...groupBy(people, ({ number }) => number)]
    .filter(([, { length }]) => length > 1)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([, group]) =>
      mergeOnePerson(
        db,
        group.map(({ id }) => id),
      ),
    )
    .reduce((sum, merged) => sum + merged, 0)
}

/** For a few numbers SQLite looks through the customers; for more it's quicker to take them all. */
function withPhoneLike(db: LocalDb, numbers?: ReadonlySet<string>) {
  const people = (condition = '', values: string[] = []) =>
    db.select<{ id: string; phone: string }>(
      `SELECT id, phone FROM customers WHERE ${LIVE} ${condition}`,
      values,
    )
  if (!numbers || numbers.size > 5) return people()
  return [...numbers].flatMap((number) =>
    people('AND phone LIKE ?', [phonePattern(number)]).filter(
      ({ phone }) => phoneKey(phone) === number,
    ),
  )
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
