import type { LocalDb } from '../../db/local-db'

/** Parcels that a tenant misses and nobody has found or settled since: the last entry decides. */
export const packageIdsWithOpenClaims = (db: LocalDb) => new Set(openClaims(db, '', []))

export const packageClaimIsOpen = (db: LocalDb, packageId: string) =>
  openClaims(db, 'AND package_id = ?', [packageId]).length > 0

const openClaims = (db: LocalDb, only: string, parameters: string[]) =>
  db
    .select<{ package_id: string }>(
      // With max() SQLite takes the other columns from the row that has it.
      `SELECT package_id FROM (
         SELECT package_id, event, max(at || ' ' || id) FROM kos_package_logs
         WHERE event IN ('KLAIM', 'KLAIM_SELESAI') AND deleted_at IS NULL ${only}
         GROUP BY package_id)
       WHERE event = 'KLAIM'`,
      parameters,
    )
    .map(({ package_id }) => package_id)
