/*
 * Supplies the building blocks of a receipt: line shapes bound to one paper width, and texts for
 * quantities and dates. A caller makes one layout per width and puts its lines together from that,
 * so the width is given only once.
 */
import { type ReceiptLine, receiptLine } from '../../printing/receipt-line'
import { centeredLines, separatorLine, twoColumnText, wrapWords } from '../../printing/receipt-text'
import { groupDigits } from '../../values/money'

type Look = Partial<Pick<ReceiptLine, 'bold' | 'big'>>

/** The line shapes of a receipt for one paper width. */
export function receiptLayout(width: number) {
  // Shared by amount, so labelled sums line up like any other row.
  const row = (left: string, right: string, look?: Look) =>
    receiptLine(twoColumnText(left, right, width), look)
  return {
    row,
    amount: (label: string, amount: number, look?: Look) => row(label, groupDigits(amount), look),
    // Gives an array, as centered does, so callers spread both; row, amount and separator are
    // single lines.
    wrapped: (text: string) => wrapWords(text, width).map((line) => receiptLine(line)),
    /** Nothing for an empty text. */
    centered: (text: string | null, { bold = false, big = false }: Look = {}) =>
      text ? centeredLines(text, width, bold, big) : [],
    separator: separatorLine(width),
  }
}

export type ReceiptLayout = ReturnType<typeof receiptLayout>

export const title: Look = { bold: true, big: true }

/** 1500 → "1,5", 1005 → "1,005" */
export const qtyDisplayText = (qtyMilli: number) => String(qtyMilli / 1000).replace('.', ',')

/** A piece goes without saying. */
export const qtyWithUnit = (qtyMilli: number, unit: string | null) =>
  qtyDisplayText(qtyMilli) + (unit && unit !== 'pcs' ? ` ${unit}` : '')

/** "05/03/2026 08:07" in the phone's time. */
export function receiptDateText(timestamp: string) {
  const moment = new Date(timestamp)
  // getMonth counts from 0, so March gives 2 and needs the 1 added before it is padded to "03".
  const [day, month, hour, minute] = [
    moment.getDate(),
    moment.getMonth() + 1,
    moment.getHours(),
    moment.getMinutes(),
  ].map((part) => String(part).padStart(2, '0'))
  return `${day}/${month}/${moment.getFullYear()} ${hour}:${minute}`
}
