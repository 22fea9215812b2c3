/*
 * Builds the lines of a sale's receipt from its stored rows, without choosing how they are printed
 * or shared. The sale, its payments and its sold lines are read first; the blocks for items,
 * totals, payments and balances are then laid out by one shared layout of the given width. Blocks
 * return lists of lines, and an empty list leaves a part out. Amounts are taken from the rows, so
 * a receipt built later shows the refunds and the void recorded since.
 */
import { customerCreditBalanceAt } from '../../backoffice/customers/customer-credit'
import { customerPointsBalance } from '../../backoffice/customers/loyalty-points'
import { loyaltyConfig, loyaltyEnabled } from '../../backoffice/loyalty/loyalty-config'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { type ReceiptLine, receiptLine } from '../../printing/receipt-line'
import { businessProfile } from '../../store/business-profile'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { isObject, isText, readJsonList } from '../../values/json'
import { groupDigits } from '../../values/money'
import { bpsToPercentText } from '../../values/percent'
import { roundMoney } from '../../values/rounding'
import { methodLabel } from '../cash/method-labels'
import {
  qtyWithUnit,
  type ReceiptLayout,
  receiptDateText,
  receiptLayout,
  title,
} from '../sale-records/receipt-layout'
import { deviceReceiptLabel, receiptHeaderFor } from './receipt-header'

/**
 * Both names come from left joins and may be null: the receipt then prints "-" for the cashier and
 * leaves out the customer.
 */
type SaleWithNames = Row<'sales'> & { cashier: string | null; customer: string | null }
type SoldLine = Row<'sale_items'> & { unit: string | null }
type PaidPart = Pick<Row<'payments'>, 'method' | 'amount'>

export interface ReceiptOptions {
  /** Characters in a line. */
  width: number
  /** Names the phone. */
  withDevice?: boolean
  /**
   * Adds the SALINAN mark beneath the header, independently of withDevice.
   */
  asCopy?: boolean
}

/** A sale as it stands now: later returns show on it, and a voided sale says so. */
export function saleReceiptText(
  { db }: StoreService,
  saleId: string,
  { width, withDevice = false, asCopy = false }: ReceiptOptions,
): ReceiptLine[] {
  const profile = businessProfile(db)
  const sale = db.selectOne<SaleWithNames>(
    `SELECT s.*, u.name AS cashier, c.name AS customer FROM sales s
     LEFT JOIN users u ON u.id = s.user_id LEFT JOIN customers c ON c.id = s.customer_id
     WHERE s.id = ?`,
    [saleId],
  )
  // Thrown rather than returned, so callers that want a refusal text have to look the sale up
  // first.
  if (!sale) throw notFound('Transaksi')
  const payments = db.select<PaidPart>(
    'SELECT method, amount FROM payments WHERE sale_id = ? ORDER BY at, id',
    [saleId],
  )
  const sold = soldLines(db, saleId)
  // Prepared once for all lines, so the loyalty settings are read at most once per receipt.
  const tierName = tierNames(db, sold)
  const header = receiptHeaderFor(db, profile, sale.location_id)
  const device = withDevice ? deviceReceiptLabel(db) : undefined
  const paper = receiptLayout(width)
  // These helpers are taken out of the layout and called on their own, while paper is handed whole
  // to the block functions, so all parts share one width.
  const { row, centered, wrapped, separator } = paper
  return [
    ...centered(header.name, title),
    ...centered(header.receiptHeader),
    ...centered(header.address),
    ...centered(header.phone && `Telp. ${header.phone}`),
    ...(asCopy ? centered('*** SALINAN ***', { bold: true }) : []),
    ...(sale.status === 'VOIDED' ? centered('*** DIBATALKAN ***', { bold: true }) : []),
    separator,
    row('No', sale.number),
    row('Tanggal', receiptDateText(db, sale.at)),
    row('Kasir', sale.cashier ?? '-'),
    ...(device ? [row('Perangkat', device)] : []),
    ...(sale.customer ? [row('Pelanggan', sale.customer)] : []),
    separator,
    ...sold.flatMap((line) => lineBlock(paper, line, tierName)),
    separator,
    ...totalLines(paper, sale, profile),
    separator,
    ...paymentLines(paper, sale, payments),
    ...balanceLines(db, paper, sale, payments),
    ...(sale.tax_total > 0 && sale.tax_inclusive === 1
      ? centered('Harga sudah termasuk pajak')
      : []),
    ...(sale.note ? [separator, ...wrapped(`Catatan: ${sale.note}`)] : []),
    ...(header.receiptFooter ? [receiptLine(''), ...centered(header.receiptFooter)] : []),
  ]
}

/**
 * Left joins keep a line whose variant, item or unit is not found; it prints without a unit
 * instead of vanishing from the receipt.
 */
const soldLines = (db: LocalDb, saleId: string) =>
  db.select<SoldLine>(
    `SELECT si.*, u.code AS unit FROM sale_items si
     LEFT JOIN item_variants v ON v.id = si.variant_id LEFT JOIN items i ON i.id = v.item_id
     LEFT JOIN units u ON u.id = i.unit_id WHERE si.sale_id = ? ORDER BY si.id`,
    [saleId],
  )

function lineBlock(
  { row, amount, wrapped }: ReceiptLayout,
  line: SoldLine,
  tierName: (key: string) => string,
): ReceiptLine[] {
  const { uom_code, uom_factor_milli: factor, qty_milli, line_discount: discount } = line
  // Quantities and factors are both in thousandths, so multiplying by 1,000 before dividing keeps
  // the result in thousandths: 18,000 * 1000 / 12,000 = 1,500, printed as 1,5 DUS. Without a code,
  // or with a factor of null or 0, the quantity is shown in the item's own unit.
  const qty =
    uom_code && factor
      ? qtyWithUnit(roundMoney((qty_milli * 1000) / factor), uom_code)
      : qtyWithUnit(qty_milli, line.unit)
  const modifiers = modifierNames(line.modifiers_json)
  // The amount is the price before discounts: net plus the line's share of the cart discount plus
  // its own discount, for example 95,000 + 0 + 5,000 = 100,000. Only the line's own discount is
  // printed beneath; leaving the cart share out of the sum would make that discount seem taken off
  // already at the item.
  return [
    ...wrapped(line.name_snapshot),
    ...(modifiers.length > 0 ? wrapped(`  + ${modifiers.join(', ')}`) : []),
    amount(
      `  ${qty} x ${groupDigits(line.unit_price)}`,
      line.net + line.cart_discount_share + discount,
    ),
    ...(discount > 0
      ? [row(`  ${discountLabel(line.promotion_id, tierName)}`, `-${groupDigits(discount)}`)]
      : []),
    ...(line.note ? wrapped(`  * ${line.note}`) : []),
  ]
}

const MEMBER_DISCOUNT = 'tier:'

/**
 * "tier:GOLD" is cut after the prefix to GOLD, which is looked up as a tier. Any other promotion,
 * or none, reads just "Diskon".
 */
const discountLabel = (promotionId: string | null, tierName: (key: string) => string) =>
  promotionId?.startsWith(MEMBER_DISCOUNT)
    ? `Diskon member ${tierName(promotionId.slice(MEMBER_DISCOUNT.length))}`
    : 'Diskon'

/** Of a tier that is gone its key is all that is left. */
function tierNames(db: LocalDb, lines: readonly SoldLine[]) {
  // Sales without a member discount skip reading the loyalty settings altogether.
  const isNeeded = lines.some(({ promotion_id }) => promotion_id?.startsWith(MEMBER_DISCOUNT))
  const tiers = isNeeded ? loyaltyConfig(db).tiers : []
  return (key: string) => tiers.find((tier) => tier.key === key)?.name ?? key
}

/**
 * Entries that are not objects go before name is taken out, since destructuring null would throw;
 * names that are not usable text go afterwards.
 */
const modifierNames = (json: string | null) =>
  readJsonList(json, 'sale_items.modifiers_json')
    .filter(isObject)
    .map(({ name }) => name)
    .filter(isText)

function totalLines(
  { row, amount }: ReceiptLayout,
  sale: SaleWithNames,
  profile: Row<'business_profile'>,
): ReceiptLine[] {
  // Subtotal and TOTAL always print, while discount, coupon and tax only when there is one.
  // Rounding is tested against zero rather than for being positive, because it can lower the
  // total, as with -15.
  return [
    amount('Subtotal', sale.subtotal),
    ...(sale.discount_total > 0
      ? [row('Total diskon', `-${groupDigits(sale.discount_total)}`)]
      : []),
    ...(sale.coupon_code ? [row('Kupon/voucher', sale.coupon_code)] : []),
    ...(sale.tax_total > 0
      ? [amount(taxLineLabel(profile, sale.tax_inclusive === 1), sale.tax_total)]
      : []),
    ...(sale.rounding_adjustment !== 0 ? [amount('Pembulatan', sale.rounding_adjustment)] : []),
    amount('TOTAL', sale.grand_total, title),
  ]
}

/** "PPN 11% (eksklusif)" */
export function taxLineLabel(
  { tax_rate_bps, tax_label }: Pick<Row<'business_profile'>, 'tax_rate_bps' | 'tax_label'>,
  isInclusive: boolean,
) {
  // The rate is in hundredths of a percent: 1150 gives " 11,5%". Below 1 the number is left out,
  // and a blank label becomes PPN.
  const rate = tax_rate_bps >= 1 ? ` ${bpsToPercentText(tax_rate_bps)}%` : ''
  return `${tax_label?.trim() || 'PPN'}${rate} (${isInclusive ? 'inklusif' : 'eksklusif'})`
}

/**
 * Payments print as handed over, so they may exceed the total: 70,000 and 110,000 for a sale of
 * 175,000 are followed by 5,000 of change.
 */
const paymentLines = (
  { row, amount }: ReceiptLayout,
  sale: SaleWithNames,
  payments: readonly PaidPart[],
): ReceiptLine[] => [
  ...payments.map((payment) => amount(methodLabel(payment.method), payment.amount)),
  ...(sale.change_amount > 0 ? [amount('Kembali', sale.change_amount)] : []),
  ...(sale.due_amount > 0 ? [amount('Sisa tagihan', sale.due_amount, { bold: true })] : []),
  ...(sale.refunded_total > 0
    ? [row('Diretur/refund', `-${groupDigits(sale.refunded_total)}`)]
    : []),
]

/** What the customer had left right after the sale. */
function balanceLines(
  db: LocalDb,
  { amount, separator }: ReceiptLayout,
  { customer_id, at }: SaleWithNames,
  payments: readonly PaidPart[],
): ReceiptLine[] {
  if (!customer_id) return []
  // Taken at the time of the sale, so a receipt built again later does not pick up credit or
  // points that were added afterwards.
  const balance = customerCreditBalanceAt(db, customer_id, at)
  const usedCredit = payments.some(({ method }) => method === 'STORE_CREDIT')
  // A balance of 0 is worth a line only if this sale was paid with credit, where it tells that the
  // credit is used up. Points print even at 0 while loyalty is on.
  const lines = [
    ...(balance !== 0 || usedCredit ? [amount('Sisa saldo', balance)] : []),
    ...(loyaltyEnabled(db) ? [amount('Poin', customerPointsBalance(db, customer_id, at))] : []),
  ]
  // The separator belongs to this block, so a customer with nothing to show does not leave two in
  // a row.
  return lines.length > 0 ? [separator, ...lines] : []
}
