import type { StoreService } from '../../store/store-service'
import { groupBy } from '../../values/group-by'
import { rupiahText } from '../../values/money'
import { creditOf, headsOf, listEarlyPayers } from './early-rent'
import type { KosInvoiceRow } from './kos-invoices'
import { listUnissuedKosInvoices } from './ready-bills'
import { dueNow, listPayableKosInvoices } from './unpaid-bills'

/** A tenant who owes money, or brings it early. */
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
export function payers(store: StoreService): Payer[] {
  const groups = [...billsByPayer(store)]
  const credit = creditOf(
    store.db,
    groups.map(([customerId]) => customerId),
  )
  return groups.map(([customerId, rows]) => {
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
        credit(customerId) > 0 && `saldo ${rupiahText(credit(customerId))}`,
        late,
      ),
      isLate: first.daysLate > 0,
      search: searchText(title, first.tenantPhone),
    }
  })
}

export function billsByPayer(store: StoreService) {
  const rows = listPayableKosInvoices(store)
  const heads = headsOf(
    store.db,
    rows.map(({ invoice }) => invoice.customer_id),
  )
  return groupBy(rows, ({ invoice }) => heads(invoice.customer_id))
}

/** Who owes nothing and may bring money for the next bill, by room. */
export function earlyPayers(store: StoreService): Payer[] {
  const owing = billsByPayer(store)
  const rows = listEarlyPayers(store).filter(({ customerId }) => !owing.has(customerId))
  const credit = creditOf(
    store.db,
    rows.map(({ customerId }) => customerId),
  )
  return rows.map(({ customerId, number, title, phone }) => ({
    customerId,
    number,
    title,
    details: credit(customerId) > 0 ? `Sudah ada saldo ${rupiahText(credit(customerId))}` : 'Lunas',
    isLate: false,
    search: searchText(title, phone),
  }))
}

const searchText = (title: string, phone: string | null) =>
  `${title} ${phone?.replace(/\D/g, '') ?? ''}`.toLowerCase()

/** Why somebody who wants to pay may be missing in the lists; null: nobody is. */
export function unpayableNote(store: StoreService): string | null {
  store.requirePermission('services.operate')
  const canIssue = store.hasPermission('services.manage')
  const waiting = listUnissuedKosInvoices(store).filter(
    ({ displayStatus }) => !canIssue || displayStatus !== 'READY',
  )
  if (waiting.length === 0) return null
  const heads = headsOf(
    store.db,
    waiting.map(({ invoice }) => invoice.customer_id),
  )
  const early = new Set(listEarlyPayers(store).map(({ customerId }) => customerId))
  const missing = waiting.filter(({ invoice }) => !early.has(heads(invoice.customer_id))).length
  if (missing === 0) return null
  return canIssue
    ? `${missing} tagihan belum bisa dibayar: isi meteran atau cek dulu di Tagihan.`
    : `${missing} tagihan belum terbit. Minta pengelola menerbitkannya sebelum menerima bayar.`
}

export const isIssued = ({ displayStatus }: KosInvoiceRow) => displayStatus !== 'READY'

export const joined = (...parts: (string | false)[]) => parts.filter(Boolean).join(' · ')
