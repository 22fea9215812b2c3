/*
 * Ends a move-out in one transaction: the settlement is computed afresh, compared with the saved
 * hash, its money is moved, the lease is closed, and the move-out row gets status SELESAI with the
 * final sums. That status makes a repeat return the stored refund before anything is computed or
 * paid. The outer function takes a PIN and hands the same steps over as a callback, so the rules
 * stand in one place.
 */
import { nowIso } from '../../db/clock'
import { withIdsOnce } from '../../db/deeds'
import { withIdsOfVersion } from '../../db/ids'
import { changeRow, findRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { changeAfterPin } from '../../store/pin'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { closeLease, type RoomAfter } from './close-lease'
import { computeMoveOut, settlementHash } from './compute-move-out'
import { readMoveOutLines } from './move-out-lines'
import { checkRefundMethod, savedMoveOut } from './save-move-out'
import { moveSettledMoney } from './settled-money'

export interface MoveOutFinish {
  refundMethod: string
  roomAfter: RoomAfter
}

/** Settles what was saved and ends the lease, all or nothing. Gives what was paid back. */
export function validateMoveOutFinish(
  store: StoreService,
  leaseId: string,
  { refundMethod, roomAfter }: MoveOutFinish,
): number {
  const { db } = store
  store.requirePermission('services.manage')
  store.requirePermission('sales.checkout')
  if (roomAfter !== 'KOSONG' && roomAfter !== 'PERBAIKAN') {
    throw new AppError('INVALID', 'Status kamar tidak valid')
  }
  return db.transaction(() => {
    const moveOut = savedMoveOut(store, leaseId)
    // Whoever asks once more gets no money once more.
    if (moveOut.status === 'SELESAI') return moveOut.refund_idr
    // Comes after the early return, so a repeat that names another method still gets the stored
    // refund as its answer.
    checkRefundMethod(refundMethod)
    const calc = computeMoveOut(store, leaseId)
    // One warning is enough to stop; of several, only the first is told.
    const [warning] = calc.warnings
    if (warning) throw new AppError('INVALID', warning)
    // Has to pass before money moves: the sums below come from the new computation, and an equal
    // hash ties them to the one that was saved.
    if (settlementHash(calc) !== readMoveOutLines(moveOut).hash) {
      throw new AppError(
        'KOS_MOVE_OUT_CHANGED',
        'Rincian berubah sejak disimpan. Periksa lagi lalu simpan.',
      )
    }
    const { refundIdr, forfeitIdr, deductionsIdr, leftIdr } = calc.totals
    withIdsOnce(db, `kos-moveout|${leaseId}`, () =>
      withIdsOfVersion([settlementHash(calc), refundMethod], () =>
        moveSettledMoney(store, calc, { moveOutId: moveOut.id, refundMethod }),
      ),
    )
    closeLease(store, calc, roomAfter)
    // SELESAI also closes the way back: from here on a new notice and a cancelled one are both
    // refused for this lease.
    changeRow(db, 'kos_moveouts', moveOut, {
      status: 'SELESAI',
      done_at: nowIso(),
      refund_method: refundMethod,
      refund_idr: refundIdr,
      forfeit_idr: forfeitIdr,
    })
    writeAudit(store, 'KOS_MOVE_OUT_DONE', 'kos_leases', leaseId, {
      refund: refundIdr,
      method: refundMethod,
      damage: deductionsIdr,
      forfeit: forfeitIdr,
      left: leftIdr,
      room: roomAfter,
    })
    return refundIdr
  })
}

/** Gives money back: who does it shows that the phone is in their own hand. */
export function finishMoveOut(
  store: StoreService,
  leaseId: string,
  { pin, ...finish }: MoveOutFinish & { pin: string },
): Promise<number> {
  const { db, session } = store
  store.requirePermission('services.manage')
  const check = {
    read: () => findRow(db, 'users', session.userId),
    pin: pin.trim(),
    wrongPin: new AppError('PIN_WRONG', 'PIN salah').at('pin'),
  }
  return changeAfterPin(db, check, () => validateMoveOutFinish(store, leaseId, finish))
}
