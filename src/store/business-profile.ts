import type { LocalDb } from '../db/local-db'
import { changeRow } from '../db/rows'
import type { Row, RowChanges } from '../db/schema/tables'
import { plainPhone } from '../values/account-rules'
import { AppError } from '../values/app-error'
import { bpsToPercentText, isShare, percentToBps } from '../values/percent'
import { writeAudit } from './audit'
import { countActiveStores } from './locations'
import type { StoreService } from './store-service'

export function businessProfile(db: LocalDb): Row<'business_profile'> {
  const profile = db.selectOne<Row<'business_profile'>>(
    'SELECT * FROM business_profile ORDER BY created_at, id LIMIT 1',
  )
  if (!profile) throw new AppError('SETUP_REQUIRED', 'Profil usaha belum diatur')
  return profile
}

/** What the form shows and sends back; percentages are texts as people type them. */
export interface ProfileForm {
  name: string
  address: string
  phone: string
  receiptFooter: string
  taxPercent: string
  taxInclusive: boolean
  /** Cash totals are rounded to this many rupiah; 0 leaves them as they are. */
  roundingUnit: number
  allowNegativeStock: boolean
  discountPercent: string
}

export function profileForm(db: LocalDb): ProfileForm {
  const profile = businessProfile(db)
  return {
    name: profile.name,
    address: profile.address ?? '',
    phone: profile.phone ?? '',
    receiptFooter: profile.receipt_footer ?? '',
    taxPercent: profile.tax_rate_bps ? bpsToPercentText(profile.tax_rate_bps) : '',
    taxInclusive: profile.tax_inclusive === 1,
    roundingUnit: profile.rounding_unit,
    allowNegativeStock: profile.allow_negative_stock === 1,
    discountPercent: bpsToPercentText(profile.max_cashier_discount_bps),
  }
}

export function saveBusinessProfile(store: StoreService, form: ProfileForm) {
  store.requirePermission('settings.manage')
  const name = form.name.trim()
  const taxRate = percentToBps(form.taxPercent)
  const discountLimit = percentToBps(form.discountPercent)
  if (!name) throw new AppError('VALIDATION', 'Nama usaha wajib diisi').at('name')
  if (!isShare(taxRate)) throw new AppError('INVALID', 'Tarif pajak tidak valid').at('taxPercent')
  if (!(form.roundingUnit >= 0 && form.roundingUnit <= 1000)) {
    throw new AppError('INVALID', 'Pembulatan tidak valid')
  }
  if (!isShare(discountLimit))
    throw new AppError('INVALID', 'Batas diskon kasir tidak valid').at('discountPercent')
  changeProfile(store, {
    name,
    address: form.address.trim() || null,
    phone: plainPhone(form.phone) || null,
    tax_rate_bps: taxRate,
    tax_inclusive: form.taxInclusive,
    rounding_unit: form.roundingUnit,
    // Never chosen and chosen to be empty are two things.
    receipt_footer: form.receiptFooter || (businessProfile(store.db).receipt_footer && ''),
    allow_negative_stock: form.allowNegativeStock,
    max_cashier_discount_bps: discountLimit,
  })
}

/** The largest discount that a cashier gives without a supervisor, in the whole store. */
export function saveDiscountLimit(store: StoreService, percent: string) {
  store.requirePermission('settings.manage')
  const limit = percentToBps(percent)
  if (!percent.trim() || !isShare(limit)) {
    throw new AppError('VALIDATION', 'Isi persen 0–100, mis. 10').at('percent')
  }
  changeProfile(store, { max_cashier_discount_bps: limit })
}

function changeProfile(store: StoreService, changes: RowChanges<'business_profile'>) {
  store.db.transaction(() => {
    const before = businessProfile(store.db)
    if (!changeRow(store.db, 'business_profile', before, changes)) return
    moveBuildings(store.db, before, changes)
    writeAudit(store, 'UPDATE', 'business_profile', before.id, changes, { before })
  })
}

/**
 * Receipts, contracts, adverts and the public map show a building's own name, address and number, often
 * those of the business. Beside another building it keeps the name by which people know it.
 */
function moveBuildings(
  db: LocalDb,
  before: Row<'business_profile'>,
  changes: RowChanges<'business_profile'>,
) {
  const isOnlyOne = countActiveStores(db) === 1
  for (const column of ['name', 'address', 'phone'] as const) {
    if (column === 'name' && !isOnlyOne) continue
    const [from, to] = [before[column], changes[column]]
    if (!from || to === undefined || from === to) continue
    const buildings = db.select<Row<'locations'>>(
      `SELECT * FROM locations WHERE ${column} = ? AND deleted_at IS NULL`,
      [from],
    )
    for (const building of buildings) changeRow(db, 'locations', building, { [column]: to })
  }
  if (isOnlyOne && !before.phone && changes.phone) showFirstPhone(db, changes.phone)
}

/** The map was told of a house without a number, and hears of buildings alone. */
function showFirstPhone(db: LocalDb, phone: string) {
  const listed = db.select<Row<'locations'>>(
    `SELECT * FROM locations
     WHERE public_listed = 1 AND coalesce(phone, '') = '' AND deleted_at IS NULL`,
  )
  for (const building of listed) changeRow(db, 'locations', building, { phone })
}
