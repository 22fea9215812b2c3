import { appClock } from '../../db/clock'
import type { AppContext } from '../../store/app-context'
import { hasBusinessProfile } from '../../store/first-screen'
import { lastBackupAt, makeBackup } from '../backup/make-backup'
import { isPutOff } from './offer-update'
import { isWithinDay, ownApp } from './update-state'

/**
 * Whether a new version may take over while nobody uses the app: not one that was put off, and only
 * with a copy of the data from this day.
 */
export async function mayUpdateQuietly(app: AppContext) {
  const own = ownApp(app)
  if (isPutOff(app)) return false
  if (!hasBusinessProfile(own.db) || isWithinDay(lastBackupAt(own), appClock())) return true
  try {
    await makeBackup(own, { tag: 'sebelum-pembaruan', keep: 30 })
    return true
  } catch (error) {
    own.errorLog.record(error, 'backup')
    return false
  }
}
