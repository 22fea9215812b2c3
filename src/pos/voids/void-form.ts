/*
 * Gives the void dialog its text and says whether a supervisor is needed; it changes nothing.
 */
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { requireSale } from '../sale-records/known-sale'
import { hasPendingVoidRequest } from './void-request'

/** What is said before a sale is cancelled, and who has to agree. */
export function voidForm(store: StoreService, saleId: string) {
  store.requirePermission('sales.checkout')
  const { number, grand_total, customer_id } = requireSale(store, saleId)
  // Whoever has this right is not held up by an open question: isRequested is then false without a
  // look at the requests.
  const mayVoid = store.hasPermission('sales.void')
  const customer = customer_id ? 'saldo & poin pelanggan dikembalikan, ' : ''
  return {
    number,
    text: `Seluruh transaksi ${rupiahText(grand_total)} dibatalkan: uang keluar dari kas/rekening, stok barang kembali, ${customer}dan struk ditandai DIBATALKAN.`,
    needsSupervisor: !mayVoid,
    isRequested: !mayVoid && hasPendingVoidRequest(store.db, saleId),
  }
}
