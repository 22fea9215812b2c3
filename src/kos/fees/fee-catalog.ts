import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { cleanText } from '../../values/texts'

/** What a lease can cost beside its rent, such as parking; each building has its own list. */
export type FeeCatalogEntry = Row<'kos_fee_catalog'>

export const listFeeCatalog = (db: LocalDb, locationId: string, { activeOnly = false } = {}) =>
  db.select<FeeCatalogEntry>(
    `SELECT * FROM kos_fee_catalog WHERE location_id = ? AND deleted_at IS NULL
       ${activeOnly ? 'AND active = 1' : ''} ORDER BY sort, label, id`,
    [locationId],
  )

/** A building that never had a fee gets the usual ones, to be priced. */
export function seedFeeCatalogIfEmpty(db: LocalDb, locationId: string) {
  if (db.selectOne('SELECT 1 FROM kos_fee_catalog WHERE location_id = ? LIMIT 1', [locationId])) {
    return
  }
  // Dated like the building: the row of a phone that seeds later never beats a price set elsewhere.
  const at = findRow(db, 'locations', locationId)?.created_at ?? nowIso()
  db.transaction(() => {
    for (const [index, fee] of moduleCatalog.kos.defaultFees.entries()) {
      insertRow(db, 'kos_fee_catalog', {
        id: sharedIds.fee(locationId, fee.code),
        location_id: locationId,
        code: fee.code,
        label: fee.label,
        amount_idr: fee.amountIdr,
        per: fee.per,
        unit_label: fee.unitLabel,
        needs_plate: fee.needsPlate ? 1 : 0,
        sort: index + 1,
        created_at: at,
        updated_at: at,
      })
    }
  })
}

/** As typed. */
export interface FeeInput {
  label: string
  /** Rupiah per month; 0: not priced yet. */
  amount: number
  /** "UNIT", "PERSON" or "ITEM" */
  per: string
  /** What an item is called. */
  unitLabel: string
  /** Places in the building; null: no limit. */
  quota: number | null
  /** Every item is a vehicle with a plate. */
  needsPlate: boolean
  /** "NEXT_PERIOD" or "PRORATA" */
  prorate: string
  active: boolean
}

/** Without an id, a new fee; gives the id. */
export function saveFeeCatalogEntry(
  store: StoreService,
  locationId: string,
  entryId: string | null,
  fee: FeeInput,
): string {
  const { db } = store
  store.requirePermission('settings.manage')
  const values = checkedFee(fee)
  return db.transaction(() => {
    const after = { label: values.label, amount: values.amount_idr }
    if (entryId) {
      const stored = requireRow(db, 'kos_fee_catalog', entryId, 'Biaya')
      if (changeRow(db, 'kos_fee_catalog', stored, values)) {
        writeAudit(store, 'UPDATE', 'kos_fee_catalog', entryId, after)
      }
      return entryId
    }
    const { codes, sort } = takenIn(db, locationId)
    const code = freeFeeCode(values.label, codes)
    const id = sharedIds.fee(locationId, code)
    const row = { ...newRow(), ...values, id, location_id: locationId, code, sort: sort + 1 }
    insertRow(db, 'kos_fee_catalog', row)
    writeAudit(store, 'CREATE', 'kos_fee_catalog', id, after)
    return id
  })
}

function checkedFee(fee: FeeInput) {
  const { amount, per, prorate, quota, needsPlate, active } = fee
  const label = cleanText(fee.label, 60)
  if (!label) throw new AppError('INVALID', 'Nama biaya wajib diisi').at('label')
  if (!isCount(amount)) throw new AppError('INVALID', 'Nominal biaya tidak valid').at('amount')
  if (!['UNIT', 'PERSON', 'ITEM'].includes(per)) {
    throw new AppError('INVALID', 'Cara hitung biaya tidak valid')
  }
  if (!['NEXT_PERIOD', 'PRORATA'].includes(prorate)) {
    throw new AppError('INVALID', 'Aturan tambah di tengah bulan tidak valid')
  }
  if (quota !== null && !isCount(quota)) {
    throw new AppError('INVALID', 'Kuota tidak valid').at('quota')
  }
  return {
    label,
    amount_idr: amount,
    per,
    unit_label: cleanText(fee.unitLabel, 20),
    quota,
    needs_plate: needsPlate && per === 'ITEM' ? 1 : 0,
    prorate,
    active: active ? 1 : 0,
  }
}

const isCount = (value: number) => Number.isSafeInteger(value) && value >= 0

/** Deleted fees keep their code: leases that name it must not mean another fee. */
function takenIn(db: LocalDb, locationId: string) {
  const rows = db.select<{ code: string; sort: number }>(
    'SELECT code, sort FROM kos_fee_catalog WHERE location_id = ?',
    [locationId],
  )
  return {
    codes: new Set(rows.map(({ code }) => code)),
    sort: Math.max(0, ...rows.map(({ sort }) => sort)),
  }
}

/** "Air & Listrik!!" → "air_listrik" */
function freeFeeCode(label: string, taken: ReadonlySet<string>) {
  const base = label
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
  const wanted = base || 'biaya'
  let code = wanted
  for (let count = 2; taken.has(code); count++) code = `${wanted}_${count}`
  return code
}
