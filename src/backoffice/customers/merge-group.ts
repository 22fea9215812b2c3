import { justAfter, nowIso } from '../../db/clock'
import { stableIdFromText } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { updateRow } from '../../db/rows'
import type { RowChanges } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { currentLocationId } from '../../store/locations'
import { syncDeviceCode } from '../../store/sync-settings'
import { sendCustomersFrom } from '../../sync/contacts/push-state'
import { customerPointsBalance } from './loyalty-points'
import { type Customer, mergedValues } from './merged-values'
import { repointOpenReferences } from './open-references'
import { tenantsAmong } from './tenants-among'

/** Of one merge in the activity log, on whatever phone it was done. */
export const mergeAuditId = (mainId: string, memberId: string) =>
  stableIdFromText(['customer-auto-merge', mainId, memberId].join('|'))

/**
 * The oldest record stays, or that of the tenant, as leases don't move. Tenants who share a number, such
 * as couples, are several people, and nobody can tell whose the other records are.
 */
export function mergeOnePerson(db: LocalDb, ids: readonly string[]): number {
  const tenants = tenantsAmong(db, ids)
  if (tenants.size > 1) return 0
  const group = db.select<Customer>(
    `SELECT * FROM customers WHERE id IN (SELECT value FROM json_each(?)) ORDER BY created_at, id`,
    [JSON.stringify(ids)],
  )
  const main = group.find(({ id }) => tenants.has(id)) ?? group[0]!
  const others = group.filter((customer) => customer !== main)
  db.transaction(() => mergeGroup(db, main, others))
  return others.length
}

/** The others, oldest first, become part of the main record; their rows stay, and what they owe moves. */
function mergeGroup(db: LocalDb, main: Customer, others: readonly Customer[]) {
  const { changes, labels, donor } = mergedValues(main, others)
  const mainName = changes.name ?? main.name
  for (const member of others) {
    const moved = repointOpenReferences(db, member.id, { id: main.id, name: mainName })
    const numberGiven = member === donor && { member_no: null }
    changeCustomer(db, member, { merged_into: main.id, ...numberGiven })
    const mergedBefore = repointMergedChildren(db, member.id, main.id)
    writeAudit(
      { db },
      'MERGE_CUSTOMER_AUTO',
      'customers',
      member.id,
      {
        mergedInto: main.id,
        mainName,
        updated: labels,
        moved: mergedBefore > 0 ? sortedByKey({ ...moved, mergedBefore }) : moved,
      },
      {
        id: mergeAuditId(main.id, member.id),
        before: {
          id: member.id,
          name: member.name,
          phone: member.phone,
          memberNo: member.member_no,
        },
        note: `Digabung otomatis ke ${mainName} (no. HP sama)`,
      },
    )
  }
  if (labels.length > 0) updateMain(db, main, changes)
  showPoints(db, main.id)
}

const sortedByKey = (counts: Record<string, number>) =>
  Object.fromEntries(Object.entries(counts).sort(([a], [b]) => (a < b ? -1 : 1)))

/** What it replaces stands in the activity log, whose screen shows the note. */
function updateMain(db: LocalDb, main: Customer, changes: RowChanges<'customers'>) {
  const before = Object.fromEntries(
    Object.keys(changes).map((column) => [column, main[column as keyof Customer]]),
  )
  const id = stableIdFromText(['customer-auto-merge', main.id, main.updated_at].join('|'))
  const note = changes.name ? `Nama sebelumnya: ${main.name}` : null
  writeAudit({ db }, 'UPDATE', 'customers', main.id, changes, { before, id, note })
  changeCustomer(db, main, changes)
}

/** The points of all records together, which every phone adds up for itself. */
function showPoints(db: LocalDb, id: string) {
  const points = customerPointsBalance(db, id)
  db.execute('UPDATE customers SET points = ? WHERE id = ? AND coalesce(points, 0) <> ?', [
    points,
    id,
    points,
  ])
}

/** As the next version, which counts as no newer than what it was made of. */
export function changeCustomer(
  db: LocalDb,
  { id, updated_at, version }: Pick<Customer, 'id' | 'updated_at' | 'version'>,
  changes: RowChanges<'customers'>,
) {
  const stamps = { updated_at: justAfter(updated_at), version: (version ?? 1) + 1 }
  updateRow(db, 'customers', { ...changes, ...stamps }, 'id = ?', [id])
  sendCustomersFrom(db, stamps.updated_at)
}

/** Whoever was merged into the record before belongs to the main one now. */
function repointMergedChildren(db: LocalDb, fromId: string, toId: string) {
  const children = db.select<Customer>('SELECT * FROM customers WHERE merged_into = ?', [fromId])
  for (const child of children) repointCustomer(db, child, toId, 'MERGE_REPOINT')
  return children.length
}

/** null: the record stands for itself again. */
export function repointCustomer(
  db: LocalDb,
  customer: Pick<Customer, 'id' | 'merged_into' | 'updated_at' | 'version'>,
  toId: string | null,
  reason: 'CHAIN_FIX' | 'MERGE_REPOINT',
) {
  changeCustomer(db, customer, { merged_into: toId })
  db.execute(
    `INSERT OR IGNORE INTO customer_chain_fixes (id, customer_id, old_merged_into, new_merged_into,
       at, location_id, device_code, reason) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      chainFixId(customer, toId),
      customer.id,
      customer.merged_into,
      toId,
      nowIso(),
      currentLocationId(db) ?? null,
      syncDeviceCode(db),
      reason,
    ],
  )
}

export const chainFixId = (
  { id, merged_into }: Pick<Customer, 'id' | 'merged_into'>,
  toId: string | null,
) => stableIdFromText(['customer-chain-fix', id, merged_into, toId ?? ''].join('|'))
