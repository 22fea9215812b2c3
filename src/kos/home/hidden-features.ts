/*
 * Finds work that is still open in features switched off for the house, and gives each find a path
 * where it can be finished. hiddenFeatureLeftovers asks kosFeatureOn about each feature and runs a
 * query only where the answer is no, so the order is packages, leases, prospects. It checks no
 * permission itself; runningItems demands settings.manage before it reads anything.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { IS_WAITING } from '../parcels/parcel-records'
import { kosFeatureOn, listActiveLocations } from '../settings/kos-settings'

/** Work that is still open in a feature which the mode of the house hides. */
export interface RunningItem {
  /** "" where one entry stands for all. */
  id: string
  kind: 'package' | 'lease' | 'prospects'
  title: string
  status: string
  path: string
}

export const hiddenFeatureLeftovers = (db: LocalDb): RunningItem[] => [
  ...(kosFeatureOn(db, 'packages') ? [] : waitingPackages(db)),
  ...(kosFeatureOn(db, 'multiBuilding') ? [] : leasesElsewhere(db)),
  ...(kosFeatureOn(db, 'prospects') ? [] : openProspects(db)),
]

/**
 * The id settles the order of packages created at the same moment, so the list does not jump
 * between two reads.
 */
const waitingPackages = (db: LocalDb): RunningItem[] =>
  db
    .select<Pick<Row<'kos_packages'>, 'id' | 'number' | 'recipient_name' | 'status'>>(
      `SELECT p.id, p.number, p.recipient_name, p.status FROM kos_packages p
       WHERE ${IS_WAITING} ORDER BY p.created_at, p.id`,
    )
    .map(({ id, number, recipient_name, status }) => ({
      id,
      kind: 'package',
      title: `Paket ${number}${recipient_name ? ` untuk ${recipient_name}` : ''}`,
      status: status === 'TERKUNCI' ? 'terkunci, belum diambil' : 'belum diambil',
      path: `/paket/${id}`,
    }))

/** Without several buildings only the main one is shown. */
function leasesElsewhere(db: LocalDb): RunningItem[] {
  // The first location listed counts as the main one, so the order of listActiveLocations decides
  // whose leases are left out.
  const [main, ...others] = listActiveLocations(db)
  if (!main || others.length === 0) return []
  return db
    .select<{ id: string; code: string; building: string }>(
      `SELECT l.id, u.code, b.name AS building FROM kos_leases l
       JOIN kos_units u ON u.id = l.unit_id JOIN locations b ON b.id = u.location_id
       WHERE l.status IN ('DIPESAN', 'AKTIF', 'AKAN_KELUAR') AND l.deleted_at IS NULL
         AND u.location_id <> ? ORDER BY b.name, u.code, l.id`,
      [main.id],
    )
    .map(({ id, code, building }) => ({
      id,
      kind: 'lease',
      title: `Kontrak kamar ${code} (${building})`,
      status: 'gedung lain, masih berjalan',
      path: `/kontrak/${id}`,
    }))
}

function openProspects(db: LocalDb): RunningItem[] {
  // A count without GROUP BY gives one row even for an empty table, hence the "!".
  const { open } = db.selectOne<{ open: number }>(
    `SELECT count(*) AS open FROM kos_prospects
     WHERE status IN ('BARU', 'SURVEI', 'DIPESAN') AND deleted_at IS NULL`,
  )!
  // Without this an entry "0 masih berjalan" would stand in the list.
  if (open === 0) return []
  const status = `${open} masih berjalan`
  return [{ id: '', kind: 'prospects', title: 'Calon penghuni', status, path: '/calon' }]
}

export function runningItems(store: StoreService): RunningItem[] {
  store.requirePermission('settings.manage')
  return hiddenFeatureLeftovers(store.db)
}
