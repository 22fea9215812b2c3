/*
 * Turns rows of customers and staff into contacts of one common shape for the owner's account in
 * the cloud. Both builders first check id and time, and return undefined for a row that can't be
 * told. For staff, the roles held in general and by location are translated into positions from
 * the access catalog, and the highest of them becomes the person's role.
 */
import { walkInCustomer } from '../../backoffice/customers/walk-in-customer'
import { accessCatalog } from '../../catalog/access-catalog'
import type { Row } from '../../db/schema/tables'
import { readLocationIds, readLocationRoles } from '../../store/session'
import { isText, readJsonObject } from '../../values/json'

const MOST_LOCATIONS = 100

/**
 * Takes `unknown` and narrows it, so it also sorts out a null `merged_into` and can serve as a
 * filter.
 */
const isCloudId = (id: unknown): id is string =>
  typeof id === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(id)

/**
 * The closing Z is required: 2030-01-02T00:00:00.000 is refused, as it doesn't say which zone it
 * is in.
 */
const isCloudTime = (time: string) =>
  /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(\.\d{1,9})?Z$/.test(time)

/**
 * Trims only to decide. ' Rina ' keeps its spaces, while ' ' becomes null.
 */
const textOrNull = (text: string | null) => (text?.trim() ? text : null)

export type CustomerRow = Pick<
  Row<'customers'>,
  | 'id'
  | 'name'
  | 'phone'
  | 'email'
  | 'member_no'
  | 'merged_into'
  | 'flags_json'
  | 'deleted_at'
  | 'updated_at'
>

/** A customer as the owner's account lists them; undefined for records that stand for no customer. */
export function customerContact(row: CustomerRow) {
  const { id, merged_into, updated_at } = row
  // A `staffKasbon` of null counts the same as none at all; anything else marks the account of a
  // staff member.
  const isStaffAccount =
    (readJsonObject(row.flags_json, 'customers.flags_json').staffKasbon ?? null) !== null
  if (!isCloudId(id) || !isCloudTime(updated_at)) return
  if (id === walkInCustomer.id || isStaffAccount) return
  return {
    kind: 'CUSTOMER',
    localId: id,
    name: textOrNull(row.name),
    phone: textOrNull(row.phone),
    email: textOrNull(row.email),
    memberNo: textOrNull(row.member_no),
    mergedInto: merged_into !== id && isCloudId(merged_into) ? merged_into : null,
    deleted: row.deleted_at !== null,
    updatedAt: updated_at,
  }
}

export type StaffRow = Pick<
  Row<'users'>,
  | 'id'
  | 'name'
  | 'phone'
  | 'role_id'
  | 'active'
  | 'courier'
  | 'location_ids_json'
  | 'location_roles_json'
  | 'deleted_at'
  | 'updated_at'
>

export type ContactRole = Pick<Row<'roles'>, 'position' | 'system_role'>

export function staffContact(row: StaffRow, roles: ReadonlyMap<string, ContactRole>) {
  const { id, updated_at } = row
  if (!isCloudId(id) || !isCloudTime(updated_at)) return
  // Gives undefined for a role id that isn't in the map, so such a role is left out and not told
  // as STAFF.
  const roleOf = (roleId: string) => {
    const role = roles.get(roleId)
    return role && contactRoleFor(role)
  }
  const ownRole = roleOf(row.role_id)
  // An owner is owner everywhere.
  const isOwner = ownRole === 'OWNER'
  // Roles and locations of an owner are not even read, so both are told as null.
  const there = isOwner ? {} : readLocationRoles(row.location_roles_json)
  const locationRoles = Object.entries(there)
    .flatMap(([locationId, roleId]) => {
      // An invalid location id gives false and an unknown role undefined; either way the entry is
      // dropped.
      const role = isCloudId(locationId) && roleOf(roleId)
      return role ? [[locationId, role] as const] : []
    })
    .slice(0, MOST_LOCATIONS)
  const reach = isOwner ? [] : (readLocationIds(row.location_ids_json) ?? [])
  // Filtered and freed of duplicates before the cut, so that unusable or repeated ids take up none
  // of the 100 places.
  const locationIds = [...new Set(reach.filter(isCloudId))].slice(0, MOST_LOCATIONS)
  return {
    kind: 'STAFF',
    localId: id,
    name: textOrNull(row.name),
    phone: textOrNull(row.phone),
    role: highestOf([
      ownRole,
      ...locationRoles.map(([, role]) => role),
      row.courier === 1 && 'COURIER',
    ]),
    locationRoles: locationRoles.length > 0 ? Object.fromEntries(locationRoles) : null,
    locationIds: locationIds.length > 0 ? locationIds : null,
    active: row.active === 1,
    mergedInto: null,
    deleted: row.deleted_at !== null,
    updatedAt: updated_at,
  }
}

/**
 * Derived from what the two builders return, so a field added or changed there changes this type
 * as well.
 */
export type Contact = NonNullable<ReturnType<typeof customerContact | typeof staffContact>>

/** The highest first. */
const positions = accessCatalog.positions.map(({ code }) => code)

/** Nobody becomes owner by the position of a role that was made up. */
export function contactRoleFor({ position, system_role }: ContactRole) {
  // The system role goes first: CASHIER with the position MANAGER is told as CASHIER. Without a
  // known one the position counts, and what is left becomes STAFF.
  if (isText(system_role) && positions.includes(system_role)) return system_role
  return isText(position) && position !== 'OWNER' && positions.includes(position)
    ? position
    : 'STAFF'
}

/**
 * Goes through the positions from the top and takes the first one held, so CASHIER and MANAGER
 * together give MANAGER. The false and undefined entries match nothing, and with no position held
 * the result is null.
 */
const highestOf = (held: readonly (string | false | undefined)[]) =>
  positions.find((position) => held.includes(position)) ?? null
