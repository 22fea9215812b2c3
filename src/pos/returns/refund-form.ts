/*
 * Collects what the return form shows for one sale, without writing. What is left of each line
 * comes from `unreturnedLines`, which counts as the refund plan does when it checks a request, so
 * form and check agree as long as no other return comes between. Money and dates are turned into
 * finished texts, while quantities stay numbers in thousandths.
 */
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { dayTimeText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { requireSale } from '../sale-records/known-sale'
import { saleHasStockMovements } from '../sale-records/returned-stock'
import { receivableOf } from '../sale-records/sale-debt'
import { unreturnedLines } from './refund-plan'

/**
 * Derived from the return value, so a field added to the form is typed for its users without a
 * second declaration.
 */
export type RefundForm = ReturnType<typeof refundForm>
export type SoldLine = RefundForm['lines'][number]

type ItemRow = Row<'sale_items'> & { unit: string | null; fractional: number | null }

/** A sale as its return starts: what can still come back, and how the money may go. */
export function refundForm(store: StoreService, saleId: string) {
  // This permission opens the form. Lacking `sales.void` does not block it but sets
  // `needsSupervisor`.
  store.requirePermission('sales.checkout')
  const { db } = store
  const sale = requireSale(store, saleId)
  const customer = db.selectOne<{ name: string }>('SELECT name FROM customers WHERE id = ?', [
    sale.customer_id,
  ])
  // Lines of a sale that moved no stock cannot be restocked, even where the item is a
  // STOCKED_GOOD.
  const movedStock = saleHasStockMovements(db, saleId)
  // `restock` has to be given but is dropped again here. Lines with nothing left are absent from
  // the map, hence the `?? 0` below.
  const left = new Map(
    unreturnedLines(db, saleId, { restock: false }).map((line) => [line.saleItemId, line.qtyMilli]),
  )
  // The left joins keep a sold line whose variant, item or unit is not found; inner joins would
  // drop it from the form. Its `unit` and `fractional` are then null, which counts as not
  // fractional.
  const items = db.select<ItemRow>(
    `SELECT si.*, u.code AS unit, u.fractional FROM sale_items si
     LEFT JOIN item_variants v ON v.id = si.variant_id LEFT JOIN items i ON i.id = v.item_id
     LEFT JOIN units u ON u.id = i.unit_id WHERE si.sale_id = ? ORDER BY si.id`,
    [saleId],
  )
  // Mentioned in the form while its status is OPEN: 100,000 with 40,000 paid is told as Rp60.000.
  const debt = receivableOf(db, saleId)
  const { number, at, grand_total, refunded_total } = sale
  // `filter(Boolean)` removes missing parts before joining, so a sale without a customer ends at
  // the time with no stray separator, and the refunded sum shows up once it is above 0.
  return {
    number,
    subtitle: [number, dayTimeText(at), customer?.name].filter(Boolean).join(' · '),
    totalText: [
      `Total ${rupiahText(grand_total)}`,
      refunded_total > 0 && `sudah diretur ${rupiahText(refunded_total)}`,
    ]
      .filter(Boolean)
      .join(' · '),
    lines: items.map((item) => ({
      id: item.id,
      name: item.name_snapshot,
      soldMilli: item.qty_milli,
      leftMilli: left.get(item.id) ?? 0,
      canRestock: movedStock && ['STOCKED_GOOD', 'COMPOSITE'].includes(item.item_type ?? ''),
      sold: {
        uomCode: item.uom_code,
        uomFactorMilli: item.uom_factor_milli,
        unit: item.unit,
        isFractional: item.fractional === 1,
      },
    })),
    /** undefined: nobody whose credit could grow. */
    customerName: sale.customer_id ? (customer?.name ?? 'pelanggan') : undefined,
    debtText:
      debt?.status === 'OPEN'
        ? `Transaksi ini masih punya piutang ${rupiahText(debt.amount - debt.paid_amount)}: nilai retur memotong piutang lebih dulu, hanya kelebihannya yang dikembalikan.`
        : undefined,
    needsSupervisor: !store.hasPermission('sales.void'),
  }
}
