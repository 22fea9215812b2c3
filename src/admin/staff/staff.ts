/*
 * Lists the people whom the signed-in person may manage, as rows joined with their role.
 * `staffList` and `staffForm` both go through it, so its permission check and its filter by
 * location hold for them too.
 */
import type { SystemRole } from '../../catalog/access-catalog'
import type { Row } from '../../db/schema/tables'
import { locationScopeOf, userLocationScope } from '../../store/session'
import type { StoreService } from '../../store/store-service'
import { withinReach } from './staff-grants'

export interface StaffUserRow {
  id: string
  name: string
  username: string
  roleId: string
  /** null: the role never arrived on this phone. */
  roleName: string | null
  /**
   * null for a missing role, but also for a role without a system role; `roleName` tells the two
   * apart.
   */
  systemRole: SystemRole | null
  active: boolean
  lastLoginAt: string | null
  phone: string | null
  courier: boolean
  /** undefined: every location. */
  locationIds: string[] | undefined
}

/** The people within the reach of who asks, also those whose role was deleted. */
export function listStaffUsers(store: StoreService): StaffUserRow[] {
  store.requirePermission('users.manage')
  // undefined when the person who asks reaches every location, in which case nobody is filtered
  // out.
  const reach = userLocationScope(store.db, store.session.userId)
  // The reach is applied after the query, once the locations of each row have been read. The left
  // join keeps people whose role has no row.
  return store.db
    .select<Row<'users'> & { role_name: string | null; system_role: SystemRole | null }>(
      `SELECT u.*, r.name AS role_name, r.system_role FROM users u
       LEFT JOIN roles r ON r.id = u.role_id
       WHERE u.deleted_at IS NULL ORDER BY u.name COLLATE NOCASE, u.id`,
    )
    .map((row) => ({
      id: row.id,
      name: row.name,
      username: row.username,
      roleId: row.role_id,
      roleName: row.role_name,
      systemRole: row.system_role,
      active: row.active === 1,
      lastLoginAt: row.last_login_at,
      phone: row.phone,
      courier: row.courier === 1,
      locationIds: locationScopeOf(row),
    }))
    .filter(({ locationIds }) => withinReach(reach, locationIds))
}
