/*
 * Turns a row of a customers file into a checked result and, if nothing is wrong, into a function
 * that saves it. `customerImporter` loads the present customers once and returns the check for
 * single rows; each goes from reading cells, through matching by phone and comparing values, to
 * planning the opening balances. Checking writes nothing to the database: mistakes and notes go
 * into the result, and the writing waits in the returned function. The checks share the map of
 * phones seen so far, so they must run in the order of the file with the same importer.
 */
import {
  parseImportDate,
  parseImportPhone,
  parseImportText,
  refuseCell,
} from '../../data_io/import-cells'
import { rowReader } from '../../data_io/row-reader'
import { appClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
import { AppError } from '../../values/app-error'
import { localDay } from '../../values/days'
import { walkInCustomer } from '../customers/walk-in-customer'
import type { CustomerColumnKey, CustomerReader } from './customer-columns'
import type { CheckRow, ImportRowResult } from './import-row'
import { type BalanceChange, openingBalances } from './opening-balances'

type Customer = Row<'customers'>

/** What a row may say of a customer; null: it says nothing, and all stays as it is. */
type CustomerValues = Pick<
  Customer,
  'phone' | 'email' | 'address' | 'notes' | 'birth_date' | 'customer_group' | 'credit_limit'
> & { name: string | null }

/**
 * The `Record` type demands a label for each value, so a new column cannot be forgotten in the
 * text about changes.
 */
const changeLabels: Record<keyof CustomerValues, string> = {
  name: 'nama',
  phone: 'telepon',
  email: 'email',
  address: 'alamat',
  notes: 'catatan',
  birth_date: 'tanggal lahir',
  customer_group: 'grup',
  credit_limit: 'limit kredit',
}

/** Customers are known by their phone number. */
export function customerImporter(
  store: StoreService,
  places: ReadonlyMap<string, number>,
): CheckRow {
  if (!store.hasPermission('customers.contact')) {
    throw new AppError('FORBIDDEN', 'Impor pelanggan butuh akses "Lihat kontak pelanggan"')
  }
  // Read once for the whole file. A customer from an earlier row is not in it, which is why
  // `rowOfPhone` catches repeated numbers.
  const known = customersByPhone(store.db)
  const balances = openingBalances(store, places)
  const rowOfPhone = new Map<string, number>()

  return (row, result) => {
    const reader = rowReader(row, places as ReadonlyMap<CustomerColumnKey, number>, result.errors)
    const values = readValues(reader, result)
    // Comes before the early return, so that wrong balances are reported even when the name or
    // phone is missing.
    const wanted = balances.read(reader)
    result.display = [values.name, values.phone].filter(Boolean).join(' · ')
    if (!values.name || !values.phone) return undefined

    // Spelling does not matter here: `0812-3456-7801` and `+6281234567801` give the same key.
    const key = normalizePhone(values.phone)
    const earlier = rowOfPhone.get(key)
    if (earlier !== undefined) {
      result.errors.push(`nomor HP ${values.phone} sama dengan baris ${earlier}`)
      return undefined
    }
    // Remembered even if this row has other mistakes, so that a later row with the number is still
    // reported.
    rowOfPhone.set(key, row.number)
    const customer = known.get(key)
    const changes = changedValues(values, customer)
    const moves = result.errors.length > 0 ? [] : balances.plan(customer?.id, wanted, result)
    // Asked again because `plan` can add errors itself, for example when points to be taken back
    // are already spent.
    if (result.errors.length > 0) return undefined
    describe(result, customer, changes, moves)
    return () => {
      // The customer goes first, since a new one has no id for the balances before. The result is
      // the number of balances posted.
      const id = saveCustomer(store, customer, changes)
      for (const { post } of moves) post(id)
      return moves.length
    }
  }
}

/** The oldest customer of a number. */
function customersByPhone(db: LocalDb) {
  const customers = db.select<Customer>(
    `SELECT * FROM customers WHERE deleted_at IS NULL AND merged_into IS NULL
     ORDER BY created_at, id`,
  )
  const byPhone = new Map<string, Customer>()
  for (const customer of customers) {
    const key = normalizePhone(customer.phone)
    // Rows come oldest first, so the first customer of a number stays. The walk-in customer and
    // keys under six characters are never matched, and a file cannot change them.
    if (customer.id === walkInCustomer.id || key.length < 6 || byPhone.has(key)) continue
    byPhone.set(key, customer)
  }
  return byPhone
}

function readValues(reader: CustomerReader, { errors }: ImportRowResult): CustomerValues {
  const { textOf, read, words, rupiah } = reader
  const lines = (key: CustomerColumnKey, max: number) =>
    read(key, (text) => parseImportText(text, key, { max, foldLines: false }))
  const name = words('nama', 'nama', 120)
  if (!textOf('nama')) errors.push('nama wajib diisi')
  const phone = read('telepon', parseImportPhone)
  // Looks at the raw text, so `0812` is only called invalid and not missing as well.
  if (!textOf('telepon')) errors.push('telepon wajib diisi')
  return {
    name,
    phone,
    email: read('email', parseEmail),
    address: lines('alamat', 500),
    notes: lines('catatan', 2000),
    birth_date: read('tanggal_lahir', parseBirthDate),
    customer_group: words('grup', 'grup', 40),
    credit_limit: rupiah('limit_kredit', 'limit kredit'),
  }
}

function parseEmail(text: string) {
  const email = parseImportText(text, 'email')
  if (email && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) {
    refuseCell(`format email tidak valid: ${email}`)
  }
  return email
}

function parseBirthDate(text: string, allowSerial: boolean) {
  const day = parseImportDate(text, 'tanggal lahir', { allowSerial, minYear: 1900 })
  // Days are written year first, so comparing them as text follows the calendar. Today itself is
  // allowed.
  if (day > localDay(appClock())) {
    refuseCell(`tanggal lahir tidak boleh di masa depan: "${text}"`)
  }
  return day
}

type Changes = Partial<CustomerValues>

/**
 * An empty cell gives null and drops out, so an import can change a value but not clear it. For a
 * new customer whatever the row says counts as a change.
 */
const changedValues = (values: CustomerValues, customer: Customer | undefined): Changes =>
  Object.fromEntries(
    Object.entries(values).filter(
      ([column, value]) => value !== null && value !== customer?.[column as keyof CustomerValues],
    ),
  )

function describe(
  result: ImportRowResult,
  customer: Customer | undefined,
  changes: Changes,
  moves: readonly BalanceChange[],
) {
  const changed = Object.keys(changes) as (keyof CustomerValues)[]
  // Without a known customer the action is left as it came, which is `create`. Balances alone are
  // enough for an update.
  if (customer) result.action = changed.length + moves.length > 0 ? 'update' : 'unchanged'
  if (customer && changed.length > 0) {
    result.warnings.push(`diubah: ${changed.map((column) => changeLabels[column]).join(', ')}`)
  }
  if (moves.length > 0) {
    result.warnings.push(`Saldo awal impor: ${moves.map(({ text }) => text).join(', ')}`)
  }
}

function saveCustomer(store: StoreService, customer: Customer | undefined, changes: Changes) {
  const { db } = store
  if (!customer) {
    const row = newRow()
    // The name is there: rows without one never get this far, and for a new customer it always
    // counts as changed.
    insertRow(db, 'customers', { ...row, ...changes, name: changes.name! })
    writeAudit(store, 'CREATE', 'customers', row.id, changes)
    return row.id
  }
  // The name is set apart because its type allows null; it is passed on only when it has a value.
  const { name, ...others } = changes
  if (changeRow(db, 'customers', customer, { ...others, ...(name && { name }) })) {
    const before = Object.fromEntries(
      Object.keys(changes).map((column) => [column, customer[column as keyof CustomerValues]]),
    )
    writeAudit(store, 'UPDATE', 'customers', customer.id, changes, { before })
  }
  // Returned even if no field changed, as balances may still have to be posted.
  return customer.id
}
