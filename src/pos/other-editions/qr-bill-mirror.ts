import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { isObject, type JsonObject, readJson } from '../../values/json'
import { updateOther } from '../effects/other-tables'
import {
  type BillReceipt,
  billSummaryOf,
  mapListOf,
  mergeBillLines,
  type OpenPart,
  sumBillTotals,
  type VoidedReceipt,
} from './qr-bill-parts'

/** What a guest ordered at a table by its QR code. */
export interface OnlineOrder {
  id: string
  number: string
  channel: string
  status: string
  /** The bill of the table that took it. */
  fnb_order_id: string | null
  /** What the guest sees of that bill. */
  bill_json: string | null
  history_json: string | null
}

/** undefined: there is none yet, or it can't be read. */
export function storedBill({ bill_json }: OnlineOrder): JsonObject | undefined {
  const bill = readJson(bill_json, 'online_orders.bill_json')
  return isObject(bill) ? bill : undefined
}

export interface BillMirror {
  receipts: BillReceipt[]
  /** undefined: everything is paid. */
  open: OpenPart | undefined
  voided: VoidedReceipt[]
}

/** Writes what changed of the bill and says whether anything did: each write travels to all phones. */
export function writeQrBillMirror(
  db: LocalDb,
  order: OnlineOrder,
  { receipts, open, voided }: BillMirror,
): boolean {
  if (receipts.length === 0 && !open && voided.length === 0) return false
  const parts = open ? [...receipts, open] : receipts
  const coupons = new Set(receipts.map(({ couponCode }) => couponCode).filter(Boolean))
  const bill = {
    ...sumBillTotals(parts.map(billSummaryOf)),
    paid: !open && receipts.length > 0,
    couponCode: [...coupons].join(', ') || null,
    lines: mergeBillLines(parts.flatMap(({ lines }) => lines)),
    receipts,
    open: open ?? null,
    ...(voided.length > 0 && { voidedReceipts: voided }),
  }
  const { at: _, ...before } = storedBill(order) ?? {}
  if (JSON.stringify(before) === JSON.stringify(bill)) return false
  const at = nowIso()
  updateOther(db, 'online_orders', order.id, {
    bill_json: JSON.stringify({ at, ...bill }),
    updated_at: at,
  })
  return true
}

/** Sales may have been voided on another phone since the bill was written. */
export function splitVoidedReceipts(db: LocalDb, bill: JsonObject | undefined) {
  const receipts = mapListOf(bill?.receipts) as unknown as BillReceipt[]
  const voided = mapListOf(bill?.voidedReceipts) as unknown as VoidedReceipt[]
  const gone = new Set(
    receipts.length === 0
      ? []
      : db
          .select<{ id: string }>(
            `SELECT id FROM sales
             WHERE id IN (SELECT value FROM json_each(?)) AND status = 'VOIDED'`,
            [JSON.stringify(receipts.map(({ saleId }) => saleId))],
          )
          .map(({ id }) => id),
  )
  const isNoted = (saleId: string) => voided.some((receipt) => receipt.saleId === saleId)
  const noticed = receipts
    .filter(({ saleId }) => gone.has(saleId) && !isNoted(saleId))
    .map(({ saleId, number, total }) => ({ saleId, number, total, voidedAt: nowIso() }))
  return {
    receipts: receipts.filter(({ saleId }) => !gone.has(saleId)),
    voided: [...voided, ...noticed],
  }
}
