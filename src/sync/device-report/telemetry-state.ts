import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { MINUTE } from '../../store/periodic-work'
import { changeSetting, readSettingObject } from '../../store/settings'

const SETTING = 'telemetry'
const PAUSE = 15 * MINUTE

/** Of the reports in which this phone says how it is. The setting never leaves it. */
export interface TelemetryState {
  enabled: boolean
  lastSentAt: string | null
  /** null: the last report arrived. */
  lastError: string | null
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

export function loadTelemetryState(db: LocalDb): TelemetryState {
  const { enabled, lastSentAt, lastError } = readSettingObject(db, SETTING)
  return {
    enabled: enabled !== false,
    lastSentAt: textOrNull(lastSentAt),
    lastError: textOrNull(lastError),
  }
}

/** What is left out stays as it is. */
export const saveTelemetryState = (
  db: LocalDb,
  changes: Partial<Pick<TelemetryState, 'lastSentAt' | 'lastError'>>,
) => void changeSetting(db, SETTING, { ...loadTelemetryState(db), ...changes })

/** Also when the phone's clock was ahead at the last report. */
export function telemetryDue(db: LocalDb): boolean {
  const { enabled, lastSentAt } = loadTelemetryState(db)
  const since = appClock().getTime() - Date.parse(lastSentAt ?? '')
  return enabled && !(since >= 0 && since < PAUSE)
}
