/*
 * Keeps the update settings as one object under a single key in the local database. Reading checks
 * the fields one by one, so a bad value falls back to its default and the others survive. Saving
 * starts from that checked object and lays the changes over it, so a spoiled value is gone after
 * the next save.
 */
import type { LocalDb } from '../../db/local-db'
import { readSettingObject, writeSetting } from '../../store/settings'
import { AppError } from '../../values/app-error'
import { appIdentity } from '../../values/identity'
import { isObject, isText } from '../../values/json'
import { isChannel, parseUpdateFeed, type UpdateChannel, type UpdateFeed } from './update-feed'

const KEY = 'update.mobile'

export interface UpdateSettings {
  channel: UpdateChannel
  /** When the maker last answered. */
  lastCheckAt: string | null
  /** The version that was put off last, and when. */
  postponedVersion: string | null
  postponedAt: string | null
  lastFeed: UpdateFeed | null
}

export const newUpdateSettings = (channel: UpdateChannel): UpdateSettings => ({
  channel,
  lastCheckAt: null,
  postponedVersion: null,
  postponedAt: null,
  lastFeed: null,
})

export function readUpdateSettings(db: LocalDb): UpdateSettings {
  const stored = readSettingObject(db, KEY)
  // A stored `{ channel: 'x', lastCheckAt: 1 }` reads as the stable channel that was never
  // checked.
  return {
    channel: isChannel(stored.channel) ? stored.channel : 'stable',
    lastCheckAt: momentOf(stored.lastCheckAt),
    postponedVersion: isText(stored.postponedVersion) ? stored.postponedVersion : null,
    postponedAt: momentOf(stored.postponedAt),
    lastFeed: feedOf(stored.lastFeed),
  }
}

/**
 * A key that is left out keeps its stored value; to clear one, pass null.
 */
export const saveUpdateSettings = (db: LocalDb, changes: Partial<UpdateSettings>) =>
  writeSetting(db, KEY, { ...readUpdateSettings(db), ...changes })

const momentOf = (value: unknown) =>
  isText(value) && !Number.isNaN(Date.parse(value)) ? value : null

/** Held to the same rules as one that has just come. */
function feedOf(value: unknown) {
  if (!isObject(value)) return null
  try {
    // Goes back to text because the parser takes text. A feed of another app is dropped here too.
    return parseUpdateFeed(JSON.stringify(value), appIdentity.packageId)
  } catch (error) {
    // Just a broken feed rule counts as "no feed"; other errors go on to the caller and are not
    // hidden.
    if (error instanceof AppError) return null
    throw error
  }
}
