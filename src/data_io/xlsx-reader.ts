/*
 * Turns the bytes of an .xlsx into rows of text cells. The workbook part and its links lead to the
 * first sheet that is no guide; shared strings and date styles are loaded next, because cells
 * refer to both by position. The rows are then parsed one at a time as the caller takes them, so a
 * caller that stops early leaves the rest unparsed. Parts pass through plainXml before the
 * patterns here search them.
 */
import { refusal } from './import-refusal'
import { type ImportRow, lastColumn, longestCell } from './import-sheet'
import { excelSerialDate } from './serial-date'
import { plainXml, xmlAttributes, xmlElements, xmlRichText, xmlText } from './xml-reader'
import { readZipEntries, type ZipEntries, zipEntryText } from './zip-reader'

interface Workbook {
  from1904: boolean
  /**
   * Kept in the order of the file, since a cell names its text by its place in this list.
   */
  sharedStrings: string[]
  /** Numbers of the cell formats that show a number as a date. */
  dateStyles: ReadonlySet<number>
}

/** The rows of the workbook's first data sheet one by one, blank ones too. */
export async function readXlsxRows(bytes: Uint8Array): Promise<Iterable<ImportRow>> {
  const entries = readZipEntries(bytes)
  const workbook = await xmlPart(entries, 'xl/workbook.xml')
  if (!workbook) throw refusal('File .xlsx rusak (workbook tidak ada)')
  const path = await dataSheetPath(entries, workbook)
  const sheet = path && (await xmlPart(entries, path))
  if (!sheet) throw refusal('File .xlsx tidak berisi lembar data')

  const strings = await xmlPart(entries, 'xl/sharedStrings.xml')
  return sheetRows(sheet, {
    from1904: /date1904\s*=\s*["'](1|true)["']/.test(workbook),
    sharedStrings: Array.from(xmlElements(strings, 'si'), ([, text]) => xmlRichText(text)),
    dateStyles: dateStyles(await xmlPart(entries, 'xl/styles.xml')),
  })
}

const xmlPart = async (entries: ZipEntries, name: string) =>
  plainXml(await zipEntryText(entries, name))

/** The import templates carry a sheet of instructions; it is never the data. */
const guideSheets = ['petunjuk', 'panduan']

/**
 * Follows the sheets in workbook order through their link ids to a part of the ZIP. A sheet whose
 * link leads nowhere is passed over. The result is undefined if no sheet part is found at all, and
 * the caller then refuses the file.
 */
async function dataSheetPath(entries: ZipEntries, workbook: string) {
  const targets = new Map<string, string>()
  const links = await xmlPart(entries, 'xl/_rels/workbook.xml.rels')
  for (const [tag] of xmlElements(links, 'Relationship')) {
    const link = xmlAttributes(tag)
    const target = link.get('Target')
    if (target !== undefined) targets.set(link.get('Id') ?? '', target)
  }
  for (const [tag] of xmlElements(workbook, 'sheet')) {
    const sheet = xmlAttributes(tag)
    if (guideSheets.includes(sheet.get('name')?.trim().toLowerCase() ?? '')) continue
    const target = targets.get(sheet.get('r:id') ?? sheet.get('id') ?? '')
    // A leading slash counts from the root of the package, whose names have no slash in the ZIP.
    // Other targets are relative to xl/, so "worksheets/sheet1.xml" becomes
    // "xl/worksheets/sheet1.xml".
    if (target?.startsWith('/')) return target.slice(1)
    if (target) return target.startsWith('xl/') ? target : `xl/${target}`
  }
  return [...entries.byName.keys()]
    .filter((name) => /^xl\/worksheets\/sheet\d+\.xml$/.test(name))
    .sort()[0]
}

/**
 * A cell's s attribute is a position among the xf elements of cellXfs, not the id of a number
 * format. This turns format ids into the positions that show a date.
 */
function dateStyles(styles: string): Set<number> {
  const dateFormats = new Set<string>()
  for (const [tag] of xmlElements(styles, 'numFmt')) {
    const format = xmlAttributes(tag)
    if (isDateFormatCode(format.get('formatCode') ?? ''))
      dateFormats.add(format.get('numFmtId') ?? '')
  }
  const dates = new Set<number>()
  // Only cellXfs may be searched: cellStyleXfs holds xf elements too, and they would shift the
  // count.
  const [, cellFormats = ''] = xmlElements(styles, 'cellXfs').next().value ?? []
  let index = 0
  for (const [tag] of xmlElements(cellFormats, 'xf')) {
    const format = xmlAttributes(tag).get('numFmtId') ?? '0'
    if (dateFormats.has(format) || isBuiltInDateFormat(Number(format))) dates.add(index)
    index++
  }
  return dates
}

/**
 * A built-in format can be used by its number alone, without a numFmt that gives its code.
 */
const isBuiltInDateFormat = (id: number) =>
  (id >= 14 && id <= 22) ||
  (id >= 27 && id <= 36) ||
  (id >= 45 && id <= 47) ||
  (id >= 50 && id <= 58)

/**
 * Quoted text, brackets and escaped signs are removed first, so the "day" in 0 "day" does not
 * count. An m proves nothing, as it means minutes in h:mm.
 */
export const isDateFormatCode = (code: string) =>
  /[dy]/i.test(code.replace(/"[^"]*"|\[[^[\]]*\]|\\./g, ''))

function* sheetRows(sheet: string, book: Workbook): Generator<ImportRow> {
  let next = 1
  for (const [tag, cells] of xmlElements(sheet, 'row')) {
    const number = wholeNumber(xmlAttributes(tag).get('r')) ?? next
    next = number + 1
    yield readRow(number, cells, book)
  }
}

function readRow(number: number, xml: string, book: Workbook): ImportRow {
  const cells: string[] = []
  const numericCells = new Set<number>()
  const dateCells = new Set<number>()
  let last = -1
  for (const [tag, content] of xmlElements(xml, 'c')) {
    const attributes = xmlAttributes(tag)
    const reference = attributes.get('r')
    const column = reference === undefined ? last + 1 : columnIndex(reference)
    // Must come before last is set: a stray cell far to the right would otherwise drag the cells
    // without a reference along with it.
    if (column < 0 || column > lastColumn) continue
    last = column
    // Fills the gap so that no place in the row is undefined. If C1 comes first the row is ['',
    // '', 'c'], and a later A1 still takes place 0.
    while (cells.length < column) cells.push('')

    const [, stored = ''] = /<(?:\w+:)?v(?:\s[^<>]*)?>([^<]*)</.exec(content) ?? []
    // Cut before it is decoded, so the work per cell stays bounded.
    const value = stored.slice(0, longestCell)
    switch (attributes.get('t')) {
      case 's':
        cells[column] = book.sharedStrings[wholeNumber(value) ?? -1] ?? ''
        break
      case 'inlineStr':
        cells[column] = xmlRichText(content)
        break
      case 'str':
      case 'e':
        cells[column] = xmlText(value)
        break
      case 'b':
        cells[column] = value === '1' ? 'ya' : 'tidak'
        break
      default: {
        const text = value.trim()
        const isDate = book.dateStyles.has(wholeNumber(attributes.get('s')) ?? -1)
        // The check for text is needed because Number('') is 0, which would turn an empty cell
        // with a date style into a day. Numbers beyond the calendar, such as 1E99, stay numbers.
        if (text && isDate && isSerialDay(text)) {
          cells[column] = excelSerialDate(Number(text), book.from1904)
          dateCells.add(column)
        } else {
          cells[column] = numberCellText(text)
          if (text) numericCells.add(column)
        }
      }
    }
  }
  return { number, cells, numericCells, dateCells }
}

/**
 * Gives undefined rather than 0 or NaN, so that callers can choose their own fallback with ??.
 */
const wholeNumber = (text = '') => (/^\s*\d+\s*$/.test(text) ? Number(text) : undefined)

/** "A1" is column 0, "AB12" column 27; -1 without a letter. */
function columnIndex(reference: string) {
  const [letters = ''] = /^[A-Z]*/i.exec(reference) ?? []
  let column = 0
  // Letters are digits from 1 to 26: AB is 1 × 26 + 2 = 28, less one is 27. Without letters the
  // sum stays 0 and the result is -1.
  for (const letter of letters.toUpperCase()) column = column * 26 + letter.charCodeAt(0) - 64
  return column - 1
}

/** Up to the end of the year 9999, the last day that spreadsheets know. */
const isSerialDay = (text: string) => Number(text) >= 0 && Number(text) < 2958466

/**
 * A stored number as people read it: no exponent, and 1.1 where the workbook has 1.1000000000000001.
 */
export function numberCellText(value: string): string {
  // Plain digits never pass through Number, which would round those above 2^53 and drop leading
  // zeros. What is not a number at all is also returned as it is.
  if (/^-?\d+$/.test(value) || !/^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(value)) return value
  const number = Number(value)
  // 1E999 becomes Infinity, for which BigInt would throw.
  if (!Number.isFinite(number)) return value
  const text = String(number)
  // String writes an exponent from 1e21 up and below 1e-6. BigInt spells out the large ones, and
  // the tiny ones round to 0.
  return text.includes('e') ? String(BigInt(Math.round(number))) : text
}
