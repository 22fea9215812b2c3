import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { readSettingObject } from '../../store/settings'
import { AppError } from '../../values/app-error'
import { isText } from '../../values/json'

type Account = Row<'cash_accounts'>

const isUsable = (account: Account | undefined): account is Account =>
  account !== undefined && !account.deleted_at && account.active === 1

/** The cash or bank account that takes or pays the money of a payment method. */
export function paymentAccountIdForMethod(db: LocalDb, method: string): string {
  if (method === 'STORE_CREDIT') {
    throw new AppError('INVALID', 'Saldo pelanggan tidak masuk ke akun kas/bank')
  }
  if (method === 'GIFT_CARD') {
    throw new AppError('INVALID', 'Gift card tidak masuk ke akun kas/bank')
  }
  const chosen = readSettingObject(db, 'finance.paymentAccounts')[method]
  const mapped = isText(chosen) ? findRow(db, 'cash_accounts', chosen) : undefined
  if (method === 'CASH') {
    // Cash lies in the drawer of the place where it is taken, whichever drawer is named.
    return isUsable(mapped) && mapped.type !== 'CASH_DRAWER'
      ? mapped.id
      : cashDrawerAccountOf(db, resolveCurrentLocationId(db))
  }
  const account = isUsable(mapped) ? mapped : firstBankAccount(db)
  if (!account) {
    throw new AppError('SETUP_REQUIRED', `Akun kas untuk metode ${method} belum diatur`)
  }
  return account.id
}

const firstBankAccount = (db: LocalDb) =>
  db.selectOne<Account>(
    `SELECT * FROM cash_accounts WHERE type = 'BANK' AND deleted_at IS NULL AND active = 1
     ORDER BY is_default DESC, created_at, id LIMIT 1`,
  )

/** Phones that make the drawer of a location on their own make the same row. */
export const drawerAccountId = (locationId: string) => `drawer-${locationId}`

/** The cash drawer of a location; the main location takes over one that belongs to none. */
export function cashDrawerAccountOf(db: LocalDb, locationId: string): string {
  const drawer = (condition: string, values: string[]) =>
    db.selectOne<Account>(
      `SELECT * FROM cash_accounts WHERE type = 'CASH_DRAWER' AND ${condition}
         AND deleted_at IS NULL ORDER BY is_default DESC, created_at, id LIMIT 1`,
      values,
    )
  const own = drawer('location_id = ?', [locationId])
  if (own) return own.id
  const location = findRow(db, 'locations', locationId)
  const unassigned = location?.is_default === 1 ? drawer('location_id IS NULL', []) : undefined
  if (unassigned) {
    changeRow(db, 'cash_accounts', unassigned, { location_id: locationId })
    return unassigned.id
  }
  const name = `Kas outlet ${location?.name ?? ''}`.trim()
  return ensureCashDrawerAccount(db, drawerAccountId(locationId), locationId, name)
}

export function ensureCashDrawerAccount(
  db: LocalDb,
  id: string,
  locationId: string,
  name: string,
): string {
  const present = findRow(db, 'cash_accounts', id)
  // A drawer that was deleted is needed again as soon as cash comes in.
  if (present) changeRow(db, 'cash_accounts', present, { deleted_at: null })
  else {
    insertRow(db, 'cash_accounts', {
      ...newRow(),
      id,
      name,
      type: 'CASH_DRAWER',
      location_id: locationId,
    })
  }
  return id
}
