/*
 * Gathers the calls on payment proofs into one object wrapped by signedIn; the tests reach them as
 * store.core.paymentProofs.
 */
import { signedIn } from '../../store/calls'
import { deletePaymentProof, savePaymentProof } from './payment-proofs'
import { downloadPaymentProof, paymentProof, proofPicture, saleProofs } from './proof-views'

export const paymentProofsApi = signedIn({
  ofSale: saleProofs,
  proof: paymentProof,
  picture: proofPicture,
  download: downloadPaymentProof,
  save: savePaymentProof,
  remove: deletePaymentProof,
})
