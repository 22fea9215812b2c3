import { appClock } from '../../db/clock'
import type { StoreService } from '../../store/store-service'
import { savePaymentSettings } from './payment-settings'

/** Stores the JPEG that buyers scan, in place of the one before. */
export async function saveQrisPicture(store: StoreService, picture: Uint8Array) {
  store.requirePermission('settings.manage')
  const { files } = store.phone
  const path = `qris_${appClock().getTime()}.jpg`
  await files.write(path, picture)
  const { qrisImagePath: older } = savePaymentSettings(store, () => ({ qrisImagePath: path }))
  // A file that stays behind harms nobody.
  if (older && older !== path) await files.remove(older).catch(() => {})
}

/** The file stays until the next one takes its place. */
export const removeQrisPicture = (store: StoreService) =>
  void savePaymentSettings(store, () => ({ qrisImagePath: null }))
