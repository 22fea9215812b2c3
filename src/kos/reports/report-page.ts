/*
 * Gives the month report three forms: a page with tiles and texts, a PDF made of lines, and a
 * workbook. All of them start from the same report, so its permission check and hidden tables
 * apply to each. The page and the PDF share the cell texts and the rule for headings, while the
 * workbook takes the cells as they are.
 */
import type { Month } from '../../billing/terms/terms'
import { writeXlsxWorkbook } from '../../data_io/xlsx-writer'
import { type Delivery, pdfDelivery } from '../../printing/delivery'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { shortDateText } from '../../values/days'
import { type KosReport, kosReport, type ReportFigures } from './kos-report'
import { headerText, type ReportCell, type ReportTable, reportCellText } from './report-table'

const TITLE = 'Laporan kos'

/**
 * The order here is the order on the page.
 */
const tiles: [figure: keyof ReportFigures, label: string][] = [
  ['moneyIn', 'Uang masuk'],
  ['expenses', 'Pengeluaran'],
  ['profit', 'Laba sederhana'],
  ['unpaid', 'Belum bayar'],
  ['depositsHeld', 'Deposit dipegang'],
]

export type ReportPage = ReturnType<typeof reportPage>

/** Without a month, of the one that runs. */
export function reportPage(store: StoreService, chosen?: Month) {
  // The day in the zone of the business, cut to its month: 2026-02-28 gives 2026-02.
  const month = chosen ?? businessToday(store.db).slice(0, 7)
  const { figures, tables } = kosReport(store, month)
  return {
    month,
    tiles: tiles.flatMap(([figure, label]) => {
      const amount = figures[figure]
      // Only a figure that the person may not see is left out; an amount of 0 keeps its tile.
      return amount === undefined ? [] : { figure, label, amount }
    }),
    tables: tables.map((table) => ({
      title: table.title,
      note: table.note,
      headings: headingsOf(table),
      rows: table.rows.map((row) => shownCells(table, row)),
    })),
  }
}

/** Two columns speak for themselves. */
const headingsOf = ({ headers }: ReportTable) =>
  headers.length > 2 ? headers.map(headerText) : undefined

/**
 * The text of a cell depends on the header of its column, so it is made before the empty ones are
 * dropped. After that a position no longer tells the column.
 */
const shownCells = ({ headers }: ReportTable, row: ReportCell[]) =>
  row.map((cell, index) => reportCellText(cell, headers[index])).filter(Boolean)

export const reportPdf = (store: StoreService, month: Month): Delivery =>
  pdfDelivery(`laporan-kos-${month}`, TITLE, reportLines(kosReport(store, month)))

/**
 * A blank line and the title in capitals open each table, and its note, if there is one, closes
 * it.
 */
export const reportLines = ({ from, to, tables }: KosReport) => [
  `Rentang ${shortDateText(from)} sampai ${shortDateText(to)}`,
  ...tables.flatMap((table) => [
    '',
    table.title.toUpperCase(),
    ...rowLines(table),
    ...(table.note ? [table.note] : []),
  ]),
]

function rowLines(table: ReportTable) {
  // An empty table shows this one line and no headings.
  if (table.rows.length === 0) return ['Belum ada data.']
  const cells = table.rows.map((row) => shownCells(table, row))
  // A table of two columns puts an empty list in front, which the filter drops along with rows
  // that have no text left. Otherwise they would become blank lines, which here mark the start of
  // a table.
  return [headingsOf(table) ?? [], ...cells].filter(({ length }) => length > 0).map(joined)
}

const joined = (cells: readonly string[]) => cells.join(' · ')

/** Numbers stay numbers, to go on counting with. */
export function reportXlsx(store: StoreService, month: Month): Delivery {
  const { from, to, tables } = kosReport(store, month)
  // The tables stand below one another on one sheet, parted by a row with an empty cell. Headers
  // are written here even for two columns or no rows, and the days stay in the form 2026-03-01.
  const rows: ReportCell[][] = [
    [TITLE, `${from} sampai ${to}`],
    ...tables.flatMap(({ title, headers, rows, note }) => [
      [''],
      [title],
      headers.map(headerText),
      ...rows,
      ...(note ? [[note]] : []),
    ]),
  ]
  return {
    subject: TITLE,
    file: {
      name: `laporan-kos-${month}.xlsx`,
      type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
      content: writeXlsxWorkbook([{ name: 'Laporan', rows, widths: [36, 26] }]),
    },
  }
}
