import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { roundHalfUp } from '../../values/rounding'
import { requireSale } from '../sale-records/known-sale'
import { receivableOf } from '../sale-records/sale-debt'

export interface RefundRequestLine {
  saleItemId: string
  /** In thousandths of the base unit. */
  qtyMilli: number
  /** The goods go back to stock. */
  restock: boolean
}

export interface RefundLine {
  /** As it was before this return. */
  item: Row<'sale_items'>
  qtyMilli: number
  restock: boolean
  amount: number
}

export interface RefundPlan {
  sale: Row<'sales'>
  lines: RefundLine[]
  total: number
  /** What the customer still owes for the sale. */
  receivable: Row<'receivables'> | undefined
  /** The part of the total that was never paid: it is taken off the debt. */
  receivableCredit: number
  /** The part that goes back to the customer. */
  payout: number
}

/** What a return comes to. Reads only. */
export function computeRefund(
  store: StoreService,
  saleId: string,
  requested: readonly RefundRequestLine[],
): RefundPlan {
  const { db } = store
  const sale = returnableSale(store, saleId)
  const items = soldItems(db, saleId)
  const lines = requested.map((line, index) => {
    if (!(line.qtyMilli >= 1)) throw new AppError('INVALID', 'Jumlah retur harus lebih dari 0')
    if (!Number.isSafeInteger(line.qtyMilli)) {
      throw new AppError('INVALID', 'Jumlah retur tidak valid')
    }
    if (requested.findIndex(({ saleItemId }) => saleItemId === line.saleItemId) < index) {
      throw new AppError('INVALID', 'Barang retur tercantum lebih dari sekali')
    }
    return requestedLine(items.get(line.saleItemId), line)
  })
  const amounts = fitToPaid(sale, lines, isAllThatIsLeft(items, requested))
  const total = sum(amounts)
  const receivable = openReceivable(db, saleId)
  const owed = receivable ? Math.max(0, receivable.amount - receivable.paid_amount) : 0
  const receivableCredit = Math.min(total, owed)
  return {
    sale,
    lines: lines.map((line, index) => ({ ...line, amount: amounts[index]! })),
    total,
    receivable,
    receivableCredit,
    payout: total - receivableCredit,
  }
}

export function returnableSale(store: StoreService, saleId: string): Row<'sales'> {
  const sale = requireSale(store, saleId)
  if (sale.status !== 'COMPLETED') {
    throw new AppError('INVALID', 'Transaksi yang di-void tidak bisa diretur')
  }
  return sale
}

interface SoldItem {
  item: Row<'sale_items'>
  refundedAmount: number
}

/**
 * When two phones take back parts of one sale, only one of their sums survives in its rows; the
 * returns themselves are all there.
 */
function soldItems(db: LocalDb, saleId: string): Map<string, SoldItem> {
  const returned = new Map(
    db
      .select<{ id: string; qty: number; amount: number }>(
        `SELECT r.sale_item_id AS id, sum(r.qty_milli) AS qty, sum(r.amount) AS amount
         FROM sale_items i JOIN refund_items r ON r.sale_item_id = i.id
         WHERE i.sale_id = ? GROUP BY i.id`,
        [saleId],
      )
      .map((row) => [row.id, row]),
  )
  const items = db.select<Row<'sale_items'>>(
    'SELECT * FROM sale_items WHERE sale_id = ? ORDER BY id',
    [saleId],
  )
  return new Map(
    items.map((item) => {
      const { qty = 0, amount = 0 } = returned.get(item.id) ?? {}
      const refunded_qty_milli = Math.max(item.refunded_qty_milli, qty)
      return [item.id, { item: { ...item, refunded_qty_milli }, refundedAmount: amount }]
    }),
  )
}

/** Everything that is left of a sale, to take back at once. */
export const unreturnedLines = (
  db: LocalDb,
  saleId: string,
  { restock }: Pick<RefundRequestLine, 'restock'>,
): RefundRequestLine[] =>
  [...soldItems(db, saleId).values()]
    .map((sold) => ({ saleItemId: sold.item.id, qtyMilli: leftOf(sold), restock }))
    .filter(({ qtyMilli }) => qtyMilli > 0)

const leftOf = ({ item }: SoldItem) => Math.max(0, item.qty_milli - item.refunded_qty_milli)

function requestedLine(sold: SoldItem | undefined, line: RefundRequestLine): RefundLine {
  if (!sold) throw notFound('Barang transaksi')
  const { item, refundedAmount } = sold
  const { qtyMilli, restock } = line
  const left = leftOf(sold)
  if (qtyMilli > left) {
    throw new AppError(
      'INVALID',
      `Jumlah retur ${item.name_snapshot} melebihi sisa (${qtyMilliText(left)})`,
    )
  }
  // Shares are rounded, so the last piece of a line is worth whatever is left of it.
  const share =
    qtyMilli === left ? item.total : roundHalfUp((qtyMilli * item.total) / item.qty_milli)
  return {
    item,
    qtyMilli,
    restock,
    amount: Math.min(share, Math.max(0, item.total - refundedAmount)),
  }
}

/** 1500 → "1.5" */
export const qtyMilliText = (qtyMilli: number) => String(qtyMilli / 1000)

function isAllThatIsLeft(
  items: ReadonlyMap<string, SoldItem>,
  requested: readonly RefundRequestLine[],
) {
  const asked = new Map(requested.map(({ saleItemId, qtyMilli }) => [saleItemId, qtyMilli]))
  return [...items].every(([id, sold]) => leftOf(sold) === (asked.get(id) ?? 0))
}

/**
 * The amounts of the lines so that never more goes back than was paid, and the return that empties
 * the sale gives exactly what is left: a rounded total belongs to no line of its own.
 */
function fitToPaid(sale: Row<'sales'>, lines: readonly RefundLine[], empties: boolean): number[] {
  const amounts = lines.map(({ amount }) => amount)
  const left = Math.max(0, sale.grand_total - sale.refunded_total)
  const difference = left - sum(amounts)
  if (difference >= 0 && !empties) return amounts
  const roundedDown = Math.max(0, -sale.rounding_adjustment)
  if (!empties && -difference > roundedDown) {
    throw new AppError('INVALID', 'Total retur melebihi nilai transaksi')
  }
  return changeFromLast(amounts, difference)
}

/** Adds to the last amount; takes off from the last one backwards, each down to nothing. */
function changeFromLast(amounts: readonly number[], difference: number): number[] {
  let rest = difference
  return amounts
    .toReversed()
    .map((amount) => {
      const changed = Math.max(0, amount + rest)
      rest -= changed - amount
      return changed
    })
    .toReversed()
}

const sum = (amounts: readonly number[]) => amounts.reduce((a, b) => a + b, 0)

function openReceivable(db: LocalDb, saleId: string) {
  const receivable = receivableOf(db, saleId)
  return receivable?.status === 'OPEN' ? receivable : undefined
}
