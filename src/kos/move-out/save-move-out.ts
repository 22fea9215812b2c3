/*
 * Keeps the settlement of a lease and takes it from draft to sent or agreed. Saving computes it
 * anew and stores it with a hash of the result; agreeing and sending work on that stored row and
 * fail if there is none. The hash ties the steps together: it shows whether another phone has
 * saved in between, it is what a signature refers to, and a changed one puts the settlement back
 * to draft. Each step writes its audit entry in the same transaction as its change.
 */
import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import { changeRow, findRow, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { insertSignedAgreement } from '../inspections/inspection-agreement'
import { saveKosPhoto } from '../photos/kos-photos'
import { loadKosLease } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'
import { computeMoveOut, settlementHash } from './compute-move-out'
import type { MoveOutChoices } from './move-out-choices'
import { readMoveOutLines, savedMark } from './move-out-lines'
import { loadMoveOutOfLease, type MoveOut } from './move-out-notice'

const refundMethods = ['CASH', 'TRANSFER', 'QRIS_STATIC']

/**
 * Throws for a method that is not in the list, and otherwise returns nothing.
 */
export function checkRefundMethod(method: string) {
  if (!refundMethods.includes(method)) {
    throw new AppError('INVALID', 'Cara pengembalian tidak valid')
  }
}

/** Keeps a settlement as it comes out now. One that has changed must be sent and agreed again. */
export function saveMoveOut(
  store: StoreService,
  leaseId: string,
  choices: MoveOutChoices,
  refundMethod: string,
  /** Of what this changes: somebody else may have saved more since. */
  savedHash?: string,
): string {
  const { db } = store
  store.requirePermission('services.manage')
  // Checks, row and audit entry stand or fall together, and the hash is compared with the same row
  // that is then changed.
  return db.transaction(() => {
    const { status } = loadKosLease(db, leaseId)
    if (!isRunning(status)) {
      throw new AppError('INVALID', 'Kontrak ini sudah selesai')
    }
    checkRefundMethod(refundMethod)
    // The id follows from the lease, so saving again finds the same row and a lease has one
    // settlement at most.
    const id = sharedIds.moveOut(leaseId)
    // One that went with a notice that was taken back begins anew.
    const stored = findRow(db, 'kos_moveouts', id)
    // A deleted row counts as not saved for the checks below, but `stored` keeps it, because its
    // id is taken and it must be changed rather than inserted.
    const saved = stored?.deleted_at ? undefined : stored
    refuseFinished(saved)
    const before = readMoveOutLines(saved)
    // Without `savedHash` this check is left out. With it, the caller must have seen the latest
    // saved version.
    if (savedHash !== undefined && savedHash !== savedMark(saved)) {
      throw new AppError('INVALID', 'Rincian sudah diubah di HP lain. Buka lagi halaman ini.')
    }
    const calc = computeMoveOut(store, leaseId, choices)
    const { lines, sentence, leftIdr, heldIdr, refundIdr, forfeitIdr, ...totals } = calc.totals
    const hash = settlementHash(calc)
    // Not true for a first save or a revived row, so both start as drafts.
    const isSame = saved !== undefined && before.hash === hash
    const content = {
      choices,
      lines,
      sentence,
      hash,
      left: leftIdr,
      // A question that nothing has answered yet.
      ...(isSame && before.questions.length > 0 && { questions: before.questions }),
    }
    // Status and sending time are touched only when the hash differs, so saving the same result
    // again keeps a sent or agreed settlement as it is. The refund method is no input of the
    // calculation, so changing it alone does not make a draft.
    const columns = {
      inspection_id: calc.checkId,
      deposit_held_idr: heldIdr,
      lines_json: JSON.stringify(content),
      refund_idr: refundIdr,
      forfeit_idr: forfeitIdr,
      refund_method: refundMethod,
      ...(!isSame && { status: 'DRAFT', sent_at: null }),
    }
    // Clearing `deleted_at` brings back a row that went with an earlier notice.
    if (stored) changeRow(db, 'kos_moveouts', stored, { ...columns, deleted_at: null })
    else insertRow(db, 'kos_moveouts', { ...newRow(), id, lease_id: leaseId, ...columns })
    writeAudit(store, 'KOS_MOVE_OUT_SAVE', 'kos_moveouts', id, {
      refund: refundIdr,
      damage: totals.deductionsIdr,
      forfeit: forfeitIdr,
      rejected: totals.rejected.map(({ code }) => code),
    })
    return id
  })
}

/**
 * Nothing saved yet passes too; only a finished settlement is refused.
 */
function refuseFinished(moveOut: MoveOut | undefined) {
  if (moveOut?.status === 'SELESAI') throw new AppError('INVALID', 'Hitung keluar sudah selesai')
}

export function savedMoveOut({ db }: Pick<StoreService, 'db'>, leaseId: string): MoveOut {
  const moveOut = loadMoveOutOfLease(db, leaseId)
  if (!moveOut) throw new AppError('INVALID', 'Simpan hitung keluar dulu')
  return moveOut
}

/** The tenant agrees on this phone with what was saved last. Gives the id of the agreement. */
export function agreeMoveOutInStore(
  store: StoreService,
  leaseId: string,
  signature: Uint8Array,
  signerName: string,
): Promise<string> {
  const { db } = store
  store.requirePermission('services.operate')
  // An empty signature gives an empty list, not an empty picture. The database work runs in the
  // callback, which is handed the picture.
  return saveKosPhoto(store.phone.files, signature.length > 0 ? [signature] : [], ([picture]) =>
    db.transaction(() => {
      // Read inside the transaction, so the hash put on the agreement is that of the row marked as
      // agreed.
      const moveOut = savedMoveOut(store, leaseId)
      refuseFinished(moveOut)
      const agreementId = insertSignedAgreement(store, picture, {
        leaseId,
        subject: 'HITUNG_KELUAR',
        subjectId: moveOut.id,
        textHash: readMoveOutLines(moveOut).hash,
        signerName,
      })
      changeRow(db, 'kos_moveouts', moveOut, { status: 'DISETUJUI' })
      const after = { channel: 'IN_STORE' }
      writeAudit(store, 'KOS_MOVE_OUT_AGREE', 'kos_moveouts', moveOut.id, after)
      return agreementId
    }),
  )
}

/** Once the chat with the summary has opened. */
export function markMoveOutSent(store: StoreService, leaseId: string) {
  const { db } = store
  store.requirePermission('services.manage')
  db.transaction(() => {
    const moveOut = savedMoveOut(store, leaseId)
    // Sending again changes neither an agreed status nor the first sending time, but is still
    // written to the audit.
    if (moveOut.status === 'DRAFT') {
      changeRow(db, 'kos_moveouts', moveOut, { status: 'DIKIRIM', sent_at: nowIso() })
    }
    writeAudit(store, 'KOS_MOVE_OUT_SEND', 'kos_moveouts', moveOut.id)
  })
}
