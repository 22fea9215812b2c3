import type { InstalledPackage } from '../../platform/update'
import type { AppContext } from '../../store/app-context'
import { DAY } from '../../store/periodic-work'
import type { UpdateFeed, UpdateFile } from './update-feed'

/** A newer version that this phone can have. */
export interface UpdateOffer {
  /** The installed one may not be used any more. */
  isForced: boolean
  feed: UpdateFeed
  /** undefined: in a browser, where the new version is there already. */
  file: UpdateFile | undefined
  signerWarning: string | undefined
}

export interface InstalledApp extends InstalledPackage {
  versionName: string
}

export type UpdatePhase =
  | 'idle'
  /** A package is ready, but the phone does not let this app install it yet. */
  | 'needPermission'
  | 'checking'
  | 'downloading'
  | 'verifying'
  /** The data is copied before the new version comes. */
  | 'copying'
  | 'installing'

/** What is known about the app's own update until the app closes. */
export interface UpdateState {
  phase: UpdatePhase
  installed?: InstalledApp | undefined
  offer?: UpdateOffer | undefined
  /** Bytes of the running download that are on the phone. */
  received: number
  error?: string | undefined
  info?: string | undefined
  /** Why the data could not be copied: whether to go on without is for people to say. */
  copyProblem?: string | undefined
  /** The digest of the package that was downloaded and checked. */
  ready?: string | undefined
  /** The package on the phone was of no use. */
  isDamaged?: boolean
  /** Nothing but the update is shown. */
  isRequired: boolean
  wasChecked: boolean
  cancel?: AbortController | undefined
}

const states = new WeakMap<AppContext, UpdateState>()

/** The sample store has no version of its own. */
export const ownApp = (app: AppContext) => app.own ?? app

export function updateState(app: AppContext): UpdateState {
  const own = ownApp(app)
  const state = states.get(own) ?? {
    phase: 'idle',
    received: 0,
    isRequired: false,
    wasChecked: false,
  }
  states.set(own, state)
  return state
}

export function changeUpdateState(app: AppContext, changes: Partial<UpdateState>) {
  Object.assign(updateState(app), changes)
  app.db.touch('update')
}

/** Only then may anything new begin: one thing runs at a time. */
export const isResting = ({ phase }: UpdateState) => phase === 'idle' || phase === 'needPermission'

/** A moment in the future comes from a clock that was wrong, and must not hold things up until then. */
export const isWithinDay = (moment: string | null | undefined, now: Date) =>
  moment != null && Math.abs(now.getTime() - Date.parse(moment)) < DAY
