import type { LocalDb } from '../../db/local-db'
import { writeAudit } from '../../store/audit'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { setSyncFlag } from '../../store/sync-flag'
import { loadSyncSettings, type SyncSettings, updateSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { putCodeIntoNumbers } from '../document-codes'
import { forgetQueuedRows, queueAllRows, sendOldRowsAsOld } from '../outbox'
import { isOwnStoreInCloud } from '../pull-changes'
import { type RegisteredDevice, registerDevice } from '../sync-call'
import { readDeviceCode } from './device-code'

/** In the phone's notes: since when it has a store that was copied on another one. */
export const COPIED_AT = 'copied_at'

const MERGED = 'Data perangkat digabung ke usaha yang sudah punya data (dikonfirmasi)'

/**
 * From here on this phone shares its store. Where the cloud holds data of another one, or of one that
 * was copied, it fails with TENANT_HAS_DATA until somebody has agreed to mix the two.
 */
export async function switchSyncOn(store: StoreService, typedCode: string, mayMerge = false) {
  store.requirePermission('sync.manage')
  const { db, cloud } = store
  const device = {
    deviceCode: readDeviceCode(typedCode, 'H1'),
    deviceName: cloud.device.model,
    role: 'POS',
    locationId: loadSyncSettings(db).locationId ?? resolveCurrentLocationId(db),
  }
  const registered = await registerDevice(store, device)
  const { deviceId, deviceCode, tenantCursor } = registered
  // After a first sending that was cut off, what is there is this phone's own.
  const isOwnStore = tenantCursor > 0 && (await isOwnStoreInCloud(store))
  db.transaction(() => {
    const before = loadSyncSettings(db)
    const copiedAt = db.readMeta(COPIED_AT)
    const isKnown = isKnownHere(before, registered) || (isOwnStore && !copiedAt)
    const isMerge = tenantCursor > 0 && !isKnown
    if (isMerge && !mayMerge) throw storeHasData()
    // Numbers of one store stand on its tenants' receipts: they change only where two phones gave the same.
    if (isMerge && !isOwnStore) putCodeIntoNumbers(db, deviceCode)
    db.execute('DELETE FROM mobile_meta WHERE key = ?', [COPIED_AT])
    updateSyncSettings(db, {
      ...device,
      enabled: true,
      deviceId,
      deviceCode,
      branchChosen: true,
      cursor: before.deviceId === deviceId ? before.cursor : 0,
      ownMark: null,
      lastError: null,
    })
    writeAudit(store, 'ENABLE', 'sync', deviceId, summary(db), {
      before: { enabled: before.enabled, deviceCode: before.deviceCode, role: before.role },
      note: isMerge ? MERGED : null,
    })
    setSyncFlag(db, 'enabled', true)
    queueAllRows(db)
    const knownSince = copiedAt ?? before.lastPullAt
    if (isOwnStore || (tenantCursor > 0 && knownSince)) sendOldRowsAsOld(db, knownSince ?? '')
  })
}

/** What it reads from the cloud is its own business's. */
const isKnownHere = ({ deviceId, cursor }: SyncSettings, registered: RegisteredDevice) =>
  deviceId === registered.deviceId && cursor > 0

function summary(db: LocalDb) {
  const { enabled, deviceCode, role } = loadSyncSettings(db)
  return { enabled, deviceCode, role }
}

const storeHasData = () =>
  new AppError(
    'TENANT_HAS_DATA',
    'Usaha ini sudah punya data di server dari perangkat lain. Jika dilanjutkan, data HP ini akan DIGABUNG dengan data usaha tersebut — pengguna/peran/satuan bawaan bisa muncul dobel. Untuk HP tambahan, sebaiknya pasang ulang aplikasi lalu pilih "Gabung ke toko yang sudah ada". Pasang ulang menghapus yang hanya dicatat di HP ini.',
  )

/** The phone goes on alone. Switched on again it sends everything once more. */
export function switchSyncOff(store: StoreService) {
  store.requirePermission('sync.manage')
  const { db } = store
  db.transaction(() => {
    const { enabled, deviceCode, deviceId } = loadSyncSettings(db)
    updateSyncSettings(db, { enabled: false, lastError: null })
    writeAudit(store, 'DISABLE', 'sync', deviceId, undefined, { before: { enabled, deviceCode } })
    setSyncFlag(db, 'enabled', false)
    forgetQueuedRows(db)
  })
}
