import { type OfferedMethod, readPaymentSettings } from '../../../admin/business/payment-settings'
import { freeCustomerCredit } from '../../../backoffice/customers/customer-credit'
import { paymentMethodLabel } from '../../../billing/billing-settings'
import { moduleCatalog } from '../../../catalog/module-catalog'
import type { LocalDb } from '../../../db/local-db'
import type { StoreService } from '../../../store/store-service'
import { rupiahText } from '../../../values/money'
import { depositHeld } from '../../tenancies/held-money'
import { leaseWithRenewals } from '../../tenancies/same-tenancy'
import { listKosInvoices } from '../kos-invoices'
import { allowedBillPayMethods } from './pay-kos-bills'

export interface PayMethod {
  code: string
  label: string
  /** What the tenant has there; undefined: the money comes from outside. */
  availableIdr: number | undefined
  availableText: string | undefined
}

/** A tenant's credit that isn't held as deposit or booking money. */
export const freeKosCredit = (db: LocalDb, customerId: string) =>
  freeCustomerCredit(db, customerId, moduleCatalog.kos.heldCreditRefs)

/** What can be switched off in "Cara bayar & QRIS", as it is called there. */
const switchable: Partial<Record<string, OfferedMethod>> = {
  TRANSFER: 'TRANSFER',
  QRIS: 'QRIS_STATIC',
}

/** The ways to pay that this phone shows to a person, out of those that they may take. */
export function offeredBillPayMethods(store: StoreService): string[] {
  const { enabledMethods } = readPaymentSettings(store.db)
  return allowedBillPayMethods(store).filter((code) => {
    const switched = switchable[code]
    return !switched || enabledMethods.includes(switched)
  })
}

/** How the chosen bills of a tenant may be paid, with the credit and the deposit that could do it. */
export function payMethods(store: StoreService, invoiceIds: readonly string[]): PayMethod[] {
  store.requirePermission('services.operate')
  const { db } = store
  const rows = listKosInvoices(store, { ids: invoiceIds })
  const available: Record<string, (() => number) | undefined> = {
    SALDO: () => (rows[0] ? freeKosCredit(db, rows[0].invoice.customer_id) : 0),
    DEPOSIT: () =>
      [...new Set(rows.flatMap(({ leaseId }) => leaseWithRenewals(db, leaseId)))].reduce(
        (sum, leaseId) => sum + Math.max(0, depositHeld(db, leaseId)),
        0,
      ),
  }
  return offeredBillPayMethods(store).map((code) => {
    const availableIdr = available[code]?.()
    return {
      code,
      label: paymentMethodLabel(code),
      availableIdr,
      availableText: availableIdr === undefined ? undefined : rupiahText(availableIdr),
    }
  })
}
