import type { StoreService } from '../../store/store-service'
import type { KosLease } from '../leases/lease-records'
import { isDone, loadInspectionOfLease } from './inspection-records'

/** What the page of a lease says about the check at move-in. */
export function moveInCheck(store: StoreService, lease: KosLease) {
  const check = loadInspectionOfLease(store.db, lease.id, 'MASUK')
  const isRunning = lease.status === 'AKTIF' || lease.status === 'AKAN_KELUAR'
  return {
    /** null: it has not been started. */
    id: check?.inspection.id ?? null,
    isDone: check !== undefined && isDone(check),
    text: !check
      ? 'Cek masuk'
      : check.inspection.status === 'DISETUJUI'
        ? 'Cek masuk disetujui penghuni'
        : isDone(check)
          ? 'Cek masuk selesai'
          : 'Lanjutkan cek masuk',
    canOpen: store.hasPermission('services.operate') && (check !== undefined || isRunning),
  }
}
