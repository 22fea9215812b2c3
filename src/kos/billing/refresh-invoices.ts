import { refreshInvoicesOf, refreshScheduleInvoices } from '../../billing/invoices/refresh-invoices'
import { DamagedTerms } from '../../billing/terms/damaged-terms'
import { type BillSchedule, loadBillSchedule } from '../../billing/terms/schedules'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { answerTaps } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'
import { dropInvoicesAfter } from './dropped-bills'
import { KOS } from './kos-billing-app'
import { closeRenewedLeases } from './renewed-leases'

/**
 * Brings all bills of running leases up to date and returns the ids of those it keeps up. A lease
 * that fails is told and holds up no other.
 */
export function refreshAllKosInvoices(
  store: StoreService,
  onError: (error: unknown) => void,
): string[] {
  const { db } = store
  if (!store.hasPermission('services.operate')) return []
  const today = businessToday(db)
  closeRenewedLeases(db, today, onError)
  return refreshInvoicesOf(db, activeSchedules(db), today, onError)
}

const activeSchedules = (db: LocalDb) =>
  db.select<BillSchedule>(
    `SELECT * FROM bill_schedules WHERE app = ? AND status = 'ACTIVE' AND deleted_at IS NULL
     ORDER BY start_on, id`,
    [KOS],
  )

const SCHEDULES_IN_A_STEP = 20

/** The same while somebody works with the app: between two steps their taps are answered. */
export async function refreshKosInvoicesInSteps(
  store: StoreService,
  onError: (error: unknown) => void,
) {
  const { db } = store
  if (!store.hasPermission('services.operate')) return
  const today = businessToday(db)
  closeRenewedLeases(db, today, onError)
  const ids = activeSchedules(db).map(({ id }) => id)
  for (let at = 0; at < ids.length; at += SCHEDULES_IN_A_STEP) {
    await answerTaps()
    // Read anew: the tap before this step may have ended a lease.
    const schedules = schedulesNow(db, ids.slice(at, at + SCHEDULES_IN_A_STEP))
    refreshInvoicesOf(db, schedules, today, onError)
  }
}

const schedulesNow = (db: LocalDb, ids: readonly string[]) =>
  db.select<BillSchedule>(
    `SELECT * FROM bill_schedules
     WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL ORDER BY start_on, id`,
    [JSON.stringify(ids)],
  )

/**
 * After anything that a lease's bills follow. A person without the right leaves it to the next refresh;
 * a lease that gets no bills, as its terms are damaged, is read and changed all the same.
 */
export function refreshLeaseInvoices(
  store: StoreService,
  leaseId: string,
  day: Day = businessToday(store.db),
): string[] {
  const { schedule_id } = loadKosLease(store.db, leaseId)
  if (!schedule_id || !store.hasPermission('services.operate')) return []
  try {
    return refreshScheduleInvoices(store, schedule_id, day)
  } catch (error) {
    if (!(error instanceof DamagedTerms)) throw error
    return []
  }
}

/** The same inside a change of the lease that was allowed already: its bills belong to it. */
export function replanLeaseInvoices(db: LocalDb, { schedule_id }: Pick<KosLease, 'schedule_id'>) {
  if (!schedule_id) return
  refreshInvoicesOf(db, [loadBillSchedule(db, schedule_id)], businessToday(db), (error) => {
    if (!(error instanceof DamagedTerms)) throw error
  })
}

/** Before a lease is settled its bills end with the day on which the tenant leaves. */
export function resyncLeaseInvoices(store: StoreService, leaseId: string) {
  const { status, schedule_id, move_out_on } = loadKosLease(store.db, leaseId)
  if (status === 'SELESAI') return
  store.db.transaction(() => {
    if (move_out_on) dropInvoicesAfter(store.db, schedule_id, move_out_on)
    refreshLeaseInvoices(store, leaseId)
  })
}
