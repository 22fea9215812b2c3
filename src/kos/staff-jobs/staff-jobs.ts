/*
 * Decides what staff may do from their job and the switches stored for them, which setStaffRights
 * writes and staffJobMap reads back. For the gate and for stickers a stored boolean wins over the
 * job. For parcels it is the other way round: permission and job are asked first, and the switch
 * can only take the right away.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import {
  isStaffJob,
  jobRightsOf,
  type StaffJob,
  type StaffMember,
  staffEntry,
  staffJobMap,
  staffJobOf,
} from '../../store/staff-job'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { JsonObject } from '../../values/json'
import { updateComfortSettings } from '../settings/comfort-settings'

export const staffJobList = moduleCatalog.kos.staffJobs

export const staffJob = ({ db, session }: StoreService) => staffJobOf(db, session)
export const jobRights = ({ db, session }: StoreService) => jobRightsOf(db, session)

/** May take parcels from couriers and hand them out. */
export function mayReceivePackages(store: StoreService) {
  // Without a job `?.parcels` is undefined and not false, so nothing is taken away here and the
  // switch decides.
  if (!store.hasPermission('services.operate') || jobRights(store)?.parcels === false) return false
  return mayTakeParcels(staffJobMap(store.db), store.session.userId)
}

/** As it was switched, whatever the job. */
export const mayTakeParcels = (staff: JsonObject, userId: string) =>
  staffEntry(staff, userId).packages !== false

/** "Teknisi" */
export const staffJobLabel = (job: StaffJob | undefined) =>
  staffJobList.find(({ code }) => code === job)?.label ?? 'Petugas'

/** May work at the guard post. */
export function staffHasGateRight(db: LocalDb, member: StaffMember, staff = staffJobMap(db)) {
  const { gate } = staffEntry(staff, member.userId)
  // A value that isn't a boolean, such as the string 'false', counts as not set. The job then
  // decides, and who has no job rights passes, since undefined !== false.
  return typeof gate === 'boolean' ? gate : jobRightsOf(db, member, staff)?.gate !== false
}

/** May make and print stickers for vehicles without being a manager. */
export function staffHasGatePrintRight(db: LocalDb, member: StaffMember) {
  const staff = staffJobMap(db)
  const { gatePrint } = staffEntry(staff, member.userId)
  // A stored true lets even a SATPAM print, whose job alone would not.
  if (typeof gatePrint === 'boolean') return gatePrint
  return jobRightsOf(db, member, staff)?.gatePrint !== false
}

export interface StaffRights {
  job?: string
  packages?: boolean
  gate?: boolean
}

/** Keeps what is not given, and what the others have. */
export function setStaffRights(store: StoreService, userId: string, rights: StaffRights) {
  store.requirePermission('settings.manage')
  // A missing job passes, so that a switch can be changed alone.
  if (rights.job !== undefined && !isStaffJob(rights.job)) {
    throw new AppError('INVALID', 'Pilih jabatan')
  }
  store.db.transaction(() => {
    // The map is read inside the transaction and written back whole, so the entries of others must
    // be spread in first. Leave out a key that shouldn't change: one passed as undefined would
    // cover the stored value.
    const staff = staffJobMap(store.db)
    updateComfortSettings(store, {
      staff: { ...staff, [userId]: { ...staffEntry(staff, userId), ...rights } },
    })
  })
}
