import type { AppContext } from '../../store/app-context'
import { createOwnStore, setupChoices } from '../business/new-store'
import { listLoginUsers, signIn } from './sign-in'

/** Open to everybody: nobody is signed in yet. */
export const signInApi = {
  users: ({ db }: AppContext) => listLoginUsers(db),
  signIn,
  /** null: nobody is signed in. */
  userId: ({ session }: AppContext) => session?.userId ?? null,
  signOut: (app: AppContext) => app.setUser(undefined),
  setupChoices,
  createStore: createOwnStore,
}
