import { newRow } from '../../db/ids'
import { insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { maskPhone, writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { mergeCustomersQuietly } from './merge-customers'
import { phoneKey, phonePattern } from './phone-key'

/** A customer as screens show them. */
export interface CustomerView {
  id: string
  name: string
  phone: string | null
  address: string | null
  notes: string | null
  /** Phone and address are masked: the signed-in person may not see contacts. */
  contactHidden: boolean
}

export function getCustomer(store: StoreService, id: string): CustomerView {
  store.requirePermission('customers.view')
  return customerViewFromRow(store, requireRow(store.db, 'customers', id, 'Pelanggan'))
}

export function customerViewFromRow(
  store: StoreService,
  { id, name, phone, address, notes }: Row<'customers'>,
): CustomerView {
  const shown = store.hasPermission('customers.contact')
    ? { phone, address, contactHidden: false }
    : { phone: phone && maskPhone(phone), address: address && '•••', contactHidden: true }
  return { id, name, notes, ...shown }
}

/** The customer of a number, however it is spelled; the oldest when there are several. */
export function findCustomerByPhone(
  store: StoreService,
  phone: string | null,
  { exceptId = '' } = {},
): CustomerView | undefined {
  const key = phoneKey(phone)
  if (!key) return undefined
  const found = store.db
    .select<Row<'customers'>>(
      `SELECT * FROM customers WHERE phone LIKE ? AND id <> ?
         AND deleted_at IS NULL AND merged_into IS NULL ORDER BY created_at, id`,
      [phonePattern(key), exceptId],
    )
    .find((row) => normalizePhone(row.phone) === key)
  return found && customerViewFromRow(store, found)
}

export function ensurePhoneUnused(
  store: StoreService,
  phone: string | null,
  except?: { exceptId: string },
) {
  const other = findCustomerByPhone(store, phone, except)
  if (!other) return
  const text = store.hasPermission('customers.view')
    ? `Nomor telepon sudah dipakai pelanggan "${other.name}"`
    : 'Nomor ini sudah tercatat dengan nama lain. Cek nama dan nomornya, atau minta bantuan pengelola.'
  throw new AppError('INVALID', text).at('phone')
}

const LONGEST_NAME = 120

export function checkedCustomerName(typed: string) {
  const name = typed.trim()
  if (!name) throw new AppError('VALIDATION', 'Nama pelanggan wajib diisi').at('name')
  if (name.length > LONGEST_NAME) {
    throw new AppError('VALIDATION', `Nama pelanggan maksimal ${LONGEST_NAME} karakter`).at('name')
  }
  return name
}

/**
 * For forms that need a person and have only a name and a number; gives the new id. With
 * `isPhoneNew` the caller knows that nobody has the number: looking for it reads all customers.
 */
export function createCustomer(
  store: StoreService,
  customer: NewCustomer,
  options?: { isPhoneNew: boolean },
): string {
  store.requirePermission('customers.manage')
  return addCustomer(store, customer, options)
}

interface NewCustomer {
  name: string
  phone: string | null
}

/** For work that brings customers along, such as a booking, whoever may do that work. */
export function addCustomer(
  store: StoreService,
  { name: typed, phone }: NewCustomer,
  { isPhoneNew = false } = {},
): string {
  const name = checkedCustomerName(typed)
  return store.db.transaction(() => {
    if (!isPhoneNew) ensurePhoneUnused(store, phone)
    const row = newRow()
    const customer = { name, phone: phone?.trim() || null, address: null, notes: null }
    insertRow(store.db, 'customers', { ...row, ...customer })
    writeAudit(store, 'CREATE', 'customers', row.id, customer)
    if (!isPhoneNew) mergeCustomersQuietly(store.db, [row.id])
    return row.id
  })
}
