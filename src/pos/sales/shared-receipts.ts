/*
 * Turns a sale's receipt or a return note into a subject and plain text for sharing. Both ways
 * first pass requireDocument, which checks the right and the outlet and gives the number for the
 * subject; the lines are made only after that.
 */
import type { ReceiptLine } from '../../printing/receipt-line'
import { charactersPerLine, receiptLinesText } from '../../printing/receipt-text'
import { requireOutletAccess } from '../../store/location-access'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { returnNoteText } from './return-note'
import { saleReceiptText } from './sale-receipt'

/** What the share sheet takes. */
export interface SharedText {
  subject: string
  text: string
}

const MOST_COMMON_PAPER_MM = 58
/**
 * Used twice for a text: when its lines are made and when they are written out. Two different
 * widths would put the columns out of line.
 */
const width = charactersPerLine(MOST_COMMON_PAPER_MM)

/** Whoever shares a receipt shares a copy of it. */
export function sharedSaleReceipt(store: StoreService, saleId: string): SharedText {
  const number = requireDocument(store, 'SELECT number, location_id FROM sales WHERE id = ?', {
    id: saleId,
    what: 'Transaksi',
  })
  const lines = saleReceiptText(store, saleId, { width, withDevice: true, asCopy: true })
  return shared(`Struk ${number}`, lines)
}

/**
 * Unlike a receipt, a note counts as a copy only when the caller says so.
 */
export function sharedReturnNote(
  store: StoreService,
  refundId: string,
  { asCopy = false } = {},
): SharedText {
  // The left join keeps a refund whose sale is not in the database. Its location is then null,
  // which is left to requireOutletAccess to judge, instead of the refund passing for unknown.
  const number = requireDocument(
    store,
    'SELECT r.number, s.location_id FROM refunds r LEFT JOIN sales s ON s.id = r.sale_id WHERE r.id = ?',
    { id: refundId, what: 'Retur' },
  )
  return shared(`Nota retur ${number}`, returnNoteText(store, refundId, { width, asCopy }))
}

const shared = (subject: string, lines: readonly ReceiptLine[]) => ({
  subject,
  text: receiptLinesText(lines, width),
})

/** Who sells may share what they sold, also without a look at the history. */
function requireDocument(
  store: StoreService,
  query: string,
  { id, what }: { id: string; what: string },
): string {
  if (!store.hasPermission('sales.checkout')) store.requirePermission('sales.view')
  const found = store.db.selectOne<{ number: string; location_id: string | null }>(query, [id])
  if (!found) throw notFound(what)
  requireOutletAccess(store.db, store.session.userId, found.location_id)
  return found.number
}
