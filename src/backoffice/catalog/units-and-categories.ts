/*
 * Creates the units and categories that products refer to. Both functions check the permission
 * first, then clean the text, and look for a duplicate in the same transaction that writes the row
 * and its audit entry. Deleted rows don't count as duplicates, so their names and codes can be
 * used again.
 */
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'

export interface NewUnit {
  code: string
  name: string
  /** Its quantities may have decimals, as those of kilos. */
  fractional: boolean
}

/** Gives the id of the new unit. */
export function createUnit(store: StoreService, unit: NewUnit): string {
  const { db } = store
  store.requirePermission('catalog.manage')
  const name = checkedText(unit.name, 'Nama satuan', 40)
  // Codes are stored in lower case, so " ONS " becomes "ons" and clashes with a stored "Ons". Only
  // the code must be unique; two units may share a name.
  const code = checkedText(unit.code, 'Kode satuan', 10).toLowerCase()
  return db.transaction(() => {
    if (db.selectOne('SELECT id FROM units WHERE lower(code) = ? AND deleted_at IS NULL', [code])) {
      throw new AppError('INVALID', 'Kode satuan sudah dipakai')
    }
    const row = newRow()
    // The audit entry keeps fractional as a boolean, while the table row takes 0 or 1.
    const values = { name, code, fractional: unit.fractional }
    insertRow(db, 'units', { ...row, ...values, fractional: Number(unit.fractional) })
    writeAudit(store, 'CREATE', 'units', row.id, values)
    return row.id
  })
}

/** Gives the id of the new category. */
export function createCategory(store: StoreService, typed: string): string {
  const { db } = store
  store.requirePermission('catalog.manage')
  const name = checkedText(typed, 'Nama kategori', 60)
  return db.transaction(() => {
    // Ignores case only for the comparison; the name is stored as typed, apart from the trimmed
    // ends.
    const sameName = 'SELECT id FROM categories WHERE lower(name) = lower(?) AND deleted_at IS NULL'
    if (db.selectOne(sameName, [name])) throw new AppError('INVALID', 'Nama kategori sudah dipakai')
    const row = newRow()
    insertRow(db, 'categories', { ...row, name })
    writeAudit(store, 'CREATE', 'categories', row.id, { name, parentId: null })
    return row.id
  })
}

/**
 * Trims before measuring, so spaces at the ends don't count towards the limit and a text of only
 * spaces is refused as missing. A text of exactly max characters passes.
 */
function checkedText(typed: string, what: string, max: number) {
  const text = typed.trim()
  if (!text) throw new AppError('VALIDATION', `${what} wajib diisi`)
  if (text.length > max) throw new AppError('VALIDATION', `${what} maksimal ${max} karakter`)
  return text
}
