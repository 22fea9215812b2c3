/*
 * Keeps a copy of the bill on the web orders of a table: receipts paid, what is open, and receipts
 * cancelled. After a sale, an order with lines in it gets a receipt for its part, and its open
 * part is priced again from the bill of the table. When a sale is cancelled, its receipt moves to
 * the cancelled ones and the order's history gets a note. Both ways start from the stored bill and
 * end in writeQrBillMirror.
 */
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isObject, readJsonList } from '../../values/json'
import { priceSaleLines } from '../checkout/price-sale-lines'
import { updateOther } from '../effects/other-tables'
import type { PostedSale, SaleEffectHandler, VoidedSale } from '../effects/sale-effects'
import type { PricedCart } from '../prices/priced-cart'
import { fnbToOnlineItemIds, qrOrdersForLines } from './qr-bill-links'
import {
  type OnlineOrder,
  splitVoidedReceipts,
  storedBill,
  writeQrBillMirror,
} from './qr-bill-mirror'
import {
  type BillReceipt,
  billPartOf,
  type OpenPart,
  type VoidedReceipt,
  webLinesOf,
} from './qr-bill-parts'
import { fnbBillLines } from './restaurant-bill'

/** Guests who ordered by the QR code of their table see there what is paid and what is open. */
export const qrTableBills: SaleEffectHandler = {
  afterSale(store, sale, _, priced) {
    // One sale may pay for several web orders, and each of them gets a receipt for its own lines.
    for (const order of qrOrdersForLines(
      store.db,
      priced.lines.map(({ key }) => key),
    )) {
      mirrorSale(store, sale, priced, order)
    }
  },
  voidSale({ db }, voided) {
    // The id is searched with its JSON quotes, so it can't match as a piece of a longer id. It may
    // also stand among the cancelled receipts, which is why takeOutReceipt looks again.
    const orders = db.select<OnlineOrder>(
      `SELECT * FROM online_orders WHERE channel = 'QR_TABLE' AND instr(bill_json, ?) > 0
       ORDER BY id`,
      [JSON.stringify(voided.sale.id)],
    )
    for (const order of orders) takeOutReceipt(db, voided, order)
  },
}

function mirrorSale(
  store: StoreService,
  { id: saleId, number }: PostedSale,
  priced: PricedCart,
  order: OnlineOrder,
) {
  const { db } = store
  const links = fnbToOnlineItemIds(db, order)
  const part = billPartOf(priced, (key) => links.has(key), promotionNames(db, priced))
  // None of the order's lines were sold, so the stored bill stays as it is.
  if (!part) return
  const lines = webLinesOf(part.lines, links, true)
  const receipt: BillReceipt = {
    ...part.summary,
    saleId,
    number,
    receiptTotal: priced.grandTotal,
    couponCode: null,
    lineIds: lines.map(({ id }) => id),
    lines,
  }
  const { receipts, voided } = splitVoidedReceipts(db, storedBill(order))
  // A receipt of the same sale is replaced, so mirroring a sale twice still leaves one receipt.
  writeQrBillMirror(db, order, {
    receipts: [...receipts.filter((other) => other.saleId !== saleId), receipt],
    open: openPart(store, order, links, receipt, priced),
    voided,
  })
}

/**
 * Names for the discount labels; billPartOf writes "Promo" for a promotion that is not in this
 * map.
 */
const promotionNames = (db: LocalDb, { promotionIds }: PricedCart): ReadonlyMap<string, string> =>
  promotionIds.length === 0
    ? new Map()
    : new Map(
        db
          .select<{ id: string; name: string }>(
            'SELECT id, name FROM promotions WHERE id IN (SELECT value FROM json_each(?))',
            [JSON.stringify(promotionIds)],
          )
          .map(({ id, name }) => [id, name]),
      )

/** What is left to pay, at today's prices. */
function openPart(
  store: StoreService,
  order: OnlineOrder,
  links: ReadonlyMap<string, string>,
  receipt: BillReceipt,
  priced: PricedCart,
): OpenPart | undefined {
  // The sold lines are left out by key, since their rows may not carry a sale_id yet at this
  // moment.
  const sold = new Set(priced.lines.map(({ key }) => key))
  const others = [...links.keys()].filter((id) => !sold.has(id))
  try {
    return remainder(store, order, others, links)
  } catch {
    // A dish that can't be priced any more must not stop the guest from paying.
    const old = storedBill(order)?.open
    // Without an open part from an earlier sale there is nothing to fall back on.
    if (!isObject(old)) return undefined
    const before = old as unknown as OpenPart
    return {
      ...before,
      lines: (before.lines ?? []).filter(({ id }) => !receipt.lineIds.includes(id)),
    }
  }
}

function remainder(
  store: StoreService,
  { fnb_order_id }: OnlineOrder,
  lineIds: readonly string[],
  links: ReadonlyMap<string, string>,
): OpenPart | undefined {
  if (!fnb_order_id || lineIds.length === 0) return undefined
  const bill = unpaidBill(store, fnb_order_id)
  // Links may also lead to dishes that are void or paid; only those that the bill lists as unpaid
  // count as open.
  const open = new Set(bill?.unpaid.map(({ id }) => id).filter((id) => lineIds.includes(id)))
  if (!bill || open.size === 0) return undefined
  // The whole bill is priced, not just the guest's dishes, because the service charge is shared
  // out by net amount: with 40,000 of 100,000 and a charge of 10,000, the guest's share is 4000.
  const priced = priceSaleLines(store, bill.cart)
  const part = billPartOf(priced, (key) => open.has(key), promotionNames(store.db, priced))
  return part && { ...part.summary, lines: webLinesOf(part.lines, links, false) }
}

/** undefined: all of it is paid. */
function unpaidBill(store: StoreService, orderId: string) {
  try {
    return fnbBillLines(store, orderId)
  } catch (error) {
    // fnbBillLines throws an AppError for a missing order as well as for a bill with nothing left
    // to pay. Other errors go on to openPart, which then uses the stored part.
    if (error instanceof AppError) return undefined
    throw error
  }
}

/** A sale can be cancelled whatever became of the guest's copy of the bill. */
const objectsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isObject) : [])

function takeOutReceipt(db: LocalDb, { sale, at }: VoidedSale, order: OnlineOrder) {
  const bill = storedBill(order)
  const isOfSale = ({ saleId }: { saleId?: unknown }) => saleId === sale.id
  const receipts = objectsIn(bill?.receipts) as unknown as BillReceipt[]
  const receipt = receipts.find(isOfSale)
  // The sale was found elsewhere in the bill, for example among receipts already cancelled, so
  // there is nothing to move.
  if (!bill || !receipt) return
  const { saleId, number, total } = receipt
  const voided = objectsIn(bill.voidedReceipts) as unknown as VoidedReceipt[]
  const wasWritten = writeQrBillMirror(db, order, {
    receipts: receipts.filter((other) => !isOfSale(other)),
    open: isObject(bill.open) ? (bill.open as unknown as OpenPart) : undefined,
    voided: [
      ...voided.filter((other) => !isOfSale(other)),
      { saleId, number, total, voidedAt: at },
    ],
  })
  // The history tells only of a cancellation that the stored bill shows, too.
  if (!wasWritten) return
  const history = readJsonList(order.history_json, 'online_orders.history_json')
  const note = `Struk ${number} dibatalkan kasir`
  updateOther(db, 'online_orders', order.id, {
    history_json: JSON.stringify([...history, { at, status: order.status, by: null, note }]),
    updated_at: at,
  })
}
