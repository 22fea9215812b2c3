export interface SalePaymentInput {
  method: string
  /** What was handed over, before any change. */
  amount: number
}

export interface PaymentSplit {
  tendered: number
  /** What of it pays the sale. */
  applied: number
  /** Only cash gives change. */
  change: number
  due: number
}

export function paymentSplit(total: number, payments: readonly SalePaymentInput[]): PaymentSplit {
  const tendered = amountOf(payments)
  const cash = amountOf(payments.filter(({ method }) => method === 'CASH'))
  const change = Math.min(Math.max(0, tendered - total), cash)
  const applied = tendered - change
  return { tendered, applied, change, due: Math.max(0, total - applied) }
}

export const amountOf = (payments: readonly SalePaymentInput[]) =>
  payments.reduce((sum, { amount }) => sum + amount, 0)
