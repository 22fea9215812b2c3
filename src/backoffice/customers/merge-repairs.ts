import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { DAY } from '../../store/periodic-work'
import { runWhileApplying } from '../../store/sync-flag'
import { chainFixId, mergeAuditId, repointCustomer } from './merge-group'
import { resolveMergedCustomerId } from './merged-customers'
import type { Customer } from './merged-values'
import { mergedWithOpenReferences, repointOpenReferences } from './open-references'
import { isTenant } from './tenants-among'

type Link = Pick<Customer, 'id' | 'updated_at' | 'version' | 'phone'> & { merged_into: string }

/** Merged records whose main record was merged, too. */
const longChains = (db: LocalDb) =>
  db.select<Link>(
    `SELECT c.id, c.merged_into, c.updated_at, c.version, c.phone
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
 * Two phones that did not know the same of two records may each have merged the other one: then
 * neither is left. Both stand for themselves again, to be merged anew by what is known now. Gives
 * their numbers.
 */
export function openMergeCircles(db: LocalDb): string[] {
  const links = new Map(longChains(db).map((link) => [link.id, link]))
  const isInCircle = ({ id, merged_into }: Link) => {
    const seen = new Set<string>()
    let next: string | undefined = merged_into
    while (next !== undefined && next !== id && !seen.has(next)) {
      seen.add(next)
      next = links.get(next)?.merged_into
    }
    return next === id
  }
  return standAlone(db, [...links.values()].filter(isInCircle))
}

/**
 * Who turns out to be a tenant after they were merged by themselves: their lease came later from
 * another phone. Done once for each merge, as other devices may see it in another way.
 */
export function partMergedTenants(db: LocalDb): string[] {
  const isStored = (table: string, id: string) =>
    db.selectOne(`SELECT 1 FROM ${table} WHERE id = ?`, [id]) !== undefined
  const tenants = db.select<Link>(
    `SELECT c.id, c.merged_into, c.updated_at, c.version, c.phone FROM customers c
     WHERE c.merged_into IS NOT NULL AND ${isTenant('c.id')} ORDER BY c.created_at, c.id`,
  )
  return standAlone(
    db,
    tenants.filter(
      (link) =>
        isStored('audit_logs', mergeAuditId(link.merged_into, link.id)) &&
        !isStored('customer_chain_fixes', chainFixId(link, null)),
    ),
  )
}

function standAlone(db: LocalDb, links: readonly Link[]): string[] {
  for (const link of links) repointCustomer(db, link, null, 'CHAIN_FIX')
  return links.flatMap(({ phone }) => phone ?? [])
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
