import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { withSaleLock } from '../sales/sale-lock'
import { voidForm } from './void-form'
import { requestVoid } from './void-request'
import { voidSale } from './void-sale'

export const voidsApi = signedIn({
  form: voidForm,
  cancelSale: (store: StoreService, request: Parameters<typeof voidSale>[1]) =>
    withSaleLock(store, request.saleId, () => voidSale(store, request)),
  askOwner: requestVoid,
})
