import { qtyDisplayText } from '../sale-records/quantity-text'
import type { RefundRequestLine } from './refund-plan'

/** How a line was sold, which decides by how much a tap changes what comes back. */
export interface SoldUnit {
  /** Of the unit that it was sold in; null: in pieces, or whatever the article is counted in. */
  uomCode: string | null
  uomFactorMilli: number | null
  unit: string | null
  isFractional: boolean
}

const soldInUnit = ({ uomCode, uomFactorMilli }: SoldUnit) =>
  uomCode && uomFactorMilli && uomFactorMilli >= 1
    ? { code: uomCode, factor: uomFactorMilli }
    : undefined

export const refundStep = (sold: SoldUnit) =>
  soldInUnit(sold)?.factor ?? (sold.isFractional ? 500 : 1000)

/** "2 dus"; half a box reads as its pieces. */
export function refundQtyText(qtyMilli: number, sold: SoldUnit) {
  const unit = soldInUnit(sold)
  return unit && qtyMilli % unit.factor === 0
    ? `${qtyDisplayText((qtyMilli * 1000) / unit.factor)} ${unit.code}`
    : `${qtyDisplayText(qtyMilli)} ${sold.unit ?? ''}`.trim()
}

export interface ChosenGoods {
  /** By the id of the sold line, in thousandths. */
  quantities: Record<string, number>
  /** Lines that can't be sold again. */
  keptOut: string[]
}

interface LeftOfLine {
  id: string
  leftMilli: number
}

/** Somebody else may have taken back a part of it since it was chosen. */
export const chosenQty = ({ id, leftMilli }: LeftOfLine, quantities: ChosenGoods['quantities']) =>
  Math.min(quantities[id] ?? 0, leftMilli)

export const requestLines = (
  lines: readonly LeftOfLine[],
  { quantities, keptOut }: ChosenGoods,
): RefundRequestLine[] =>
  lines
    .map((line) => ({
      saleItemId: line.id,
      qtyMilli: chosenQty(line, quantities),
      restock: !keptOut.includes(line.id),
    }))
    .filter(({ qtyMilli }) => qtyMilli > 0)
