/*
 * Lays out one sticker for the receipt printer, with heading, plate, QR code and number from top
 * to bottom and an empty line after them.
 */
import { printQrLine, type ReceiptLine, receiptLine } from '../../printing/receipt-line'
import { centeredLines, charactersPerLine } from '../../printing/receipt-text'

/** One sticker to print. */
export interface StickerPrintEntry {
  cardId: string
  code: string
  kind: string
  number: string
  plate: string
  heading: string
}

export function stickerPrintLines(
  { heading, plate, code, number }: Omit<StickerPrintEntry, 'cardId'>,
  paperWidthMm: number,
): ReceiptLine[] {
  // Text is centred by characters, so the paper width is converted first.
  const width = charactersPerLine(paperWidthMm)
  return [
    ...centeredLines(heading, width, true),
    ...centeredLines(plate, width, true, true),
    printQrLine(code, paperWidthMm < 80 ? 7 : 8),
    ...centeredLines(number, width),
    receiptLine(''),
  ]
}
