/*
 * Turns a sheet into changes of the store in two phases, checking and writing. prepareImport
 * demands the permissions, finds the place of each column and returns a check that judges one row
 * and attaches its write without running it. applyImport goes through the same preparation inside
 * one transaction, checks all rows, refuses the file if one has errors, and only then runs the
 * writes, the audit entry and the merging of customers. Rows have to be checked in file order,
 * because each may depend on those before it.
 */
import { normalizeHeaderKey } from '../../data_io/import-columns'
import type { ImportRow, ImportSheet } from '../../data_io/import-sheet'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { mergeCustomersQuietly } from '../customers/merge-customers'
import { customerImporter } from './customer-import'
import {
  costIgnoredText,
  type ImportKind,
  ignoredHeaders,
  importColumnsFor,
  importKinds,
} from './import-kinds'
import { type CheckRow, countRows, type ImportRowResult, type WriteRow } from './import-row'
import { productImporter } from './product-import'

/**
 * Counts of rows, except openingBalances, which counts balances: one customer row may bring
 * several. As rows with errors never get this far, total is created + updated + unchanged.
 */
export interface ImportResult {
  total: number
  created: number
  updated: number
  unchanged: number
  openingBalances: number
}

/** Where each column of the file stands, by its key. */
export type ColumnPlaces = ReadonlyMap<string, number>

const importers: Record<ImportKind, (store: StoreService, places: ColumnPlaces) => CheckRow> = {
  customers: customerImporter,
  products: productImporter,
}

/**
 * The write is undefined for a row that may not be saved; writeRow passes over such a row.
 */
interface PlannedRow extends ImportRowResult {
  write: WriteRow | undefined
}

/** Reads what the rows are compared with, and gives the check of one row after the other. */
export function prepareImport(store: StoreService, kind: ImportKind, sheet: ImportSheet) {
  store.requirePermission('settings.manage')
  store.requirePermission(importKinds[kind].permission)
  const { places, messages } = placesOf(store, kind, sheet.headers)
  if (sheet.rows.length === 0) {
    throw new AppError('VALIDATION', 'File hanya berisi baris judul — belum ada data untuk diimpor')
  }
  // One check serves one pass over the rows, since it takes account of the rows it has already
  // seen. A second pass needs a new prepareImport.
  const checkRow = importers[kind](store, places)
  const check = (row: ImportRow): PlannedRow => {
    // The importer fills this object in place. Until it decides otherwise, the row counts as a new
    // entry without errors.
    const result: ImportRowResult = {
      number: row.number,
      display: '',
      action: 'create',
      errors: [],
      warnings: [],
    }
    const write = checkRow(row, result)
    return Object.assign(result, { write })
  }
  return { messages, check }
}

function placesOf(store: StoreService, kind: ImportKind, headers: readonly string[]) {
  const seesCost = store.hasPermission('purchasing.view')
  const columns = importColumnsFor(kind, seesCost)
  const ignored = ignoredHeaders(kind, seesCost)
  const places = new Map<string, number>()
  const messages: string[] = []
  for (const [index, header] of headers.entries()) {
    const name = normalizeHeaderKey(header)
    if (!name) continue
    // The otherPrograms of a column are not consulted here, so a header known only from there ends
    // up among the unknown ones.
    const column = columns.find(({ key, aliases }) => key === name || aliases.includes(name))
    if (!column) {
      const isCost = ignored.includes(name)
      messages.push(isCost ? costIgnoredText : `Kolom "${header}" tidak dikenal dan diabaikan`)
    } else if (places.has(column.key)) {
      messages.push(`Kolom "${header}" muncul dua kali; yang dipakai kolom pertama`)
    } else places.set(column.key, index)
  }
  const missing = columns.filter(({ key, required }) => required && !places.has(key))
  if (missing.length > 0) {
    throw new AppError(
      'VALIDATION',
      `Kolom wajib ${missing.map(({ key }) => `"${key}"`).join(', ')} tidak ada di baris judul (baris 1). Pakai judul kolom dari templat (tombol Unduh templat)`,
    )
  }
  return { places, messages }
}

/** Writes the whole file or nothing. All is checked anew: the store may have changed since. */
export function applyImport(
  store: StoreService,
  kind: ImportKind,
  sheet: ImportSheet,
): ImportResult {
  return store.db.transaction(() => {
    const { check } = prepareImport(store, kind, sheet)
    const rows = sheet.rows.map(check)
    // Has to come before the writes, because writeRow does not look at errors.
    refuseErrors(rows)
    const openingBalances = rows.reduce((sum, row) => sum + writeRow(row), 0)
    const { create: created, update: updated, unchanged } = countRows(rows)
    const result = { total: rows.length, created, updated, unchanged, openingBalances }
    const after = { kind, format: sheet.format, ...result }
    writeAudit(store, 'IMPORT', importKinds[kind].entity, null, after)
    if (kind === 'customers') mergeCustomersQuietly(store.db)
    return result
  })
}

function refuseErrors(rows: readonly PlannedRow[]) {
  const failing = rows.filter(({ errors }) => errors.length > 0)
  if (failing.length === 0) return
  // At most three messages are quoted, not three rows: a row with three errors can fill the list
  // alone, while the count in the text is still one of rows.
  const first = failing
    .flatMap(({ number, errors }) => errors.map((error) => `Baris ${number}: ${error}`))
    .slice(0, 3)
  throw new AppError(
    'VALIDATION',
    `Ada ${failing.length} baris yang salah, tidak ada yang disimpan. ${first.join('; ')}`,
  )
}

function writeRow({ number, action, write }: PlannedRow) {
  if (action === 'unchanged' || !write) return 0
  try {
    return write()
  } catch (error) {
    // Only an AppError gets the row number in front. Anything else goes on unchanged, and both
    // leave the transaction by throwing.
    if (!(error instanceof AppError)) throw error
    throw new AppError(
      error.code,
      `Baris ${number}: ${error.message}. Tidak ada yang disimpan`,
      error.details,
    )
  }
}
