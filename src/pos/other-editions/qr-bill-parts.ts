import { isObject, type JsonObject } from '../../values/json'
import { roundMoney } from '../../values/rounding'
import type { PricedCart, PricedCartLine } from '../prices/priced-cart'
import { SERVICE_CHARGE } from './restaurant-bill'

export interface Discount {
  label: string
  amount: number
}

/** What a part of a bill comes to. Its keys stand in the stored bill in this order. */
export interface BillSummary {
  subtotal: number
  discount: number
  serviceCharge: number
  tax: number
  rounding: number
  total: number
  discounts: Discount[]
}

/** A line as the guest ordered it on the web. */
export interface WebLine {
  id: string
  unitPrice: number
  qtyMilli: number
  discount: number
  total: number
  paid?: true
}

export interface OpenPart extends BillSummary {
  lines: WebLine[]
}

export interface BillReceipt extends OpenPart {
  saleId: string
  number: string
  /** Of the whole sale, which may pay for other orders, too. */
  receiptTotal: number
  couponCode: string | null
  lineIds: string[]
}

export interface VoidedReceipt {
  saleId: string
  number: string
  total: number
  voidedAt: string
}

const sum = (amounts: readonly number[]) => amounts.reduce((a, b) => a + b, 0)

/** The larger first. */
export function sortedDiscountList(amounts: ReadonlyMap<string, number>): Discount[] {
  const plain = (text: string) => text.toLowerCase()
  const order = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)
  return [...amounts]
    .map(([label, amount]) => ({ label, amount }))
    .sort(
      (a, b) =>
        b.amount - a.amount || order(plain(a.label), plain(b.label)) || order(a.label, b.label),
    )
}

function summedDiscounts(discounts: readonly Discount[]) {
  const amounts = new Map<string, number>()
  for (const { label, amount } of discounts) {
    amounts.set(label, (amounts.get(label) ?? 0) + amount)
  }
  return sortedDiscountList(amounts)
}

/** What some lines of a sale come to, with their share of what belongs to no line. */
export function billPartOf(
  cart: PricedCart,
  isWanted: (key: string) => boolean,
  promotionNames: ReadonlyMap<string, string>,
): { summary: BillSummary; lines: PricedCartLine[] } | undefined {
  const lines = cart.lines.filter(({ key }) => isWanted(key))
  if (lines.length === 0) return undefined
  const service = cart.lines.find(({ key }) => key === SERVICE_CHARGE)
  const rest = cart.lines.filter(({ key }) => key !== SERVICE_CHARGE)
  const [allNet, partNet] = [rest, lines].map((part) => sum(part.map(({ net }) => net))) as [
    number,
    number,
  ]
  const share = (amount = 0) => {
    if (lines.length === rest.length) return amount
    return allNet < 1 ? 0 : roundMoney((amount * partNet) / allNet)
  }
  const rounding = share(cart.roundingAdjustment)
  const given = lines
    .filter(({ lineDiscount }) => lineDiscount > 0)
    .map(({ promotionId, lineDiscount }) => ({
      label: promotionNames.get(promotionId ?? '') ?? 'Promo',
      amount: lineDiscount,
    }))
  return {
    lines,
    summary: {
      subtotal: sum(lines.map(({ gross }) => gross)),
      discount: sum(lines.map(({ gross, net }) => gross - net)),
      serviceCharge: share(service?.net),
      tax: share(service?.tax) + sum(lines.map(({ tax }) => tax)),
      rounding,
      total: sum(lines.map(({ total }) => total)) + share(service?.total) + rounding,
      discounts: summedDiscounts(given),
    },
  }
}

/** The sold lines as the lines of the web order that they came from. */
export const webLinesOf = (
  lines: readonly PricedCartLine[],
  links: ReadonlyMap<string, string>,
  isPaid: boolean,
): WebLine[] =>
  mergeBillLines(
    lines.flatMap((line) => {
      const id = links.get(line.key)
      const { unitPrice, gross, net, total, qtyMilli, uomFactorMilli: factor } = line
      const sold = factor ? roundMoney((qtyMilli * 1000) / factor) : qtyMilli
      const amounts = { unitPrice, qtyMilli: sold, discount: gross - net, total }
      return id ? [{ id, ...amounts, ...(isPaid && { paid: true as const }) }] : []
    }),
  )

/** A line that was split at the table is one line for the guest. */
export function mergeBillLines(lines: readonly WebLine[]): WebLine[] {
  const merged = new Map<string, WebLine>()
  for (const line of lines) {
    const first = merged.get(line.id)
    merged.set(
      line.id,
      first
        ? {
            id: line.id,
            unitPrice: first.unitPrice,
            qtyMilli: first.qtyMilli + line.qtyMilli,
            discount: first.discount + line.discount,
            total: first.total + line.total,
            ...(first.paid && line.paid && { paid: true as const }),
          }
        : line,
    )
  }
  return [...merged.values()]
}

/** Without what else a receipt holds. Older ones may lack some of it. */
export const billSummaryOf = (part: BillSummary): BillSummary => ({
  subtotal: part.subtotal,
  discount: part.discount,
  serviceCharge: part.serviceCharge,
  tax: part.tax,
  rounding: part.rounding ?? 0,
  total: part.total,
  discounts: part.discounts ?? [],
})

export function sumBillTotals(parts: readonly BillSummary[]): BillSummary {
  const all = (key: Exclude<keyof BillSummary, 'discounts'>) =>
    sum(parts.map((part) => part[key] ?? 0))
  return {
    subtotal: all('subtotal'),
    discount: all('discount'),
    serviceCharge: all('serviceCharge'),
    tax: all('tax'),
    rounding: all('rounding'),
    total: all('total'),
    discounts: summedDiscounts(parts.flatMap(({ discounts }) => discounts ?? [])),
  }
}

/** A stored list of objects; whatever else stands there must not be overwritten. */
export function mapListOf(value: unknown): JsonObject[] {
  if (value === undefined || value === null) return []
  if (Array.isArray(value) && value.every(isObject)) return value
  throw new TypeError('The bill of an online order holds no list where one belongs')
}
