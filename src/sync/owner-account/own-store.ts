import type { Caller } from '../../store/api-client'
import { loadSyncSettings, updateSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import { isOwnStoreInCloud } from '../pull-changes'
import { registerDevice, type SyncingStore } from '../sync-call'

/**
 * Whether a new token leads to the store that this phone shares. With that of another owner the rows
 * of two businesses would mix.
 */
export async function leadsToOwnStore(store: SyncingStore, as: Caller) {
  const settings = loadSyncSettings(store.db)
  if (!settings.enabled) return true
  try {
    // The cloud shows a store only to phones that it knows there.
    const { deviceId, deviceCode } = await registerDevice(store, settings, as)
    if (!(await isOwnStoreInCloud(store, as))) return false
    updateSyncSettings(store.db, { deviceId, deviceCode })
    return true
  } catch (error) {
    if (error instanceof AppError && error.code === 'DEVICE_CODE_TAKEN') return false
    throw error
  }
}
