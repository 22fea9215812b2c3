/*
 * Delivers a payment receipt in one of two forms, chosen by whether a printer address is stored.
 * Both forms get the made-with footer, added to plain strings for the PDF and to receipt lines for
 * the printer.
 */
import { type Delivery, pdfDelivery } from '../../printing/delivery'
import {
  type PaymentReceipt,
  paymentReceiptLines,
  paymentReceiptText,
} from '../../printing/payment-receipt'
import { charactersPerLine } from '../../printing/receipt-text'
import type { StoreService } from '../../store/store-service'
import { withMadeWithFooter, withMadeWithFooterText } from './made-with-footer'
import { readPrinterSetting } from './printer-setting'
import { type FirstPrint, printedNotice, printLines } from './receipt-printer'

/**
 * Printed where there is a printer, otherwise a PDF. Only the print that is offered right after the
 * payment is a first one.
 */
export async function deliverPaymentReceipt(
  store: StoreService,
  receipt: PaymentReceipt,
  firstPrint?: FirstPrint,
): Promise<Delivery> {
  const { db } = store
  const setting = readPrinterSetting(db)
  if (!setting.mac) {
    // The text is split because the footer compares whole lines to see whether the app is already
    // named.
    const lines = withMadeWithFooterText(db, paymentReceiptText(receipt).split('\n'))
    return pdfDelivery(`kuitansi-${receipt.number}`, `Kuitansi ${receipt.number}`, lines)
  }
  const lines = paymentReceiptLines(receipt, charactersPerLine(setting.widthMm))
  // Leaving out `firstPrint` keeps the drawer shut, as a reprint must. The notice comes after the
  // await, so a print that fails never reports success.
  await printLines(store, withMadeWithFooter(db, lines, 'struk'), firstPrint)
  return { printed: printedNotice(setting, 'Kuitansi') }
}
