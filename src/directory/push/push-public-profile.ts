import { appClock, isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { ApiStatusError } from '../../platform/http-transport'
import { type ApiClient, unreadableAnswer } from '../../store/api-client'
import type { AppContext } from '../../store/app-context'
import { hasBusinessProfile } from '../../store/first-screen'
import { DAY, HOUR, hasPassed, SECOND } from '../../store/periodic-work'
import { loadSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { directoryUrl } from '../../values/identity'
import { isObject, isText, type JsonObject, textOrNull } from '../../values/json'
import { buildPublicProfileBody } from './profile-body'
import {
  changePushState,
  type DirectoryAnswer,
  type PublicProfilePushState,
  readPushState,
  wasSentListed,
} from './push-state'

const HEARTBEAT_MS = 7 * DAY

export type PushOutcome =
  | 'BUSY'
  /** The directory takes what is synced. */
  | 'CLOUD'
  | 'NO_STORE'
  | 'NOT_LISTED'
  /** No owner has connected this phone. */
  | 'NO_TOKEN'
  | 'UNCHANGED'
  /** The last one failed not long ago. */
  | 'WAIT'
  | 'SENT'
  /** The cloud has deleted the store. */
  | 'STOPPED'
  | 'FAILED'

const running = new WeakSet<AppContext>()

/** Keeps the public directory up to date. `force` sends again what is known, and after a failure. */
export async function pushPublicProfile(
  app: AppContext,
  { force = false } = {},
): Promise<PushOutcome> {
  if (running.has(app)) return 'BUSY'
  running.add(app)
  try {
    return await pushOnce(app, force)
  } catch (error) {
    // With the next minute it would only fail again.
    changePushState(app.db, { due: false })
    app.errorLog.record(error, 'directory')
    return 'FAILED'
  } finally {
    running.delete(app)
  }
}

/** What was just saved; without the owner's account it waits for that. */
export async function pushDirectoryProfileIfDue(app: AppContext) {
  const { db, cloud } = app
  const isDue = readPushState(db).due && hasBusinessProfile(db) && (await cloud.apiToken())
  return isDue ? pushPublicProfile(app, { force: true }) : undefined
}

async function pushOnce({ db, cloud }: AppContext, force: boolean): Promise<PushOutcome> {
  if (loadSyncSettings(db).enabled) {
    changePushState(db, { cloud: true, due: false })
    return 'CLOUD'
  }
  const now = appClock()
  const body = hasBusinessProfile(db) ? buildPublicProfileBody(db, now) : undefined
  if (!body) return 'NO_STORE'
  const state = readPushState(db)
  const isListed = body.outlets.some(({ listed }) => listed)
  // What came there by sync, or from a phone that is gone, has to be taken off, too.
  const wasListed = wasSentListed(state) || state.cloud || (!state.sentBody && wasEverListed(db))
  if (!isListed && !wasListed) {
    changePushState(db, { due: false })
    return 'NOT_LISTED'
  }
  if (!(await cloud.apiToken())) return 'NO_TOKEN'
  const text = JSON.stringify(body)
  if (!force && !state.cloud && text === state.sentBody && !(isListed && isQuietFor(state, now))) {
    return 'UNCHANGED'
  }
  if (!force && mustWait(state, now)) return 'WAIT'
  return send({ db, cloud }, body, text, isoUtc(now))
}

/** The owner's consent stays with a building, also in a copy on another phone. */
const wasEverListed = (db: LocalDb) =>
  db.selectOne('SELECT 1 FROM locations WHERE public_consent_version > 0') !== undefined

/** Long enough for the directory to forget the store. */
const isQuietFor = ({ lastHeartbeatAt }: PublicProfilePushState, now: Date) =>
  hasPassed(HEARTBEAT_MS, Date.parse(lastHeartbeatAt ?? ''), now.getTime())

/** An hour after the first failure, then twice as long each time, up to a day. */
function mustWait({ failedAt, failures }: PublicProfilePushState, now: Date) {
  const pause = Math.min(2 ** Math.max(0, failures - 1) * HOUR, DAY)
  return !hasPassed(pause, Date.parse(failedAt ?? ''), now.getTime())
}

async function send(
  { db, cloud }: { db: LocalDb; cloud: ApiClient },
  body: JsonObject,
  sentBody: string,
  now: string,
): Promise<PushOutcome> {
  // What is saved while this is on its way marks it anew.
  changePushState(db, { due: false })
  try {
    const answer = await cloud.callJson('POST', '/api/v1/devices/public-profile', {
      body,
      timeoutMs: 30 * SECOND,
      needsAnswer: true,
    })
    const outlets = readResults(answer)
    changePushState(db, {
      sentBody,
      sentAt: now,
      lastHeartbeatAt: now,
      outlets,
      failedAt: null,
      lastError: null,
      failures: 0,
      cloud: false,
    })
    return 'SENT'
  } catch (error) {
    if (!(error instanceof AppError)) throw error
    if (error.code === 'USE_SYNC') {
      changePushState(db, { cloud: true })
      return 'CLOUD'
    }
    changePushState(db, {
      failedAt: now,
      lastError: error.code,
      failures: readPushState(db).failures + 1,
      ...(error instanceof ApiStatusError && { cloud: false }),
    })
    return error.code === 'STORE_DELETED' ? 'STOPPED' : 'FAILED'
  }
}

function readResults({ results, list }: JsonObject): Record<string, DirectoryAnswer> {
  const answers = results ?? []
  if (!Array.isArray(answers) || list !== undefined) throw unreadableAnswer()
  return Object.fromEntries(
    answers.map((answer) => {
      if (!isObject(answer) || !isText(answer.locationId)) throw unreadableAnswer()
      return [answer.locationId, readResult(answer)]
    }),
  )
}

function readResult({ state, status, citySlug, slug, warnings, stateReason }: JsonObject) {
  const answered = textOrNull(state) ?? textOrNull(status)
  const isListed = answered === 'LISTED'
  return {
    state: answered,
    url: isListed && isText(citySlug) && isText(slug) ? directoryUrl(citySlug, slug) : null,
    warnings: Array.isArray(warnings) ? warnings.filter(isText) : [],
    hiddenReason: isListed ? null : textOrNull(stateReason),
  }
}
