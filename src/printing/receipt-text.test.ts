/*
 * Pins down how text is fitted to a paper width counted in characters: wrapping, two columns,
 * accents, separators and headings. The functions are pure, so each case is just input and
 * expected lines.
 */
import { expect, test } from 'vitest'
import { centeredLines, separatorLine, twoColumnText, wrapWords } from './receipt-text'

const long = 'x'.repeat(70)

// The 70 signs are cut into 32, 32 and 6, and the last piece still shares its line with the next
// word. Blank paragraphs stay as empty lines.
test.each([
  ['', ['']],
  ['   ', ['']],
  ['  dua \t kata ', ['dua kata']],
  ['atas\r\n\nbawah', ['atas', '', 'bawah']],
  ['x'.repeat(32), ['x'.repeat(32)]],
  [`a ${long} lagi`, ['a', 'x'.repeat(32), 'x'.repeat(32), 'xxxxxx lagi']],
  ['Kamar menghadap taman di lantai dua', ['Kamar menghadap taman di lantai', 'dua']],
])('%j wraps to the paper', (text, lines) => expect(wrapWords(text, 32)).toEqual(lines))

// For "Rp18.000" the left text keeps 32 - 8 - 1 = 23 characters. From 31 characters on the right
// text stands alone, and of a longer one the end is kept.
test.each([
  ['Jumlah', 'Rp1.100.000', `Jumlah${' '.repeat(15)}Rp1.100.000`],
  ['Nama barang yang sangat panjang', 'Rp18.000', 'Nama barang yang sangat Rp18.000'],
  ['Kiri', '1'.repeat(31), '1'.repeat(31)],
  ['Kiri', `hilang${'2'.repeat(32)}`, '2'.repeat(32)],
])('%j and %j share a line', (left, right, line) =>
  expect(twoColumnText(left, right, 32)).toBe(line),
)

test('an accent typed as a sign of its own takes no room', () => {
  const cafe = 'Cafe\u0301'
  expect(wrapWords(`${cafe} Ros`, 8)).toEqual(['Café Ros'])
  expect(twoColumnText(cafe, cafe, 10)).toBe('Café  Café')
  expect(centeredLines(cafe, 4)).toMatchObject([{ text: 'Café' }])
})

test('separators and headings are complete receipt lines', () => {
  expect(separatorLine(4)).toEqual({ text: '----', align: 'left', bold: false, big: false })
  expect(centeredLines('Kos Melati', 8, true, true)).toEqual([
    { text: 'Kos', align: 'center', bold: true, big: true },
    { text: 'Melati', align: 'center', bold: true, big: true },
  ])
})
