/** One line as it is asked for. */
export interface SaleLineInput {
  /** Names the line within its sale. */
  key: string
  variantId: string
  /** In thousandths of the sale unit. */
  qtyMilli: number
  /** A fixed price for one unit: neither discounts nor rounding touch it. */
  unitPriceOverride?: number
  /** What was chosen beside the goods adds this to the price of one unit. */
  modifierTotal?: number
  /** A `variant_units` row; left out: sold in the base unit. */
  unitId?: string | null
  note?: string | null
  /** Given away for a member's points; boarding houses have no rewards. */
  rewardId?: string
}

export interface Cart {
  lines: readonly SaleLineInput[]
  customerId: string | null
}

/** One line ready to become a row of `sale_items`; amounts in whole rupiah. */
export interface PricedCartLine {
  key: string
  variantId: string
  itemType: string
  displayName: string
  sku: string | null
  note: string | null
  /** In thousandths of the base unit. */
  qtyMilli: number
  basePrice: number
  unitPrice: number
  costPrice: number
  uomCode: string | null
  uomFactorMilli: number | null
  promotionId: string | null
  gross: number
  lineDiscount: number
  net: number
  tax: number
  total: number
}

export interface PricedCart {
  lines: PricedCartLine[]
  subtotal: number
  discountTotal: number
  taxTotal: number
  taxInclusive: boolean
  roundingAdjustment: number
  grandTotal: number
  /** Each once, in order of first use. */
  promotionIds: string[]
  /** Of the voucher that took something off, in capitals; boarding houses take none. */
  voucherCode?: string
}
