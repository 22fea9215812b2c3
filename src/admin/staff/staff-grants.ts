import type { UserAccessScope } from '../../store/store-service'
import { exceeds, type RoleRights } from './roles'

/** undefined: every location, for those who reach as well as for what is reached. */
export const withinReach = (reach: string[] | undefined, ids: string[] | undefined) =>
  !reach || (ids?.every((id) => reach.includes(id)) ?? false)

export interface Grant {
  role: RoleRights
  locationIds: string[] | undefined
}

/**
 * Why the signed-in person may not give somebody this role at these locations, if so. `present` is
 * what a changed person has now.
 */
export function staffGrantDenial(
  scope: UserAccessScope,
  granted: Grant,
  present?: Grant,
): string | undefined {
  if (scope.systemRole === 'OWNER') return undefined
  if (present?.role.systemRole === 'OWNER') return 'Akun Pemilik hanya bisa diubah oleh Pemilik'
  if (present && exceeds(scope, present.role.permissions)) {
    return 'Anda tidak bisa mengubah akun yang haknya lebih tinggi dari Anda'
  }
  if (present && !withinReach(scope.locationIds, present.locationIds)) {
    return 'Akun ini bekerja di outlet di luar akses Anda'
  }
  if (granted.role.systemRole === 'OWNER') return 'Hanya Pemilik yang bisa memberi peran Pemilik'
  if (exceeds(scope, granted.role.permissions)) return 'Peran itu punya hak yang tidak Anda miliki'
  return withinReach(scope.locationIds, granted.locationIds)
    ? undefined
    : 'Anda hanya bisa memberi akses ke outlet yang menjadi tanggung jawab Anda'
}
