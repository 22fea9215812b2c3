import { packed, packedParts, writeZip } from './zip-writer'

export type CellValue = string | number

export interface XlsxSheet {
  name: string
  rows: readonly (readonly CellValue[])[]
  /** Columns whose texts stay texts when somebody edits them, so that zeros in front survive. */
  textColumns?: ReadonlySet<number>
  /** In characters; columns without one are 18 wide. */
  widths?: readonly number[]
}

/** A workbook of one plain sheet, its first row in bold. */
export const writeXlsx = (name: string, rows: XlsxSheet['rows']) =>
  writeZip(workbook([{ name, content: sheetData({ name, rows }) }]))

/** A workbook to be filled in or corrected: the first row stays in view, columns have a width. */
export const writeXlsxWorkbook = (sheets: readonly XlsxSheet[]) => writeZip(readableSheets(sheets))

/** The same for thousands of rows, in a twentieth of the size. */
export const packXlsxWorkbook = async (sheets: readonly XlsxSheet[]) =>
  writeZip(await Promise.all(readableSheets(sheets).map(packed)))

/** The same for one list of any length, whose rows come in portions; the first begins with the header. */
export async function packLongList(name: string, portions: AsyncIterable<XlsxSheet['rows']>) {
  const files = workbook([{ name, content: '' }])
  const list = files.pop()!
  const [start, end] = new TextDecoder().decode(list.data).split(/(?=<\/worksheet>)/)
  async function* parts() {
    const encoder = new TextEncoder()
    let written = 0
    for await (const rows of portions) {
      const head =
        written === 0 ? `${start}${frozenFirstRow}${columns({ name, rows })}<sheetData>` : ''
      yield encoder.encode(head + rowLines({ name, rows }, written))
      written += rows.length
    }
    yield encoder.encode(`</sheetData>${end}`)
  }
  return writeZip([...files, await packedParts(list.name, parts())])
}

const readableSheets = (sheets: readonly XlsxSheet[]) =>
  workbook(
    sheets.map((sheet) => ({
      name: sheet.name,
      content: frozenFirstRow + columns(sheet) + sheetData(sheet),
    })),
  )

const frozenFirstRow =
  '<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews>'

function columns({ rows, textColumns, widths = [] }: XlsxSheet) {
  const count = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
  if (count === 0) return ''
  const column = (_: unknown, index: number) =>
    `<col min="${index + 1}" max="${index + 1}" width="${widths[index] ?? 18}" customWidth="1"${
      textColumns?.has(index) ? ' style="2"' : ''
    }/>`
  return `<cols>${Array.from({ length: count }, column).join('')}</cols>`
}

const sheetData = (sheet: XlsxSheet) => `<sheetData>${rowLines(sheet)}</sheetData>`

/** `above` is how many rows the sheet has already. */
function rowLines({ rows, textColumns }: XlsxSheet, above = 0) {
  const cell = (value: CellValue, row: number, column: number) => {
    const isText = typeof value === 'string' && (textColumns?.has(column) || isFormula(value))
    const style = row === 0 ? ' s="1"' : isText ? ' s="2"' : ''
    if (value === '' && !style) return ''
    const start = `<c r="${columnName(column)}${row + 1}"${style}`
    return typeof value === 'number' && Number.isFinite(value)
      ? `${start}><v>${value}</v></c>`
      : `${start} t="inlineStr"><is>${textElement(String(value))}</is></c>`
  }
  const lines = rows.map(
    (cells, index) =>
      `<row r="${above + index + 1}">${cells.map((value, column) => cell(value, above + index, column)).join('')}</row>`,
  )
  return lines.join('')
}

/** A spreadsheet program would count with such a text as soon as somebody edits its cell. */
const isFormula = (value: string) => /^[=+\-@]/.test(value)

/** 0 is "A", 26 is "AA". */
export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter
}

/** Spreadsheet programs call a workbook damaged when one of its texts is longer. */
const longestCellText = 32_767

/** Most texts of a long list need no further look. */
const textElement = (text: string) =>
  text.length < 100 && /^[A-Za-z0-9.,:;()/-]+(?: [A-Za-z0-9.,:;()/-]+)*$/.test(text)
    ? `<t>${text}</t>`
    : `<t xml:space="preserve">${cellText(text)}</t>`

/** "_x0041_" would be read as the character of that code. */
const cellText = (text: string) =>
  escapeXml(text.slice(0, longestCellText).replace(/_(?=x[0-9A-Fa-f]{4}_)/g, '_x005F_'))

/** Characters that XML does not allow are dropped: one of them would spoil the whole workbook. */
export const escapeXml = (text: string) =>
  text
    .replace(/[^\t\n\r\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')

const schemas = 'http://schemas.openxmlformats.org'
const main = `${schemas}/spreadsheetml/2006/main`
const relationships = `${schemas}/officeDocument/2006/relationships`
const packages = `${schemas}/package/2006`
const contentType = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

// Cell formats: 0 plain, 1 bold, 2 text.
const styles = `<styleSheet xmlns="${main}"><fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs><cellXfs count="3"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/><xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/><xf numFmtId="49" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`

function workbook(sheets: readonly { name: string; content: string }[]) {
  const perSheet = (text: (number: number, name: string) => string) =>
    sheets.map(({ name }, index) => text(index + 1, escapeXml(name.slice(0, 31)))).join('')
  const parts: [name: string, xml: string][] = [
    [
      '[Content_Types].xml',
      `<Types xmlns="${packages}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ContentType="${contentType}.sheet.main+xml"/>${perSheet(
        (n) =>
          `<Override PartName="/xl/worksheets/sheet${n}.xml" ContentType="${contentType}.worksheet+xml"/>`,
      )}<Override PartName="/xl/styles.xml" ContentType="${contentType}.styles+xml"/></Types>`,
    ],
    [
      '_rels/.rels',
      `<Relationships xmlns="${packages}/relationships"><Relationship Id="rId1" Type="${relationships}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    ],
    [
      'xl/workbook.xml',
      `<workbook xmlns="${main}" xmlns:r="${relationships}"><sheets>${perSheet(
        (n, name) => `<sheet name="${name}" sheetId="${n}" r:id="rId${n}"/>`,
      )}</sheets></workbook>`,
    ],
    [
      'xl/_rels/workbook.xml.rels',
      `<Relationships xmlns="${packages}/relationships">${perSheet(
        (n) =>
          `<Relationship Id="rId${n}" Type="${relationships}/worksheet" Target="worksheets/sheet${n}.xml"/>`,
      )}<Relationship Id="rId${sheets.length + 1}" Type="${relationships}/styles" Target="styles.xml"/></Relationships>`,
    ],
    ['xl/styles.xml', styles],
    ...sheets.map(({ content }, index): [string, string] => [
      `xl/worksheets/sheet${index + 1}.xml`,
      `<worksheet xmlns="${main}">${content}</worksheet>`,
    ]),
  ]
  const encoder = new TextEncoder()
  return parts.map(([name, xml]) => ({
    name,
    data: encoder.encode(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${xml}`),
  }))
}
