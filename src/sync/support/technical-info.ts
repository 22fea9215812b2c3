import type { AppContext } from '../../store/app-context'
import { sanitizeDiagnostics } from '../../support/diagnostics'
import { deviceFacts } from '../device-report/device-facts'

/** What goes along with a report. `lastScreen` says from where somebody reports. */
export async function technicalInfo(app: AppContext, lastScreen: string, locale: string) {
  const { health, ...device } = await deviceFacts(app)
  return sanitizeDiagnostics({
    ...device,
    locale,
    dbSizeBytes: health.dbSizeBytes,
    lastBackupAt: health.lastBackupAt,
    lastScreen,
    sync: {
      enabled: health.syncEnabled,
      lastSyncAt: health.lastSyncAt,
      outboxCount: health.outboxCount,
      lastError: health.lastSyncError,
    },
    errors: app.errorLog.recentSnapshot().map(({ source, ...error }) => ({
      ...error,
      // Some are named after a job of two words.
      source: source.replaceAll(' ', '-'),
    })),
  })
}
