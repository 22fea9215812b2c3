import {
  issueInvoice,
  issueInvoices,
  markInvoiceChecked,
  markInvoiceSent,
} from '../../billing/invoices/issue-invoices'
import {
  addInvoiceLine,
  keepBothPayments,
  removeInvoiceLine,
} from '../../billing/payments/bill-changes'
import type { AppContext } from '../../store/app-context'
import { signedIn } from '../../store/calls'
import { cancelNotes } from './payments/cancel-notes'
import {
  failedPayments,
  notePayment,
  storeNotedPayment,
  undoPayment,
} from './payments/noted-payments'
import {
  oldOverpaymentSummary,
  oldOverpayments,
  resolveOldOverpayment,
} from './payments/old-overpayments'
import { payKosBills } from './payments/pay-kos-bills'
import { payMethods } from './payments/pay-methods'
import {
  deliverNewReceipt,
  deliverReceiptCopy,
  invoiceWaText,
  receiptWaText,
} from './payments/payment-texts'
import { cancelPayment, reduceLateFee } from './payments/with-own-pin'
import './kos-billing-app'
import './payments/credit-rule'

/** All that is done with the money of bills. */
export const paymentsApi = {
  ...signedIn({
    payMethods,
    payKosBills,
    notePayment,
    undoPayment,
    failedPayments,
    cancelNotes,
    cancelPayment,
    keepBothPayments,
    issueInvoice,
    issueInvoices,
    markInvoiceChecked,
    markInvoiceSent,
    addInvoiceLine,
    removeInvoiceLine,
    reduceLateFee,
    invoiceWaText,
    receiptWaText,
    deliverNewReceipt,
    deliverReceiptCopy,
    oldOverpayments,
    oldOverpaymentSummary,
    resolveOldOverpayment,
  }),
  /** Who took the money may have signed out since. */
  storeNotedPayment: (app: AppContext, key: string) => storeNotedPayment(app, key),
}
