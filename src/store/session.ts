import { accessCatalog, isSystemRole, type SystemRole } from '../catalog/access-catalog'
import type { LocalDb } from '../db/local-db'
import { findRow } from '../db/rows'
import type { Row } from '../db/schema/tables'
import { notFound } from '../values/app-error'
import { isText, readJson, readJsonList, readJsonObject } from '../values/json'
import { currentLocationId } from './locations'

/** Who is signed in, as of the sign-in: a changed role counts from the next one. */
export interface UserSession {
  userId: string
  name: string
  roleName: string
  systemRole: SystemRole | null
  permissions: ReadonlySet<string>
}

export function loadSession(db: LocalDb, userId: string): UserSession {
  const user = findRow(db, 'users', userId)
  if (!user) throw notFound('Pengguna')
  const role = findRow(db, 'roles', roleIdForCurrentLocation(db, user))
  return {
    userId: user.id,
    name: user.name,
    roleName: role?.name ?? '-',
    systemRole: isSystemRole(role?.system_role) ? role.system_role : null,
    permissions: new Set(role ? permissionsOf(role) : []),
  }
}

/** Neither switched off nor deleted. */
export const maySignIn = (db: LocalDb, userId: string) =>
  db.selectOne('SELECT 1 FROM users WHERE id = ? AND active = 1 AND deleted_at IS NULL', [
    userId,
  ]) !== undefined

/** The owner holds every right, also one that a later version adds. */
export const permissionsOf = (role: Pick<Row<'roles'>, 'system_role' | 'permissions_json'>) =>
  role.system_role === 'OWNER'
    ? accessCatalog.allPermissions
    : readJsonList(role.permissions_json, 'roles.permissions_json').filter(isText)

/** A person may have another role at some locations; an owner is owner everywhere. */
export function roleIdForCurrentLocation(
  db: LocalDb,
  { role_id, location_roles_json }: Pick<Row<'users'>, 'role_id' | 'location_roles_json'>,
): string {
  const there = readLocationRoles(location_roles_json)[currentLocationId(db) ?? '']
  if (!there) return role_id
  const found = db.select<{ id: string; system_role: string | null }>(
    'SELECT id, system_role FROM roles WHERE id = ? OR (id = ? AND deleted_at IS NULL)',
    [role_id, there],
  )
  const isOwner = found.some(({ id, system_role }) => id === role_id && system_role === 'OWNER')
  return !isOwner && found.some(({ id }) => id === there) ? there : role_id
}

/** By location, the role that a person has there in place of their own. */
export const readLocationRoles = (json: string | null): Record<string, string> =>
  Object.fromEntries(
    Object.entries(readJsonObject(json, 'users.location_roles_json')).filter(
      (entry): entry is [string, string] => isText(entry[1]),
    ),
  )

/** The locations a person may work at; nothing means all of them. */
export function userLocationScope(db: LocalDb, userId: string): string[] | undefined {
  const user = db.selectOne<PersonWithRole>(
    `SELECT u.location_ids_json, r.system_role
     FROM users u LEFT JOIN roles r ON r.id = u.role_id WHERE u.id = ?`,
    [userId],
  )
  return user && locationScopeOf(user)
}

type PersonWithRole = Pick<Row<'users'>, 'location_ids_json'> & { system_role: string | null }

/** The same for a row that was read with its role. */
export const locationScopeOf = ({ system_role, location_ids_json }: PersonWithRole) =>
  system_role === 'OWNER' ? undefined : readLocationIds(location_ids_json)

export function readLocationIds(json: string | null): string[] | undefined {
  const value = readJson(json, 'users.location_ids_json')
  const ids = Array.isArray(value) ? value.filter(isText) : []
  return ids.length > 0 ? ids : undefined
}
