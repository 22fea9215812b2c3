import type { LocalDb } from '../../db/local-db'
import { type ReceiptLine, receiptLine } from '../../printing/receipt-line'
import { centeredLines, separatorLine, twoColumnText, wrapWords } from '../../printing/receipt-text'
import { businessZone, dateTimeInZone } from '../../store/business-zone'
import { groupDigits } from '../../values/money'
import { qtyDisplayText } from './quantity-text'

type Look = Partial<Pick<ReceiptLine, 'bold' | 'big'>>

/** The line shapes of a receipt for one paper width. */
export function receiptLayout(width: number) {
  const row = (left: string, right: string, look?: Look) =>
    receiptLine(twoColumnText(left, right, width), look)
  return {
    row,
    amount: (label: string, amount: number, look?: Look) => row(label, groupDigits(amount), look),
    wrapped: (text: string) => wrapWords(text, width).map((line) => receiptLine(line)),
    /** Nothing for an empty text. */
    centered: (text: string | null, { bold = false, big = false }: Look = {}) =>
      text ? centeredLines(text, width, bold, big) : [],
    separator: separatorLine(width),
  }
}

export type ReceiptLayout = ReturnType<typeof receiptLayout>

export const title: Look = { bold: true, big: true }

/** A piece goes without saying. */
export const qtyWithUnit = (qtyMilli: number, unit: string | null) =>
  qtyDisplayText(qtyMilli) + (unit && unit !== 'pcs' ? ` ${unit}` : '')

/** When it happened where the business is, whatever zone the phone is set to. */
export const receiptDateText = (db: LocalDb, timestamp: string) =>
  dateTimeInZone(new Date(timestamp), businessZone(db))
