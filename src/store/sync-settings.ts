import type { LocalDb } from '../db/local-db'
import { isObject, type JsonObject, textOrNull } from '../values/json'
import { changeSetting, readSettingObject } from './settings'

/** Why the last run ended early. */
export interface SyncError {
  code: string
  message: string
  at: string
}

/** What this phone knows of itself in the business; the setting never leaves it. */
export interface SyncSettings {
  enabled: boolean
  /** The cloud's name for this phone: pulled changes that carry it are its own. */
  deviceId: string | null
  /** Stands in the numbers of this phone's documents. */
  deviceCode: string | null
  deviceName: string | null
  /** "OWNER" marks the phone of an owner who only looks on. */
  role: string
  locationId: string | null
  branchChosen: boolean
  /** How far the changes of the business have been read. */
  cursor: number
  /** The cloud's own mark, handed back to it unread. */
  ownMark: number | null
  lastPushAt: string | null
  lastPullAt: string | null
  lastError: SyncError | null
}

const defaults: SyncSettings = {
  enabled: false,
  deviceId: null,
  deviceCode: null,
  deviceName: null,
  role: 'POS',
  locationId: null,
  branchChosen: false,
  cursor: 0,
  ownMark: null,
  lastPushAt: null,
  lastPullAt: null,
  lastError: null,
}

export function loadSyncSettings(db: LocalDb): SyncSettings {
  const stored = readSettingObject(db, 'sync')
  return {
    enabled: stored.enabled === true,
    deviceId: textOrNull(stored.deviceId),
    deviceCode: textOrNull(stored.deviceCode),
    deviceName: textOrNull(stored.deviceName),
    role: textOrNull(stored.role) ?? defaults.role,
    locationId: textOrNull(stored.locationId),
    branchChosen: stored.branchChosen === true,
    cursor: Number.isSafeInteger(stored.cursor) ? (stored.cursor as number) : 0,
    ownMark: Number.isSafeInteger(stored.ownMark) ? (stored.ownMark as number) : null,
    lastPushAt: textOrNull(stored.lastPushAt),
    lastPullAt: textOrNull(stored.lastPullAt),
    lastError: isObject(stored.lastError) ? (stored.lastError as unknown as SyncError) : null,
  }
}

export const updateSyncSettings = (db: LocalDb, changes: Partial<SyncSettings>) =>
  void changeSetting(db, 'sync', changes as JsonObject)

/** As on a phone that was never in step with others; its name and place may be kept in `kept`. */
export const resetSyncSettings = (db: LocalDb, kept: Partial<SyncSettings> = {}) =>
  updateSyncSettings(db, { ...defaults, ...kept })

/**
 * The code by which other phones know this one. It counts also while sync is switched off: what is done
 * then reaches them later, and must not have the number of something of theirs.
 */
export const syncDeviceCode = (db: LocalDb) => loadSyncSettings(db).deviceCode
