import type { LocalDb } from '../../db/local-db'
import { isObject, isText, readJson, readJsonObject, textOrNull } from '../../values/json'

const KEY = 'public_profile_push'

/** What the directory answered for one building. */
export interface DirectoryAnswer {
  /** "LISTED", "HIDDEN" */
  state: string | null
  /** The address of its public page. */
  url: string | null
  warnings: string[]
  hiddenReason: string | null
}

/** How far the public profile has reached the directory; this phone's own. */
export interface PublicProfilePushState {
  /** The last text that the cloud took. */
  sentBody: string | null
  sentAt: string | null
  failedAt: string | null
  /** The code of what went wrong last. */
  lastError: string | null
  lastHeartbeatAt: string | null
  /** The cloud builds the directory from what is synced. */
  cloud: boolean
  /** Since the last time that it went well. */
  failures: number
  /** A change waits to be sent. */
  due: boolean
  outlets: Record<string, DirectoryAnswer>
}

/** A damaged one starts anew: what is sent once too often does no harm. */
export function readPushState(db: LocalDb): PublicProfilePushState {
  const stored = readJsonObject(db.readMeta(KEY), KEY)
  return {
    sentBody: textOrNull(stored.sentBody),
    sentAt: textOrNull(stored.sentAt),
    failedAt: textOrNull(stored.failedAt),
    lastError: textOrNull(stored.lastError),
    lastHeartbeatAt: textOrNull(stored.lastHeartbeatAt),
    cloud: stored.cloud === true,
    failures: Number.isInteger(stored.failures) ? (stored.failures as number) : 0,
    due: stored.due === true,
    outlets: isObject(stored.outlets)
      ? Object.fromEntries(
          Object.entries(stored.outlets).map(([id, answer]) => [id, readAnswer(answer)]),
        )
      : {},
  }
}

function readAnswer(stored: unknown): DirectoryAnswer {
  const answer = isObject(stored) ? stored : {}
  return {
    state: textOrNull(answer.state),
    url: textOrNull(answer.url),
    warnings: Array.isArray(answer.warnings) ? answer.warnings.filter(isText) : [],
    hiddenReason: textOrNull(answer.hiddenReason),
  }
}

/** Reads it afresh: much may have happened while the answer was on its way. */
export const changePushState = (db: LocalDb, changes: Partial<PublicProfilePushState>) =>
  db.writeMeta(KEY, JSON.stringify({ ...readPushState(db), ...changes }))

/** Leaves with the next minute. */
export function markPublicProfileDue(db: LocalDb) {
  if (!readPushState(db).due) changePushState(db, { due: true })
}

/** Whether the directory still shows something of what it was sent. */
export function wasSentListed({ sentBody }: Pick<PublicProfilePushState, 'sentBody'>) {
  const body = readJson(sentBody, `${KEY}.sentBody`)
  const outlets = isObject(body) && Array.isArray(body.outlets) ? body.outlets : []
  return outlets.some((outlet) => isObject(outlet) && outlet.listed === true)
}
