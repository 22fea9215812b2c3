/*
 * Undoes what a cancelled sale did to service orders and to prepaid packages. An order picked up
 * with the sale becomes ready again, an order paid in advance by it becomes unpaid, and package
 * quota is set right by REVERSAL rows. Changes to orders are also noted as events. The steps must
 * run in this order, since later ones read what earlier ones wrote.
 */
import { newId } from '../../db/ids'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { insertOther, isPresent, updateOther } from '../effects/other-tables'
import type { SaleEffectHandler, VoidedSale } from '../effects/sale-effects'

/** Orders that were picked up or paid with the sale, and packages that it granted or used. */
export const serviceOrders: SaleEffectHandler = {
  voidSale(store, voided) {
    if (isPresent(store.db, 'service_orders')) {
      // Goes first: if one sale both paid for an order and handed it out, this clears sale_id, so
      // the next step does not take that same sale for a pickup that stands in the way.
      reopenPickedUpOrder(store, voided)
      reopenPrepaidOrder(store, voided)
    }
    reversePackageQuota(store, voided)
  },
}

const backToReady = { status: 'READY', sale_id: null, picked_up_at: null }

function reopenPickedUpOrder(store: StoreService, { sale, at }: VoidedSale) {
  const order = store.db.selectOne<{ id: string }>(
    'SELECT id FROM service_orders WHERE sale_id = ? ORDER BY id LIMIT 1',
    [sale.id],
  )
  if (!order) return
  updateOther(store.db, 'service_orders', order.id, { ...backToReady, updated_at: at })
  noteEvent(store, order.id, at, 'READY', 'Penjualan di-void — order kembali ke Siap Diambil')
}

interface PrepaidOrder {
  id: string
  number: string
  status: string
  sale_id: string | null
}

function reopenPrepaidOrder(store: StoreService, { sale, at }: VoidedSale) {
  const { db } = store
  const order = db.selectOne<PrepaidOrder>(
    'SELECT * FROM service_orders WHERE prepaid_sale_id = ? ORDER BY id LIMIT 1',
    [sale.id],
  )
  if (!order) return
  // Without a pickup sale_id is null, which equals nothing in SQL, so no row is found and the
  // check below passes.
  const pickup = db.selectOne<{ number: string; status: string }>(
    'SELECT number, status FROM sales WHERE id = ?',
    [order.sale_id],
  )
  // The later sale has to be cancelled first; otherwise the order would be handed out under a
  // valid pickup but no longer paid.
  if (pickup?.status === 'COMPLETED') {
    throw new AppError(
      'INVALID',
      `Batalkan (void) dulu transaksi pengambilan ${pickup.number} order ${order.number}, baru pembayaran lunasnya`,
    )
  }
  const wasPickedUp = order.status === 'PICKED_UP'
  updateOther(db, 'service_orders', order.id, {
    prepaid_sale_id: null,
    paid_full_at: null,
    updated_at: at,
    ...(wasPickedUp && backToReady),
  })
  const back = wasPickedUp ? ' dan kembali ke Siap Diambil' : ''
  const note = `Pembayaran lunas di-void — order belum dibayar${back}`
  // A null status marks an event that left the status of the order alone.
  noteEvent(store, order.id, at, wasPickedUp ? 'READY' : null, note)
}

const noteEvent = (
  { db, session }: StoreService,
  orderId: string,
  at: string,
  status: string | null,
  note: string,
) =>
  insertOther(db, 'service_order_events', {
    id: newId(),
    order_id: orderId,
    at,
    status,
    note,
    channel: null,
    user_id: session.userId,
  })

/**
 * Grants count up and uses count down, so qty_milli is negative on a USE row.
 */
interface QuotaTxn {
  id: string
  customer_id: string
  package_id: string
  kind: string
  qty_milli: number
  grant_id: string | null
}

function reversePackageQuota({ db, session }: StoreService, { sale, at }: VoidedSale) {
  const ofSale = (kind: 'USE' | 'GRANT') =>
    db.select<QuotaTxn>(
      `SELECT * FROM laundry_quota_txns
       WHERE ref_type = 'sale' AND ref_id = ? AND kind = ? ORDER BY id`,
      [sale.id, kind],
    )
  // A reversal points to the grant itself, or to the grant that the use drew on, so it counts in
  // the sum for that grant.
  const reverse = (txn: QuotaTxn, qtyMilli: number, note: string) =>
    insertOther(db, 'laundry_quota_txns', {
      id: newId(),
      customer_id: txn.customer_id,
      package_id: txn.package_id,
      kind: 'REVERSAL',
      qty_milli: -qtyMilli,
      expires_at: null,
      note,
      grant_id: txn.kind === 'GRANT' ? txn.id : txn.grant_id,
      ref_type: 'sale_void',
      ref_id: sale.id,
      user_id: session.userId,
      at,
      created_at: at,
      updated_at: at,
    })
  // Uses go first, because their reversals enter the sums below. If a sale grants 10,000 and uses
  // 3000 of it, the two rows cancel out and the full 10,000 is taken back; the other way round it
  // would be only 7000.
  for (const use of ofSale('USE')) reverse(use, use.qty_milli, 'Void pengambilan')
  for (const grant of ofSale('GRANT')) {
    // Later sales may have used a part of it; what they used stays used.
    const { used } = db.selectOne<{ used: number }>(
      'SELECT coalesce(sum(qty_milli), 0) AS used FROM laundry_quota_txns WHERE grant_id = ?',
      [grant.id],
    )!
    // used is zero or negative: of 10,000 granted, with 4000 used later, 6000 is left to take
    // back. That reversal brings the rest to 0, so a second run would write nothing for this
    // grant.
    const rest = grant.qty_milli + used
    if (rest > 0) reverse(grant, rest, 'Void penjualan paket')
  }
}
