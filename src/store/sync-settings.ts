import type { LocalDb } from '../db/local-db'
import { isText, type JsonObject } from '../values/json'
import { changeSetting, readSettingObject } from './settings'

/** What this phone knows of itself in the business; the setting never leaves it. */
export interface SyncSettings {
  enabled: boolean
  deviceCode: string | null
  deviceName: string | null
  role: string
  locationId: string | null
  branchChosen: boolean
}

const textOrNull = (value: unknown) => (isText(value) ? value : null)

export function loadSyncSettings(db: LocalDb): SyncSettings {
  const stored = readSettingObject(db, 'sync')
  return {
    enabled: stored.enabled === true,
    deviceCode: textOrNull(stored.deviceCode),
    deviceName: textOrNull(stored.deviceName),
    role: textOrNull(stored.role) ?? 'POS',
    locationId: textOrNull(stored.locationId),
    branchChosen: stored.branchChosen === true,
  }
}

export const updateSyncSettings = (db: LocalDb, changes: JsonObject) =>
  void changeSetting(db, 'sync', changes)

/** The code by which other phones know this one, while sync is on. */
export function syncDeviceCode(db: LocalDb) {
  const { enabled, deviceCode } = loadSyncSettings(db)
  return enabled ? deviceCode : null
}
