import { appClock, nowIso } from '../../db/clock'
import type { AppContext } from '../../store/app-context'
import { businessProfile } from '../../store/business-profile'
import { hasBusinessProfile } from '../../store/first-screen'
import { ownerStoreService } from '../../store/owner-store'
import { HOUR, hasPassed, SECOND } from '../../store/periodic-work'
import { AppError, errorText } from '../../values/app-error'
import { type Day, dayBefore, localDay } from '../../values/days'
import {
  type DailyEmailSetting,
  patchDailyEmailSetting,
  readDailyEmailSetting,
} from './daily-email-setting'
import { dailyReportText } from './daily-report-text'
import { dailySummary } from './daily-summary'

const FIRST_HOUR = 6

/** Yesterday, unless its report is not wanted, not yet due or has been sent. */
export function reportDue(setting: DailyEmailSetting, now: Date): Day | undefined {
  const yesterday = dayBefore(localDay(now))
  const isWanted = setting.enabled && setting.to !== null
  if (!isWanted || now.getHours() < FIRST_HOUR || setting.lastSentFor === yesterday) return
  return isJustTried(setting, now) ? undefined : yesterday
}

/** The answer alone may have been lost: the owner must not get the same report all day. */
const isJustTried = ({ lastAttemptAt }: DailyEmailSetting, now: Date) =>
  !hasPassed(HOUR, Date.parse(lastAttemptAt ?? ''), now.getTime())

/** Sends the owner the figures of yesterday, once. Without an account nobody could send them on. */
export async function runDailyEmailReport(app: AppContext) {
  const { db, cloud } = app
  if (!(await cloud.apiToken())) return
  const setting = readDailyEmailSetting(db)
  const day = reportDue(setting, appClock())
  if (!day || !hasBusinessProfile(db)) return
  // Before anything is sent: the app may be closed while it waits for the answer.
  patchDailyEmailSetting(db, { lastAttemptAt: nowIso() })
  try {
    const body = { to: setting.to, ...reportOf(app, day) }
    await cloud.callJson('POST', '/api/v1/devices/email', {
      body,
      timeoutMs: 30 * SECOND,
      needsAnswer: 'any',
    })
    patchDailyEmailSetting(db, { lastError: null, lastSentFor: day, lastSentAt: nowIso() })
  } catch (error) {
    patchDailyEmailSetting(db, { lastError: errorText(error) })
    app.errorLog.report(error, 'daily report')
  }
}

/** With the eyes of the owner, whoever is signed in: it covers all buildings. */
function reportOf(app: AppContext, day: Day) {
  const owner = ownerStoreService(app)
  if (!owner) throw new AppError('NO_OWNER', 'Tidak ada pemilik yang aktif.')
  const fromName = businessProfile(app.db).name || 'Toko'
  return { ...dailyReportText(dailySummary(owner, day), fromName), replyTo: null, fromName }
}
