import type { StoreService } from '../../store/store-service'
import type { KosLease } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'
import { moveInCheckOf } from './inspection-records'

const texts: Record<string, string> = {
  DRAFT: 'Lanjutkan cek masuk',
  SELESAI: 'Cek masuk selesai',
  DISETUJUI: 'Cek masuk disetujui penghuni',
}

/** What the page of a lease says about the check at move-in. */
export function moveInCheck(store: StoreService, lease: KosLease) {
  const check = moveInCheckOf(store.db, lease)
  return {
    /** null: it has not been started. */
    id: check?.id ?? null,
    isDone: check !== undefined && check.status !== 'DRAFT',
    text: texts[check?.status ?? ''] ?? 'Cek masuk',
    canOpen:
      store.hasPermission('services.operate') && (check !== undefined || isRunning(lease.status)),
  }
}
