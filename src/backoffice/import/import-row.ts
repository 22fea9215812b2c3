import type { ImportRow } from '../../data_io/import-sheet'

export type ImportAction = 'create' | 'update' | 'unchanged'

/** What would become of one row of the file. */
export interface ImportRowResult {
  number: number
  /** Who or what the row is about. */
  display: string
  action: ImportAction
  /** What stops the import. */
  errors: string[]
  /** What will be done beyond the plain entry, and what is passed over. */
  warnings: string[]
}

/** Writes a checked row and says how many opening balances came with it. */
export type WriteRow = () => number

/**
 * Fills in the result of a row, without writing anything. A row that may be saved gives how that is
 * done. Rows are checked in their order: each sees what those before it will bring.
 */
export type CheckRow = (row: ImportRow, result: ImportRowResult) => WriteRow | undefined

export const countRows = (rows: readonly ImportRowResult[]) => {
  const counts = { create: 0, update: 0, unchanged: 0, errors: 0 }
  for (const { action, errors } of rows) counts[errors.length > 0 ? 'errors' : action]++
  return counts
}
