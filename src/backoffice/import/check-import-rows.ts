import type { ImportSheet } from '../../data_io/import-sheet'
import type { ImportKind } from './import-kinds'
import type { ImportRowResult } from './import-row'

type Answer<Value> = Value | Promise<Value>

interface CheckCalls {
  startCheck(kind: ImportKind, sheet: ImportSheet): Answer<{ id: string; messages: string[] }>
  checkNextRows(id: string): Answer<ImportRowResult[]>
}

export interface ImportPreview {
  rows: ImportRowResult[]
  /** About columns that mean nothing here. */
  messages: string[]
}

/** What an import would do, row by row. `onProgress` hears how many rows have been looked at. */
export async function checkImportRows(
  core: CheckCalls,
  kind: ImportKind,
  sheet: ImportSheet,
  onProgress: (checked: number) => void = () => {},
): Promise<ImportPreview> {
  const { id, messages } = await core.startCheck(kind, sheet)
  const rows: ImportRowResult[] = []
  while (rows.length < sheet.rows.length) {
    rows.push(...(await core.checkNextRows(id)))
    onProgress(rows.length)
  }
  return { rows, messages }
}
