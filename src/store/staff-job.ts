import type { PermissionKey, SystemRole } from '../catalog/access-catalog'
import type { moduleCatalog } from '../catalog/module-catalog'
import type { LocalDb } from '../db/local-db'
import { isObject, type JsonObject } from '../values/json'
import { readSettingObject } from './settings'

export type StaffJob = (typeof moduleCatalog.kos.staffJobs)[number]['code']

export type OwnHome = 'SATPAM' | 'TEKNISI'

/**
 * What a job lets people do whose role lets them work in the house. Who has no job goes by their role
 * alone, and has none of what only a job brings.
 */
interface JobRights {
  /** Their own work at the home, and a short menu beside it; null: the home of the whole house. */
  ownHome: OwnHome | null
  /** Today's tasks and a large button for the guard post at the home. Only a job brings it. */
  houseTasks: boolean
  /** Takes the tenants' cash, also where the role says nothing of it. Only a job brings it. */
  tenantCash: boolean
  /** Keeps the cash that couriers get and tenants pay back. */
  parcelCash: boolean
  /** Takes parcels from couriers and hands them out. */
  parcels: boolean
  /** Sees who can be told of a parcel, and tells them by chat. */
  parcelNotices: boolean
  /** Works at the guard post; can be switched for each person. */
  gate: boolean
  /** Prints stickers for vehicles; can be switched for each person. */
  gatePrint: boolean
  /** Records guardians and sees their numbers. Only a job brings it. */
  guardians: boolean
  /** Sees the tenants' own web pages, with the codes of their parcels. */
  tenantLinks: boolean
}

const jobs: Record<StaffJob, JobRights> = {
  PENJAGA: {
    ownHome: null,
    houseTasks: true,
    tenantCash: true,
    parcelCash: true,
    parcels: true,
    parcelNotices: true,
    gate: true,
    gatePrint: true,
    guardians: true,
    tenantLinks: true,
  },
  SATPAM: {
    ownHome: 'SATPAM',
    houseTasks: false,
    tenantCash: false,
    parcelCash: false,
    parcels: true,
    parcelNotices: false,
    gate: true,
    gatePrint: false,
    guardians: false,
    tenantLinks: false,
  },
  TEKNISI: {
    ownHome: 'TEKNISI',
    houseTasks: false,
    tenantCash: false,
    parcelCash: true,
    parcels: false,
    parcelNotices: true,
    gate: false,
    gatePrint: false,
    guardians: false,
    tenantLinks: false,
  },
}

export const isStaffJob = (value: unknown): value is StaffJob =>
  typeof value === 'string' && Object.hasOwn(jobs, value)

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

/** undefined: who has no job. */
export const jobRightsOf = (
  db: LocalDb,
  member: StaffMember,
  staff?: JsonObject,
): JobRights | undefined => {
  const job = staffJobOf(db, member, staff)
  return job && jobs[job]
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
  return isBrought && jobRightsOf(db, member)?.tenantCash === true
}
