import {
  ImportCellError,
  parseImportIntRange,
  parseImportRupiah,
  parseImportText,
} from './import-cells'
import type { ImportRow } from './import-sheet'

/** People write "-" where there is nothing, and spreadsheets show no money as "Rp -". */
const noneSign = /^(rp\.?)?\s*[-–—]+$/i

/** Other programs write '0812 or ="0812" so that a spreadsheet keeps the zero. */
const unprotected = (text: string) => text.replace(/^'(?=[+\d])/, '').replace(/^="(.*)"$/, '$1')

/** Reads the cells of one row. What can't be read becomes an error of the row, and it goes on. */
export function rowReader<Key extends string>(
  { cells, numericCells }: ImportRow,
  headers: ReadonlyMap<Key, number>,
  errors: string[],
) {
  const textOf = (key: Key) => {
    const text = unprotected(cells[headers.get(key) ?? -1]?.trim() ?? '')
    return noneSign.test(text) ? '' : text
  }
  /** null: the cell is empty or can't be read. */
  function read<Value>(key: Key, parse: (text: string, isNumber: boolean) => Value) {
    const text = textOf(key)
    if (!text) return null
    try {
      return parse(text, numericCells.has(headers.get(key) ?? -1))
    } catch (error) {
      if (!(error instanceof ImportCellError)) throw error
      errors.push(error.message)
      return null
    }
  }
  return {
    textOf,
    read,
    words: (key: Key, label: string, max: number) =>
      read(key, (text) => parseImportText(text, label, { max })),
    rupiah: (key: Key, label: string) =>
      read(key, (text, isNumber) => parseImportRupiah(text, label, isNumber)),
    wholeNumber: (key: Key, label: string, max: number) =>
      read(key, (text, isNumber) => parseImportIntRange(text, label, isNumber, max)),
  }
}
