import { parseCsvRows } from '../src/data_io/csv-reader'
import { csvText } from '../src/data_io/csv-writer'
import { readImportSheet } from '../src/data_io/import-reader'
import { buildImportSheet, type ImportSheet } from '../src/data_io/import-sheet'
import { type CellValue, writeXlsx } from '../src/data_io/xlsx-writer'
import { type ImportColumnKey, importColumns } from '../src/kos/import/import-columns'

export type ImportedCells = Partial<Record<ImportColumnKey, CellValue>>

const keys = importColumns.map(({ key }) => key)

/** Under their headers; the first room stands in row 2. */
const rowsOf = (rooms: readonly ImportedCells[]) => [
  keys,
  ...rooms.map((room) => keys.map((key) => room[key] ?? '')),
]

/** Rooms in a workbook, as the app reads it. */
export const importSheet = (...rooms: readonly ImportedCells[]) =>
  readImportSheet(writeXlsx('Data', rowsOf(rooms)), 'kos.xlsx')

/** The same from a text file, where nothing may wait. */
export const importText = (...rooms: readonly ImportedCells[]) => csvSheet(rowsOf(rooms))

export const csvSheet = (rows: readonly (readonly CellValue[])[]): ImportSheet =>
  buildImportSheet(parseCsvRows(csvText(rows)), 'csv')
