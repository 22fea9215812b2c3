import { readImportSheet } from '../src/data_io/import-reader'
import { type CellValue, writeXlsx } from '../src/data_io/xlsx-writer'
import { type ImportColumnKey, importColumns } from '../src/kos/import/import-columns'

export type ImportedCells = Partial<Record<ImportColumnKey, CellValue>>

/** Rooms in a workbook, as the app reads it; the first stands in row 2. */
export function importSheet(...rooms: readonly ImportedCells[]) {
  const keys = importColumns.map(({ key }) => key)
  const rows = rooms.map((room) => keys.map((key) => room[key] ?? ''))
  return readImportSheet(writeXlsx('Data', [keys, ...rows]), 'kos.xlsx')
}
