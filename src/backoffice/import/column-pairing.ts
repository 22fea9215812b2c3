import { normalizeHeaderKey } from '../../data_io/import-columns'
import { type ImportRow, type ImportSheet, maxImportRows } from '../../data_io/import-sheet'
import { AppError } from '../../values/app-error'
import { groupDigits } from '../../values/money'
import { columnLabel, type ImportTask, ignoredHeaders, taskColumns } from './import-kinds'
import type { KnownColumn } from './known-column'

/** How sure the pairing of a file's column is; `ignored`: left out on purpose. */
export type ImportMatchLevel = 'sure' | 'guess' | 'ignored' | 'none'

/** What a column of the file was taken for. */
export interface ColumnMatch {
  column: string | null
  level: ImportMatchLevel
  /** The header names a column that an earlier one has taken. */
  duplicateOf: string | null
}

export interface ImportPairing {
  task: ImportTask
  /** From its real header on. */
  sheet: ImportSheet
  /** Under which row titles were passed over; null: there were none. */
  skippedAbove: number | null
  columns: KnownColumn[]
  /** One for each header. */
  matches: ColumnMatch[]
}

/** For each column of the file the column that it fills. */
export type ChosenPairing = readonly (string | null)[]

/** Among so many rows at the top of a file its header is looked for. */
export const HEADER_ROWS = 15

export function buildPairing(
  task: ImportTask,
  read: ImportSheet,
  seesCost: boolean,
): ImportPairing {
  const columns = taskColumns(task, seesCost)
  const ignored = ignoredHeaders(task.kind, seesCost)
  const header = findHeaderRow(read.allRows, columns, ignored)
  const sheet = header > 0 ? cutAt(read, header) : read
  if (sheet.rows.length > maxImportRows) {
    throw new AppError(
      'VALIDATION',
      `Maksimal ${groupDigits(maxImportRows)} baris per impor. Bagi menjadi beberapa file`,
    )
  }
  const matches = pairHeaders(sheet.headers, columns, ignored)
  return { task, sheet, skippedAbove: header > 0 ? sheet.headerLine : null, columns, matches }
}

const cutAt = (sheet: ImportSheet, index: number): ImportSheet => {
  const header = sheet.allRows[index]!
  return {
    ...sheet,
    headers: header.cells.map((cell) => cell.trim()),
    headerLine: header.number,
    rows: sheet.allRows.slice(index + 1),
  }
}

/** The place of the row that names most columns, a required one among them; 0 when none does. */
export function findHeaderRow(
  rows: readonly ImportRow[],
  columns: readonly KnownColumn[],
  ignored: readonly string[],
) {
  let best = { index: 0, count: 1 }
  for (const [index, { cells }] of rows.slice(0, HEADER_ROWS).entries()) {
    const found = new Set(pairHeaders(cells, columns, ignored).map(({ column }) => column))
    found.delete(null)
    const hasRequired = columns.some(({ key, required }) => required && found.has(key))
    if (hasRequired && found.size > best.count) best = { index, count: found.size }
  }
  return best.index
}

export function pairHeaders(
  headers: readonly string[],
  columns: readonly KnownColumn[],
  ignored: readonly string[],
): ColumnMatch[] {
  const known = new Map<string, string>()
  const learn = (name: string, key: string) => {
    const header = normalizeHeaderKey(name)
    if (!known.has(header)) known.set(header, key)
  }
  for (const { key, aliases } of columns) for (const name of [key, ...aliases]) learn(name, key)
  // What the app itself calls a column goes before what other programs do.
  for (const { key, otherPrograms } of columns) for (const name of otherPrograms) learn(name, key)

  const taken = new Set<string>()
  const names = headers.map(normalizeHeaderKey)
  const matches = names.map((name): ColumnMatch => {
    const column = name ? known.get(name) : undefined
    if (!column) {
      const level = name && ignored.includes(name) ? 'ignored' : 'none'
      return { column: null, level, duplicateOf: null }
    }
    if (taken.has(column)) return { column: null, level: 'none', duplicateOf: column }
    taken.add(column)
    return { column, level: 'sure', duplicateOf: null }
  })
  for (const [index, match] of matches.entries()) {
    if (match.level !== 'none' || match.duplicateOf) continue
    const column = likestColumn(
      wordsOf(names[index]!),
      columns.filter(({ key }) => !taken.has(key)),
    )
    if (!column) continue
    taken.add(column)
    matches[index] = { column, level: 'guess', duplicateOf: null }
  }
  return matches
}

const emptyWords = new Set(['', 'per', 'dan', 'yang', 'of', 'the', 'and', 'rp', 'idr'])

const wordsOf = (name: string) => new Set(name.split('_').filter((word) => !emptyWords.has(word)))

/** More than half of the words have to be the same. */
function likestColumn(words: ReadonlySet<string>, columns: readonly KnownColumn[]) {
  let best = { likeness: 0.5, key: undefined as string | undefined }
  if (words.size === 0) return undefined
  for (const { key, aliases, otherPrograms } of columns) {
    for (const name of [key, ...aliases, ...otherPrograms]) {
      const others = wordsOf(name)
      const shared = [...words].filter((word) => others.has(word)).length
      const likeness = (2 * shared) / (words.size + others.size)
      if (likeness > best.likeness) best = { likeness, key }
    }
  }
  return best.key
}

export const autoChoice = ({ matches }: ImportPairing): ChosenPairing =>
  matches.map(({ column }) => column)

/** Somebody has to look at it before the rows are checked. */
export function needsMapping({ columns, matches, sheet }: ImportPairing) {
  const sure = matches.filter(({ level }) => level === 'sure').map(({ column }) => column)
  return (
    columns.some(({ key, required }) => required && !sure.includes(key)) ||
    matches.some(
      ({ level }, index) => level === 'guess' || (level === 'none' && sheet.headers[index] !== ''),
    )
  )
}

export function pairingProblems({ task, columns }: ImportPairing, choice: ChosenPairing): string[] {
  const timesChosen = (key: string) => choice.filter((chosen) => chosen === key).length
  const label = (key: string) => columnLabel(task.kind, key)
  return [
    ...columns
      .filter(({ key, required }) => required && timesChosen(key) === 0)
      .map(({ key }) => `Kolom wajib ${label(key)} belum dipasangkan.`),
    ...columns
      .filter(({ key }) => timesChosen(key) > 1)
      .map(({ key }) => `Dua kolom file dipasangkan ke ${label(key)}. Pilih salah satu.`),
  ]
}

/** The sheet as the check reads it, under the app's own headers. */
export const rekeyedSheet = (
  { sheet, matches }: ImportPairing,
  choice: ChosenPairing,
): ImportSheet => ({
  ...sheet,
  headers: sheet.headers.map(
    (header, index) => choice[index] ?? (matches[index]?.level === 'ignored' ? header : ''),
  ),
  // The check needs no titles, and each row would travel twice.
  allRows: [],
})

export const skippedTitlesText = ({ skippedAbove }: ImportPairing) =>
  skippedAbove === null
    ? undefined
    : `Judul kolom ditemukan di baris ${skippedAbove}. Baris di atasnya dilewati.`
