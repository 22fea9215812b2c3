/*
 * Decides whether a person may work with a document, judged by the location it names. The stored
 * scope is first reduced to undefined when it leaves no undeleted location out, and the yes-or-no
 * check and the throwing one both build on that. A null location is looked up as the default one.
 */
import type { LocalDb } from '../db/local-db'
import { findRow } from '../db/rows'
import { AppError } from '../values/app-error'
import { userLocationScope } from './session'

export const defaultLocationId = (db: LocalDb) =>
  db.selectOne<{ id: string }>(
    'SELECT id FROM locations WHERE is_default = 1 ORDER BY created_at, id LIMIT 1',
  )?.id

/** undefined: every location. Who may work at each of them counts as unlimited. */
export function allowedLocationIds(db: LocalDb, userId: string): string[] | undefined {
  const scope = userLocationScope(db, userId)
  if (!scope) return undefined
  const all = db.select<{ id: string }>('SELECT id FROM locations WHERE deleted_at IS NULL')
  // A scope of a and b gives undefined while only those two exist; once c is added, the same
  // person is limited again.
  return all.every(({ id }) => scope.includes(id)) ? undefined : scope
}

/** A document without a location belongs to the main one. */
export function canAccessOutlet(db: LocalDb, userId: string, locationId: string | null) {
  const allowed = allowedLocationIds(db, userId)
  return !allowed || allowed.includes(locationId ?? defaultLocationId(db) ?? '')
}

export function requireOutletAccess(db: LocalDb, userId: string, locationId: string | null) {
  if (canAccessOutlet(db, userId, locationId)) return
  const name = findRow(db, 'locations', locationId ?? defaultLocationId(db))?.name || 'lain'
  throw new AppError('OTHER_OUTLET', `Dokumen ini milik outlet ${name} — di luar akses Anda`)
}
