import type { PermissionKey } from '../../catalog/access-catalog'
import type { ImportSheet } from '../../data_io/import-sheet'
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { effectiveKosSettings, type KosSettings } from '../settings/effective-settings'
import { buildingChoices, chosenBuildingId } from '../settings/kos-settings'
import { dueDayOf } from './first-bill-date'
import { houseNow } from './house-now'
import { mapImportHeaders, withoutTitle } from './import-columns'
import { parseKosImportRow } from './import-row'
import { planRows } from './row-checks'
import { swappedDayCheck } from './swapped-days'
import { wholeFileTexts } from './whole-file-texts'

export interface KosImportPreview {
  rows: {
    number: number
    /** "Baris 2 · Kamar 001 · Sari Wijaya" */
    title: string
    errors: string[]
    notes: string[]
  }[]
  /** About its columns, and what all rows come to. */
  messages: string[]
  rowsWithErrors: number
  /** The file can be saved as it is. */
  isReady: boolean
  /** Otherwise all its rooms and tenants are here already. */
  hasNew: boolean
  /** An earlier import, by a copy from before it: nothing was paid since that would be lost. */
  canTakeBack: boolean
}

const needed: readonly PermissionKey[] = [
  'settings.manage',
  'customers.manage',
  'services.manage',
  'services.operate',
]

/** The same for the check as for the import: nobody mends a file that they may not save. */
export function requireImportRights(store: StoreService) {
  for (const permission of needed) store.requirePermission(permission)
}

/** The building whose rooms stand in the file, and all from which it can be chosen. */
export function importTarget(store: StoreService, isDemo: boolean) {
  requireImportRights(store)
  const { db } = store
  const locationId = chosenBuildingId(db)
  const buildings = buildingChoices(db)
  const ids = [locationId, ...buildings.map(({ value }) => value)]
  return {
    locationId,
    buildings,
    /** When those who come in will pay, by building. */
    dueTexts: Object.fromEntries(ids.map((id) => [id, dueText(effectiveKosSettings(db, id))])),
    /** An import can be taken back by a copy from before it. The sample house has none. */
    canCopy: !isDemo && copiesHelp(store),
  }
}

/** Other phones would bring back all that a copy doesn't have. */
const copiesHelp = (store: StoreService) =>
  store.hasPermission('backup.manage') && !loadSyncSettings(store.db).enabled

/** Afterwards nobody can change it for them. */
function dueText(settings: KosSettings) {
  const { rule, day } = dueDayOf(settings)
  return rule === 'FIXED_DAY'
    ? `Jatuh tempo serentak tanggal ${day}. Mau ikut tanggal masuk? Atur dulu di Aturan sewa. Selama ini dibayar menurut tanggal masuk? Tulis tanggal lengkap di kolom "sudah bayar sampai", mis. 14/02/2027.`
    : 'Jatuh tempo ikut tanggal masuk. Semua bayar di tanggal yang sama? Atur dulu di Aturan sewa.'
}

/** What an import would do and what stops it, row by row. Nothing is written. */
export function checkKosImport(
  store: StoreService,
  sheet: ImportSheet,
  building?: string,
): KosImportPreview {
  requireImportRights(store)
  const { rows, headers, messages, house } = planKosImport(store.db, sheet, building)
  const { today } = house
  const canTakeBack =
    copiesHelp(store) && !store.db.selectOne('SELECT 1 FROM bill_payments LIMIT 1')
  const rowsWithErrors = rows.filter(({ errors }) => errors.length > 0).length
  return {
    rows: rows.map(({ number, roomCode, tenant, errors, notes }) => ({
      number,
      title: [`Baris ${number}`, `Kamar ${roomCode}`, tenant?.name].filter(Boolean).join(' · '),
      errors,
      notes,
    })),
    messages: [...messages, ...wholeFileTexts(rows, { headers, today, canTakeBack })],
    rowsWithErrors,
    isReady: rows.length > 0 && rowsWithErrors === 0,
    hasNew: rows.some(({ unit, resident, lease }) => !unit || (resident && !lease)),
    canTakeBack,
  }
}

export function planKosImport(db: LocalDb, sheet: ImportSheet, building?: string) {
  const messages: string[] = []
  const table = withoutTitle(sheet)
  const headers = mapImportHeaders(table.headers, messages)
  const house = houseNow(db, chosenBuildingId(db, building))
  const checkDay = swappedDayCheck(table, headers, house.today)
  const rows = planRows(
    house,
    table.rows.map((row) => parseKosImportRow(row, headers, checkDay)),
  )
  return { rows, headers, messages, house }
}
