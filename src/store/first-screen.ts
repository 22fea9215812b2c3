import type { LocalDb } from '../db/local-db'
import type { AppContext } from './app-context'
import { countActiveStores } from './locations'
import { syncFlag } from './sync-flag'
import { loadSyncSettings } from './sync-settings'

/** The screen that a person sees first follows from the state of the store alone. */
export type FirstScreen = 'update' | 'welcome' | 'branch' | 'sign-in' | 'home'

export function firstScreen({ db, session }: AppContext): FirstScreen {
  if (!isStoreSetUp(db)) return 'welcome'
  if (needsLocationChoice(db)) return 'branch'
  return session ? 'home' : 'sign-in'
}

export const hasBusinessProfile = (db: LocalDb) =>
  db.selectOne('SELECT id FROM business_profile LIMIT 1') !== undefined

/** While a phone joins a store, its rows arrive before the store is complete. */
export const isStoreSetUp = (db: LocalDb) => hasBusinessProfile(db) && !syncFlag(db, 'joining')

function needsLocationChoice(db: LocalDb) {
  const { enabled, branchChosen } = loadSyncSettings(db)
  return enabled && !branchChosen && countActiveStores(db) >= 2
}
