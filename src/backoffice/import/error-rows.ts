import type { ImportSheet } from '../../data_io/import-sheet'
import { writeXlsxWorkbook } from '../../data_io/xlsx-writer'
import type { SharedFile } from '../../platform/share'
import type { ImportTask } from './import-kinds'
import type { ImportRowResult } from './import-row'
import { xlsxType } from './import-template'

const slugs = { customers: 'pelanggan', products: 'produk' }

/** The rows that have to be corrected, as they stand in the file, each with what is wrong. */
export function errorRowsFile(
  { kind, receivablesOnly }: ImportTask,
  sheet: ImportSheet,
  results: readonly ImportRowResult[],
): SharedFile {
  const cellsOf = new Map(sheet.rows.map(({ number, cells }) => [number, cells]))
  const rows = results
    .filter(({ errors }) => errors.length > 0)
    .map(({ number, errors }) => [
      ...sheet.headers.map((_, index) => cellsOf.get(number)?.[index] ?? ''),
      errors.join('; '),
    ])
  return {
    name: `baris-salah-${receivablesOnly ? 'saldo-piutang' : slugs[kind]}.xlsx`,
    type: xlsxType,
    content: writeXlsxWorkbook([
      {
        name: 'Baris salah',
        rows: [[...sheet.headers, 'Kesalahan'], ...rows],
        textColumns: new Set(sheet.headers.keys()),
        widths: [...sheet.headers.map(() => 18), 60],
      },
    ]),
  }
}
