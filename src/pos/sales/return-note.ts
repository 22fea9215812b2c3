/*
 * Builds the lines of a return note: business header, refund data, returned goods, totals and room
 * for two signatures. One query fetches the refund with the names around it, and a second fetches
 * its lines. Both are laid out with a single receiptLayout, so that all parts share the same paper
 * width. It only reads and returns lines; delivering them is left to the caller.
 */
import { customerCreditBalanceAt } from '../../backoffice/customers/customer-credit'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { type ReceiptLine, receiptLine } from '../../printing/receipt-line'
import { businessProfile } from '../../store/business-profile'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { methodLabel } from '../cash/method-labels'
import {
  qtyWithUnit,
  type ReceiptLayout,
  receiptDateText,
  receiptLayout,
  title,
} from '../sale-records/receipt-layout'
import type { ReceiptOptions } from './sale-receipt'

/**
 * The added fields come from LEFT JOINs and are null when the row behind them is absent.
 */
interface RefundWithNames extends Row<'refunds'> {
  cashier: string | null
  approver: string | null
  sale_number: string | null
  customer_id: string | null
  customer: string | null
}

/**
 * Name and units come from the sale item and its variant, quantity, amount and restock from the
 * refund itself.
 */
interface ReturnedLine extends Pick<Row<'refund_items'>, 'qty_milli' | 'amount' | 'restock'> {
  name_snapshot: string | null
  uom_code: string | null
  uom_factor_milli: number | null
  unit: string | null
}

/** What a customer gets for a return, to be signed by both sides. */
export function returnNoteText(
  { db }: StoreService,
  refundId: string,
  { width, asCopy = false }: Omit<ReceiptOptions, 'withDevice'>,
): ReceiptLine[] {
  const { name, address, phone } = businessProfile(db)
  const refund = db.selectOne<RefundWithNames>(
    `SELECT r.*, u.name AS cashier, a.name AS approver, s.number AS sale_number, s.customer_id,
       c.name AS customer
     FROM refunds r LEFT JOIN users u ON u.id = r.user_id LEFT JOIN users a ON a.id = r.approved_by
     LEFT JOIN sales s ON s.id = r.sale_id LEFT JOIN customers c ON c.id = s.customer_id
     WHERE r.id = ?`,
    [refundId],
  )
  if (!refund) throw notFound('Retur')
  // The LEFT JOIN finds the refund even without its sale. The note has to name the original
  // receipt, so it stops here.
  if (!refund.sale_number) throw notFound('Transaksi')
  const paper = receiptLayout(width)
  const { row, centered, wrapped, separator } = paper
  // Someone with the right approves their own refund, and the cashier's name would then stand
  // there twice.
  const hasApprover = refund.approved_by && refund.approved_by !== refund.user_id
  // Optional parts are spread from arrays, so an absent one leaves no blank line. The empty lines
  // near the end are room to sign.
  return [
    ...centered(name, title),
    ...centered(address),
    ...centered(phone && `Telp. ${phone}`),
    ...centered('NOTA RETUR', title),
    ...(asCopy ? centered('*** SALINAN ***', { bold: true }) : []),
    separator,
    row('No', refund.number),
    row('Tanggal', receiptDateText(db, refund.at)),
    row('Struk asal', refund.sale_number),
    row('Kasir', refund.cashier ?? '-'),
    ...(hasApprover ? [row('Disetujui', refund.approver ?? '-')] : []),
    ...(refund.customer ? [row('Pelanggan', refund.customer)] : []),
    separator,
    ...returnedLines(db, refundId).flatMap((line) => lineBlock(paper, line)),
    separator,
    ...totalLines(db, paper, refund),
    separator,
    ...wrapped(`Alasan: ${refund.reason ?? ''}`),
    receiptLine(''),
    row('Pelanggan', 'Kasir'),
    receiptLine(''),
    receiptLine(''),
    row('(________)', '(________)'),
  ]
}

/**
 * Ordered by id, so that a copy lists the goods in the same order as the first print. A sale item
 * without a variant still appears, only without a unit.
 */
const returnedLines = (db: LocalDb, refundId: string) =>
  db.select<ReturnedLine>(
    `SELECT r.qty_milli, r.amount, r.restock, si.name_snapshot, si.uom_code, si.uom_factor_milli,
       u.code AS unit
     FROM refund_items r LEFT JOIN sale_items si ON si.id = r.sale_item_id
     LEFT JOIN item_variants v ON v.id = si.variant_id LEFT JOIN items i ON i.id = v.item_id
     LEFT JOIN units u ON u.id = i.unit_id WHERE r.refund_id = ? ORDER BY r.id`,
    [refundId],
  )

function lineBlock({ amount, wrapped }: ReceiptLayout, line: ReturnedLine): ReceiptLine[] {
  const { qty_milli, uom_code, uom_factor_milli: factor } = line
  // Half a box came back as its pieces.
  const isWhole = uom_code && factor && (qty_milli * 1000) % factor === 0
  // Sold by a box of 12, the factor is 12000: 24000 returned becomes 24000 * 1000 / 12000 = 2000,
  // shown as 2 with the box's code. Without a code or factor the quantity stays in the item's own
  // unit.
  const qty = isWhole
    ? qtyWithUnit((qty_milli * 1000) / factor, uom_code)
    : qtyWithUnit(qty_milli, line.unit)
  // The indent sets quantity and amount below the name, which may wrap over several lines. Any
  // restock value other than 1 adds the remark.
  return [
    ...wrapped(line.name_snapshot ?? '-'),
    amount(`  ${qty}`, line.amount),
    ...(line.restock === 1 ? [] : [receiptLine('  (tidak kembali ke stok)')]),
  ]
}

/**
 * The credit is the part of the refund that went off the customer's debt; only the rest is paid
 * out.
 */
function totalLines(
  db: LocalDb,
  { amount }: ReceiptLayout,
  { total, receivable_credit: credit, method, customer_id, at }: RefundWithNames,
): ReceiptLine[] {
  // A total of 50000 with 20000 credited shows 30000 as given back. When the credit covers the
  // whole total, that row is left out. The balance is asked for as of the refund's own time, so a
  // later copy doesn't show the balance of the day it is printed.
  return [
    amount('TOTAL RETUR', total, title),
    ...(credit > 0 ? [amount('Mengurangi piutang', credit)] : []),
    ...(total > credit ? [amount(`Dikembalikan (${methodLabel(method)})`, total - credit)] : []),
    ...(method === 'STORE_CREDIT' && customer_id
      ? [amount('Sisa saldo', customerCreditBalanceAt(db, customer_id, at))]
      : []),
  ]
}
