/*
 * Prepares what the staff list and the staff form show. Both start from `listStaffUsers`, which
 * checks the permission and leaves out people beyond the reach of the signed-in person. The form
 * narrows locations and roles to what that person may hand out, but keeps what the edited person
 * already has. These choices only guide the form; the update and create calls check again on
 * saving.
 */
import { currentLocationId, listLocations } from '../../store/locations'
import { userLocationScope } from '../../store/session'
import { type StoreService, userAccessScope } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { isText } from '../../values/json'
import { kosRoleLabel, roleDescriptions } from './role-names'
import { exceeds, findRole, listRoles, type Role } from './roles'
import { listStaffUsers, type StaffUserRow } from './staff'
import { withinReach } from './staff-grants'

export function staffList(store: StoreService) {
  const locations = listLocations(store.db)
  const names = new Map(locations.map(({ id, name }) => [id, name]))
  // Gives false when there is only one location, and the summary then drops that part. An id whose
  // location isn't listed shows as `?`.
  const places = (ids: string[] | undefined) =>
    locations.length > 1 &&
    (ids ? ids.map((id) => names.get(id) ?? '?').join(', ') : 'Semua outlet')
  return {
    staff: listStaffUsers(store).map(
      ({ id, name, username, active, systemRole, roleName, locationIds }) => ({
        id,
        name,
        active,
        isSelf: id === store.session.userId,
        summary: [
          roleName === null ? 'Tanpa peran' : kosRoleLabel(systemRole, roleName),
          username,
          places(locationIds),
          !active && 'nonaktif',
        ]
          .filter(isText)
          .join(' · '),
      }),
    ),
    roles: listRoles(store.db)
      .map(describeRole)
      .filter(({ description }) => description),
    maySeeActivity: store.hasPermission('audit.view'),
  }
}

/**
 * A role without a system role has no description, which removes it from the explanations in
 * `staffList`, though not from the choices in the form.
 */
const describeRole = ({ id, systemRole, name }: Role) => ({
  id,
  label: kosRoleLabel(systemRole, name),
  description: systemRole ? roleDescriptions[systemRole] : undefined,
})

export type StaffList = ReturnType<typeof staffList>

export type LocationAccess = 'ALL' | 'SELECTED' | 'SINGLE'

/** What the form of a person starts from and offers; without an id, that of a new one. */
export function staffForm(store: StoreService, id?: string) {
  const { db } = store
  const staff = listStaffUsers(store).find((person) => person.id === id)
  // Somebody outside the reach gives the same error as an id that doesn't exist.
  if (id !== undefined && !staff) throw notFound('Staf')
  const reach = userLocationScope(db, store.session.userId)
  const locations = listLocations(db)

  // What somebody has now stays in the choice, also when nobody else is given it any more.
  const choices = locations.filter(
    (location) =>
      withinReach(reach, [location.id]) &&
      (location.active || staff?.locationIds?.includes(location.id)),
  )
  const roles = roleChoices(store, staff)
  const here = currentLocationId(db)
  // Prefers the location of this device; when that is not among the choices, the first one offered
  // is used.
  const usualLocation = (choices.find(({ id }) => id === here) ?? choices[0])?.id ?? ''
  // Locations that are no longer offered drop out here, so this can be shorter than the stored
  // list. `asksLocations` compares the two lengths to notice it.
  const chosenIds = (staff?.locationIds ?? []).filter((own) => choices.some(({ id }) => id === own))
  // SINGLE also covers nobody chosen yet: stored `[x]` with `x` deleted gives no chosen ids, hence
  // SINGLE with an empty `singleId`, and the form has to ask.
  const access: LocationAccess =
    staff && !staff.locationIds ? 'ALL' : chosenIds.length > 1 ? 'SELECTED' : 'SINGLE'
  return {
    isNew: !staff,
    isSelf: id === store.session.userId,
    roles,
    // Whose location was deleted can sign in nowhere until they get the one that is left.
    asksLocations: locations.length > 1 || chosenIds.length < (staff?.locationIds?.length ?? 0),
    locations: choices.map(({ id, code, title, active }) => ({
      id,
      code: code || id,
      label: active ? title : `${title} · nonaktif`,
    })),
    reachesAll: !reach,
    values: {
      name: staff?.name ?? '',
      username: staff?.username ?? '',
      phone: staff?.phone ?? '',
      roleId: staff?.roleId ?? (roles.find(({ code }) => code === 'PETUGAS') ?? roles[0])?.id ?? '',
      active: staff?.active ?? true,
      courier: staff?.courier ?? false,
      access,
      chosenIds,
      singleId: staff?.locationIds ? (chosenIds[0] ?? '') : usualLocation,
    },
  }
}

/** The roles that the signed-in person may give, and the one that somebody has. */
function roleChoices(store: StoreService, staff: StaffUserRow | undefined) {
  const scope = userAccessScope(store)
  // Follows the owner and permission rules of `staffGrantDenial`, so that the form doesn't offer a
  // role that saving would refuse. PELAYAN and GUDANG are offered to nobody, not even by an owner.
  const mayGive = ({ systemRole, permissions }: Role) =>
    systemRole !== 'PELAYAN' &&
    systemRole !== 'GUDANG' &&
    (scope.systemRole === 'OWNER' || (systemRole !== 'OWNER' && !exceeds(scope, permissions)))
  const present = staff && findRole(store.db, staff.roleId)
  const roles = listRoles(store.db)
  // `findRole` still finds a deleted role that `listRoles` leaves out. It is added back so that
  // the form can show and keep it. A role that was never received is undefined and adds nothing.
  const wasDeleted = present && !roles.some(({ id }) => id === present.id)
  return (wasDeleted ? [...roles, present] : roles)
    .filter((role) => role.id === present?.id || mayGive(role))
    .map((role) => ({
      ...describeRole(role),
      code: role.systemRole ?? role.id,
      isOwner: role.systemRole === 'OWNER',
      worksEverywhere: role.systemRole === 'ADMIN' && !scope.locationIds,
      mayStayAway: role.systemRole === 'PETUGAS' && !staff,
    }))
}

export type StaffForm = ReturnType<typeof staffForm>
