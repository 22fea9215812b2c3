import { accessCatalog, catalogRoles, type SystemRole } from '../../catalog/access-catalog'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow } from '../../db/rows'
import type { PhoneNote } from '../../db/schema/phone-notes'
import type { Row } from '../../db/schema/tables'
import { appIdentity } from '../../values/identity'
import { isText, readJson } from '../../values/json'

type Role = Row<'roles'>

/** Brings the roles of older stores up to what this version expects, each step once. */
export function upgradeRoles(db: LocalDb, report: (error: unknown) => void) {
  const steps = [
    upgradeContactPermission,
    ensureManagerRole,
    ensurePetugasRole,
    upgradeSupervisorCommissions,
    upgradeCareSensitive,
    upgradeKosPengelola,
  ]
  for (const step of steps) {
    try {
      db.transaction(() => step(db))
    } catch (error) {
      // The step stays undone and runs again at the next start.
      report(error)
    }
  }
}

const listRoles = (db: LocalDb) => db.select<Role>('SELECT * FROM roles')

/** undefined: what is stored can't be read. */
function keysOf(role: Role): string[] | undefined {
  const keys = readJson(role.permissions_json, 'roles.permissions_json')
  return Array.isArray(keys) ? keys.filter(isText) : undefined
}

const holds = (role: Role, key: string) => keysOf(role)?.includes(key)
const hasOwnerRole = (roles: Role[]) => roles.some((role) => role.system_role === 'OWNER')

function once(db: LocalDb, flag: PhoneNote, work: () => boolean) {
  if (!db.readMeta(flag) && work()) db.writeMeta(flag, '1')
}

/**
 * Says whether it was done. One role that can't be read holds all of them back until the next start:
 * done in parts, the step would give again what an owner has taken from the others since.
 */
function addKeys(db: LocalDb, roles: Role[], added: string[], changes: { name?: string } = {}) {
  if (!roles.every(keysOf)) return false
  for (const role of roles) {
    const keys = keysOf(role) ?? []
    const missing = added.filter((key) => !keys.includes(key))
    changeRow(db, 'roles', role, {
      ...changes,
      ...(missing.length > 0 && { permissions_json: JSON.stringify([...keys, ...missing]) }),
    })
  }
  return true
}

/** Seeing contacts became a right of its own; whoever saw customers before keeps seeing them. */
const upgradeContactPermission = (db: LocalDb) =>
  once(db, 'upgrade_contact_permission', () => {
    const roles = listRoles(db)
    const isManager = (role: Role) =>
      role.system_role === 'MANAGER' || role.id === accessCatalog.fixedRoleIds.MANAGER
    const wasDecided = roles.some(
      (role) =>
        role.system_role !== 'OWNER' && !isManager(role) && holds(role, 'customers.contact'),
    )
    if (!hasOwnerRole(roles) || wasDecided) return true
    const sawContacts = roles.filter(
      (role) => role.system_role !== 'GUDANG' && (!keysOf(role) || holds(role, 'customers.view')),
    )
    return addKeys(db, sawContacts, ['customers.contact'])
  })

const ensureManagerRole = (db: LocalDb) => ensureRole(db, 'MANAGER')
const ensurePetugasRole = (db: LocalDb) => ensureRole(db, 'PETUGAS')

function ensureRole(db: LocalDb, code: keyof typeof accessCatalog.fixedRoleIds) {
  const roles = listRoles(db)
  const id = accessCatalog.fixedRoleIds[code]
  if (!hasOwnerRole(roles) || roles.some((role) => role.system_role === code || role.id === id)) {
    return
  }
  const { label, permissions } = catalogRoles.find((role) => role.code === code)!
  insertRow(db, 'roles', {
    ...newRow(),
    id,
    name: label,
    system_role: code,
    position: code,
    permissions_json: JSON.stringify(permissions),
  })
}

const upgradeSupervisorCommissions = (db: LocalDb) =>
  giveOnce(db, 'upgrade_supervisor_commissions', 'commissions.manage', ['SUPERVISOR', 'MANAGER'])

const upgradeCareSensitive = (db: LocalDb) =>
  giveOnce(db, 'upgrade_care_sensitive', 'customers.sensitive', [
    'OWNER',
    'ADMIN',
    'MANAGER',
    'SUPERVISOR',
  ])

const giveOnce = (db: LocalDb, flag: PhoneNote, key: string, codes: SystemRole[]) =>
  once(db, flag, () => {
    const roles = listRoles(db)
    if (!hasOwnerRole(roles)) return false
    const given = roles.filter((role) => codes.includes(role.system_role as SystemRole))
    return wasBroughtUpToDate(roles) || addKeys(db, given, [key])
  })

/**
 * The last of these steps gives the owner's role its right too. Where that has it, the store was made
 * or upgraded with all of them, maybe on another phone, and a right that is missing was taken away.
 */
const wasBroughtUpToDate = (roles: Role[]) =>
  roles.some((role) => role.system_role === 'OWNER' && holds(role, 'customers.sensitive'))

/** A boarding house has a manager where a shop has a cashier. */
export const upgradeKosPengelola = (db: LocalDb) =>
  once(db, 'upgrade_kos_pengelola', () => {
    const profile = db.selectOne<{ business_type: string }>(
      'SELECT business_type FROM business_profile LIMIT 1',
    )
    if (profile?.business_type !== appIdentity.businessType) return false
    return Object.entries(accessCatalog.kosRolePresets).every(([code, { label, add }]) => {
      // A role with the new name got its rights with it, maybe on another phone.
      const older = listRoles(db).filter((role) => role.system_role === code && role.name !== label)
      return addKeys(db, older, add, { name: label })
    })
  })
