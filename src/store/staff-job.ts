import type { PermissionKey, SystemRole } from '../catalog/access-catalog'
import type { LocalDb } from '../db/local-db'
import { isObject, type JsonObject } from '../values/json'
import { readSettingObject } from './settings'

export type StaffJob = 'PENJAGA' | 'SATPAM' | 'TEKNISI'

export const isStaffJob = (value: unknown): value is StaffJob =>
  value === 'PENJAGA' || value === 'SATPAM' || value === 'TEKNISI'

/** Job and rights by user id, as stored. */
export function staffJobMap(db: LocalDb): JsonObject {
  const { staff } = readSettingObject(db, 'kos_comfort')
  return isObject(staff) ? staff : {}
}

export const staffEntry = (staff: JsonObject, userId: string): JsonObject => {
  const entry = staff[userId]
  return isObject(entry) ? entry : {}
}

export type StaffMember = { userId: string; systemRole: SystemRole | null }

/** Only who has the role of staff has a job. */
export const staffJobOf = (
  db: LocalDb,
  { userId, systemRole }: StaffMember,
  staff?: JsonObject,
): StaffJob | undefined => {
  if (systemRole !== 'PETUGAS') return undefined
  const { job } = staffEntry(staff ?? staffJobMap(db), userId)
  return isStaffJob(job) ? job : 'PENJAGA'
}

/**
 * A caretaker takes the tenants' cash, also where the role says nothing of it; in a house that works
 * with shifts, they open their own for that.
 */
export function jobBringsRight(db: LocalDb, member: StaffMember, key: PermissionKey) {
  if (member.systemRole !== 'PETUGAS') return false
  const isBrought =
    key === 'sales.checkout' ||
    (key === 'shift.manage' && readSettingObject(db, 'kos').autoCash === false)
  return isBrought && staffJobOf(db, member) === 'PENJAGA'
}
