import { resolveMergedCustomerId } from '../../backoffice/customers/merged-customers'
import type { StoreService } from '../../store/store-service'
import { monthYearText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { earlyRent } from './early-rent'
import { type KosInvoiceRow, kosInvoiceById } from './kos-invoices'
import { billsByPayer, isIssued, joined } from './payers'
import { lastPaidText } from './payments/last-paid'
import { payMethods } from './payments/pay-methods'
import { dueNow } from './unpaid-bills'

/** Whose money is taken: a tenant's for all they owe, or for one bill. */
export type PayFor = { customerId: string } | { invoiceId: string }

export type PayForm = ReturnType<typeof payForm>

/** What taking a tenant's money starts from: their open bills, the oldest first. */
export function payForm(store: StoreService, payFor: PayFor) {
  const { db } = store
  store.requirePermission('sales.checkout')
  const customerId = resolveMergedCustomerId(
    db,
    'customerId' in payFor
      ? payFor.customerId
      : kosInvoiceById(store, payFor.invoiceId).invoice.customer_id,
  )
  const rows = (billsByPayer(store).get(customerId) ?? []).toSorted((a, b) =>
    a.invoice.due_on < b.invoice.due_on ? -1 : 1,
  )
  const early =
    rows.length === 0 && 'customerId' in payFor ? earlyRent(store, customerId) : undefined
  const methods = payMethods(store, early ? [early.billId] : rows.map(({ invoice }) => invoice.id))
  return {
    customerId,
    /** Nothing is open: what they bring is for the next bill. */
    early,
    /** Whoever noted the same payment before finds it here: nothing that went out is open. */
    lastPaidText: rows.some(isIssued) ? undefined : lastPaidText(db, customerId),
    bills: rows.map(billToPay),
    chosenIds:
      'invoiceId' in payFor
        ? rows.map(({ invoice }) => invoice.id).filter((id) => id === payFor.invoiceId)
        : chosenAtFirst(rows),
    methods: early ? methods.filter(({ availableIdr }) => availableIdr === undefined) : methods,
  }
}

/** What was asked for; who owes nothing of that pays the next bill. */
function chosenAtFirst(rows: readonly KosInvoiceRow[]) {
  const issued = rows.filter(isIssued)
  return (issued.length > 0 ? issued : rows.slice(0, 1)).map(({ invoice }) => invoice.id)
}

export type BillToPay = PayForm['bills'][number]

function billToPay(row: KosInvoiceRow) {
  const { invoice, balanceIdr, pendingLateFeeIdr, daysLate } = row
  return {
    id: invoice.id,
    number: invoice.number,
    title: `${row.unitCode} · ${row.tenantName} · ${monthYearText(invoice.period)}`,
    details: joined(
      `Sisa ${rupiahText(balanceIdr)}`,
      !isIssued(row) && 'belum terbit',
      pendingLateFeeIdr > 0 && `denda hari ini ${rupiahText(pendingLateFeeIdr)}`,
      daysLate > 0 && `telat ${daysLate} hari`,
    ),
    dueIdr: dueNow(row),
  }
}
