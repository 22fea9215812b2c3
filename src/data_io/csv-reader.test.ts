/*
 * These tests pin how CSV text becomes numbered rows: the guess of the separator, the parsing of
 * quotes and line ends, the caps on cells, and the decoding of bytes that comes before it all.
 */
import { expect, test } from 'vitest'
import { decodeCsvBytes, detectCsvSeparator, parseCsvRows } from './csv-reader'

const rowsOf = (text: string) =>
  [...parseCsvRows(text)].map(({ number, cells }) => [number, ...cells])

test.each([
  ['a;b;c;d', ';'],
  ['a,b;c;d', ';'],
  ['a,b;c', ','],
  ['a\tb', '\t'],
  ['nama\na;b;c', ','], // only the first line counts
])('the separator of %j is %j', (text, separator) =>
  expect(detectCsvSeparator(text)).toBe(separator),
)

// In the first case comma and semicolon each occur in two lines, so the count of lines ties; the
// semicolon wins because its fullest line splits into three parts against two.
test.each([
  ['Daftar pelanggan, Bandung\n\nNama;HP;Alamat\nRina;0812;Jl. Melati 5, Bandung', ';'],
  ['Nama;Harga\nTeh;1,5\nKopi;2,5', ';'],
  ['Daftar\nNama,HP\nRina,0812', ','],
])('below titles the separator of %j is %j', (text, separator) =>
  expect(detectCsvSeparator(text, 15)).toBe(separator),
)

test.each([
  ['a,"b,c",""\n', [[1, 'a', 'b,c', '']]],
  ['"a ""x""","3""",5"\n', [[1, 'a "x"', '3"', '5"']]],
  ['"ab"cd, "x"\n', [[1, 'abcd', ' "x"']]],
  [
    '\ufeffa,b,\r\n"1\r\n2",3\rc\n\nd',
    [
      [1, 'a', 'b', ''],
      [2, '1\r\n2', '3'],
      [4, 'c'],
      [5, ''],
      [6, 'd'],
    ],
  ],
  ['a,"b\nc', [[1, 'a', 'b\nc']]], // a quote that is never closed
  ['a,', [[1, 'a', '']]],
  ['', []],
])('%j', (text, rows) => expect(rowsOf(text)).toEqual(rows))

test('a file of separators or of one endless cell stays small', () => {
  const commas = ','.repeat(1_000_000)
  expect([...parseCsvRows(`${commas}\n${commas}`)].map(({ cells }) => cells.length)).toEqual([
    301, 301,
  ])
  const [row, next] = parseCsvRows(`"${'a\n'.repeat(1_000_000)}",b\nc`)
  expect([row!.cells[0]!.length, row!.cells[1]]).toEqual([200_000, 'b'])
  expect(next).toMatchObject({ number: 1_000_002, cells: ['c'] })
})

test('UTF-8, with or without a byte-order mark, and what Excel saves on Windows read alike', () => {
  const utf8 = new TextEncoder().encode('Café')
  // A lone 0xe9 at the end is invalid UTF-8, which forces the fallback to windows-1252.
  const windows = Uint8Array.of(0x43, 0x61, 0x66, 0xe9)
  const mark = [0xef, 0xbb, 0xbf]
  for (const bytes of [utf8, windows]) {
    expect(decodeCsvBytes(bytes)).toBe('Café')
    expect(decodeCsvBytes(Uint8Array.of(...mark, ...bytes))).toBe('Café')
  }
  const unicodeText = Buffer.from('\ufeffCafé', 'utf16le')
  expect(decodeCsvBytes(unicodeText)).toBe('Café')
})
