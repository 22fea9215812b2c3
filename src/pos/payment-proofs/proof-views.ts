/*
 * Reads payment proofs for the screens: the tiles of a sale, one proof in full, its bare picture,
 * and the download of a photo that another phone took. Each call first finds the sale and checks
 * that the user may see it, then joins the row with what this phone really has on file. The row
 * alone tells whether the server has the photo; reading the file tells whether this phone does.
 * The texts for storage and last day are built here, so tiles and detail view agree.
 */
import { findRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { cleanPhoto } from '../../platform/photo-files'
import { requireOutletAccess } from '../../store/location-access'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { AppError, notFound } from '../../values/app-error'
import { localDay, shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { methodLabel } from '../cash/method-labels'
import {
  canManagePaymentProof,
  findSale,
  latestPaymentProof,
  nonCashPayments,
  paymentPhotoApiPath,
  proofPath,
} from './payment-proofs'

type ProofRow = Row<'payment_proofs'>

export interface PaymentProofTile {
  paymentId: string
  title: string
  details: string
  canAdd: boolean
  /** null: none yet. */
  proof: { id: string; isHere: boolean } | null
}

/** The payments of a sale that a photo can prove, with what there is of each. */
export async function saleProofs(store: StoreService, saleId: string): Promise<PaymentProofTile[]> {
  const sale = requireSeenSale(store, saleId)
  const payments = nonCashPayments(store.db, saleId)
  // The same for all tiles of the sale; each tile then also needs to have no proof yet.
  const canAdd = canManagePaymentProof(store, sale) && sale.status !== 'VOIDED'
  return Promise.all(
    payments.map(async ({ id, method, amount }) => {
      const proof = latestPaymentProof(store.db, id)
      // Reads the whole file to learn whether it is here, as a row may have come without one.
      const isHere = proof !== undefined && (await readPicture(store, proof)) !== null
      // False for a single payment, so the title falls back to a general one; with several, method
      // and amount tell them apart.
      const label = payments.length > 1 && `${methodLabel(method)} · ${rupiahText(amount)}`
      return {
        paymentId: id,
        title: label || (proof ? 'Foto bukti bayar' : 'Bukti bayar'),
        details: proof
          ? `${whereText(proof, isHere)} · sampai ${lastDayText(proof)}`
          : 'Belum ada foto bukti.',
        canAdd: canAdd && !proof,
        proof: proof ? { id: proof.id, isHere } : null,
      }
    }),
  )
}

export interface PaymentProofView {
  id: string
  saleId: string
  paymentId: string
  /** null: this phone has no file of it. */
  picture: Uint8Array | null
  note: string
  /**
   * Says only that the server has the photo; it can be true while the picture is here too.
   */
  canDownload: boolean
  canReplace: boolean
  canDelete: boolean
  deletionText: string
}

export async function paymentProof(store: StoreService, id: string): Promise<PaymentProofView> {
  const proof = requireRow(store.db, 'payment_proofs', id, 'Foto bukti')
  const sale = requireSeenSale(store, proof.sale_id)
  // Seeing a proof needs less than managing it. Someone who may only look gets the view with both
  // flags false, and a cancelled sale still allows deletion but no replacement.
  const canManage = canManagePaymentProof(store, sale)
  return {
    id,
    saleId: proof.sale_id,
    paymentId: proof.payment_id,
    picture: await readPicture(store, proof),
    note: `Disimpan sampai ${lastDayText(proof)}, lalu dihapus otomatis. ${storageStatusText(proof)}.`,
    canDownload: isOnServer(proof),
    canReplace: canManage && sale.status !== 'VOIDED',
    canDelete: canManage,
    deletionText: proof.uploaded_at
      ? 'Foto dihapus dari HP ini dan dari server.'
      : 'Foto dihapus dari HP ini.',
  }
}

/** null: this phone has no file of it. */
export async function proofPicture(store: StoreService, id: string): Promise<Uint8Array | null> {
  // An unknown id gives null here, where paymentProof raises an error.
  const proof = findRow(store.db, 'payment_proofs', id)
  if (!proof) return null
  requireSeenSale(store, proof.sale_id)
  return readPicture(store, proof)
}

/** Brings a photo of another phone here. */
export async function downloadPaymentProof(store: StoreService, id: string): Promise<void> {
  const proof = requireRow(store.db, 'payment_proofs', id, 'Foto bukti')
  requireSeenSale(store, proof.sale_id)
  // Nothing to fetch if the file is already here, so calling twice does no harm.
  if (await readPicture(store, proof)) return
  // Comes before the check of the cloud: turning on sync wouldn't help while the photo isn't on
  // the server.
  if (!isOnServer(proof)) throw new AppError('NOT_FOUND', 'Foto ada di HP lain')
  if (!(await canUseProofCloud(store))) {
    throw new AppError(
      'SYNC_REQUIRED',
      'Foto tersimpan di server. Aktifkan sinkronisasi dan internet untuk mengunduhnya.',
    )
  }
  const { bytes } = await store.cloud.getBytes(paymentPhotoApiPath(id))
  // The bytes pass through cleanPhoto before they are stored. The row stays as it is; the file at
  // this path is enough for the next read to find it.
  await store.phone.files.write(proofPath(id), cleanPhoto(bytes))
}

/**
 * Needs both sync turned on and a token; the token isn't asked for while sync is off.
 */
const canUseProofCloud = async ({ db, cloud }: StoreService) =>
  loadSyncSettings(db).enabled && (await cloud.apiToken()) !== undefined

/** Whoever may look at a sale's receipt may look at what proves its payments. */
function requireSeenSale(store: StoreService, saleId: string) {
  // Either permission will do, whoever made the sale. This is checked before the lookup, so a user
  // with neither is refused whether or not the sale exists.
  if (!store.hasPermission('sales.checkout')) store.requirePermission('sales.view')
  const sale = findSale(store.db, saleId)
  if (!sale) throw notFound('Transaksi')
  requireOutletAccess(store.db, store.session.userId, sale.location_id)
  return sale
}

/**
 * Turns a missing file into null, the value that the views use for "not on this phone".
 */
const readPicture = async ({ phone }: StoreService, { id }: ProofRow) =>
  (await phone.files.read(proofPath(id))) ?? null

const isOnServer = ({ cloud, uploaded_at }: ProofRow) => cloud === 1 && uploaded_at !== null

/**
 * The day on which purge_at falls in local time, which can differ from its UTC date.
 */
const lastDayText = ({ purge_at }: ProofRow) => shortDateText(localDay(new Date(purge_at)))

/**
 * For a photo that is here, tells whether the server has it too; for one that isn't, tells how to
 * get it.
 */
function whereText(proof: ProofRow, isHere: boolean) {
  if (isHere) return storageStatusText(proof)
  return isOnServer(proof) ? 'Ketuk untuk mengunduh' : 'Foto ada di HP lain'
}

/**
 * The cloud flag is checked first: without it the photo isn't waiting for an upload.
 */
function storageStatusText({ cloud, uploaded_at }: ProofRow) {
  if (cloud !== 1) return 'Hanya di HP ini'
  return uploaded_at ? 'Tersimpan juga di server' : 'Menunggu dikirim ke server'
}
