/*
 * Saves a customer's edited name, phone, address and notes in one transaction. The stored row is
 * read first, because the refusals, the mask check and the audit's before-state all depend on it.
 * A row that did not change ends the work there: no audit entry and no merge pass.
 */
import { changeRow, requireRow } from '../../db/rows'
import { maskPhone, writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { plainPhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { checkedCustomerName, ensurePhoneUnused } from './customers'
import { mergeCustomersQuietly } from './merge-customers'
import { walkInCustomer } from './walk-in-customer'

export interface CustomerBasics {
  name: string
  phone: string | null
  /** undefined: as it is. */
  address?: string | null
  notes?: string | null
}

export function updateCustomerBasics(store: StoreService, id: string, typed: CustomerBasics) {
  const { db } = store
  store.requirePermission('customers.manage')
  const name = checkedCustomerName(typed.name)
  db.transaction(() => {
    const customer = requireRow(db, 'customers', id, 'Pelanggan')
    if (customer.merged_into) {
      throw new AppError(
        'INVALID',
        'Pelanggan ini sudah digabung ke pelanggan lain — ubah data pelanggan utamanya',
      )
    }
    if (id === walkInCustomer.id) {
      throw new AppError(
        'INVALID',
        `${walkInCustomer.name} dipakai bersama untuk order tanpa nama dan tidak dapat diubah, dihapus, atau digabung`,
      )
    }
    // Who was shown a mask has not seen what would be replaced.
    const seesContact = store.hasPermission('customers.contact')
    // Someone who may not see contacts keeps the stored phone and address whatever the form sends.
    // Otherwise, with 081234567890 stored, a returned 0812•••••890 also keeps the number, and an
    // empty field clears it to null.
    const basics = {
      name,
      phone: seesContact ? typedPhone(typed.phone, customer.phone) : customer.phone,
      address: seesContact ? textOrNull(typed.address) : customer.address,
      notes: textOrNull(typed.notes),
    }
    // Checked only on a change, so a record that already shares its number can still get a new
    // name. Without `exceptId`, a number merely spelled differently would find this same customer.
    if (basics.phone !== customer.phone) ensurePhoneUnused(store, basics.phone, { exceptId: id })
    if (!changeRow(db, 'customers', customer, basics)) return
    writeAudit(store, 'UPDATE', 'customers', id, basics, { before: customer })
    mergeCustomersQuietly(db, [id])
  })
}

/** What a form sends back for a stored number: the mask that it showed leaves the number as it is. */
export const typedPhone = (typed: string | null | undefined, stored: string | null | undefined) =>
  stored && typed === maskPhone(stored) ? stored : plainPhone(typed ?? '') || null

/**
 * Undefined passes through as "not given", while null and blank text both become null and clear
 * the field.
 */
const textOrNull = (typed: string | null | undefined) =>
  typed === undefined ? undefined : typed?.trim() || null
