import { AppError } from '../../values/app-error'
import { billingConfig } from '../billing-settings'

/** How a sale records the money of a billing method. */
export function paymentMethodByCode(code: string): string {
  const method = billingConfig.paymentMethods.find((entry) => entry.code === code)
  if (!method) throw new AppError('INVALID', 'Cara bayar tidak dikenal')
  return method.saleMethod
}

/** Spends what the tenant has with the house: no money comes in. */
export const isCreditMethod = (code: string) => paymentMethodByCode(code) === 'STORE_CREDIT'
