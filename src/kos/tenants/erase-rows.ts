import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import { changeRow, changeRowInPlace, type StampedTable } from '../../db/rows'
import { erasedGuardian, erasedGuest, erasedTenant } from '../../db/schema/erased'
import {
  type ContractTableName,
  contractTables,
  erasedValues,
  type Row,
  type RowChanges,
  type TableName,
} from '../../db/schema/tables'
import type { Table } from '../../db/table'
import { forgetVersionsOf } from '../../sync/known-versions'
import { readJsonObject } from '../../values/json'
import { OPEN } from '../tenancies/lease-statuses'

/** Ids of what belongs to a tenant. */
export interface TenantRecords {
  /** The customer, and whoever was merged into them. */
  people: string[]
  occupants: string[]
  /** The leases that they signed. */
  heldLeases: string[]
  /** Those in which they lived. */
  leases: string[]
  /** Room checks of these. */
  roomChecks: string[]
  parcels: string[]
}

export function tenantRecords(db: LocalDb, customerId: string): TenantRecords {
  const people = allMergedCustomerIds(db, customerId)
  const own = 'customer_id IN (SELECT value FROM json_each(?))'
  const occupants = db.select<{ id: string; lease_id: string; is_running: 0 | 1 }>(
    `SELECT id, lease_id, lease_id IN (SELECT id FROM kos_leases
       WHERE deleted_at IS NULL AND status IN ${OPEN}) AS is_running
     FROM kos_lease_occupants WHERE ${own}`,
    [JSON.stringify(people)],
  )
  // Taken off the lease of others, who still need its room check.
  const lived = occupants.filter(({ is_running }) => !is_running)
  const held = db.select<{ id: string }>(`SELECT id FROM kos_leases WHERE ${own}`, [
    JSON.stringify(people),
  ])
  const leases = [...new Set(lived.map(({ lease_id }) => lease_id))]
  return {
    people,
    occupants: occupants.map(({ id }) => id),
    heldLeases: held.map(({ id }) => id),
    leases,
    roomChecks: rowsIn(db, 'kos_inspections', 'lease_id', leases).map(({ id }) => id),
    parcels: rowsIn(db, 'kos_packages', 'customer_id', people).map(({ id }) => id),
  }
}

/** What is done to the rows of a tenant beyond what the schema marks as personal. */
type Special = {
  [T in ContractTableName]?: (row: Row<T>, now: string) => Partial<Row<T>>
}

const special: Special = {
  // Only where somebody signed, or took a parcel.
  customer_consents: ({ signer_name, guardian_name }) => ({
    signer_name: signer_name && erasedTenant,
    guardian_name: guardian_name && erasedGuardian,
  }),
  kos_packages: ({ recipient_name, picked_by_name }) => ({
    recipient_name: recipient_name && erasedTenant,
    // That it was somebody else stays known.
    picked_by_name: picked_by_name && erasedGuest,
  }),
  kos_package_logs: ({ detail_json }) => {
    if (!detail_json) return { detail_json }
    const details = readJsonObject(detail_json, 'kos_package_logs.detail_json')
    const { recipientName, name, note, ...others } = details
    return { detail_json: JSON.stringify(others) }
  },
  kos_identity_cloud: ({ nik_enc, photo_id, deleted_at }, now) => ({
    deleted_at: nik_enc === null && photo_id === null && deleted_at ? deleted_at : now,
  }),
  kos_lease_occupants: ({ track_code, link_rotated_at }, now) => ({
    link_rotated_at: track_code ? now : link_rotated_at,
  }),
  kos_guardians: ({ status }, now) => ({
    requests_on: 0,
    ...((status === 'MENUNGGU' || status === 'AKTIF') && {
      status: 'DICABUT',
      revoked_at: now,
      revoked_by: 'HAPUS_DATA',
      revoke_reason: 'HAPUS_DATA',
    }),
  }),
  // Here the note is the id of the request that was read.
  kos_guardian_requests: ({ kind, note }) => (kind === 'DIBACA_PENGHUNI' ? { note } : {}),
}

/** Puts something else in the place of all that the schema marks as personal. */
export function erasePersonalColumns(db: LocalDb, records: TenantRecords, now: string) {
  for (const [name, { columns, tenant }] of Object.entries<Table>(contractTables)) {
    if (!tenant) continue
    const table = name as StampedTable
    const more = special[table] as ((row: object, now: string) => object) | undefined
    const change = 'version' in columns ? changeRow : changeRowInPlace
    const rows = rowsIn(db, table, tenant.column, records[tenant.in])
    for (const row of rows) {
      change(db, table, row, { ...erasedValues(table), ...more?.(row, now) })
    }
    forgetVersionsOf(
      db,
      table,
      rows.map(({ id }) => id),
    )
  }
}

/** Deleted rows as well: they keep what was written in them. */
const rowsIn = <T extends TableName>(
  db: LocalDb,
  table: T,
  column: string,
  ids: readonly string[],
) =>
  db.select<Row<T>>(
    `SELECT * FROM "${table}" WHERE "${column}" IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  )

/** Changes what belongs to a tenant without telling who they are. */
export function eraseIn<T extends StampedTable>(
  db: LocalDb,
  table: T,
  column: keyof Row<T> & string,
  ids: readonly string[],
  changes: (row: Row<T>) => RowChanges<T>,
) {
  for (const row of rowsIn(db, table, column, ids)) changeRow(db, table, row, changes(row) as never)
}
