import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { type Day, shortDateText } from '../../values/days'
import { dropInvoicesAfter, restoreWrittenLines } from '../billing/dropped-bills'
import { replanLeaseInvoices } from '../billing/refresh-invoices'
import { reopenMoveOutCheck } from '../inspections/start-inspection'
import { checkStaysLonger, tenantInTheWay } from '../leases/room-availability'
import { refreshUnitStatus } from '../rooms/room-status'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'
import { leasesOfTenancy } from '../tenancies/same-tenancy'

export type MoveOut = Row<'kos_moveouts'>

/** What a tenant who leaves is charged and given back; undefined: nobody has begun with it. */
export function loadMoveOutOfLease(db: LocalDb, leaseId: string): MoveOut | undefined {
  const moveOut = findRow(db, 'kos_moveouts', sharedIds.moveOut(leaseId))
  return moveOut?.deleted_at ? undefined : moveOut
}

/** The leases of a tenant in this room, the first one first, also those that are over. */
const leasesToLeave = (db: LocalDb, { id, unit_id }: KosLease) =>
  leasesOfTenancy(db, id).filter((lease) => lease.unit_id === unit_id)

/**
 * Notes the last day of somebody who will leave; a second notice moves it. It ends every lease that
 * would run longer, also a renewal that begins only after it.
 */
export function validateMoveOutNotice(store: StoreService, leaseId: string, day: Day) {
  const { db } = store
  store.requirePermission('services.manage')
  db.transaction(() => {
    const lease = loadKosLease(db, leaseId)
    const { end_on } = lease
    if (!isRunning(lease.status)) {
      throw new AppError('INVALID', 'Hanya kontrak berjalan yang bisa keluar')
    }
    const leases = leasesToLeave(db, lease)
    const movedInOn = leases[0]?.start_on
    if (movedInOn && day < movedInOn) {
      throw new AppError('INVALID', 'Tanggal keluar sebelum tanggal masuk').at('day')
    }
    if (end_on && day > end_on) {
      checkStaysLonger(db, lease, day)
      throw afterTheEnd(db, lease, end_on)
    }
    refuseWhenSettled(db, leaseId)
    checkStaysLonger(db, lease, day)
    if (!lease.move_out_on || day > lease.move_out_on) reopenMoveOutCheck(db, lease, day)
    for (const one of leases) {
      const runsLonger = one.end_on === null || one.end_on >= day
      setLastDay(db, one, runsLonger ? day : null)
    }
    const running = leases.filter(({ status }) => isRunning(status))
    for (const { schedule_id } of running) {
      // An earlier notice may have taken back more.
      restoreWrittenLines(db, schedule_id, day)
      dropInvoicesAfter(db, schedule_id, day)
    }
    for (const one of running) replanLeaseInvoices(db, one)
    refreshUnitStatus(db, lease.unit_id)
    writeAudit(store, 'KOS_MOVE_OUT_SET', 'kos_leases', leaseId, { moveOutOn: day })
  })
}

/** Before the next tenant comes there may be days left, but no month for which to renew. */
function afterTheEnd(db: LocalDb, lease: KosLease, lastDay: Day) {
  const end = shortDateText(lastDay)
  const whatToDo = tenantInTheWay(db, lease)
    ? `Isi ${end}, lalu tagih hari tambahannya dengan "Potongan lain" di Hitung keluar.`
    : 'Perpanjang dulu.'
  return new AppError('INVALID', `Tanggal keluar sesudah kontrak habis (${end}). ${whatToDo}`).at(
    'day',
  )
}

/** A lease that is over because it was renewed stays so. */
function setLastDay(db: LocalDb, lease: KosLease, move_out_on: Day | null) {
  const status = !isRunning(lease.status) ? lease.status : move_out_on ? 'AKAN_KELUAR' : 'AKTIF'
  const reason = move_out_on && { move_out_reason: null }
  changeRow(db, 'kos_leases', lease, { status, move_out_on, ...reason })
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
    const leases = leasesToLeave(db, lease)
    for (const one of leases) setLastDay(db, one, null)
    const draft = loadMoveOutOfLease(db, leaseId)
    if (draft) changeRow(db, 'kos_moveouts', draft, { deleted_at: nowIso() })
    const running = leases.filter(({ status }) => isRunning(status))
    for (const { schedule_id } of running) restoreWrittenLines(db, schedule_id)
    for (const one of running) replanLeaseInvoices(db, one)
    refreshUnitStatus(db, lease.unit_id)
    writeAudit(store, 'KOS_MOVE_OUT_CANCEL', 'kos_leases', leaseId)
  })
}

function refuseWhenSettled(db: LocalDb, leaseId: string) {
  if (loadMoveOutOfLease(db, leaseId)?.status === 'SELESAI') {
    throw new AppError('INVALID', 'Hitung keluar sudah selesai')
  }
}
