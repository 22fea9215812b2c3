import { kosRoleLabel } from '../../admin/staff/role-names'
import type { OwnHome } from '../../store/staff-job'
import type { StoreService } from '../../store/store-service'
import { kosDisplayName } from '../settings/kos-display-name'
import { jobRights, staffJob, staffJobLabel } from '../staff-jobs/staff-jobs'

/** undefined: the home of the whole house. */
export const ownHomeOf = (store: StoreService) => jobRights(store)?.ownHome ?? undefined

/** What stands round every part of the home. */
export interface KosHomeFrame {
  /** "Kos Melati", or with several buildings "Kos Melati · Cimahi". */
  houseName: string
  greeting: string
  ownHome: OwnHome | undefined
  /** Somebody can move in, and this person may record it. */
  canAddTenant: boolean
}

export function kosHomeFrame(store: StoreService): KosHomeFrame {
  const { db, session } = store
  const job = staffJob(store)
  const role = job ? staffJobLabel(job) : kosRoleLabel(session.systemRole, session.roleName)
  const ownHome = ownHomeOf(store)
  return {
    houseName: kosDisplayName(db),
    greeting: `Halo, ${session.name} · ${role}`,
    ownHome,
    canAddTenant: !ownHome && store.hasPermission('services.manage') && hasRooms(store),
  }
}

const hasRooms = ({ db }: StoreService) =>
  db.selectOne('SELECT 1 FROM kos_units WHERE deleted_at IS NULL LIMIT 1') !== undefined
