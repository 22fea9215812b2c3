import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { DAY } from '../../store/periodic-work'
import { runWhileApplying } from '../../store/sync-flag'
import { isObject, readJsonObject } from '../../values/json'
import {
  chainFixId,
  changeCustomer,
  mergeAuditId,
  mergeOnePerson,
  repointCustomer,
} from './merge-group'
import { mergedCustomerIds, resolveMergedCustomerId } from './merged-customers'
import type { Customer } from './merged-values'
import { mergedWithOpenReferences, repointOpenReferences } from './open-references'
import { isAnyTenant, isTenant } from './tenants-among'

type Link = Pick<Customer, 'id' | 'updated_at' | 'version'> & { merged_into: string }

/** Merged records whose main record was merged, too. */
const longChains = (db: LocalDb) =>
  db.select<Link>(
    `SELECT c.id, c.merged_into, c.updated_at, c.version
     FROM customers c JOIN customers p ON p.id = c.merged_into
     WHERE p.merged_into IS NOT NULL ORDER BY c.created_at, c.id`,
  )

/** After two phones merged on their own: every merged record names who the customer is now. */
export function flattenMergeChains(db: LocalDb): number {
  let repaired = 0
  for (const link of longChains(db)) {
    const head = resolveMergedCustomerId(db, link.merged_into)
    // It leads nowhere: the link stays as it is.
    if (head === link.merged_into || head === link.id) continue
    moveOpenReferences(db, link.merged_into, head)
    repointCustomer(db, link, head, 'CHAIN_FIX')
    repaired++
  }
  return repaired
}

/** What came from other phones after the merge and is still going on. */
export function repointLateReferences(db: LocalDb) {
  for (const id of mergedWithOpenReferences(db)) {
    const head = resolveMergedCustomerId(db, id)
    if (head !== id) moveOpenReferences(db, id, head)
  }
}

const moveOpenReferences = (db: LocalDb, fromId: string, id: string) =>
  repointOpenReferences(db, fromId, { id, name: findRow(db, 'customers', id)?.name ?? '' })

/**
 * Two phones that did not know the same of two records may each have merged the other one: then neither
 * is left. All stand for themselves again, and are merged anew by what is known now.
 */
export function openMergeCircles(db: LocalDb): number {
  const links = new Map(longChains(db).map((link) => [link.id, link]))
  let opened = 0
  for (const link of links.values()) {
    const circle = circleOf(link, links)
    if (circle.length === 0) continue
    for (const member of circle) {
      links.delete(member.id)
      repointCustomer(db, member, null, 'CHAIN_FIX')
    }
    mergeOnePerson(
      db,
      circle.map(({ id }) => id),
    )
    opened += circle.length
  }
  return opened
}

/** Nobody, when the way from here does not come back. */
function circleOf(start: Link, links: ReadonlyMap<string, Link>): Link[] {
  const way = [start]
  for (;;) {
    const next = links.get(way.at(-1)!.merged_into)
    if (next === start) return way
    if (!next || way.includes(next)) return []
    way.push(next)
  }
}

/**
 * Who turns out to be a tenant after they were merged by themselves, as their lease came later from
 * another phone: the main record becomes part of theirs or, when it is another tenant's, is left to them.
 */
export function partMergedTenants(db: LocalDb): number {
  const merged = db.select<Link>(
    `SELECT c.id, c.merged_into, c.updated_at, c.version FROM customers c
     WHERE c.merged_into IS NOT NULL AND ${isTenant('c.id')} ORDER BY c.created_at, c.id`,
  )
  let parted = 0
  for (const link of merged) {
    const merge = db.selectOne<Merge>('SELECT at, after_json FROM audit_logs WHERE id = ?', [
      mergeAuditId(link.merged_into, link.id),
    ])
    // Once for each merge: other devices may see it in another way, and would go on for ever.
    const wasParted = db.selectOne('SELECT 1 FROM customer_chain_fixes WHERE id = ?', [
      chainFixId(link, null),
    ])
    if (!merge || wasParted) continue
    const others = mergedCustomerIds(db, link.id).filter((id) => id !== link.id)
    const isOtherTenant = isAnyTenant(db, others)
    if (isOtherTenant && hasMixedMoney(db, link.id, others, merge)) continue
    if (isOtherTenant) giveValuesBack(db, link, merge)
    repointCustomer(db, link, null, 'CHAIN_FIX')
    if (!isOtherTenant) mergeOnePerson(db, [link.id, link.merged_into])
    parted++
  }
  return parted
}

/** As it stands in the activity log. */
type Merge = Pick<Row<'audit_logs'>, 'at' | 'after_json'>

/**
 * What was moved or spent since then may have been the one's or the other's: they can't be told apart.
 * Money that came in for a lease, a bill or a sale belongs to whoever that names.
 */
function hasMixedMoney(
  db: LocalDb,
  customerId: string,
  otherIds: readonly string[],
  { at, after_json }: Merge,
) {
  const { moved } = readJsonObject(after_json, 'audit_logs.after_json')
  if (isObject(moved) && Object.keys(moved).length > 0) return true
  const mixed = db.selectOne(
    `SELECT 1 FROM customer_credits c
     WHERE customer_id IN (SELECT value FROM json_each(?2)) AND created_at >= ?3
       AND (amount < 0 OR ?1 = coalesce(
         (SELECT customer_id FROM kos_leases WHERE id = c.ref_id),
         (SELECT customer_id FROM bill_invoices WHERE id = c.ref_id),
         (SELECT customer_id FROM sales WHERE id = c.ref_id), ?1)) LIMIT 1`,
    [customerId, JSON.stringify(otherIds), at],
  )
  return mixed !== undefined
}

/**
 * The main record still goes by the name and the address of the other tenant, unless somebody has
 * corrected it since. Phone and email are masked in the activity log, and the number was the same.
 */
function giveValuesBack(db: LocalDb, { id, merged_into }: Link, { at }: Merge) {
  const update = db.selectOne<Pick<Row<'audit_logs'>, 'before_json'>>(
    `SELECT before_json FROM audit_logs WHERE entity = 'customers' AND entity_id = ?
       AND action = 'UPDATE' AND user_id IS NULL AND at >= ? ORDER BY at, id LIMIT 1`,
    [merged_into, at],
  )
  const [main, part] = [findRow(db, 'customers', merged_into), findRow(db, 'customers', id)]
  if (!update || !main || !part) return
  const { phone, email, ...before } = readJsonObject(update.before_json, 'audit_logs.before_json')
  const taken = Object.entries(before).filter(([name]) => {
    const column = name as keyof Customer
    return Object.hasOwn(main, column) && main[column] === part[column]
  })
  if (taken.length > 0) changeCustomer(db, main, Object.fromEntries(taken))
}

const KEPT_DAYS = 90

/** Every phone deletes them for itself. */
export function purgeCustomerChainFixes(db: LocalDb): number {
  const before = [isoUtc(new Date(appClock().getTime() - KEPT_DAYS * DAY))]
  if (!db.selectOne('SELECT 1 FROM customer_chain_fixes WHERE at < ? LIMIT 1', before)) return 0
  return runWhileApplying(db, () => {
    db.execute('DELETE FROM customer_chain_fixes WHERE at < ?', before)
    return db.changedRows()
  })
}
