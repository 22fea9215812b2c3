import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { gatePostLocationId, isGateEnabled, readGateDevice } from '../settings/gate-config'
import { staffHasGateRight } from '../staff-jobs/staff-jobs'

export const isKosManager = (store: StoreService) =>
  store.hasPermission('settings.manage') || store.hasPermission('services.manage')

/** Whether the signed-in person may work at the guard post of a building. */
export const canOperateGate = (store: StoreService, locationId = gatePostLocationId(store.db)) =>
  store.hasPermission('services.operate') &&
  isGateEnabled(store.db, locationId) &&
  staffHasGateRight(store.db, store.session)

/** Who keeps the gate with this phone, where the guard post takes the place of the home; null: nobody. */
export const guardOfPost = (store: StoreService) =>
  readGateDevice(store.db).post && canOperateGate(store) ? store.session.userId : null

/** Comes before all that is written into the gate book of a building. */
export function requireGateWork(store: StoreService, locationId: string | null) {
  store.requirePermission('services.operate')
  if (!isGateEnabled(store.db, locationId)) {
    throw new AppError('KOS_GATE_OFF', 'Buku Keluar Masuk belum dinyalakan di gedung ini')
  }
  if (!staffHasGateRight(store.db, store.session)) {
    throw new AppError('FORBIDDEN', 'Izin Pos jaga belum dinyalakan untuk Anda')
  }
}
