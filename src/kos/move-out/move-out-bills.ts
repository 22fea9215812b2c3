import type { BillInvoice } from '../../billing/invoices/invoice-rows'
import { isIssuedStatus } from '../../billing/invoices/invoice-status'
import { computeLateFee } from '../../billing/invoices/late-fee'
import { frozenLateFee } from '../../billing/payments/late-fee-line'
import type { LocalDb } from '../../db/local-db'
import type { Day } from '../../values/days'

export interface MoveOutBill {
  invoiceId: string
  number: string
  /** Below 0: the tenant has paid more than the bill comes to now. */
  amountIdr: number
}

/**
 * What is open of the bills of some leases, the oldest first, with the late fee up to a day. Bills
 * that nobody issued for periods after the last day of the tenant are not theirs.
 */
export function moveOutBills(
  db: LocalDb,
  scheduleIds: readonly string[],
  { lastDay, feeDay }: { lastDay: Day; feeDay: Day },
) {
  const open = db
    .select<BillInvoice>(
      `SELECT * FROM bill_invoices WHERE schedule_id IN (SELECT value FROM json_each(?))
         AND deleted_at IS NULL AND status NOT IN ('VOID', 'PAID')
       ORDER BY period, due_on, number, id`,
      [JSON.stringify(scheduleIds)],
    )
    .filter(({ status, period_from }) => isIssuedStatus(status) || period_from <= lastDay)
  const isWaiting = ({ status }: BillInvoice) => status === 'WAITING_METER'
  return {
    warnings: open
      .filter(isWaiting)
      .map(({ number }) => `Tagihan ${number} menunggu angka meteran`),
    bills: open
      .filter((invoice) => !isWaiting(invoice))
      .map((invoice): MoveOutBill => {
        const { id: invoiceId, number, subtotal_idr, paid_idr } = invoice
        const feeIdr = computeLateFee(db, invoiceId, feeDay).amountIdr
        const amountIdr = subtotal_idr - frozenLateFee(db, invoiceId) + feeIdr - paid_idr
        return { invoiceId, number, amountIdr }
      }),
  }
}
