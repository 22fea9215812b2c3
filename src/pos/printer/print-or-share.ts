import type { Delivery } from '../../printing/delivery'
import type { ReceiptLine } from '../../printing/receipt-line'
import { charactersPerLine, receiptLinesText } from '../../printing/receipt-text'
import type { StoreService } from '../../store/store-service'
import { readPrinterSetting } from './printer-setting'
import { printedNotice, printLines } from './receipt-printer'

export interface PrintedDocument {
  /** "Nota retur" */
  what: string
  subject: string
  /** The whole document for so many characters in a line. */
  lines: (width: number, surface: 'struk' | 'teks') => ReceiptLine[]
}

/** Without a printer, or when the text is asked for, the document goes to the share sheet. */
export async function printOrShare(
  store: StoreService,
  { what, subject, lines }: PrintedDocument,
  { asText = false } = {},
): Promise<Delivery> {
  const setting = readPrinterSetting(store.db)
  const width = charactersPerLine(setting.widthMm)
  if (!setting.mac || asText) {
    return { subject, text: receiptLinesText(lines(width, 'teks'), width) }
  }
  await printLines(store, lines(width, 'struk'))
  return { printed: printedNotice(setting, what) }
}
