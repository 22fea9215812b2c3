import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { isText, type JsonObject } from '../../values/json'
import { cleanDisplayName } from '../../values/texts'
import { callSync } from '../sync-call'
import { isSyncRunning, runSync } from '../sync-run'

/** After it the cloud lets a claim lapse that nobody gave back. */
const CLAIM_SECONDS = 120
/** Longer than this nobody waits for the cloud to answer, for news, or for the others to be told. */
const PATIENCE_MS = 6000

interface Outcome<Result> {
  result: Result
  /** The other phones of the store, if there are any, know of it. */
  isTold: boolean
}

/**
 * Does what only one phone of a store may do at a time, while the cloud keeps the others off it.
 * Where the cloud can't be reached it is done all the same.
 */
export async function withClaim<Result>(
  store: StoreService,
  key: string,
  action: () => Promise<Result>,
): Promise<Outcome<Result>> {
  if (!loadSyncSettings(store.db).enabled) return { result: await action(), isTold: true }
  const isGranted = await claim(store, key)
  try {
    // Another phone may have done it a moment ago.
    if (isGranted) await inTime(syncAnew(store))
    const result = await action()
    return { result, isTold: isGranted && (await inTime(tellOthers(store, key))) }
  } catch (error) {
    if (isGranted) void releaseClaim(store, key)
    throw error
  }
}

async function claim(store: StoreService, key: string): Promise<boolean> {
  const answer = await callSync(store, 'POST', '/api/v1/sync/claims', {
    body: { key, ttlSeconds: CLAIM_SECONDS, holderName: cleanDisplayName(store.session.name) },
    timeoutMs: PATIENCE_MS,
  }).catch(() => undefined)
  if (answer && answer.granted !== true) throw claimedElsewhere(answer)
  return answer !== undefined
}

function claimedElsewhere({ deviceCode, holderName }: JsonObject) {
  const device = isText(deviceCode) ? deviceCode : 'lain'
  const holder = isText(holderName) ? `${device} (${holderName})` : device
  return new AppError(
    'CLAIMED_ELSEWHERE',
    `Transaksi ini sedang diproses di perangkat ${holder}. Coba lagi beberapa detik lagi.`,
  )
}

/** While they can't be told the claim stays, and lapses by itself. */
async function tellOthers(store: StoreService, key: string): Promise<boolean> {
  if (!(await syncAnew(store))) return false
  void releaseClaim(store, key)
  return true
}

/** A run that is on its way may have passed by what was written since. */
async function syncAnew(store: StoreService) {
  if (isSyncRunning(store.db)) await runSync(store)
  await runSync(store)
  return loadSyncSettings(store.db).lastError === null
}

/** What is to be done is done, whatever becomes of hearing and telling. */
const inTime = (talk: Promise<boolean>) =>
  Promise.race([
    talk.catch(() => false),
    new Promise<false>((resolve) => setTimeout(resolve, PATIENCE_MS, false)),
  ])

/** Where it fails the claim lapses by itself. */
export async function releaseClaim(store: StoreService, key: string) {
  if (!loadSyncSettings(store.db).enabled) return
  const options = { body: { key }, timeoutMs: PATIENCE_MS }
  await callSync(store, 'POST', '/api/v1/sync/claims/release', options).catch(() => {})
}
