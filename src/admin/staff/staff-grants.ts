import type { UserAccessScope } from '../../store/store-service'
import { exceeds, type RoleRights } from './roles'

/** undefined: every location, for those who reach as well as for what is reached. */
export const withinReach = (reach: string[] | undefined, ids: string[] | undefined) =>
  !reach || (ids?.every((id) => reach.includes(id)) ?? false)

export interface Grant {
  role: RoleRights
  locationIds: string[] | undefined
}

/** What somebody has now. */
export interface PresentAccess {
  /** Those of every location; undefined: a role that has not arrived on this phone. */
  roles: (RoleRights | undefined)[]
  locationIds: string[] | undefined
}

/** Why the signed-in person may not give somebody this role at these locations, if so. */
export function staffGrantDenial(
  scope: UserAccessScope,
  granted: Grant,
  present?: PresentAccess,
): string | undefined {
  if (scope.systemRole === 'OWNER') return undefined
  const denial = present && touchDenial(scope, present)
  if (denial) return denial
  if (granted.role.systemRole === 'OWNER') return 'Hanya Pemilik yang bisa memberi peran Pemilik'
  if (exceeds(scope, granted.role.permissions)) return 'Peran itu punya hak yang tidak Anda miliki'
  return withinReach(scope.locationIds, granted.locationIds)
    ? undefined
    : 'Anda hanya bisa memberi akses ke outlet yang menjadi tanggung jawab Anda'
}

/** Who sets somebody's PIN can sign in as them, at each of their locations. */
function touchDenial(scope: UserAccessScope, { roles, locationIds }: PresentAccess) {
  if (roles.some((role) => role?.systemRole === 'OWNER')) {
    return 'Akun Pemilik hanya bisa diubah oleh Pemilik'
  }
  if (roles.some((role) => role && exceeds(scope, role.permissions))) {
    return 'Anda tidak bisa mengubah akun yang haknya lebih tinggi dari Anda'
  }
  if (roles.includes(undefined)) {
    return 'Peran akun ini belum sampai di HP ini. Untuk sementara hanya Pemilik yang bisa mengubahnya.'
  }
  return withinReach(scope.locationIds, locationIds)
    ? undefined
    : 'Akun ini bekerja di outlet di luar akses Anda'
}
