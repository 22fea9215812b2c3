import type { SystemRole } from '../../catalog/access-catalog'
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isObject, type JsonObject } from '../../values/json'
import { storedComfortSetting, updateComfortSettings } from '../settings/comfort-settings'

export type StaffJob = 'PENJAGA' | 'SATPAM' | 'TEKNISI'

export const staffJobList = moduleCatalog.kos.staffJobs

const isStaffJob = (value: unknown): value is StaffJob =>
  value === 'PENJAGA' || value === 'SATPAM' || value === 'TEKNISI'

/** Job and rights by user id, as stored. */
export function staffJobMap(db: LocalDb): JsonObject {
  const { staff } = storedComfortSetting(db)
  return isObject(staff) ? staff : {}
}

const entryOf = (staff: JsonObject, userId: string): JsonObject => {
  const entry = staff[userId]
  return isObject(entry) ? entry : {}
}

export type StaffMember = { userId: string; systemRole: SystemRole | null }

/** Only who has the role of staff has a job. */
export const staffJobOf = (
  db: LocalDb,
  { userId, systemRole }: StaffMember,
  staff = staffJobMap(db),
): StaffJob | undefined => {
  if (systemRole !== 'PETUGAS') return undefined
  const { job } = entryOf(staff, userId)
  return isStaffJob(job) ? job : 'PENJAGA'
}

export const staffJob = ({ db, session }: StoreService) => staffJobOf(db, session)
export const isGuardJob = (store: StoreService) => staffJob(store) === 'SATPAM'
export const isTechnicianJob = (store: StoreService) => staffJob(store) === 'TEKNISI'

/** May take parcels from couriers and hand them out. */
export function mayReceivePackages(store: StoreService) {
  if (!store.hasPermission('services.operate') || isTechnicianJob(store)) return false
  return mayTakeParcels(staffJobMap(store.db), store.session.userId)
}

/** As it was switched, whatever the job. */
export const mayTakeParcels = (staff: JsonObject, userId: string) =>
  entryOf(staff, userId).packages !== false

/** "Teknisi" */
export const staffJobLabel = (job: StaffJob) =>
  staffJobList.find(({ code }) => code === job)?.label ?? 'Petugas'

/** May work at the guard post. */
export function staffHasGateRight(db: LocalDb, member: StaffMember, staff = staffJobMap(db)) {
  const { gate } = entryOf(staff, member.userId)
  return typeof gate === 'boolean' ? gate : staffJobOf(db, member, staff) !== 'TEKNISI'
}

/** May make and print stickers for vehicles without being a manager. */
export function staffHasGatePrintRight(db: LocalDb, member: StaffMember) {
  const staff = staffJobMap(db)
  const { gatePrint } = entryOf(staff, member.userId)
  if (typeof gatePrint === 'boolean') return gatePrint
  const job = staffJobOf(db, member, staff)
  return job === undefined || job === 'PENJAGA'
}

export interface StaffRights {
  job?: string
  packages?: boolean
  gate?: boolean
}

/** Keeps what is not given, and what the others have. */
export function setStaffRights(store: StoreService, userId: string, rights: StaffRights) {
  store.requirePermission('settings.manage')
  if (rights.job !== undefined && !isStaffJob(rights.job)) {
    throw new AppError('INVALID', 'Pilih jabatan')
  }
  store.db.transaction(() => {
    const staff = staffJobMap(store.db)
    updateComfortSettings(store, {
      staff: { ...staff, [userId]: { ...entryOf(staff, userId), ...rights } },
    })
  })
}
