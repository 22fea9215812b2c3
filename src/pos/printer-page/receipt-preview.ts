/*
 * Builds the receipt as plain text at the width of the stored printer setting. The body is either
 * the newest completed sale or, without one, a short receipt of business name, separator and
 * footer. Both bodies then take the same path through the made-with footer and the text join, so
 * they differ in nothing but their lines.
 */
import {
  centeredLines,
  charactersPerLine,
  receiptLinesText,
  separatorLine,
} from '../../printing/receipt-text'
import { businessProfile } from '../../store/business-profile'
import type { StoreService } from '../../store/store-service'
import { withMadeWithFooter } from '../printer/made-with-footer'
import { readPrinterSetting } from '../printer/printer-setting'
import { saleReceiptText } from '../sales/sale-receipt'

/** What the next printed receipt will look like, shown on the last sale where there is one. */
export function receiptPreview(store: StoreService) {
  const { db } = store
  const width = charactersPerLine(readPrinterSetting(db).widthMm)
  // A user without `sales.view` gets undefined here, just like a shop with no completed sale.
  // Where several sales share the newest `at`, the highest id wins, so the choice is stable.
  const sale = store.hasPermission('sales.view')
    ? db.selectOne<{ id: string }>(
        `SELECT id FROM sales WHERE status = 'COMPLETED'
           AND at = (SELECT max(at) FROM sales WHERE status = 'COMPLETED')
         ORDER BY id DESC LIMIT 1`,
      )
    : undefined
  const lines = sale ? saleReceiptText(store, sale.id, { width }) : emptyReceipt(store, width)
  return receiptLinesText(withMadeWithFooter(db, lines, 'struk'), width)
}

function emptyReceipt({ db }: StoreService, width: number) {
  const { name, receipt_footer: footer } = businessProfile(db)
  return [
    ...centeredLines(name, width, true),
    separatorLine(width),
    ...(footer?.trim() ? centeredLines(footer, width) : []),
  ]
}
