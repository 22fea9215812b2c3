import type { InvoiceDisplayStatus } from '../../billing/invoices/invoice-view'

/** In the order in which a bill goes through them. */
export const invoiceStatusLabels: Record<InvoiceDisplayStatus, string> = {
  READY: 'Siap kirim',
  WAITING: 'Menunggu meteran',
  CHECK: 'Perlu dicek',
  ISSUED: 'Terbit, belum dikirim',
  SENT: 'Terkirim',
  PART: 'Sebagian',
  PAID: 'Lunas',
  VOID: 'Dibatalkan',
}
