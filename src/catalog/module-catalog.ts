import access from './access.json'
import billing from './billing.json'
import invite from './invite.json'
import kos from './kos.json'
import gate from './kos-gate.json'
import setup from './setup.json'

/** The vocabulary that all editions share: rights, roles, presets and the word lists of each business. */
export const moduleCatalog = {
  ...access,
  ...setup,
  billing,
  invite,
  kos: { ...kos, gate },
}

export type SystemRole = keyof typeof access.roles
export type PermissionKey = keyof typeof access.permissions

/** A word list as screens offer it. */
export const asOptions = <Code extends string>(list: readonly { code: Code; label: string }[]) =>
  list.map(({ code, label }) => ({ value: code, label }))

const roles: Record<SystemRole, { label: string; permissions: string[] }> = access.roles

export const catalogRoles = Object.entries(roles).map(([code, role]) => ({
  code: code as SystemRole,
  ...role,
}))

export const isSystemRole = (code: unknown): code is SystemRole =>
  typeof code === 'string' && Object.hasOwn(roles, code)
