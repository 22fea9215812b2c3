import accessCatalog from './access.json'

/** Rights and roles: apart from the other vocabulary, because every start reads them. */
export { accessCatalog }

export type SystemRole = keyof typeof accessCatalog.roles
export type PermissionKey = keyof typeof accessCatalog.permissions

const roles: Record<SystemRole, { label: string; permissions: string[] }> = accessCatalog.roles

export const catalogRoles = Object.entries(roles).map(([code, role]) => ({
  code: code as SystemRole,
  ...role,
}))

export const isSystemRole = (code: unknown): code is SystemRole =>
  typeof code === 'string' && Object.hasOwn(roles, code)
