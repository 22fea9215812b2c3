/*
 * Reads roles from the database and saves them, with the checks on who may change what. Rows
 * become Role objects in readRole, which serves the lists and the guards alike. A save first
 * checks the permission and the keys, then adds or changes the role inside one transaction, so the
 * role, its touched holders and the audit entry are stored together or not at all. The guards
 * compare rights with those of the signed-in person.
 */
import {
  accessCatalog,
  catalogRoles,
  isSystemRole,
  type SystemRole,
} from '../../catalog/access-catalog'
import { laterThan } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { permissionsOf } from '../../store/session'
import { type StoreService, type UserAccessScope, userAccessScope } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { readJson } from '../../values/json'
import { effectivePosition, rolePositions, uniqueRoleName } from './role-names'

export interface RoleRights {
  /**
   * null for a role made in the store, and for a stored code that isSystemRole doesn't accept.
   */
  systemRole: SystemRole | null
  /** The rights that this version knows, in the order of the catalogue. */
  permissions: string[]
}

export interface Role extends RoleRights {
  id: string
  name: string
  position: string
}

/**
 * Walks the catalogue instead of the stored list, which sorts the rights and drops unknown keys:
 * with a catalogue of a, b, c, a stored c, x, a reads as a, c.
 */
function readRole(row: Row<'roles'>): Role {
  const held = new Set(permissionsOf(row))
  return {
    id: row.id,
    name: row.name,
    systemRole: isSystemRole(row.system_role) ? row.system_role : null,
    position: effectivePosition(row),
    permissions: accessCatalog.allPermissions.filter((key) => held.has(key)),
  }
}

/** In the order in which they were made; a new store's all at once, as the catalogue has them. */
export function listRoles(db: LocalDb): Role[] {
  // A role without a catalogue code gets -1, so at equal creation times it comes before the
  // built-in ones; two such roles tie and keep their id order.
  const place = ({ system_role }: Row<'roles'>) =>
    catalogRoles.findIndex(({ code }) => code === system_role)
  return db
    .select<Row<'roles'>>('SELECT * FROM roles WHERE deleted_at IS NULL ORDER BY id')
    .sort((a, b) => a.created_at.localeCompare(b.created_at) || place(a) - place(b))
    .map(readRole)
}

/** Also finds a deleted role: people may still have it. */
export function findRole(db: LocalDb, id: string): Role | undefined {
  const row = findRow(db, 'roles', id)
  return row && readRole(row)
}

export const requireRole = (db: LocalDb, id: string) => readRole(requireRoleRow(db, id))

const requireRoleRow = (db: LocalDb, id: string) => requireRow(db, 'roles', id, 'Role')

export interface RoleInput {
  /** undefined: a new role. */
  id?: string | undefined
  position: string
  permissions: string[]
}

export function saveRole(store: StoreService, { id, position, permissions: chosen }: RoleInput) {
  store.requirePermission('users.manage')
  // Refuses the whole save, because the filter below would drop an unknown key without a word.
  if (chosen.some((key) => !accessCatalog.allPermissions.includes(key))) {
    throw new AppError('VALIDATION', 'Hak akses tidak dikenal')
  }
  // Puts the rights in catalogue order and removes duplicates, so the same choice gives the same
  // JSON however it was ticked.
  const permissions = accessCatalog.allPermissions.filter((key) => chosen.includes(key))
  store.db.transaction(() => {
    if (id === undefined) addRole(store, position, permissions)
    else changeRole(store, id, position, permissions)
  })
}

function addRole(store: StoreService, position: string, permissions: string[]) {
  requirePosition(position)
  requireGrantable(store, permissions)
  const row = newRow()
  const name = uniqueRoleName(position, namesOfOthers(store.db))
  const permissions_json = JSON.stringify(permissions)
  insertRow(store.db, 'roles', { ...row, name, position, permissions_json })
  writeAudit(store, 'CREATE', 'roles', row.id, { name, position, permissions })
}

function changeRole(store: StoreService, id: string, chosen: string, permissions: string[]) {
  const { db } = store
  const row = requireRoleRow(db, id)
  // Comes before the other checks, since the owner would pass requireGrantable and could otherwise
  // change this row.
  if (row.system_role === 'OWNER') {
    throw new AppError('INVALID', 'Role Pemilik selalu memiliki semua akses')
  }
  requirePosition(chosen)
  const present = readRole(row)
  // With the present role passed along, both the rights it has now and the new ones must lie
  // within the person's own.
  requireGrantable(store, permissions, present)
  // A built-in role keeps its position whatever was chosen, so isMoved is false and its name stays
  // too.
  const position = present.systemRole ? present.position : chosen
  const isMoved = position !== present.position
  // The role's own name is left out of the comparison. A role that isn't moved keeps its name,
  // number included, even if a lower number has become free.
  const name = isMoved ? uniqueRoleName(position, namesOfOthers(db, id)) : row.name
  const permissions_json = JSON.stringify(permissions)
  // A falsy result ends the save here: no holder is touched and no audit entry is written.
  if (!changeRow(db, 'roles', row, { name, position, permissions_json })) return
  if (isMoved) touchHolders(db, id)
  // row was read before the change, so the rights under before and the first name in the note are
  // the old ones.
  writeAudit(store, 'UPDATE', 'roles', id, permissions, {
    before: readJson(row.permissions_json, 'roles.permissions_json'),
    note: isMoved ? `${row.name} → ${name}` : null,
  })
}

function requirePosition(code: string) {
  if (!rolePositions.some((position) => position.code === code)) {
    throw new AppError('INVALID', 'Pilih jabatan dari daftar')
  }
}

function requireGrantable(store: StoreService, permissions: string[], present?: RoleRights) {
  const refusal = roleChangeBlocker(userAccessScope(store), permissions, present)
  if (refusal) throw new AppError('FORBIDDEN', refusal)
}

/**
 * Deleted roles aren't in listRoles, so their names can be used again. Without an id nobody is
 * left out, as for a new role.
 */
const namesOfOthers = (db: LocalDb, id?: string) =>
  listRoles(db)
    .filter((role) => role.id !== id)
    .map(({ name }) => name)

/** Why the signed-in person may not give a role these rights, if so. */
export function roleChangeBlocker(
  scope: UserAccessScope,
  permissions: string[],
  present?: RoleRights,
): string | undefined {
  if (scope.systemRole === 'OWNER') return undefined
  // Checked before the new rights, so that nobody can strip a role that stands above their own,
  // not even with an empty list.
  if (present && exceeds(scope, present.permissions)) {
    return 'Anda tidak bisa mengubah peran yang haknya lebih tinggi dari Anda'
  }
  if (exceeds(scope, permissions)) return 'Anda hanya bisa memberi hak yang Anda miliki sendiri'
  return undefined
}

/**
 * One right that the person lacks is enough; an empty list never exceeds.
 */
export const exceeds = (scope: UserAccessScope, permissions: string[]) =>
  permissions.some((key) => !scope.permissions.has(key))

/** The owner's account shows the position of each person, and hears only of changed people. */
function touchHolders(db: LocalDb, roleId: string) {
  // The second condition finds people who hold the role at some location only. It searches the
  // JSON text for the id with its quotes, so that a1 isn't found inside "a12".
  const holders = `deleted_at IS NULL
    AND (role_id = ? OR instr(coalesce(location_roles_json, ''), ?) > 0)`
  const found = [roleId, JSON.stringify(roleId)]
  // An aggregate returns one row even when nobody holds the role; at is null then, and the update
  // below matches no one.
  const { at } = db.selectOne<{ at: string | null }>(
    `SELECT max(updated_at) AS at FROM users WHERE ${holders}`,
    found,
  )!
  // Starts from the newest time among the holders, so the new one is later than each of theirs,
  // even if a device with a fast clock wrote it.
  db.execute(`UPDATE users SET updated_at = ?, version = version + 1 WHERE ${holders}`, [
    laterThan(at ?? ''),
    ...found,
  ])
}
