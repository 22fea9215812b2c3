import type { DirectoryListing } from '../../directory/listing/directory-listing'
import type { AppContext } from '../../store/app-context'
import type { NewStore } from '../business/store-setup'
import { listLoginUsers, signIn } from './sign-in'

// Only a new phone needs it, and every start loads this list.
const newStore = () => import('../business/new-store')

/** Open to everybody: nobody is signed in yet. */
export const signInApi = {
  users: ({ db }: AppContext) => listLoginUsers(db),
  signIn,
  /** null: nobody is signed in. */
  userId: ({ session }: AppContext) => session?.userId ?? null,
  signOut: (app: AppContext) => app.setUser(undefined),
  setupChoices: async () => (await newStore()).setupChoices(),
  createStore: async (
    app: AppContext,
    typed: NewStore,
    kosMode: string,
    listing?: DirectoryListing,
  ) => (await newStore()).createOwnStore(app, typed, kosMode, listing),
}
