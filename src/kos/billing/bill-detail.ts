import { paymentMethodLabel } from '../../billing/billing-settings'
import {
  type BillPayment,
  type InvoiceLine,
  listBillPayments,
  listInvoiceLines,
} from '../../billing/invoices/invoice-rows'
import {
  invoiceDueDateText,
  invoicePeriodText,
  isBeforeIssueDisplayStatus,
  isOpenDisplayStatus,
} from '../../billing/invoices/invoice-view'
import {
  findTwicePaidPairs,
  isEarlyPayment,
  isOneForNext,
  voidedPaymentIds,
} from '../../billing/invoices/payment-record'
import { nextRentFrom } from '../../billing/payments/next-rent'
import { whoCancelsPayments } from '../../pos/sale-records/bill-of-sale'
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { invoiceStatusLabels } from './bill-status-labels'
import { invoiceReviewItemOf } from './invoice-review-item'
import { sameAmountText } from './invoice-texts'
import { kosInvoiceById } from './kos-invoices'
import { freeKosCredit } from './payments/pay-methods'

export type BillDetail = ReturnType<typeof billDetail>

/** A reading is missing or can't be right: looking at the bill doesn't settle that. */
const meterChecks = ['MISSING', 'CONFLICT', 'SMALLER']

/** All that the page of a bill shows, and what this person may do there. */
export function billDetail(store: StoreService, id: string) {
  store.requirePermission('services.operate')
  const row = kosInvoiceById(store, id)
  const { invoice, unitId, unitCode } = row
  const item = invoiceReviewItemOf(store.db, row)
  const { status, checks, pendingLateFeeIdr, subtotalIdr, paidIdr } = item
  const canManage = store.hasPermission('services.manage')
  const canSettle = store.hasPermission('settings.manage')
  const isClosed = status === 'PAID' || status === 'VOID'
  const canRemoveLines = !isClosed || (status === 'PAID' && paidIdr === 0)
  const isPending = isBeforeIssueDisplayStatus(status)
  const lateFeeIdr = pendingLateFeeIdr + (invoice.late_fee_idr ?? 0)
  const creditIdr =
    isPending || isOpenDisplayStatus(status) ? freeKosCredit(store.db, invoice.customer_id) : 0
  const creditUse =
    (isPending && 'belum dipakai') ||
    (creditIdr > 0 && creditIdr >= nextRentFrom(store.db, invoice) && 'untuk tagihan berikutnya') ||
    'dipakai mulai besok'
  return {
    id,
    number: item.number,
    title: item.who,
    subtitle: `Periode ${invoiceDueDateText(invoice.period_from)} sampai ${invoiceDueDateText(invoice.period_to)} · jatuh tempo ${invoiceDueDateText(item.dueOn)}`,
    status,
    statusLabel: invoiceStatusLabels[status] ?? status,
    room: { id: unitId, code: unitCode, period: invoicePeriodText(invoice) },
    /** The tenant has an older version of it. */
    wasChanged: !isPending && item.revision > 0 && item.sentText !== null,
    checks: checks.map(({ text }) => text),
    isWaiting: status === 'WAITING',
    canCheck:
      canManage && status === 'CHECK' && !checks.some(({ code }) => meterChecks.includes(code)),
    lines: listInvoiceLines(store.db, id).map((line) =>
      lineView(line, canManage && canRemoveLines && line.source === 'MANUAL'),
    ),
    /** The most that a discount can take off. */
    discountableIdr: Math.max(0, subtotalIdr),
    canEditLines: canManage && !isClosed,
    totals: {
      total: rupiahText(subtotalIdr),
      paid: paidIdr === 0 ? null : rupiahText(paidIdr),
      balance: isPending ? null : rupiahText(row.balanceIdr),
      lateFee: pendingLateFeeIdr > 0 ? rupiahText(pendingLateFeeIdr) : null,
      /** Such as booking money: a tenant who has paid that is not asked for it again. */
      credit: creditIdr > 0 ? rupiahText(creditIdr) : null,
      /** Beside an open bill: the next rent, or some on the day on which a payment was cancelled. */
      creditLabel: `Saldo penghuni, ${creditUse}`,
    },
    sentText: item.sentText,
    isPending,
    canIssue: canManage && isPending && status !== 'WAITING',
    isPayable: isOpenDisplayStatus(status),
    canReceive: isOpenDisplayStatus(status) && store.hasPermission('sales.checkout'),
    /** 0: there is none, or it is not for this person to reduce. */
    reducibleLateFeeIdr: canSettle && !isClosed ? lateFeeIdr : 0,
    ...paymentsView(listBillPayments(store.db, id), canSettle),
    canKeepTwice: canManage,
    canCancelPayments: canSettle,
    cancelNote: !canSettle && row.invoice.paid_idr > 0 ? whoCancelsPayments : null,
  }
}

const lineView = ({ id, label, amount_idr }: InvoiceLine, canRemove: boolean) => ({
  id,
  label,
  amountText: rupiahText(amount_idr),
  canRemove,
})

function paymentsView(payments: readonly BillPayment[], canCancel: boolean) {
  const cancelled = voidedPaymentIds(payments)
  const views = payments.map((payment) => {
    const isCancelled = cancelled.has(payment.id)
    const counts = payment.amount_idr > 0 && !isCancelled
    return {
      id: payment.id,
      number: payment.number,
      method: paymentMethodLabel(payment.method),
      amountText: rupiahText(payment.amount_idr),
      at: payment.at,
      reason: payment.reason,
      isForNextBill: counts && isEarlyPayment(payment),
      isCancelled,
      hasReceipt: counts,
      canCancel: counts && canCancel,
    }
  })
  const [twice] = findTwicePaidPairs(payments)
  const later = twice && views.find(({ id }) => id === twice[1])
  return {
    payments: views,
    /** The later of two payments that look like one. */
    twicePaid: later && {
      ...later,
      text: `Mungkin dicatat dua kali: dua ${sameAmountText(isOneForNext(payments, twice))}`,
    },
  }
}

export type BillPaymentView = BillDetail['payments'][number]
