/*
 * Saves and deletes the photo that proves a payment, and holds the queries, paths and permission
 * rule that the views and the cloud exchange share. Rows are never erased here: deleting or
 * replacing sets deleted_at, in one transaction with the audit entry. Files follow the rows: a new
 * one is written before its row, and an old one is removed only after the transaction has ended.
 */
import { isoUtc, nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { savePhotoFiles } from '../../platform/photo-files'
import { writeAudit } from '../../store/audit'
import { requireOutletAccess } from '../../store/location-access'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'

const KEPT_DAYS = 90
const DAY_MS = 24 * 60 * 60 * 1000

/**
 * The one list behind both the type and the check at run time in requireProvable.
 */
const sources = ['CAMERA', 'GALLERY'] as const
export type ProofSource = (typeof sources)[number]

type ProofRow = Row<'payment_proofs'>

export const proofPath = (id: string) => `photos/${id}.jpg`

export const paymentPhotoApiPath = (id: string) => `/api/v1/photos/payment/${id}`

/** What the buyer's own phone can show a receipt of. */
export const nonCashPayments = (db: LocalDb, saleId: string) =>
  db.select<Row<'payments'>>(
    `SELECT * FROM payments
     WHERE sale_id = ? AND method IN ('TRANSFER', 'QRIS_STATIC', 'EWALLET') ORDER BY at, id`,
    [saleId],
  )

/** The newest first: phones that were offline may each have added one. */
const liveProofs = (db: LocalDb, paymentId: string) =>
  db.select<ProofRow>(
    `SELECT * FROM payment_proofs WHERE payment_id = ? AND deleted_at IS NULL
     ORDER BY taken_at DESC, id DESC`,
    [paymentId],
  )

/**
 * Undefined if the payment has no live proof.
 */
export const latestPaymentProof = (db: LocalDb, paymentId: string) => liveProofs(db, paymentId)[0]

export const findSale = (db: LocalDb, id: string) =>
  db.selectOne<Row<'sales'>>('SELECT * FROM sales WHERE id = ?', [id])

/** Who checks payments, and the cashier for what they sold. */
export const canManagePaymentProof = (store: StoreService, sale: Row<'sales'> | undefined) =>
  store.hasPermission('payments.verify') ||
  (store.hasPermission('sales.checkout') && sale?.user_id === store.session.userId)

/**
 * Permission is checked before existence, so a user without payments.verify is refused for an
 * unknown id just as for another's sale. The outlet comes last, as it needs the sale's location.
 */
function requireManagedSale(store: StoreService, saleId: string) {
  const sale = findSale(store.db, saleId)
  if (!canManagePaymentProof(store, sale)) store.requirePermission('payments.verify')
  if (!sale) throw notFound('Transaksi')
  requireOutletAccess(store.db, store.session.userId, sale.location_id)
  return sale
}

export interface NewPaymentProof {
  saleId: string
  paymentId: string
  picture: Uint8Array
  source: ProofSource
}

/** A new photo takes the place of the one that the payment had. */
export async function savePaymentProof(
  store: StoreService,
  { picture, ...proof }: NewPaymentProof,
): Promise<string> {
  const { db, session } = store
  const { files } = store.phone
  // Checked before anything is written, so a refused request costs no file.
  requireProvable(store, proof)
  const { id, replaced } = await savePhotoFiles(files, proofPath, [picture], ([file]) =>
    db.transaction(() => {
      // The sale may have been cancelled while the file was written.
      requireProvable(store, proof)
      const { saleId, paymentId, source } = proof
      const now = nowIso()
      const before = liveProofs(db, paymentId)
      // Ends every live proof, not just the newest, since several phones may each have added one.
      // If the insert below fails, the transaction brings them back.
      for (const old of before) changeRow(db, 'payment_proofs', old, { deleted_at: now })
      insertRow(db, 'payment_proofs', {
        ...file!,
        payment_id: paymentId,
        sale_id: saleId,
        user_id: session.userId,
        source,
        taken_at: now,
        cloud: 1,
        purge_at: proofPurgeAt(now),
        created_at: now,
        updated_at: now,
      })
      // The audit entry names only the newest of the replaced proofs; replaced is undefined for a
      // first photo.
      const after = { paymentId, proofId: file!.id, source, replaced: before[0]?.id }
      writeAudit(store, 'PAYMENT_PROOF_ADD', 'sales', saleId, after, {
        note: before.length > 0 ? 'Foto bukti bayar diganti' : 'Foto bukti bayar',
      })
      return { id: file!.id, replaced: before }
    }),
  )
  // Only after the commit: removed earlier, the old photo would be lost if the transaction failed.
  await removeFiles(store, replaced)
  return id
}

/**
 * Throws unless this user may add a proof to this payment now. The order decides the message:
 * sale, source, status, then payment. The payment must be a non-cash one of this very sale.
 */
function requireProvable(
  store: StoreService,
  { saleId, paymentId, source }: Omit<NewPaymentProof, 'picture'>,
) {
  const sale = requireManagedSale(store, saleId)
  if (!sources.includes(source)) throw new AppError('INVALID', 'Sumber foto tidak valid')
  if (sale.status === 'VOIDED') throw new AppError('INVALID', 'Transaksi ini sudah dibatalkan')
  if (nonCashPayments(store.db, saleId).some(({ id }) => id === paymentId)) return
  throw new AppError('INVALID', 'Foto bukti hanya untuk pembayaran transfer, QRIS, atau e-wallet')
}

/**
 * Adds 90 days of 24 hours in UTC: 2025-01-31T10:00Z gives 2025-05-01T10:00Z.
 */
export const proofPurgeAt = (takenAt: string) =>
  isoUtc(new Date(Date.parse(takenAt) + KEPT_DAYS * DAY_MS))

export async function deletePaymentProof(store: StoreService, id: string) {
  // The lookup, the check, the mark and the audit entry share one transaction, so a refusal or
  // failure leaves no half-done deletion.
  const proof = store.db.transaction(() => {
    const found = requireRow(store.db, 'payment_proofs', id, 'Foto bukti')
    const { sale_id, payment_id } = found
    requireManagedSale(store, sale_id)
    changeRow(store.db, 'payment_proofs', found, { deleted_at: nowIso() })
    const after = { paymentId: payment_id, proofId: id }
    writeAudit(store, 'PAYMENT_PROOF_DELETE', 'sales', sale_id, after, {
      note: 'Foto bukti bayar dihapus',
    })
    return found
  })
  // Failures to remove the file don't reject, because the deletion already stands in the database.
  await removeFiles(store, [proof])
}

/** What can't be removed now goes with the next purge, as its row is deleted. */
const removeFiles = ({ phone }: StoreService, proofs: ProofRow[]) =>
  Promise.allSettled(proofs.map(({ id }) => phone.files.remove(proofPath(id))))
