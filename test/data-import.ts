import { checkImportRows } from '../src/backoffice/import/check-import-rows'
import {
  type ChosenPairing,
  HEADER_ROWS,
  rekeyedSheet,
} from '../src/backoffice/import/column-pairing'
import type { ImportKind } from '../src/backoffice/import/import-kinds'
import { csvText } from '../src/data_io/csv-writer'
import { readImportSheet } from '../src/data_io/import-reader'
import type { CellValue } from '../src/data_io/xlsx-writer'
import type { TestApp } from './store'

export type Rows = readonly (readonly CellValue[])[]

export interface PickedFile {
  kind: ImportKind
  receivablesOnly?: boolean
  /** Its rows, or its bytes as another program wrote them. */
  file: Rows | Uint8Array
  name?: string
  /** In place of the pairing that the app finds. */
  choice?: ChosenPairing
}

/** Goes the way of the screens up to the preview. */
export async function pickImport({ core }: TestApp, picked: PickedFile) {
  const { kind, receivablesOnly = false, file, name = 'data.csv' } = picked
  const bytes = file instanceof Uint8Array ? file : new TextEncoder().encode(csvText(file, ';'))
  const read = await readImportSheet(bytes, name, HEADER_ROWS)
  const started = core.dataImport.pair({ kind, receivablesOnly }, read)
  const sheet = rekeyedSheet(started.pairing, picked.choice ?? started.choice)
  const preview = await checkImportRows(core.dataImport, kind, sheet)
  return { ...started, ...preview, sheet, save: () => core.dataImport.apply(kind, sheet) }
}
