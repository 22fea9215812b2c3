/*
 * Gathers the calls for returns, wrapped by `signedIn`. The form and the preview run directly,
 * while the refund itself runs under the lock of its sale.
 */
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { withSaleLock } from '../sale-records/sale-lock'
import { refundForm } from './refund-form'
import { refundPreview, refundSale } from './refund-sale'

export const returnsApi = signedIn({
  form: refundForm,
  preview: refundPreview,
  // The lock is keyed by sale, so it has to be taken around the whole of `refundSale`, not inside
  // it.
  refund: (store: StoreService, request: Parameters<typeof refundSale>[1]) =>
    withSaleLock(store, request.saleId, () => refundSale(store, request)),
})
