import { resolveMergedCustomerId } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { monthYearText, shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { earlyRent, getRentBefore } from './early-rent'
import { dueNow, type KosInvoiceRow, kosInvoiceById, openFineOf } from './kos-invoices'
import { billsByPayer, heldUpBills, isIssued, joined } from './payers'
import { lastPaidText } from './payments/last-paid'
import { payMethods } from './payments/pay-methods'
import { billsToIssue } from './ready-bills'
import type { PayableBill } from './unpaid-bills'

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
  const today = businessToday(db)
  // Asked for, or late. Who owes no more of that than fines pays the next bill.
  const isDue = (row: PayableBill) => isIssued(row) || row.invoice.due_on < today
  const due = rows.filter(isDue)
  const coming = rows.filter((row) => !isDue(row))
  const next = due.every(openFineOf) ? nextBills(db, customerId, coming) : []
  const early =
    'customerId' in payFor && due.length === 0 && next.length === 0
      ? earlyRent(store, customerId)
      : undefined
  const methods = payMethods(store, early ? [early.billId] : rows.map(({ invoice }) => invoice.id))
  return {
    customerId,
    /**
     * Nothing can be paid whose time has come: what they bring is for the next bill, or for one that can't go
     * out yet.
     */
    early,
    /** "Menunggu meteran · jatuh tempo 14 Des 2026" */
    heldUpText: early && heldUpBills(store)(customerId),
    /** Whoever noted the same payment before finds it here: of what went out only fines are open. */
    lastPaidText: rows.some((row) => isIssued(row) && !openFineOf(row))
      ? undefined
      : lastPaidText(db, customerId),
    bills: rows.map(billToPay),
    chosenIds:
      'invoiceId' in payFor
        ? rows.map(({ invoice }) => invoice.id).filter((id) => id === payFor.invoiceId)
        : [...due, ...next].map(({ invoice }) => invoice.id),
    methods: early ? methods.filter(({ availableIdr }) => availableIdr === undefined) : methods,
  }
}

/**
 * Of each room, where its time to go out has come. The first bill of a renewal or of another room is there long
 * before that: rent for the months until then is not for that one.
 */
function nextBills(db: LocalDb, customerId: string, coming: readonly PayableBill[]) {
  const ready: readonly KosInvoiceRow[] = billsToIssue(db, coming)
  if (ready.length > 0) return coming.filter((row) => ready.includes(row))
  const [first] = coming
  if (!first) return []
  const getsRent = getRentBefore(db, [customerId], first.invoice.period_from)
  return getsRent(customerId) ? [] : [first]
}

export type BillToPay = PayForm['bills'][number]

function billToPay(row: PayableBill) {
  const { invoice, balanceIdr, pendingLateFeeIdr, daysLate } = row
  return {
    id: invoice.id,
    number: invoice.number,
    title: `${row.unitCode} · ${row.tenantName} · ${monthYearText(invoice.period)}`,
    details: joined(
      `Sisa ${rupiahText(balanceIdr)}`,
      !isIssued(row) && `jatuh tempo ${shortDateText(invoice.due_on)}`,
      pendingLateFeeIdr > 0 && `denda hari ini ${rupiahText(pendingLateFeeIdr)}`,
      daysLate > 0 && `telat ${daysLate} hari`,
    ),
    dueIdr: dueNow(row),
    coveredIdr: row.coveredIdr,
  }
}
