import { findRow } from '../../db/rows'
import { countActiveStores, listLocations } from '../../store/locations'
import { userLocationScope } from '../../store/session'
import { ownSystemRole, type StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'

/** Why the signed-in person may not change how that building shows on the map; undefined: they may. */
export function profileEditBlocker(store: StoreService, locationId: string): string | undefined {
  const { db, session } = store
  const scope = userLocationScope(db, session.userId)
  if (scope && !scope.includes(locationId)) return 'Outlet ini di luar akses Anda'
  const role = ownSystemRole(db, session.userId)
  const mayEdit =
    role === 'OWNER' ||
    role === 'MANAGER' ||
    store.hasPermission('branches.manage') ||
    (store.hasPermission('settings.manage') && countActiveStores(db) <= 1)
  return mayEdit
    ? undefined
    : 'Hanya Pemilik, Admin, atau Manajer outlet ini yang dapat mengubah profil peta'
}

export function requireProfileEdit(store: StoreService, locationId: string) {
  const blocker = profileEditBlocker(store, locationId)
  if (blocker) throw new AppError('FORBIDDEN', blocker)
}

/** Whether the way to the profile is offered. A warehouse has none, or only to be taken off the map. */
export function canEditDirectoryProfile(store: StoreService, locationId: string): boolean {
  const row = findRow(store.db, 'locations', locationId)
  if (!row || row.deleted_at) return false
  const hasProfile = row.type === 'STORE' || row.public_listed === 1
  return hasProfile && !profileEditBlocker(store, locationId)
}

export const canEditAnyProfile = (store: StoreService) =>
  listLocations(store.db, { activeOnly: true }).some(({ id }) => canEditDirectoryProfile(store, id))

/** Why the listing can't be switched on; only what is public already stays so without the owner. */
export const directoryListingOwnerBlocker = (
  wantsListed: boolean,
  systemRole: string | null,
  wasListed: boolean,
) =>
  wantsListed && !wasListed && systemRole !== 'OWNER'
    ? 'Hanya Pemilik yang bisa menyalakan "Tampilkan di peta Dravio"'
    : undefined
