import type { RouteObject } from 'react-router'
import { accountPaths } from './account-paths'

export const ownerAccountRoutes: RouteObject[] = [
  { path: accountPaths.account, lazy: () => import('./OwnerAccountScreen') },
  { path: accountPaths.signIn, lazy: () => import('./OwnerSignInScreen') },
  { path: accountPaths.register, lazy: () => import('./OwnerRegisterScreen') },
  { path: accountPaths.confirm, lazy: () => import('./EmailConfirmScreen') },
]
