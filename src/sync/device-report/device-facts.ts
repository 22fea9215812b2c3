/*
 * Puts together the part of a device report that describes the phone: app and system versions,
 * model, and the health of sync, outbox and database. The health values are read anew at each
 * call.
 */
import type { LocalDb } from '../../db/local-db'
import type { DeviceDetails } from '../../platform/device'
import type { AppContext } from '../../store/app-context'
import { loadSyncSettings } from '../../store/sync-settings'
import { redactDiagnosticText } from '../../support/redact'
import { appIdentity } from '../../values/identity'
import { isText } from '../../values/json'
import { pendingRowCount } from '../outbox'

/** What this phone is, and how it is; nothing about the house or its people. */
export async function deviceFacts({ db, phone, device }: AppContext) {
  // If the phone cannot tell its details, the report still goes out, with null for each of them.
  const details: DeviceDetails = await phone.device.info().catch(() => ({}))
  return {
    appVersion: device.appVersion,
    platform: device.platform,
    arch: details.abi ?? null,
    osRelease: systemText(details),
    app: appIdentity.packageId,
    model: details.model ?? null,
    health: healthOf(db),
  }
}

/**
 * Release 14 with sdk 34 gives "Android 14 (API 34)"; without a release the text is null, even if
 * the sdk is known.
 */
const systemText = ({ release, sdk }: DeviceDetails) =>
  release ? `Android ${release}${sdk === undefined ? '' : ` (API ${sdk})`}` : null

function healthOf(db: LocalDb) {
  const { enabled, deviceCode, lastPullAt, lastError } = loadSyncSettings(db)
  const message = lastError?.message
  // The error is redacted before it is cut, as a cut through a number could hide it from the
  // redaction.
  return {
    deviceCode: enabled ? deviceCode : null,
    syncEnabled: enabled,
    lastSyncAt: lastPullAt,
    lastSyncError: isText(message) ? redactDiagnosticText(message).slice(0, 300) : null,
    outboxCount: pendingRowCount(db),
    dbSizeBytes: databaseSize(db),
    lastBackupAt: db.readMeta('lastBackupAt') ?? null,
    // The core starts with the app and ends with it.
    uptimeSec: Math.floor(performance.now() / 1000),
  }
}

const databaseSize = (db: LocalDb) =>
  db.selectOne<{ bytes: number }>(
    'SELECT page_count * page_size AS bytes FROM pragma_page_count(), pragma_page_size()',
  )?.bytes ?? 0
