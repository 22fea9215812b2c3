/*
 * Sends one report with the phone's state and up to fifty pending errors, if one is due and the
 * phone has a token. Errors beyond fifty go back to the log before sending.
 */
import { nowIso } from '../../db/clock'
import type { AppContext } from '../../store/app-context'
import { SECOND } from '../../store/periodic-work'
import { errorText } from '../../values/app-error'
import { deviceFacts } from './device-facts'
import { saveTelemetryState, telemetryDue } from './telemetry-state'

const ERRORS_IN_A_REPORT = 50

/** Tells the makers how this phone is and what went wrong on it, so that they can mend it. */
export async function sendDeviceReport(app: AppContext) {
  const { db, cloud, errorLog } = app
  if (!telemetryDue(db) || !(await cloud.apiToken())) return
  const pending = errorLog.takePending()
  const errors = pending.slice(0, ERRORS_IN_A_REPORT)
  errorLog.returnPending(pending.slice(ERRORS_IN_A_REPORT))
  try {
    await cloud.callJson('POST', '/api/v1/devices/report', {
      body: { ...(await deviceFacts(app)), errors },
      timeoutMs: 15 * SECOND,
      needsAnswer: 'any',
    })
  } catch (error) {
    // Also reached when gathering the facts fails. The time of sending is left as it was, so a new
    // attempt need not wait.
    errorLog.returnPending(errors)
    saveTelemetryState(db, { lastError: errorText(error).slice(0, 300) })
    return
  }
  saveTelemetryState(db, { lastSentAt: nowIso(), lastError: null })
}
