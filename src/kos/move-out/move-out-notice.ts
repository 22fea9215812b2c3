import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { type Day, shortDateText } from '../../values/days'
import {
  dropInvoicesAfter,
  replanLeaseInvoices,
  restoreWrittenLines,
} from '../billing/refresh-invoices'
import { reopenMoveOutCheck } from '../inspections/start-inspection'
import { checkStaysLonger } from '../leases/room-availability'
import { refreshUnitStatus } from '../rooms/room-status'
import { loadKosLease } from '../tenancies/lease-records'

export type MoveOut = Row<'kos_moveouts'>

/** What a tenant who leaves is charged and given back; undefined: nobody has begun with it. */
export function loadMoveOutOfLease(db: LocalDb, leaseId: string): MoveOut | undefined {
  const moveOut = findRow(db, 'kos_moveouts', sharedIds.moveOut(leaseId))
  return moveOut?.deleted_at ? undefined : moveOut
}

/** Notes the last day of somebody who will leave; a second notice moves it. */
export function validateMoveOutNotice(store: StoreService, leaseId: string, day: Day) {
  const { db } = store
  store.requirePermission('services.manage')
  db.transaction(() => {
    const lease = loadKosLease(db, leaseId)
    const { status, start_on, end_on } = lease
    if (status !== 'AKTIF' && status !== 'AKAN_KELUAR') {
      throw new AppError('INVALID', 'Hanya kontrak berjalan yang bisa keluar')
    }
    if (start_on && day < start_on) {
      throw new AppError('INVALID', 'Tanggal keluar sebelum tanggal masuk').at('day')
    }
    if (end_on && day > end_on) {
      throw new AppError(
        'INVALID',
        `Tanggal keluar sesudah kontrak habis (${shortDateText(end_on)}). Perpanjang dulu.`,
      ).at('day')
    }
    refuseWhenSettled(db, leaseId)
    checkStaysLonger(db, lease, day)
    if (!lease.move_out_on || day > lease.move_out_on) reopenMoveOutCheck(db, lease, day)
    changeRow(db, 'kos_leases', lease, {
      status: 'AKAN_KELUAR',
      move_out_on: day,
      move_out_reason: null,
    })
    // An earlier notice may have taken back more.
    restoreWrittenLines(db, lease.schedule_id, day)
    dropInvoicesAfter(db, lease.schedule_id, day)
    replanLeaseInvoices(db, lease)
    refreshUnitStatus(db, lease.unit_id)
    writeAudit(store, 'KOS_MOVE_OUT_SET', 'kos_leases', leaseId, { moveOutOn: day })
  })
}

/** The tenant stays after all. */
export function validateMoveOutCancel(store: StoreService, leaseId: string) {
  const { db } = store
  store.requirePermission('services.manage')
  db.transaction(() => {
    const lease = loadKosLease(db, leaseId)
    if (lease.status !== 'AKAN_KELUAR') {
      throw new AppError('INVALID', 'Kontrak ini tidak sedang keluar')
    }
    refuseWhenSettled(db, leaseId)
    checkStaysLonger(db, lease, lease.end_on)
    reopenMoveOutCheck(db, lease, null)
    changeRow(db, 'kos_leases', lease, { status: 'AKTIF', move_out_on: null })
    const draft = loadMoveOutOfLease(db, leaseId)
    if (draft) changeRow(db, 'kos_moveouts', draft, { deleted_at: nowIso() })
    restoreWrittenLines(db, lease.schedule_id)
    replanLeaseInvoices(db, lease)
    refreshUnitStatus(db, lease.unit_id)
    writeAudit(store, 'KOS_MOVE_OUT_CANCEL', 'kos_leases', leaseId)
  })
}

function refuseWhenSettled(db: LocalDb, leaseId: string) {
  if (loadMoveOutOfLease(db, leaseId)?.status === 'SELESAI') {
    throw new AppError('INVALID', 'Hitung keluar sudah selesai')
  }
}
