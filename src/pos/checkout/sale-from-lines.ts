/*
 * Turns a request into a posted sale inside one transaction, so an error at any step takes back
 * all rows, counters and numbers. A key that already has a sale gets that sale back; otherwise
 * newSale prices the lines, checks the payments and splits them into what is applied, given back
 * and still due. That split then decides the status, the payment rows and whether a receivable is
 * written. Effect handlers are called at three points: before anything of the sale is inserted,
 * after each item row, and once everything is in place.
 */
import { resolveMergedCustomerId } from '../../backoffice/customers/merged-customers'
import {
  componentCostShares,
  recostVariant,
  roundedSum,
  type SaleComponent,
} from '../../backoffice/stock/component-costs'
import { appClock, isoUtc } from '../../db/clock'
import { newId, newRow, withIdsOfPart, withIdsOfVersion } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessProfile } from '../../store/business-profile'
import { nextDocumentNumber } from '../../store/document-numbers'
import { resolveCurrentLocationId } from '../../store/locations'
import { isModuleOn } from '../../store/module-flags'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { groupDigits } from '../../values/money'
import { roundMoney } from '../../values/rounding'
import { requireOpenShift } from '../cash/open-shifts'
import { type PostedSale, saleEffectHandlers, saleEffectsOf } from '../effects/sale-effects'
import type { PricedCartLine, SaleLineInput } from '../prices/priced-cart'
import { paymentSplit, type SalePaymentInput } from './payment-split'
import { priceSaleLines } from './price-sale-lines'
import { checkedPayments, takePayments } from './sale-payments'

export interface SaleRequest {
  customerId: string | null
  /** One key makes one sale, however often it is asked for. */
  idempotencyKey: string
  lines: readonly SaleLineInput[]
  note: string | null
  payments: readonly SalePaymentInput[]
  /** For the rest that stays owed. */
  dueDate?: Day | null
  /**
   * Without it a sale that is not fully paid is refused.
   */
  allowPartial?: boolean
  /** The module without which nothing may stay owed. */
  module?: string
  /** Credit that pays by itself, whoever is at work: it belongs to nobody's shift. */
  isAutomatic?: boolean | undefined
}

export interface CheckoutResult {
  saleId: string
  number: string
  /** The key had its sale already, and nothing was written. */
  replayed: boolean
}

/** Every way in which the house takes money ends here. */
export function saleFromLines(store: StoreService, request: SaleRequest): CheckoutResult {
  // Automatic sales skip this and, in newSale, the open shift; everything else is checked for them
  // too.
  if (!request.isAutomatic) store.requirePermission('sales.checkout')
  if (!request.idempotencyKey) throw new AppError('INVALID', 'Kunci penjualan kosong')
  // The lookup runs in the same transaction and before all other checks, so a repeat succeeds even
  // when the shift is closed by now.
  return store.db.transaction(
    () =>
      earlierSale(store.db, request.idempotencyKey) ??
      withIdsOfPart(request.idempotencyKey, () => newSale(store, request)),
  )
}

/**
 * Only the key is compared. A repeat with other lines or payments still gets the first sale.
 */
function earlierSale(db: LocalDb, idempotencyKey: string): CheckoutResult | undefined {
  const sale = db.selectOne<{ id: string; number: string }>(
    'SELECT id, number FROM sales WHERE idempotency_key = ?',
    [idempotencyKey],
  )
  return sale && { saleId: sale.id, number: sale.number, replayed: true }
}

function newSale(store: StoreService, request: SaleRequest): CheckoutResult {
  const { db, session } = store
  const { customerId } = request
  const shiftId = request.isAutomatic ? null : requireOpenShift(store).id
  const profile = businessProfile(db)
  const locationId = resolveCurrentLocationId(db)
  // One instant serves pricing, document number and timestamps, so a promotion cannot end halfway
  // through a sale.
  const now = appClock()
  const at = isoUtc(now)
  if (customerId) requireRow(db, 'customers', customerId, 'Pelanggan')
  const cart = { lines: request.lines, customerId }
  const priced = priceSaleLines(store, cart, now)
  // Handlers see the final prices here, and one that throws refuses the sale before its number is
  // drawn.
  for (const handler of saleEffectHandlers) handler.beforeSale?.(store, cart, priced, locationId)
  const payments = checkedPayments(db, customerId, request.payments, priced.grandTotal)
  // For 80_000 paid with cash of 50_000 and 40_000 and a transfer of 20_000, applied is 80_000,
  // change 30_000 and due 0.
  const split = paymentSplit(priced.grandTotal, payments)
  if (split.due > 0) requireDebtAllowed(db, request, split.due)

  const costs = lineCosts(db, priced.lines)
  // Drawn inside the transaction, so a sale that fails later gives its number back and leaves no
  // gap.
  const number = nextDocumentNumber(db, profile.invoice_prefix, 'sales', { at: now, scope: 'INV' })
  const id = withIdsOfPart('sale', newId)
  const sale: PostedSale = { id, number, at, customerId, locationId }
  // Goes in before the rows that carry its id. The status asks for due first, so a sale of 0
  // without payments is PAID; with 60_000 of 100_000 paid it is PARTIAL.
  insertRow(db, 'sales', {
    id: sale.id,
    number,
    at,
    shift_id: shiftId,
    user_id: session.userId,
    customer_id: customerId,
    location_id: locationId,
    idempotency_key: request.idempotencyKey,
    payment_status: split.due === 0 ? 'PAID' : split.applied === 0 ? 'UNPAID' : 'PARTIAL',
    subtotal: priced.subtotal,
    discount_total: priced.discountTotal,
    tax_total: priced.taxTotal,
    tax_inclusive: priced.taxInclusive,
    rounding_adjustment: priced.roundingAdjustment,
    grand_total: priced.grandTotal,
    paid_total: split.applied,
    change_amount: split.change,
    due_amount: split.due,
    cost_total: costs.reduce((sum, { total }) => sum + total, 0),
    note: request.note,
    created_at: at,
    updated_at: at,
  })
  // What was sold and how it was paid. The ids of the item, payment and receivable rows are made
  // under this content; the id of the sale was made before and stands outside it.
  const content = [priced.lines.map(({ sku, qtyMilli, total }) => [sku, qtyMilli, total]), payments]
  withIdsOfVersion(content, () => {
    // All from one part: receipts list them in the order of their ids.
    const ids = withIdsOfPart('lines', () => priced.lines.map(newId))
    // Lines, ids and costs belong together by index, so none of them may be sorted or filtered on
    // its own.
    priced.lines.forEach((line, index) => {
      insertLine(store, sale, line, ids[index]!, costs[index]!)
    })
    takePayments(store, sale, shiftId, payments, split)
    if (split.due > 0) insertReceivable(db, sale, split.due, request.dueDate ?? null)
  })
  // The ids are unique, so three lines with one promotion add one use. The coalesce is needed
  // because null + 1 stays null in SQL.
  for (const id of priced.promotionIds) {
    db.execute('UPDATE promotions SET usage_count = coalesce(usage_count, 0) + 1 WHERE id = ?', [
      id,
    ])
  }
  // Runs after payments and debt are written, so handlers can read the whole sale; an error here
  // still undoes it.
  for (const handler of saleEffectsOf(db)) handler.afterSale?.(store, sale, cart, priced)
  writeAudit(store, 'CREATE', 'sales', sale.id, {
    number,
    grandTotal: priced.grandTotal,
    paid: split.applied,
    change: split.change,
    due: split.due,
    discountTotal: priced.discountTotal,
  })
  return { saleId: sale.id, number, replayed: false }
}

/**
 * Debt needs three things, asked in this order: the request allows it, a customer is there to owe
 * it, and the module is on. A request that names no module depends on finance.
 */
function requireDebtAllowed(db: LocalDb, request: SaleRequest, due: number) {
  if (!request.allowPartial) {
    throw new AppError('PAYMENT_INSUFFICIENT', `Pembayaran kurang ${groupDigits(due)}`)
  }
  if (!request.customerId) {
    throw new AppError('INVALID', 'Pilih pelanggan untuk transaksi bayar nanti / sebagian')
  }
  if (!isModuleOn(db, request.module ?? 'finance')) {
    throw new AppError('INVALID', 'Modul keuangan (piutang) tidak aktif')
  }
}

interface LineCost {
  /** For one base unit. */
  unit: number
  total: number
  /** undefined: not made of other goods. */
  components: SaleComponent[] | undefined
}

/**
 * Gives one cost for each line, in the order of the lines, which newSale relies on.
 */
function lineCosts(db: LocalDb, lines: readonly PricedCartLine[]): LineCost[] {
  const isComposed = ({ itemType }: PricedCartLine) => itemType === 'COMPOSITE'
  // A variant sold on several lines is worked out once.
  const composed = [...new Set(lines.filter(isComposed).map(({ variantId }) => variantId))]
  const shares = componentCostShares(db, composed)
  for (const variantId of composed) recostVariant(db, variantId)
  return lines.map((line) => {
    // A composed item without known components gets an empty list, not undefined. It then falls
    // back to its own cost price, and its row stores an empty list instead of null.
    const components = isComposed(line) ? (shares.get(line.variantId) ?? []) : undefined
    const unit = components?.length ? roundedSum(components) : line.costPrice
    // Quantities are in thousandths: a unit cost of 2_500 for 1_500 gives 3_750.
    return { unit, total: roundMoney((unit * line.qtyMilli) / 1000), components }
  })
}

function insertLine(
  store: StoreService,
  sale: PostedSale,
  line: PricedCartLine,
  id: string,
  cost: LineCost,
) {
  // Names, prices and costs are copied into the row, so later changes to the goods leave it alone.
  // cost_snapshot is for one base unit; the cost of the whole line only enters cost_total of the
  // sale.
  insertRow(store.db, 'sale_items', {
    id,
    sale_id: sale.id,
    variant_id: line.variantId,
    promotion_id: line.promotionId,
    item_type: line.itemType,
    name_snapshot: line.displayName,
    sku: line.sku,
    qty_milli: line.qtyMilli,
    uom_code: line.uomCode,
    uom_factor_milli: line.uomFactorMilli,
    base_price: line.basePrice,
    unit_price: line.unitPrice,
    line_discount: line.lineDiscount,
    net: line.net,
    tax: line.tax,
    total: line.total,
    cost_snapshot: cost.unit,
    components_json: cost.components ? JSON.stringify(cost.components) : null,
    note: line.note,
  })
  // Called after the insert, so a handler can refer to the item row by its id.
  for (const handler of saleEffectHandlers) handler.saleLine?.(store, sale, line, id)
}

/**
 * Call it only after requireDebtAllowed, which has refused sales without a customer; the fallback
 * for a null customer is therefore not reached.
 */
function insertReceivable(db: LocalDb, sale: PostedSale, due: number, dueDate: Day | null) {
  insertRow(db, 'receivables', {
    ...withIdsOfPart('receivable', newRow),
    number: nextDocumentNumber(db, 'AR', 'receivables', { at: new Date(sale.at) }),
    // What is owed belongs to who the customer is now, where it is looked for.
    customer_id: resolveMergedCustomerId(db, sale.customerId ?? ''),
    sale_id: sale.id,
    at: sale.at,
    due_date: dueDate,
    amount: due,
    note: `Penjualan ${sale.number}`,
  })
}
