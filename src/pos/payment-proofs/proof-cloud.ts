/*
 * Describes the payment_proofs table, its files and its server paths to exchangePhotos, which does
 * the exchange.
 */
import { nowIso } from '../../db/clock'
import type { AppContext } from '../../store/app-context'
import { type CloudPhotos, exchangePhotos } from '../../sync/photos/photo-pass'
import { paymentPhotoApiPath, proofPath } from './payment-proofs'

const proofs: CloudPhotos<'payment_proofs'> = {
  table: 'payment_proofs',
  refusedKey: 'payment_proof_upload_skip',
  // ISO times in UTC compare as text; at exactly purge_at a proof is already over, as in the
  // purge.
  isWanted: ({ purge_at }) => purge_at > nowIso(),
  filePath: proofPath,
  uploadPath: ({ id }) => paymentPhotoApiPath(id),
  deletePath: paymentPhotoApiPath,
}

export const syncPaymentProofPhotos = (app: AppContext) => exchangePhotos(app, proofs)
