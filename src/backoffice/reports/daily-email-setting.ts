import type { LocalDb } from '../../db/local-db'
import { changeSetting, readSettingObject } from '../../store/settings'
import type { Day } from '../../values/days'
import { textOrNull } from '../../values/json'

const SETTING = 'reports.dailyEmail'

/** It never leaves the phone: the report goes out from where it was switched on. */
export interface DailyEmailSetting {
  enabled: boolean
  to: string | null
  /** The day whose report went out last. */
  lastSentFor: Day | null
  lastSentAt: string | null
  /** null: the last attempt succeeded. */
  lastError: string | null
  lastAttemptAt: string | null
}

export function readDailyEmailSetting(db: LocalDb): DailyEmailSetting {
  const stored = readSettingObject(db, SETTING)
  return {
    enabled: stored.enabled === true,
    to: textOrNull(stored.to),
    lastSentFor: textOrNull(stored.lastSentFor),
    lastSentAt: textOrNull(stored.lastSentAt),
    lastError: textOrNull(stored.lastError),
    lastAttemptAt: textOrNull(stored.lastAttemptAt),
  }
}

export const patchDailyEmailSetting = (db: LocalDb, changes: Partial<DailyEmailSetting>) =>
  void changeSetting(db, SETTING, { ...readDailyEmailSetting(db), ...changes })
