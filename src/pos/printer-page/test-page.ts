/*
 * Builds the lines of the test page from the paper width alone; no sale and no stored setting is
 * read, so the caller passes in the width it wants tried.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import {
  printBarcodeLine,
  printQrLine,
  type ReceiptLine,
  receiptLine,
} from '../../printing/receipt-line'
import {
  centeredLines,
  charactersPerLine,
  separatorLine,
  twoColumnText,
} from '../../printing/receipt-text'
import { appIdentity } from '../../values/identity'
import { groupDigits } from '../../values/money'

/** Shows whether the width is right, and whether the printer knows bar and QR codes. */
export function testPage(widthMm: number): ReceiptLine[] {
  const width = charactersPerLine(widthMm)
  // The separator and the two-column rows are laid out for `width` characters, so a wrong paper
  // width shows as wrapped or short lines. The barcode holds a fixed text and belongs to no
  // record.
  return [
    ...centeredLines('TES PRINTER', width, true, true),
    ...centeredLines(appIdentity.productName, width),
    separatorLine(width),
    receiptLine(twoColumnText('Lebar kertas', `${widthMm} mm`, width)),
    receiptLine(twoColumnText('Rp', groupDigits(1_234_567), width)),
    printBarcodeLine('LDR-20261017-0001'),
    ...centeredLines('QR (tautan cek status di nota):', width),
    printQrLine(`https://${moduleCatalog.invite.host}`),
  ]
}
