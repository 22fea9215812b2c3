/*
 * Builds the overview of locations for one screen. One query reads the rows that aren't deleted,
 * with their managers' names, and they are then split into current and archived ones. The places
 * to move to come from a separate list of active stores. Whoever lacks the right to manage
 * locations still gets the list, but no move choices.
 */
import type { Row } from '../../db/schema/tables'
import { canEditDirectoryProfile } from '../../directory/listing/edit-rights'
import { directoryListingStatus } from '../../directory/listing/listing-status'
import { businessToday } from '../../store/business-zone'
import { currentLocationSummary, listLocations, locationTitle } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { type Day, dayTimeText } from '../../values/days'

/**
 * `manager_name` is null when nobody is in charge or the id matches no user.
 */
type LocationRow = Row<'locations'> & { manager_name: string | null }

/** Every location and warehouse at a glance, and where this phone works. */
export function locationList(store: StoreService) {
  const { db } = store
  const here = currentLocationSummary(db)
  const syncOn = loadSyncSettings(db).enabled
  const canManage = store.hasPermission('branches.manage')
  const today = businessToday(db)
  const stores = listLocations(db, { activeOnly: true, storesOnly: true })
  // The left join keeps locations without a manager. The id comes last in the order so that equal
  // names don't swap places between reads.
  const rows = db.select<LocationRow>(
    `SELECT l.*, u.name AS manager_name FROM locations l
     LEFT JOIN users u ON u.id = l.manager_user_id
     WHERE l.deleted_at IS NULL
     ORDER BY l.is_default = 1 DESC, l.active = 1 DESC, l.name, l.id`,
  )
  // Moving needs sync, the right to manage and at least two active stores. Missing codes are
  // reported from two locations on, where warehouses and archived ones count too.
  return {
    canManage,
    here: here?.title ?? '-',
    syncOn,
    /** Where this phone may be moved to. */
    moveChoices:
      syncOn && canManage && stores.length >= 2
        ? stores.map(({ id, title }) => ({ id, title, isHere: id === here?.id }))
        : [],
    withoutCode:
      rows.length >= 2
        ? rows.filter(({ active, code }) => active === 1 && !code).map(({ name }) => name)
        : [],
    locations: rows
      .filter(({ archived_at }) => !archived_at)
      .map((row) => ({
        ...locationEntry(row),
        details: locationDetails(row, row.id === here?.id, today),
        /** How it shows on the public map: also for people who may change nothing else of it. */
        mayEditProfile: canEditDirectoryProfile(store, row.id),
      })),
    archived: rows.flatMap((row) =>
      row.archived_at ? [{ ...locationEntry(row), archivedAt: dayTimeText(row.archived_at) }] : [],
    ),
  }
}

export type LocationList = ReturnType<typeof locationList>

/**
 * `key` is the code where there is one; the id stands in for it otherwise.
 */
const locationEntry = (row: LocationRow) => ({
  id: row.id,
  key: row.code || row.id,
  title: locationTitle(row),
  isWarehouse: row.type === 'WAREHOUSE',
})

/**
 * Parts that don't apply are false, null or empty and are filtered out before joining, so no stray
 * separators appear. A warehouse skips the pickup and map parts: an active one without manager or
 * address reads just "Gudang".
 */
const locationDetails = (row: LocationRow, isHere: boolean, today: Day) =>
  [
    row.type === 'WAREHOUSE' && 'Gudang',
    row.is_default === 1 && 'Cabang utama',
    isHere && 'HP ini',
    row.active !== 1 && 'Nonaktif',
    row.type === 'STORE' &&
      (row.pickup_enabled ? 'Terima jemput dari web' : 'Tidak menerima jemput'),
    row.type === 'STORE' && directoryListingStatus(row, today),
    row.manager_user_id && `PJ: ${row.manager_name ?? '-'}`,
    row.address,
  ]
    .filter(Boolean)
    .join(' · ')
