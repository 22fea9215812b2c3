/*
 * Gathers sales history, sale detail and the delivery of receipts and return notes behind the
 * signedIn wrapper.
 */
import { signedIn } from '../../store/calls'
import { deliverReturnNote, deliverSaleReceipt } from './deliver-receipts'
import { saleDetail } from './sale-detail'
import { salesHistory } from './sales-history'

export const salesApi = signedIn({
  history: salesHistory,
  detail: saleDetail,
  deliverReceipt: deliverSaleReceipt,
  deliverReturnNote,
})
