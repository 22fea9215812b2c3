/*
 * Hands a sale receipt or a return note to printOrShare. Both ways first go through
 * requireDocument, which checks rights and outlet and yields the number for the subject. The text
 * itself is built later, in a callback, because its layout depends on the width that printOrShare
 * passes in.
 */
import type { Delivery } from '../../printing/delivery'
import { requireOutletAccess } from '../../store/location-access'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { withMadeWithFooter } from '../printer/made-with-footer'
import { printOrShare } from '../printer/print-or-share'
import { returnNoteText } from './return-note'
import { saleReceiptText } from './sale-receipt'

/** Whoever prints or shares a receipt later gets a copy of it, which never opens the drawer. */
export async function deliverSaleReceipt(
  store: StoreService,
  saleId: string,
  { asText = false } = {},
): Promise<Delivery> {
  const number = requireDocument(store, 'SELECT number, location_id FROM sales WHERE id = ?', {
    id: saleId,
    what: 'Transaksi',
  })
  // Always marked as a copy, unlike the return note, where the caller decides.
  const lines = (width: number) =>
    saleReceiptText(store, saleId, { width, withDevice: true, asCopy: true })
  return printOrShare(
    store,
    {
      what: 'Struk',
      subject: `Struk ${number}`,
      lines: (width, surface) => withMadeWithFooter(store.db, lines(width), surface),
    },
    { asText },
  )
}

export async function deliverReturnNote(
  store: StoreService,
  refundId: string,
  { asCopy = false } = {},
): Promise<Delivery> {
  // The LEFT JOIN keeps a refund whose sale row is absent: the lookup then yields a null location
  // instead of no row.
  const number = requireDocument(
    store,
    'SELECT r.number, s.location_id FROM refunds r LEFT JOIN sales s ON s.id = r.sale_id WHERE r.id = ?',
    { id: refundId, what: 'Retur' },
  )
  return printOrShare(store, {
    what: 'Nota retur',
    subject: `Nota retur ${number}`,
    lines: (width, surface) =>
      withMadeWithFooter(store.db, returnNoteText(store, refundId, { width, asCopy }), surface),
  })
}

/** Who sells may hand over what they sold, also without a look at the history. */
function requireDocument(
  store: StoreService,
  query: string,
  { id, what }: { id: string; what: string },
): string {
  // Rights are asked for before the query. The outlet check has to wait, since the location comes
  // from the row found.
  if (!store.hasPermission('sales.checkout')) store.requirePermission('sales.view')
  const found = store.db.selectOne<{ number: string; location_id: string | null }>(query, [id])
  if (!found) throw notFound(what)
  requireOutletAccess(store.db, store.session.userId, found.location_id)
  return found.number
}
