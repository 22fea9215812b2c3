/*
 * Collects the work that is still open in features which the mode of the house has switched off.
 * hiddenFeatureLeftovers asks for five features in turn and runs the matching query only where the
 * feature is off, so a house with all five on gets an empty list. Every query maps its rows to the
 * same shape, with a title, a status and a path ready to show. runningItems gives that list to
 * those who may manage settings, while kosModeChoices uses just its length.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { checksDue } from '../facilities/checks-due'
import { IS_WAITING } from '../parcels/parcel-records'
import { kosFeatureOn, listActiveLocations } from '../settings/kos-settings'
import { OPEN } from '../tenancies/lease-statuses'
import { isOpenTicket } from '../tickets/ticket-records'

/** Work that is still open in a feature which the mode of the house hides. */
export interface RunningItem {
  /** "" where one entry stands for all. */
  id: string
  kind: 'package' | 'ticket' | 'facility' | 'lease' | 'prospects'
  title: string
  status: string
  path: string
}

/**
 * The groups keep this order in the result; sorting happens inside each group only.
 */
export const hiddenFeatureLeftovers = (db: LocalDb): RunningItem[] => [
  ...(kosFeatureOn(db, 'packages') ? [] : waitingPackages(db)),
  ...(kosFeatureOn(db, 'staffRoles') ? [] : assignedTickets(db)),
  ...(kosFeatureOn(db, 'facilitiesFull') ? [] : facilityWork(db)),
  ...(kosFeatureOn(db, 'multiBuilding') ? [] : leasesElsewhere(db)),
  ...(kosFeatureOn(db, 'prospects') ? [] : openProspects(db)),
]

/**
 * A package without a recipient gets the short title, "Paket" and its number. The locked status is
 * told apart because it still counts as not collected.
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

/**
 * An open ticket counts only once a staff member or a vendor is assigned to it; one with neither
 * is not listed.
 */
const assignedTickets = (db: LocalDb): RunningItem[] =>
  db
    .select<Pick<Row<'kos_tickets'>, 'id' | 'number'>>(
      `SELECT t.id, t.number FROM kos_tickets t
       WHERE ${isOpenTicket} AND (t.assignee_user_id IS NOT NULL OR t.vendor_id IS NOT NULL)
         AND t.deleted_at IS NULL ORDER BY t.created_at, t.id`,
    )
    .map(({ id, number }) => ({
      id,
      kind: 'ticket',
      title: `Gangguan ${number} sudah ditugaskan`,
      status: 'belum selesai',
      path: `/gangguan/${id}`,
    }))

/** Each facility once: a check comes before the gas that its rooms share. */
function facilityWork(db: LocalDb): RunningItem[] {
  const work = [
    ...checksDue(db).map(({ facility: { id, name }, task, missed }) => ({
      id,
      title: `Cek ${name}: ${task.title}`,
      status: missed > 0 ? 'terlewat' : 'hari ini',
    })),
    ...gasInDrafts(db).map(({ id, name }) => ({
      id,
      title: `Patungan ${name ?? 'Gas'}`,
      status: 'sudah masuk draf tagihan',
    })),
  ]
  // Keeps the first entry of each id. With ids A, A, B the second A sits at index 1 but is first
  // found at 0, so it is dropped. Several due checks of one facility therefore shrink to one entry
  // too.
  return work
    .filter(({ id }, index) => work.findIndex((other) => other.id === id) === index)
    .map((item) => ({ ...item, kind: 'facility', path: `/fasilitas/${item.id}` }))
}

/**
 * Several draft lines can point at the same facility, hence DISTINCT. The LEFT JOIN keeps a line
 * whose facility row is not found: its name is null and the title becomes "Patungan Gas".
 */
const gasInDrafts = (db: LocalDb) =>
  db.select<{ id: string; name: string | null }>(
    `SELECT DISTINCT l.ref_id AS id, f.name
     FROM bill_invoices i CROSS JOIN bill_invoice_lines l ON l.invoice_id = i.id
     LEFT JOIN kos_facilities f ON f.id = l.ref_id
     WHERE i.app = 'KOS' AND i.status = 'DRAFT' AND i.deleted_at IS NULL
       AND l.code = 'GAS_SHARE' AND l.ref_id IS NOT NULL AND l.deleted_at IS NULL
     ORDER BY f.name, l.ref_id`,
  )

/** Without several buildings only the main one is shown. */
function leasesElsewhere(db: LocalDb): RunningItem[] {
  // The first active location counts as the main one, so the order of that list decides which
  // leases are "elsewhere". With one building or none the query is skipped.
  const [main, ...others] = listActiveLocations(db)
  if (!main || others.length === 0) return []
  return db
    .select<{ id: string; code: string; building: string }>(
      `SELECT l.id, u.code, b.name AS building FROM kos_leases l
       JOIN kos_units u ON u.id = l.unit_id JOIN locations b ON b.id = u.location_id
       WHERE l.status IN ${OPEN} AND l.deleted_at IS NULL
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
  // A count without GROUP BY gives one row even for an empty table, which is why the result can be
  // asserted as present.
  const { open } = db.selectOne<{ open: number }>(
    `SELECT count(*) AS open FROM kos_prospects
     WHERE status IN ('BARU', 'SURVEI', 'DIPESAN') AND deleted_at IS NULL`,
  )!
  if (open === 0) return []
  const status = `${open} masih berjalan`
  // One entry stands for all prospects: three open ones give "3 masih berjalan" and add 1, not 3,
  // to the length of the list.
  return [{ id: '', kind: 'prospects', title: 'Calon penghuni', status, path: '/calon' }]
}

export function runningItems(store: StoreService): RunningItem[] {
  store.requirePermission('settings.manage')
  return hiddenFeatureLeftovers(store.db)
}
