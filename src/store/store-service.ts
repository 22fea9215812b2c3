import type { PermissionKey, SystemRole } from '../catalog/access-catalog'
import type { LocalDb } from '../db/local-db'
import type { Phone } from '../platform/phone'
import { AppError } from '../values/app-error'
import type { ApiClient } from './api-client'
import { type UserSession, userLocationScope } from './session'
import { jobBringsRight } from './staff-job'

/** What belongs to one open database, whoever is signed in. */
export interface OpenStore {
  db: LocalDb
  phone: Phone
  cloud: ApiClient
}

/** What every business operation starts from: the database, the phone and who is asking. */
export class StoreService {
  readonly db: LocalDb
  readonly phone: Phone
  readonly cloud: ApiClient
  readonly session: UserSession

  constructor({ db, phone, cloud }: OpenStore, session: UserSession) {
    this.db = db
    this.phone = phone
    this.cloud = cloud
    this.session = session
  }

  hasPermission(key: PermissionKey) {
    return this.roleAllows(key) || jobBringsRight(this.db, this.session, key)
  }

  /** Without what a job brings: who takes the tenants' cash doesn't spend it for that. */
  roleAllows(key: PermissionKey) {
    return this.session.permissions.has(key)
  }

  requirePermission(key: PermissionKey) {
    if (!this.hasPermission(key)) throw forbidden()
  }

  requireRoleAllows(key: PermissionKey) {
    if (!this.roleAllows(key)) throw forbidden()
  }
}

const forbidden = () => new AppError('FORBIDDEN', 'Anda tidak memiliki akses untuk tindakan ini')

/** What the signed-in person may reach. */
export interface UserAccessScope {
  systemRole: SystemRole | null
  permissions: ReadonlySet<string>
  /** undefined: every location. */
  locationIds: string[] | undefined
}

export const userAccessScope = ({ db, session }: StoreService): UserAccessScope => ({
  systemRole: ownSystemRole(db, session.userId),
  permissions: session.permissions,
  locationIds: userLocationScope(db, session.userId),
})

/** The role of the person, not the one that applies at the current location. */
export const ownSystemRole = (db: LocalDb, userId: string) =>
  db.selectOne<{ system_role: SystemRole | null }>(
    'SELECT r.system_role FROM users u JOIN roles r ON r.id = u.role_id WHERE u.id = ?',
    [userId],
  )?.system_role ?? null
