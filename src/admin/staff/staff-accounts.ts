/*
 * Creates and changes the accounts of staff in `users`. Both paths check the permission and the
 * typed fields first and then hash the PIN, which has to be awaited. What depends on the database
 * comes after that, inside one synchronous transaction: role, uniqueness, locations, the right to
 * grant them, the write and its audit entry. Location lists have three states throughout: an
 * array, null or undefined for every location, and undefined in the input for a question that was
 * not asked.
 */
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { resolveCurrentLocationId } from '../../store/locations'
import { hashPin, requirePinFormat } from '../../store/pin'
import { readLocationIds, readLocationRoles } from '../../store/session'
import { type StoreService, userAccessScope } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { findRole, type RoleRights, requireRole } from './roles'
import { type Grant, type PresentAccess, staffGrantDenial } from './staff-grants'
import { checkStaffPhone, requireUsername } from './typed-account'

interface StaffInput {
  name: string
  phone: string
  roleId: string
  courier: boolean
  /** Empty keeps the PIN that there is. */
  pin: string
  /** null: every location; undefined: it was not asked. */
  locationIds?: string[] | null | undefined
}

export interface NewStaff extends StaffInput {
  username: string
  /** Somebody who never signs in, but is given work. */
  withoutPhone: boolean
}

/**
 * Has no `username`: an update leaves the one given at creation.
 */
export interface StaffChanges extends StaffInput {
  id: string
  active: boolean
}

/** Gives the new person's id. */
export async function createStaff(store: StoreService, input: NewStaff) {
  store.requirePermission('users.manage')
  const { db } = store
  const { courier, locationIds: asked } = input
  const name = requireName(input.name)
  const username = input.username.trim().toLowerCase()
  requireUsername(username)
  const phone = checkStaffPhone(input.phone)
  if (!input.roleId) throw new AppError('VALIDATION', 'Pilih peran')
  // Only a PETUGAS gets the random PIN. With another role the flag is ignored, and an empty PIN
  // then fails on its format.
  const staysAway = input.withoutPhone && requireRole(db, input.roleId).systemRole === 'PETUGAS'
  const pin = staysAway ? randomPin() : input.pin.trim()
  requirePinFormat(pin)
  // Awaited before `insertStaff` opens its transaction, whose callback is synchronous. Nothing
  // that the transaction relies on may be read before this point, except the role, which is looked
  // up again there.
  const pinHash = await hashPin(pin)
  const staff = { name, username, phone, courier, roleId: input.roleId, locationIds: asked }
  return insertStaff(store, staff, pinHash)
}

interface CheckedStaff {
  name: string
  username: string
  phone: string | null
  roleId: string
  courier: boolean
  locationIds?: StaffInput['locationIds']
}

/** What is left to do once the PIN is hashed; gives the new person's id. */
export function insertStaff(store: StoreService, staff: CheckedStaff, pin_hash: string) {
  const { db } = store
  const { name, username, phone, courier, locationIds: asked } = staff
  return db.transaction(() => {
    const role = requireRole(db, staff.roleId)
    // Only the stored side is lowered here, so `username` must arrive in lower case. Deleted
    // people are not filtered out, so their usernames stay taken.
    if (db.selectOne('SELECT id FROM users WHERE lower(username) = ?', [username])) {
      throw new AppError('INVALID', 'Username sudah dipakai').at('username')
    }
    requireUniquePhone(db, phone)
    // An unasked location gets the default of the role, while an explicit null means every
    // location. Both then pass through the same grant check.
    const locationIds = checkLocationIds(
      db,
      asked === undefined ? defaultLocationIds(db, role) : asked,
    )
    requireGrantable(store, { role, locationIds })
    const row = newRow()
    insertRow(db, 'users', {
      ...row,
      name,
      username,
      pin_hash,
      role_id: role.id,
      location_ids_json: locationIds ? JSON.stringify(locationIds) : null,
      courier,
      phone,
    })
    // The entry names its fields one by one, which keeps `pin_hash` out of the log.
    writeAudit(store, 'CREATE', 'users', row.id, {
      name,
      username,
      roleId: role.id,
      locationIds: locationIds ?? null,
      locationRoles: null,
      courier,
      ...(phone && { phone }),
    })
    return row.id
  })
}

export async function updateStaff(store: StoreService, input: StaffChanges) {
  store.requirePermission('users.manage')
  const { db } = store
  const { id, roleId, active, courier, locationIds: asked } = input
  const name = requireName(input.name)
  const phone = checkStaffPhone(input.phone)
  const pin = input.pin.trim()
  if (pin) requirePinFormat(pin)
  // undefined leaves the stored hash as it is; an empty PIN field must never be hashed.
  const pin_hash = pin ? await hashPin(pin) : undefined

  db.transaction(() => {
    const user = requireRow(db, 'users', id, 'Pengguna')
    const isSelf = id === store.session.userId
    if (isSelf && !active) throw new AppError('INVALID', 'Tidak bisa menonaktifkan akun sendiri')

    // Whose role was deleted keeps it, with its rights, until another one is chosen.
    const ownRole = findRole(db, user.role_id)
    // Roles that can't be found stay in the list as undefined, because `staffGrantDenial` refuses
    // on them unless an owner is asking.
    const present = {
      // Nobody gains by changing their own account what they have elsewhere.
      roles: isSelf ? [ownRole] : [ownRole, ...rolesByLocation(db, user)],
      locationIds: readLocationIds(user.location_ids_json),
    }
    // An unchanged role skips `requireRole`, which would reject a deleted one and so block even a
    // new name. `noRole` fills in when the role isn't in the database at all.
    const role = roleId === user.role_id ? (ownRole ?? noRole) : requireRole(db, roleId)
    const locationIds = asked === undefined ? present.locationIds : checkLocationIds(db, asked)
    // Skipped only for somebody who edits their own account and touches neither role nor
    // locations.
    if (!isSelf || roleId !== user.role_id || asked !== undefined) {
      requireGrantable(store, { role, locationIds }, present)
    }
    // Concerns an active owner who would stop being one, by another role or by deactivation. An
    // owner who is already inactive can be changed freely.
    const wasOwner = ownRole?.systemRole === 'OWNER' && user.active === 1
    if (wasOwner && !(role.systemRole === 'OWNER' && active)) requireAnotherOwner(db, id)
    const isNewPhone = phone !== user.phone
    // Checked only when the number changes or the person becomes active again, so an older
    // duplicate doesn't block other edits. An inactive account may share its number with somebody.
    if (active && (isNewPhone || !user.active)) requireUniquePhone(db, phone, id)

    const changed = changeRow(db, 'users', user, {
      name,
      role_id: roleId,
      active,
      courier,
      phone,
      pin_hash,
      ...(asked !== undefined && {
        location_ids_json: locationIds ? JSON.stringify(locationIds) : null,
      }),
    })
    // A save that changes nothing leaves no audit entry.
    if (!changed) return
    writeAudit(
      store,
      pin ? 'UPDATE_RESET_PIN' : 'UPDATE',
      'users',
      id,
      {
        name,
        roleId,
        active,
        ...(asked !== undefined && { locationIds: locationIds ?? null }),
        courier,
        ...(isNewPhone && { phone }),
      },
      {
        before: {
          name: user.name,
          roleId: user.role_id,
          active: user.active === 1,
          locationIds: present.locationIds ?? null,
          ...(isNewPhone && { phone: user.phone }),
        },
      },
    )
  })
}

/**
 * Reads the roles that somebody has at single locations, which may be stronger than their main
 * role.
 */
const rolesByLocation = (db: LocalDb, { location_roles_json }: Row<'users'>) =>
  Object.values(readLocationRoles(location_roles_json)).map((id) => findRole(db, id))

const noRole: RoleRights = { systemRole: null, permissions: [] }

function requireName(typed: string) {
  const name = typed.trim()
  if (!name) throw new AppError('VALIDATION', 'Nama wajib diisi')
  return name
}

/** Shown to nobody: the account can't be signed in to until it gets a PIN. */
const randomPin = () =>
  String(crypto.getRandomValues(new Uint32Array(1))[0]! % 1_000_000).padStart(6, '0')

/** Office people see every location; others work where they are added. */
const defaultLocationIds = (db: LocalDb, { systemRole }: RoleRights) =>
  systemRole === 'OWNER' || systemRole === 'ADMIN' ? null : [resolveCurrentLocationId(db)]

/**
 * Gives undefined for every location, otherwise the ids without duplicates: `['a', 'a']` becomes
 * `['a']`.
 */
function checkLocationIds(db: LocalDb, ids: string[] | null) {
  if (!ids) return undefined
  // An empty list would be stored as access to everything.
  if (ids.length === 0) throw new AppError('VALIDATION', 'Centang minimal satu outlet')
  // Closed and deleted locations count as known too, so a person who still works at a closed one
  // can be saved.
  const known = new Set(db.select<{ id: string }>('SELECT id FROM locations').map(({ id }) => id))
  if (!ids.every((id) => known.has(id))) throw new AppError('INVALID', 'Cabang tidak ditemukan')
  return [...new Set(ids)]
}

function requireGrantable(store: StoreService, granted: Grant, present?: PresentAccess) {
  const denial = staffGrantDenial(userAccessScope(store), granted, present)
  if (denial) throw new AppError('FORBIDDEN', denial)
}

/**
 * Runs before the change is written, so the person in question is still an active owner in the
 * table and has to be excluded by id.
 */
function requireAnotherOwner(db: LocalDb, userId: string) {
  const other = db.selectOne(
    `SELECT u.id FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = 'OWNER' AND u.active = 1 AND u.deleted_at IS NULL AND u.id <> ?`,
    [userId],
  )
  if (!other) throw new AppError('INVALID', 'Harus ada minimal satu Pemilik yang aktif')
}

/**
 * Shorter normalized numbers are not compared, so they never count as duplicates.
 */
const SHORTEST_COMPARED_PHONE = 6

/**
 * Compares normalized numbers in code, because the column holds them as typed: `0812-3456-7890`
 * and `+62 812 3456 7890` are the same phone. With several matches, the earliest created person is
 * named in the message.
 */
function requireUniquePhone(db: LocalDb, phone: string | null, exceptId = '') {
  const key = normalizePhone(phone)
  if (key.length < SHORTEST_COMPARED_PHONE) return
  const other = db
    .select<{ name: string; phone: string }>(
      `SELECT name, phone FROM users WHERE deleted_at IS NULL AND active = 1
        AND phone IS NOT NULL AND id <> ? ORDER BY created_at, id`,
      [exceptId],
    )
    .find((user) => normalizePhone(user.phone) === key)
  if (other) throw new AppError('INVALID', `No. HP sudah dipakai staf "${other.name}"`).at('phone')
}
