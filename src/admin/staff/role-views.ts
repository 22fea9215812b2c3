/*
 * Prepares the roles for a list and for the form that edits one. Both need the users.manage
 * permission. The form also depends on who is reading: an owner may give every right, anybody else
 * only those they hold.
 */
import { accessCatalog, type PermissionKey } from '../../catalog/access-catalog'
import { asOptions } from '../../catalog/module-catalog'
import { type StoreService, userAccessScope } from '../../store/store-service'
import { kosRoleLabel, positionLabel, rolePositions } from './role-names'
import { listRoles, requireRole, roleChangeBlocker } from './roles'

export function roleList(store: StoreService) {
  store.requirePermission('users.manage')
  // The owner's role gets a fixed summary instead of a count; the position is named only for roles
  // that aren't built in.
  return listRoles(store.db).map(({ id, name, systemRole, position, permissions }) => ({
    id,
    name,
    label: kosRoleLabel(systemRole, name),
    isBuiltIn: systemRole !== null,
    isOwner: systemRole === 'OWNER',
    summary:
      systemRole === 'OWNER'
        ? 'Semua hak, semua outlet'
        : `${permissions.length} hak${systemRole ? '' : ` · jabatan ${positionLabel(position)}`}`,
  }))
}

/** What the form of a role starts from; without an id, that of a new one. */
export function roleForm(store: StoreService, id?: string) {
  store.requirePermission('users.manage')
  // Only a missing id means a new role, which starts without a position or rights.
  const role = id === undefined ? undefined : requireRole(store.db, id)
  const scope = userAccessScope(store)
  const isOwner = scope.systemRole === 'OWNER'
  // Every right is listed, and mayGive marks those the reader can hand out. For anyone but an
  // owner the note gives the reason why this role can't be changed, if there is one, and otherwise
  // the general limit.
  return {
    title: role ? `Ubah ${role.name}` : 'Peran baru',
    position: role?.position ?? '',
    positions: asOptions(rolePositions),
    hasFixedPosition: Boolean(role?.systemRole),
    permissions: role?.permissions ?? [],
    choices: accessCatalog.allPermissions.map((key) => ({
      key,
      label: accessCatalog.permissions[key as PermissionKey],
      mayGive: isOwner || scope.permissions.has(key),
    })),
    note: isOwner
      ? undefined
      : (roleChangeBlocker(scope, [], role) ??
        'Anda hanya bisa memberi hak yang Anda miliki sendiri.'),
  }
}

/**
 * Derived from the function, so the type follows each change to what the form returns.
 */
export type RoleForm = ReturnType<typeof roleForm>
