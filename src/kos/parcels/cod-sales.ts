import { moduleCatalog } from '../../catalog/module-catalog'
import { withIdsFrom } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { saleFromLines } from '../../pos/checkout/sale-from-lines'
import { ensureServiceVariantBySku } from '../../pos/checkout/service-variants'
import { paidForNothing } from '../../pos/sale-records/bill-of-sale'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { parcelHistories, parcelState } from './parcel-history'
import type { PackageView } from './parcel-records'

const { saleLines, packageCodLine } = moduleCatalog.kos

/** Other devices know the first key; a parcel that came back is paid for once more. */
const codSaleKey = (packageId: string, returns: number) =>
  returns === 0 ? `kos-cod|${packageId}` : `kos-cod|${packageId}|${returns + 1}`

/** In the transaction of the hand-out, before it is logged: cash for what the courier got. */
export function sellCod(store: StoreService, { row, unitCode }: PackageView, amount: number) {
  kosEnsureCashShift(store)
  const note = packageCodLine.replaceAll('{nomor}', row.number)
  const variantId = ensureServiceVariantBySku(store, 'BILL-KOS-COD', saleLines.COD)
  const idempotencyKey = codSaleKey(row.id, countReturns(store.db, row.id))
  const { replayed } = withIdsFrom(idempotencyKey, () =>
    saleFromLines(store, {
      customerId: row.customer_id,
      idempotencyKey,
      lines: [{ key: 'cod', variantId, qtyMilli: 1000, unitPriceOverride: amount, note }],
      note: unitCode ? `${note} · kamar ${unitCode}` : note,
      payments: [{ method: 'CASH', amount }],
    }),
  )
  // The sale came from another phone, and what became of the parcel there is still on its way.
  if (replayed) throw new AppError('INVALID', 'COD paket ini sudah dibayar lewat HP lain')
}

/** Not the hand-outs: two phones may both give it away, and the money is due once. */
const countReturns = (db: LocalDb, packageId: string) =>
  parcelState(parcelHistories(db, [packageId]).get(packageId) ?? [])?.returns ?? 0

export interface WrongCodSale {
  id: string
  number: string
  amountIdr: number
}

/** What people paid for a parcel that then went to somebody else or got lost, as far as they don't have it back. */
export const wrongCodSales = (db: LocalDb, packageId: string) =>
  db.select<WrongCodSale>(
    `SELECT s.id, s.number, s.grand_total - s.refunded_total AS amountIdr
     FROM sales s JOIN kos_packages p ON p.id = ?2
     WHERE s.idempotency_key >= ?1 AND s.idempotency_key < ?1 || '}'
       AND s.status <> 'VOIDED' AND s.grand_total > s.refunded_total AND ${paidForNothing}
     ORDER BY s.at, s.id`,
    [codSaleKey(packageId, 0), packageId],
  )
