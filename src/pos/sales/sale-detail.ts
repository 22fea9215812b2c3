/*
 * Gathers what the page of one sale needs: its receipt as text, its refunds, and which ways of
 * taking it back are open to the person signed in. Permission, existence and outlet are checked
 * before anything of the sale is read further, and the last two come back as a refusal text for
 * the page. The void block and the bill that the sale paid are worked out once and then decide
 * refund, void, note and bill together.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { charactersPerLine, receiptLinesText } from '../../printing/receipt-text'
import { canAccessOutlet } from '../../store/location-access'
import type { StoreService } from '../../store/store-service'
import { dayTimeText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { methodLabel } from '../cash/method-labels'
import { readPrinterSetting } from '../printer/printer-setting'
import { unreturnedLines } from '../returns/refund-plan'
import { billPaidBySale, billPaidText, whoCancelsPayments } from '../sale-records/bill-of-sale'
import { findSale } from '../sale-records/known-sale'
import { qtyDisplayText } from '../sale-records/quantity-text'
import { voidBlock, voidBlockTexts } from '../voids/void-block'
import { saleReceiptText } from './sale-receipt'

export type SaleDetail = NonNullable<ReturnType<typeof saleDetail>['sale']>

/** All that the page of a sale shows, and what this person may do there. */
export function saleDetail(store: StoreService, saleId: string) {
  store.requirePermission('sales.view')
  const { db, session } = store
  const sale = findSale(db, saleId)
  if (!sale) return { refusal: 'Transaksi tidak ditemukan' }
  if (!canAccessOutlet(db, session.userId, sale.location_id)) {
    return { refusal: 'Transaksi ini milik outlet lain — di luar akses Anda' }
  }
  const { mac, widthMm } = readPrinterSetting(db)
  // The same width lays out the receipt and turns it into text; two different ones would break the
  // alignment of the columns.
  const width = charactersPerLine(widthMm)
  const isVoided = sale.status !== 'COMPLETED'
  return {
    sale: {
      id: saleId,
      number: sale.number,
      /** undefined: it counts. */
      voidedText: isVoided ? `Alasan: ${sale.void_reason || '-'}` : undefined,
      receipt: {
        width,
        text: receiptLinesText(saleReceiptText(store, saleId, { width, withDevice: true }), width),
      },
      refunds: refundsOfSale(db, saleId).map(refundEntry),
      hasPrinter: mac !== undefined,
      ...(store.hasPermission('sales.checkout') ? saleActions(store, sale) : noActions),
    },
  }
}

/**
 * Has the same keys as the result of saleActions, so the page reads one shape whether or not the
 * person may check out.
 */
const noActions = { canRefund: false, canVoid: false, note: undefined, bill: undefined }

/** What can be taken back here, and otherwise why not. */
export function saleActions(store: StoreService, sale: Row<'sales'>) {
  const { db } = store
  const paid = billPaidBySale(db, sale.id)
  const block = voidBlock(db, sale, paid)
  // Each block leaves at most one explanation: VOIDED is told by voidedText, BILL by the bill
  // entry with its own text, and the others by the note. A paid bill rules out a refund even when
  // a different block is reported, hence the separate test of paid.
  return {
    canRefund:
      block !== 'VOIDED' &&
      block !== 'CREDITED' &&
      block !== 'PARCEL' &&
      !paid &&
      unreturnedLines(db, sale.id, { restock: false }).length > 0,
    canVoid: block === undefined,
    note:
      block && block !== 'VOIDED' && block !== 'BILL'
        ? `Batalkan tidak tersedia: ${voidBlockTexts[block]}.`
        : undefined,
    bill:
      block === 'BILL' && paid
        ? {
            id: paid.id,
            text: store.hasPermission('settings.manage')
              ? billPaidText(paid)
              : `Transaksi ini membayar tagihan ${paid.number}. ${whoCancelsPayments}`,
            canOpen: store.hasPermission('services.operate'),
          }
        : undefined,
  }
}

interface RefundOfSale extends Row<'refunds'> {
  items: RefundedItem[]
}

/**
 * The name is null when the join finds no sale line for the returned item; the entry then shows
 * "-".
 */
type RefundedItem = Pick<Row<'refund_items'>, 'refund_id' | 'qty_milli' | 'restock'> & {
  name_snapshot: string | null
}

function refundsOfSale(db: LocalDb, saleId: string): RefundOfSale[] {
  // One query fetches the items of all refunds of the sale, which are then dealt out by refund_id,
  // so the number of queries does not grow with the refunds.
  const items = db.select<RefundedItem>(
    `SELECT ri.refund_id, ri.qty_milli, ri.restock, si.name_snapshot
     FROM refunds r JOIN refund_items ri ON ri.refund_id = r.id
     LEFT JOIN sale_items si ON si.id = ri.sale_item_id WHERE r.sale_id = ? ORDER BY ri.id`,
    [saleId],
  )
  return db
    .select<Row<'refunds'>>('SELECT * FROM refunds WHERE sale_id = ? ORDER BY at, id', [saleId])
    .map((refund) => ({
      ...refund,
      items: items.filter(({ refund_id }) => refund_id === refund.id),
    }))
}

/**
 * The total is negated for display, so a refund of 30,000 reads as -Rp30.000. A credit of zero
 * yields false and an empty reason is falsy; filter(Boolean) drops both before joining, so no
 * stray separators appear.
 */
const refundEntry = ({ items, ...refund }: RefundOfSale) => ({
  id: refund.id,
  number: refund.number,
  totalText: rupiahText(-refund.total),
  details: [
    dayTimeText(refund.at),
    methodLabel(refund.method),
    refund.receivable_credit > 0 && `memotong piutang ${rupiahText(refund.receivable_credit)}`,
    refund.reason,
    ...items.map(
      ({ name_snapshot, qty_milli, restock }) =>
        `${name_snapshot ?? '-'} ×${qtyDisplayText(qty_milli)}${restock === 1 ? '' : ' (tidak kembali ke stok)'}`,
    ),
  ]
    .filter(Boolean)
    .join(' · '),
})
