import {
  resolveMergedCustomerId,
  resolveMergedCustomerIds,
} from '../../backoffice/customers/merged-customers'
import type { StoreService } from '../../store/store-service'
import { monthYearText } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { type KosInvoiceRow, kosInvoiceById } from './kos-invoices'
import { payMethods } from './payments/pay-methods'
import { dueNow, listPayableKosInvoices } from './unpaid-bills'

/** A tenant who owes money. */
export interface Payer {
  customerId: string
  /** Of their first bill. */
  number: string
  title: string
  details: string
  isLate: boolean
  /** What a search finds them by. */
  search: string
}

/** Whoever is latest stands first. */
export const payers = (store: StoreService): Payer[] =>
  [...billsByPayer(store)].map(([customerId, rows]) => {
    const [first] = rows as [KosInvoiceRow]
    const title = `${first.unitCode} · ${first.tenantName}`
    const dueIdr = rows.reduce((total, row) => total + dueNow(row), 0)
    const late = first.daysLate > 0 && `telat ${first.daysLate} hari`
    return {
      customerId,
      number: first.invoice.number,
      title,
      details: joined(
        `${rows.length} tagihan`,
        rupiahText(dueIdr),
        !rows.some(isIssued) && 'belum terbit',
        late,
      ),
      isLate: first.daysLate > 0,
      search: `${title} ${first.tenantPhone?.replace(/\D/g, '') ?? ''}`.toLowerCase(),
    }
  })

/** Records of one person may have been merged since their bills were made. */
function billsByPayer(store: StoreService) {
  const rows = listPayableKosInvoices(store)
  const merged = resolveMergedCustomerIds(
    store.db,
    rows.map(({ invoice }) => invoice.customer_id),
  )
  return groupBy(rows, ({ invoice: { customer_id: id } }) => merged.get(id) ?? id)
}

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
  const methods = payMethods(
    store,
    rows.map(({ invoice }) => invoice.id),
  )
  return {
    customerId,
    bills: rows.map(billToPay),
    chosenIds:
      'invoiceId' in payFor
        ? rows.map(({ invoice }) => invoice.id).filter((id) => id === payFor.invoiceId)
        : chosenAtFirst(rows),
    methods,
  }
}

/** What was asked for; who owes nothing of that pays the next bill. */
function chosenAtFirst(rows: readonly KosInvoiceRow[]) {
  const issued = rows.filter(isIssued)
  return (issued.length > 0 ? issued : rows.slice(0, 1)).map(({ invoice }) => invoice.id)
}

const isIssued = ({ displayStatus }: KosInvoiceRow) => displayStatus !== 'READY'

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

const joined = (...parts: (string | false)[]) => parts.filter(Boolean).join(' · ')
