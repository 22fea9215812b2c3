/*
 * Writes workbooks and checks them in two ways: read back through readXlsxRows, to show that texts
 * and numbers survive, and as raw XML, for what a reader ignores, such as widths, styles and the
 * fixed header.
 */
import { expect, test } from 'vitest'
import { readXlsxRows } from './xlsx-reader'
import { columnName, writeXlsx, writeXlsxWorkbook } from './xlsx-writer'
import { readZipEntries, zipEntryText } from './zip-reader'

const sheetXml = (file: Uint8Array, number = 1) =>
  zipEntryText(readZipEntries(file), `xl/worksheets/sheet${number}.xml`)

test.each([
  [0, 'A'],
  [25, 'Z'],
  [26, 'AA'],
  [51, 'AZ'],
  [52, 'BA'],
  [702, 'AAA'],
])('column %i is %s', (index, name) => expect(columnName(index)).toBe(name))

test('texts and numbers come back as they were written', async () => {
  // A workbook may write a sign as _x0041_, so this literal text would come back as "A" if the
  // writer did not escape it.
  const rows = [
    ['Nama', 'Harga'],
    [' <5 & >3 "lt. 2" \'atas\'\n😀 _x0041_ ', 1500],
    ['0812', 0.1],
    ['', -3],
  ]
  const read = [...(await readXlsxRows(writeXlsx('Data', rows)))]
  expect(read.map(({ cells }) => cells)).toEqual(rows.map((row) => row.map(String)))
  expect(read.map(({ numericCells }) => [...numericCells])).toEqual([[], [1], [1], [1]])
})

test('no text can spoil a workbook', async () => {
  // The bell, the lone surrogate and U+FFFF cannot stand in XML and are left out, which leaves
  // "bel" and two spaces. A cell in Excel holds at most 32,767 signs.
  const notes = ['bel\u0007 \ud800 \uffff', 'x'.repeat(40_000), Number.NaN]
  const [row] = await readXlsxRows(writeXlsx('Data', [notes]))
  expect(row!.cells.map((cell) => cell.slice(0, 10))).toEqual(['bel  ', 'xxxxxxxxxx', 'NaN'])
  expect(row!.cells[1]).toHaveLength(32_767)
})

test('a workbook to fill in keeps its header in view, column widths and text columns', async () => {
  const file = writeXlsxWorkbook([
    { name: 'Data', rows: [['nama', 'telepon'], ['Siti'], ['', '', 5]], textColumns: new Set([1]) },
    { name: `Petunjuk & ${'x'.repeat(40)}`, rows: [['a', 'b', 'c']], widths: [60, 40] },
    { name: 'Kosong', rows: [] },
  ])
  // Excel allows 31 signs in a sheet name. "Petunjuk & " takes 11, so 20 of the x remain, with &
  // counted as one sign before it is escaped.
  expect(await zipEntryText(readZipEntries(file), 'xl/workbook.xml')).toContain(
    `name="Petunjuk &amp; ${'x'.repeat(20)}"`,
  )
  const data = await sheetXml(file)
  expect(data).toContain('ySplit="1" topLeftCell="A2"')
  expect(data).toContain('<col min="2" max="2" width="18" customWidth="1" style="2"/>')
  // The empty cell is still written, so that it keeps the text style of its column.
  expect(data).toContain('<c r="B3" s="2" t="inlineStr">')
  // The third column has no width of its own and gets 18.
  expect((await sheetXml(file, 2)).match(/width="\d+"/g)).toEqual([
    'width="60"',
    'width="40"',
    'width="18"',
  ])
  expect(await sheetXml(file, 3)).toMatch(/<\/sheetViews><sheetData><\/sheetData><\/worksheet>$/)
})
