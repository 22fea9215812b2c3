import type { RouteObject } from 'react-router'
import { accountPaths } from './account-paths'

/** Also on a phone that is about to join the owner's store. */
const handle = { at: ['welcome', 'home'] }

export const ownerAccountRoutes: RouteObject[] = [
  { path: accountPaths.account, lazy: () => import('./OwnerAccountScreen') },
  { path: accountPaths.signIn, handle, lazy: () => import('./OwnerSignInScreen') },
  { path: accountPaths.register, lazy: () => import('./OwnerRegisterScreen') },
  { path: accountPaths.confirm, handle, lazy: () => import('./EmailConfirmScreen') },
]
