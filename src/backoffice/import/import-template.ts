/*
 * Makes the file that a person fills in for an import, as CSV or as a workbook. Both formats start
 * from the same columns, chosen by kind and by the right to see costs, and hold a header row and
 * one example row. The workbook adds a second sheet with the guide, put together from the shared
 * guide texts and the hints of the columns.
 */
import { csvText } from '../../data_io/csv-writer'
import { type CellValue, writeXlsxWorkbook } from '../../data_io/xlsx-writer'
import type { Delivery } from '../../printing/delivery'
import type { StoreService } from '../../store/store-service'
import { importMistakes, importRules, importSteps } from './import-guide'
import { type ImportKind, importColumnsFor, importKinds } from './import-kinds'
import type { KnownColumn } from './known-column'

export type TemplateFormat = 'xlsx' | 'csv'

/**
 * Also the type of the workbook with the wrong rows.
 */
export const xlsxType = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** A file to be filled in, whose columns pair by themselves. */
export function importTemplate(
  store: StoreService,
  kind: ImportKind,
  format: TemplateFormat,
): Delivery {
  // Without this permission the cost column is left out, just as placesOf would not accept it from
  // the same person.
  const columns = importColumnsFor(kind, store.hasPermission('purchasing.view'))
  const { label } = importKinds[kind]
  const isCsv = format === 'csv'
  return {
    subject: `Templat impor ${label}`,
    file: {
      name: `templat-impor-${label.toLowerCase()}.${format}`,
      type: isCsv ? 'text/csv' : xlsxType,
      content: isCsv
        ? new TextEncoder().encode(importTemplateCsv(columns))
        : importTemplateXlsx(kind, columns),
    },
  }
}

/**
 * The headers are the column keys, not the labels. placesOf matches keys directly, which is why a
 * template needs no pairing.
 */
const importTemplateRows = (columns: readonly KnownColumn[]) => [
  columns.map(({ key }) => key),
  columns.map(({ example }) => example),
]

/** Spreadsheet programs in Indonesia part columns at semicolons, and know UTF-8 by its first sign. */
const importTemplateCsv = (columns: readonly KnownColumn[]) =>
  `\ufeff${csvText(importTemplateRows(columns), ';')}`

/**
 * flatMap drops the columns that give an empty list: with isText at columns 1 and 3 the set is {1,
 * 3}. CSV has no such marks.
 */
const importTemplateXlsx = (kind: ImportKind, columns: readonly KnownColumn[]) =>
  writeXlsxWorkbook([
    {
      name: 'Data',
      rows: importTemplateRows(columns),
      textColumns: new Set(columns.flatMap(({ isText }, index) => (isText ? index : []))),
    },
    {
      name: 'Petunjuk',
      rows: importGuideSheetRows(kind, columns),
      widths: [60, 40, 45, 70],
    },
  ])

/**
 * An empty list leaves a blank line between the sections. Rows differ in length: titles fill one
 * cell, the table of columns four, the mistakes two.
 */
function importGuideSheetRows(kind: ImportKind, columns: readonly KnownColumn[]) {
  const { label, summary } = importKinds[kind]
  const rows: CellValue[][] = [
    [`Petunjuk impor: ${label}`],
    [summary],
    [],
    ['Langkah'],
    ...importSteps.map((step, index) => [`${index + 1}. ${step}`]),
    [],
    ['Kolom', 'Wajib?', 'Format & contoh', 'Catatan'],
    ...columns.map(({ key, required, formatHint, example, note = '' }) => [
      key,
      required ? 'Wajib' : 'Opsional',
      example ? `${formatHint} — contoh: ${example}` : formatHint,
      note,
    ]),
    [],
    ['Aturan'],
    ...importRules.map((rule) => [`• ${rule}`]),
    [],
    ['Kesalahan umum', 'Cara memperbaiki'],
    ...importMistakes.map(({ problem, fix }) => [problem, fix]),
  ]
  return rows
}
