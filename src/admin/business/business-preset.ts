/*
 * Fills a store with the categories, units, modules and settings that the catalog holds for this
 * app's business type. The same preset feeds the preview lines of the set-up form, so what is
 * announced and what is written come from one source.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, updateRow } from '../../db/rows'
import { appIdentity } from '../../values/identity'

const preset = moduleCatalog.presets[appIdentity.businessType]

/** What the set-up form announces. */
export const presetPreview = [
  `Kategori: ${preset.categories.join(', ')}`,
  `Satuan tambahan: ${preset.units.map((unit) => unit.name).join(', ')}`,
  `Tulisan di bawah nota: "${preset.settings.receiptFooter}" (bisa diubah nanti)`,
]

/**
 * Makes " Pcs " and "pcs" count as the same entry.
 */
const key = (text: string) => text.trim().toLowerCase()

/** Fits a new store to its kind of business; what it already has is not added again. */
export function applyBusinessPreset(db: LocalDb) {
  // Both names go straight into the SQL, so their types admit only these fixed words.
  const keysIn = (table: 'units' | 'categories', column: 'code' | 'name') =>
    new Set(
      db
        .select<{ value: string }>(`SELECT ${column} AS value FROM ${table}`)
        .map(({ value }) => key(value)),
    )
  const units = keysIn('units', 'code')
  for (const unit of preset.units) {
    if (!units.has(key(unit.code))) insertRow(db, 'units', { ...newRow(), ...unit })
  }
  const categories = keysIn('categories', 'name')
  for (const name of preset.categories) {
    if (!categories.has(key(name))) insertRow(db, 'categories', { ...newRow(), name })
  }
  const now = nowIso()
  // Unlike units and categories, a flag that exists is overwritten: each toggleable module ends up
  // on unless the preset lists it in `modulesOff`.
  for (const module of moduleCatalog.presetRules.toggleableModules) {
    db.execute(
      `INSERT INTO module_flags(key, enabled, updated_at) VALUES(?, ?, ?)
       ON CONFLICT(key) DO UPDATE SET enabled = excluded.enabled, updated_at = excluded.updated_at`,
      [module, !preset.modulesOff.includes(module), now],
    )
  }
  // Only the oldest profile row is changed; the id decides between equal times.
  const { allowNegativeStock, receiptFooter } = preset.settings
  updateRow(
    db,
    'business_profile',
    { allow_negative_stock: allowNegativeStock, receipt_footer: receiptFooter, updated_at: now },
    'id = (SELECT id FROM business_profile ORDER BY created_at, id LIMIT 1)',
    [],
  )
}
