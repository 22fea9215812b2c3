import type { SharedFile } from '../platform/share'
import { writeTextPdf } from './text-pdf'

/** What became of a document: it lies in the printer, or the page has to pass it on. */
export type Delivery =
  { printed: string } | { subject: string; text: string } | { subject: string; file: SharedFile }

export const pdfDelivery = (
  fileName: string,
  title: string,
  lines: readonly string[],
): Delivery => ({
  subject: title,
  file: { name: `${fileName}.pdf`, type: 'application/pdf', content: writeTextPdf(title, lines) },
})
