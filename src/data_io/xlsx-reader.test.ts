/*
 * Feeds workbooks to readXlsxRows and checks the rows that come out. Except for one file saved by
 * LibreOffice, they are assembled from strings of XML: read zips the parts given to it together
 * with a default workbook and its links, and sheet, texts and cellsOf shorten the common cases.
 * The functions that turn stored numbers and format codes into text and dates are tested on their
 * own at the end.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { excelSerialDate } from './serial-date'
import { isDateFormatCode, numberCellText, readXlsxRows } from './xlsx-reader'
import { writeZip } from './zip-writer'

const workbookXml = '<workbook><sheets><sheet name="Data" r:id="r1"/></sheets></workbook>'
const linksXml =
  '<Relationships><Relationship Id="r1" Target="worksheets/sheet1.xml"/></Relationships>'

async function read(parts: Record<string, string>) {
  // Parts given by a test replace the defaults of the same name, so an empty string stands for a
  // part without content.
  const files = { 'xl/workbook.xml': workbookXml, 'xl/_rels/workbook.xml.rels': linksXml, ...parts }
  const encode = (text: string) => new TextEncoder().encode(text)
  const zip = writeZip(Object.entries(files).map(([name, text]) => ({ name, data: encode(text) })))
  return [...(await readXlsxRows(zip))]
}

const sheet = (rows: string) => ({
  'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${rows}</sheetData></worksheet>`,
})
const cellsOf = async (parts: Record<string, string>) => (await read(parts)).map((row) => row.cells)
const texts = (...names: string[]) =>
  sheet(`<row>${names.map((name) => `<c t="str"><v>${name}</v></c>`).join('')}</row>`)

test('a workbook saved by LibreOffice is read from its data sheet', async () => {
  const file = new Uint8Array(readFileSync(`${import.meta.dirname}/saved-by-libreoffice.xlsx`))
  const rows = [...(await readXlsxRows(file))]
  expect(rows.map(({ number, cells }) => [number, ...cells])).toEqual([
    [1, 'Nama', 'Tanggal masuk', 'Harga', 'Kamar', 'Catatan'],
    [4, 'Siti Rahma', '2026-08-15', '1500000', '1.1', 'Bayar < tgl 5 & tunai\nLantai 2'],
    [5, 'Budi', '', '750000', 'A2'],
  ])
  expect([...rows[1]!.dateCells]).toEqual([1])
  expect([...rows[1]!.numericCells]).toEqual([2, 3])
})

// KP is column 301, one past the last that is kept. It is skipped without moving the position, so
// the cell after it lands in column 1.
test.each([
  ['<c r="A1" t="str"><v>a</v></c><c r="C1" t="str"><v>c</v></c>', ['a', '', 'c']],
  ['<c r="C1" t="str"><v>c</v></c><c r="A1" t="str"><v>a</v></c>', ['a', '', 'c']], // out of order
  ['<c t="str"><v>a</v></c><c r="KP1" t="str"><v>jauh</v></c><c t="str"><v>b</v></c>', ['a', 'b']],
  ['<c t="b"><v>1</v></c><c t="b"><v>0</v></c><c t="e"><v>#N/A</v></c>', ['ya', 'tidak', '#N/A']],
  [
    '<c t="s"><v>0</v></c><c t="s"><v>1</v></c><c t="s"><v>7</v></c><c t="s"/>',
    ['Kos Melati', 'a\rb', '', ''],
  ],
  ['<x:c t="inlineStr"><x:is><x:t>Tom &amp; &#x4A;&quot;</x:t></x:is></x:c>', ['Tom & J"']],
  ['<c s="1"><v>45000</v></c><c s="1"><v>1E99</v></c>', ['2023-03-15', `${BigInt(1e99)}`]],
])('cells %s', async (cells, expected) => {
  // The styles hold an xf with a date format under cellStyleXfs as well. Were it counted, style 1
  // would point at the wrong format and 45000 would stay a number. The phonetic text in rPh must
  // not join "Kos Melati".
  const rows = await cellsOf({
    ...sheet(`<row>${cells}</row>`),
    'xl/sharedStrings.xml':
      '<sst><si><r><t>Kos </t></r><r><t xml:space="preserve">Melati</t></r><rPh sb="0"><t>bunga</t></rPh></si><si><t>a_x000D_b</t></si></sst>',
    'xl/styles.xml':
      '<styleSheet><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="14"><alignment/></xf></cellXfs></styleSheet>',
  })
  expect(rows).toEqual([expected])
})

test('single quotes, comments and CDATA are read like any other XML', async () => {
  // A row inside a comment must not be read, while comment signs inside CDATA are plain text. With
  // the 1904 calendar, 45000 falls 1,462 days later than the 2023-03-15 it gives otherwise.
  const rows = await cellsOf({
    ...sheet(
      `<!-- <row><c><v>lama</v></c></row> --><row r='1'><c r='B1' t='str'><v><![CDATA[Siti & <Budi> <!--]]></v></c><c t="inlineStr"><is><t>lt.<!-- dua --> 2 &amp; 3</t></is></c><c s='0'><v>45000</v></c></row><!-- <row>`,
    ),
    'xl/workbook.xml': `<workbook><workbookPr date1904='1'/><sheets><sheet name='Petunjuk' r:id='r2'/><sheet name="Ita's" r:id='r1'/></sheets></workbook>`,
    'xl/styles.xml': `<styleSheet><cellXfs><xf numFmtId='14'/></cellXfs></styleSheet>`,
  })
  expect(rows).toEqual([['', 'Siti & <Budi> <!--', 'lt. 2 & 3', '2027-03-16']])
})

test('rows without a number follow the row before', async () => {
  // The first row gets 1 by default, the second says 7, and the third goes on from there with 8.
  const rows = await read(sheet('<row/><row r="7"><c><v>1</v></c></row><row></row>'))
  expect(rows.map(({ number }) => number)).toEqual([1, 7, 8])
})

test('the first sheet that is no guide is read, wherever its part is', async () => {
  const sheets = (names: string[]) =>
    `<workbook><sheets>${names.map((name, i) => `<sheet name="${name}" r:id="r${i}"/>`).join('')}</sheets></workbook>`
  const links = (...targets: string[]) =>
    `<Relationships>${targets.map((target, i) => `<Relationship Id="r${i}" Target="${target}"/>`).join('')}</Relationships>`
  const data = { 'xl/worksheets/isi.xml': texts('isi')['xl/worksheets/sheet1.xml'] }
  // The same part may be linked relative to xl/, from the root of the package, or with xl/ but no
  // slash. If the link were not resolved, the fallback would find sheet1.xml and read "panduan"
  // instead.
  for (const target of ['worksheets/isi.xml', '/xl/worksheets/isi.xml', 'xl/worksheets/isi.xml']) {
    const rows = await cellsOf({
      ...texts('panduan'),
      ...data,
      'xl/workbook.xml': sheets([' PANDUAN ', 'Petunjuk', 'Data']),
      'xl/_rels/workbook.xml.rels': links('worksheets/sheet1.xml', 'worksheets/sheet1.xml', target),
    })
    expect(rows).toEqual([['isi']])
  }
  // Without links the sheet is found by the name of its part.
  expect(await cellsOf({ ...texts('tanpa tautan'), 'xl/_rels/workbook.xml.rels': '' })).toEqual([
    ['tanpa tautan'],
  ])
})

test('a workbook without a workbook part or without a sheet is refused', async () => {
  await expect(read({ 'xl/workbook.xml': '' })).rejects.toThrow(
    'File .xlsx rusak (workbook tidak ada)',
  )
  // The default workbook links to a sheet part that is not in the ZIP.
  await expect(read({})).rejects.toThrow('File .xlsx tidak berisi lembar data')
})

// Whoever looks for the end of each tag from its start takes minutes for these.
test('a crafted sheet is given up quickly', async () => {
  for (const part of [
    '<row ',
    '<row>',
    '<row><c>',
    '<row><c><v>',
    'a-',
    '<row a="',
    "<row a='",
    '<!--',
    '<![CDATA[',
  ]) {
    // The rows themselves are not checked. Reading has to finish within the test's time limit,
    // which a search that starts over at each tag would exceed.
    await read(sheet(part.repeat(100_000)))
    // The sheet is sound here, so that the reader gets as far as the broken shared strings.
    await read({ ...texts(''), 'xl/sharedStrings.xml': `<si>${part.repeat(100_000)}</si>` })
  }
  await read(sheet(`<row><c><v>${'1'.repeat(200_000)}x</v></c></row>`))
  const [cells] = await cellsOf(texts('&amp;'.repeat(1_000_000)))
  // The stored text is cut to 200,000 signs before it is decoded, and &amp; takes five of them for
  // each sign shown.
  expect(cells![0]).toHaveLength(40_000)
})

test.each([
  ['15000', '15000'],
  ['15000.0', '15000'],
  ['1.5E3', '1500'],
  ['0.1', '0.1'],
  ['1.1000000000000001', '1.1'], // how Excel stores 1.1
  ['1.5E-3', '0.0015'],
  ['1E-7', '0'],
  ['1E+16', '10000000000000000'],
  ['3273010101900001', '3273010101900001'],
  ['2026-08-15T00:00:00', '2026-08-15T00:00:00'],
])('the number %s reads %s', (stored, text) => expect(numberCellText(stored)).toBe(text))

// Days 59 and 60 give the same date because day 60 is the 29 February that never was. The part
// after the point is the time of day and is dropped.
test.each([
  [1, false, '1900-01-01'],
  [59, false, '1900-02-28'],
  [60, false, '1900-02-28'],
  [61, false, '1900-03-01'],
  [45000.75, false, '2023-03-15'],
  [0, true, '1904-01-01'],
])('day %d (from 1904: %s) is %s', (serial, from1904, day) =>
  expect(excelSerialDate(serial, from1904)).toBe(day),
)

// The d and y in quotes, in brackets or after a backslash are only shown or are settings, so they
// do not make a date.
test.each([
  ['dd/mm/yyyy', true],
  ['[$-421]d mmmm yyyy;@', true],
  ['h:mm', false],
  ['[Red]#,##0 "day"', false],
  ['0\\d', false],
])('the format %s shows a date: %s', (code, isDate) => expect(isDateFormatCode(code)).toBe(isDate))
