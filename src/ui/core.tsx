import {
  QueryClient,
  QueryClientProvider,
  type UseQueryResult,
  useQuery,
} from '@tanstack/react-query'
import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import type { UnseenNote } from '../db/schema/phone-notes'
import type { TableName } from '../db/schema/tables'
import type { CoreCall, CoreClient } from './core-connection'
import { onFullHour } from './full-hours'
import { showDone, showErrorSnack, takeBackSnack } from './snackbar'

const CoreContext = createContext<CoreClient | undefined>(undefined)

const HOUR = 60 * 60 * 1000

// The core answers without a network, and it says itself when something changed.
export const queryClient = new QueryClient({
  defaultOptions: {
    queries: {
      networkMode: 'always',
      retry: false,
      refetchOnWindowFocus: false,
      // A list can only be scrolled back to its place if it stands there at once.
      gcTime: HOUR,
    },
  },
})

/** All that the phone's list of notes says so of: the page can't load the list itself. */
const unseenNotes: Record<UnseenNote, null> = {
  pending_errors: null,
  recent_errors: null,
  pin_attempts: null,
  repull_tables: null,
  repull_cursor: null,
  registered_app_version: null,
  push_token_sent: null,
  support_install_key: null,
  customer_auto_merge_cursor: null,
  kos_photo_upload_skip: null,
  payment_proof_upload_skip: null,
  'unanswered_uploads.kos_photos': null,
  'unanswered_uploads.payment_proofs': null,
}

// Bookkeeping of the phone that no screen shows.
const unseenTables: readonly TableName[] = [
  'sync_outbox',
  'sync_row_extras',
  'sync_before',
  'sync_news',
  'counters',
]

// A failing screen that heard of its own entry in the error log would read again, and fail again, for
// ever.
const unseenChanges = new Set<string>([
  ...unseenTables,
  ...Object.keys(unseenNotes).map((key) => `mobile_meta.${key}`),
])

/** Every open screen reads again after a commit; the others when they open. */
export function refreshScreens(names: string[]) {
  // Another store took the place of this one, of which no screen may show anything any more.
  if (names.includes('store')) queryClient.resetQueries()
  // Staff share a phone: the next person must not see what the last one was shown.
  if (names.includes('session')) queryClient.removeQueries({ type: 'inactive' })
  if (names.some((name) => !unseenChanges.has(name))) queryClient.invalidateQueries()
}

export function CoreProvider({ core, children }: { core: CoreClient; children: ReactNode }) {
  // With a new day rents fall due and guests are late, although nothing was written.
  useEffect(() => onFullHour(() => queryClient.invalidateQueries()), [])
  return (
    <CoreContext value={core}>
      <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
    </CoreContext>
  )
}

export function useCoreClient() {
  const core = useContext(CoreContext)
  if (!core) throw new Error('No CoreProvider')
  return core
}

/**
 * What a screen shows: `useCore((core) => core.rooms.detail, id)`. It is read again by itself
 * whenever something was changed.
 */
export function useCore<Args extends unknown[], Result>(
  pick: (core: CoreClient) => CoreCall<Args, Result>,
  ...args: Args
): UseQueryResult<Result> {
  return useQuery(coreQuery(pick(useCoreClient()), ...args))
}

/** What a form starts from: never, as other screens for a moment, what an earlier visit read. */
export function useFreshCore<Args extends unknown[], Result>(
  pick: (core: CoreClient) => CoreCall<Args, Result>,
  ...args: Args
): UseQueryResult<Result> {
  return useQuery({ ...coreQuery(pick(useCoreClient()), ...args), gcTime: 0 })
}

/** An answer is kept under the name of its call and what was asked. */
export const coreQuery = <Args extends unknown[], Result>(
  call: CoreCall<Args, Result>,
  ...args: Args
) => ({ queryKey: [call.callName, ...args], queryFn: () => call(...args) })

export interface Action<Args extends unknown[], Result> {
  /** Gives nothing when it failed; the user has been told. */
  run: (...args: Args) => Promise<{ value: Result } | undefined>
  busy: boolean
}

// A hurried thumb taps twice, and would save again or hit what has moved into this place.
const DOUBLE_TAP_MS = 400

/** What a screen asks to be done, with the text that says so afterwards. */
export function useAction<Args extends unknown[], Result>(
  pick: (core: CoreClient) => (...args: Args) => Promise<Result>,
  doneText?: string | ((result: Result) => string),
): Action<Args, Result> {
  const core = useCoreClient()
  const [busy, setBusy] = useState(false)
  const refusal = useRef<number>(undefined)
  const run = async (...args: Args) => {
    setBusy(true)
    try {
      const value = await pick(core)(...args)
      takeBackSnack(refusal.current)
      const text = typeof doneText === 'function' ? doneText(value) : doneText
      if (text) showDone(text)
      setTimeout(() => setBusy(false), DOUBLE_TAP_MS)
      return { value }
    } catch (error) {
      setBusy(false)
      refusal.current = showErrorSnack(error)
    }
  }
  return { run, busy }
}
