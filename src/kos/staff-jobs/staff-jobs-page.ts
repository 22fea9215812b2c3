/*
 * Joins the active, undeleted users with their job and their switches, for whoever may manage
 * settings. The map of staff entries is read once and handed to each lookup, so all rows are
 * judged by the same state.
 */
import { kosRoleLabel } from '../../admin/staff/role-names'
import { jobRightsOf, type StaffMember, staffJobMap, staffJobOf } from '../../store/staff-job'
import type { StoreService } from '../../store/store-service'
import { mayTakeParcels, staffHasGateRight, staffJobList } from './staff-jobs'

export type StaffJobsPage = ReturnType<typeof staffJobsPage>

/** Everybody who works here, with what each does and may do. */
export function staffJobsPage(store: StoreService) {
  store.requirePermission('settings.manage')
  const { db } = store
  const staff = staffJobMap(db)
  return db
    .select<StaffMember & { name: string; roleName: string }>(
      `SELECT u.id AS userId, u.name, r.system_role AS systemRole, r.name AS roleName
       FROM users u JOIN roles r ON r.id = u.role_id
       WHERE u.active = 1 AND u.deleted_at IS NULL ORDER BY u.name, u.id`,
    )
    .map(({ name, roleName, ...member }) => {
      const job = staffJobOf(db, member, staff)
      // Stays undefined for somebody without a job: details then falls back to the role's label,
      // and there is no hint.
      const known = staffJobList.find(({ code }) => code === job)
      // packages is the stored switch and not the effective right: a TEKNISI without an entry gets
      // true here, plus the hint, while mayReceivePackages refuses them.
      return {
        id: member.userId,
        name,
        job,
        details: known?.subtitle ?? kosRoleLabel(member.systemRole, roleName),
        packages: mayTakeParcels(staff, member.userId),
        packagesHint:
          known && !jobRightsOf(db, member, staff)?.parcels
            ? `Tidak berlaku selama menjadi ${known.label.toLowerCase()}.`
            : undefined,
        gate: staffHasGateRight(db, member, staff),
      }
    })
}
