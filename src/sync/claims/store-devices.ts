import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { dayTimeText } from '../../values/days'
import { isObject, isText } from '../../values/json'

export interface StoreDevice {
  code: string
  name: string
  /** When it last fetched what the others did, or "-". */
  lastPull: string
}

/** All phones and computers that share this store, as the cloud knows them. */
export async function storeDevices(store: StoreService): Promise<StoreDevice[]> {
  store.requirePermission('sync.manage')
  if (!loadSyncSettings(store.db).enabled) return []
  const { list, devices } = await store.cloud.callJson('GET', '/api/v1/sync/devices')
  const found = [list, devices].find(Array.isArray) ?? []
  return found.filter(isObject).map(({ deviceCode, deviceName, lastPullAt }) => ({
    code: isText(deviceCode) ? deviceCode : '-',
    name: isText(deviceName) ? deviceName : '',
    lastPull: isText(lastPullAt) ? dayTimeText(lastPullAt) : '-',
  }))
}
