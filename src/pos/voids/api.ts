/*
 * Offers the steps of cancelling a sale through signedIn; the cancelling itself runs under the
 * lock of that sale.
 */
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { releaseClaim } from '../../sync/claims/edit-claim'
import { withSaleLock } from '../sale-records/sale-lock'
import { voidForm } from './void-form'
import { requestVoid } from './void-request'
import { voidSale } from './void-sale'

export const voidsApi = signedIn({
  form: voidForm,
  async cancelSale(store: StoreService, request: Parameters<typeof voidSale>[1]) {
    const done = await withSaleLock(store, request.saleId, () => voidSale(store, request))
    // Reached only when the void has succeeded. The releases are not awaited, so the answer
    // doesn't wait for them.
    for (const id of done.voucherIds) void releaseClaim(store, `voucher:${id}`)
    return done
  },
  askOwner: requestVoid,
})
