import type { LocalDb } from '../../db/local-db'
import { loadSyncSettings } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'

/** A phone on which the owner only watches the business; it takes no cash. */
export function isOwnerMonitoringDevice(db: LocalDb) {
  const { enabled, role } = loadSyncSettings(db)
  return enabled && role === 'OWNER'
}

export const ownerDeviceText =
  'Perangkat ini diatur sebagai perangkat owner (pemantauan). Transaksi kasir dilakukan di perangkat kasir.'

export function refuseOnOwnerDevice(db: LocalDb) {
  if (isOwnerMonitoringDevice(db)) throw new AppError('OWNER_DEVICE', ownerDeviceText)
}
