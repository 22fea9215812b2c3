/*
 * Turns a stored SQLite value into a spreadsheet cell: thousandths become units (1500 gives 1.5),
 * flags become ya or tidak, and bytes become Base64.
 */
import type { CellValue } from '../../data_io/xlsx-writer'
import type { SqlValue } from '../../db/table'
import { toBase64 } from '../../values/bytes'

/** How a stored value is written; plain without any. */
export type ExportKind = 'qty' | 'bool'

export function exportCell(value: SqlValue | undefined, kind?: ExportKind): CellValue {
  // Caught first, so a null quantity is blank and not 0.
  if (value === null || value === undefined) return ''
  if (kind === 'qty') return Number(value) / 1000
  if (kind === 'bool') return value === 1 ? 'ya' : 'tidak'
  if (typeof value === 'number' || typeof value === 'string') return value
  return value instanceof Uint8Array ? toBase64(value) : String(value)
}
