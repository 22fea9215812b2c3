import type { LocalDb } from '../db/local-db'
import { findRow, requireRow } from '../db/rows'
import type { Row } from '../db/schema/tables'
import { AppError } from '../values/app-error'
import { isText } from '../values/json'
import { readSettingObject } from './settings'
import { loadSyncSettings } from './sync-settings'

/** A location as pickers, lists and headers show it. */
export interface LocationSummary {
  id: string
  name: string
  code: string | null
  address: string | null
  active: boolean
  isDefault: boolean
  /** "Cimahi (CMH)" */
  title: string
}

export const locationTitle = ({ name, code }: Pick<Row<'locations'>, 'name' | 'code'>) =>
  code ? `${name} (${code})` : name

const summary = (row: Row<'locations'>): LocationSummary => ({
  id: row.id,
  name: row.name,
  code: row.code,
  address: row.address,
  active: row.active === 1,
  isDefault: row.is_default === 1,
  title: locationTitle(row),
})

/** The main location first, then the active ones, by name. */
export function listLocations(
  db: LocalDb,
  { activeOnly = false, storesOnly = false } = {},
): LocationSummary[] {
  return db
    .select<Row<'locations'>>(
      `SELECT * FROM locations WHERE deleted_at IS NULL
        ${activeOnly ? 'AND active = 1' : ''} ${storesOnly ? "AND type = 'STORE'" : ''}`,
    )
    .map(summary)
    .sort(
      (a, b) =>
        Number(b.isDefault) - Number(a.isDefault) ||
        Number(b.active) - Number(a.active) ||
        a.name.toLowerCase().localeCompare(b.name.toLowerCase()),
    )
}

/** Also finds a deleted location: older rows still name it. */
export function locationSummaryById(db: LocalDb, id: string) {
  const row = findRow(db, 'locations', id)
  return row && summary(row)
}

/** For a change of the location: a deleted one is not found. */
export const requireLocation = (db: LocalDb, id: string) =>
  requireRow(db, 'locations', id, 'Lokasi')

export const countActiveStores = (db: LocalDb) =>
  db.selectOne<{ n: number }>(
    "SELECT COUNT(*) AS n FROM locations WHERE deleted_at IS NULL AND active = 1 AND type = 'STORE'",
  )?.n ?? 0

function chosenOrSyncedLocationId(db: LocalDb) {
  const sync = loadSyncSettings(db)
  const id = sync.enabled ? sync.locationId : readSettingObject(db, 'device.location').locationId
  return isText(id)
    ? db.selectOne<{ id: string }>('SELECT id FROM locations WHERE id = ?', [id])?.id
    : undefined
}

/** Where this phone works; nothing before there is any location. */
export function currentLocationId(db: LocalDb): string | undefined {
  return (
    chosenOrSyncedLocationId(db) ??
    db.selectOne<{ id: string }>(
      'SELECT id FROM locations WHERE deleted_at IS NULL ORDER BY is_default DESC, created_at, id LIMIT 1',
    )?.id
  )
}

export function resolveCurrentLocationId(db: LocalDb): string {
  const id = currentLocationId(db)
  if (!id) throw new AppError('SETUP_REQUIRED', 'Lokasi toko belum diatur')
  return id
}

export function currentLocationSummary(db: LocalDb) {
  const id = currentLocationId(db)
  return id === undefined ? undefined : locationSummaryById(db, id)
}

/** The only active store, or with several the one this phone works in. */
export function singleOrCurrentLocationId(db: LocalDb) {
  const stores = listLocations(db, { activeOnly: true, storesOnly: true })
  if (stores.length === 1) return stores[0]?.id
  const current = currentLocationId(db)
  return stores.find(({ id }) => id === current)?.id
}
