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
import { signedIn } from '../../store/calls'
import { payKosBills } from './payments/pay-kos-bills'
import './kos-billing-app'
import { cancelPayment, reduceLateFee } from './payments/with-own-pin'

/** All that is done with the money of bills. */
export const paymentsApi = signedIn({
  payKosBills,
  cancelPayment,
  issueInvoice,
  issueInvoices,
  markInvoiceChecked,
  markInvoiceSent,
  addInvoiceLine,
  removeInvoiceLine,
  reduceLateFee,
  keepBothPayments,
})
