/*
 * Checks encodeQr from outside: one symbol drawn in full, the side lengths around the limits of
 * several versions, the version bits, and the refusal of a text that is too long. Modules are
 * drawn as # and . so a differing row shows in the failure.
 */
import { expect, test } from 'vitest'
import { encodeQr } from './qr-code'

const drawing = (text: string) =>
  encodeQr(text).map((row) => row.map((dark) => (dark ? '#' : '.')).join(''))

test('a short text gives the symbol that other encoders give', () => {
  expect(drawing('Kamar 12')).toEqual([
    '#######..####.#######',
    '#.....#..#....#.....#',
    '#.###.#.#..#..#.###.#',
    '#.###.#.##.#..#.###.#',
    '#.###.#.#.###.#.###.#',
    '#.....#.#...#.#.....#',
    '#######.#.#.#.#######',
    '........##.##........',
    '#.#####..#..#.#####..',
    '##.##...#...#...#.#.#',
    '#.#...#....#..##.###.',
    '.###...#.##......####',
    '.#...##.#..#...#....#',
    '........##.####.##...',
    '#######...#.#.##.###.',
    '#.....#.##.#####.##..',
    '#.###.#.##..#..#....#',
    '#.###.#.#...#..##.#..',
    '#.###.#.##.#.#.#.##..',
    '#.....#...#....####..',
    '#######.#..#.#.#.#.#.',
  ])
})

// The lengths sit at the limits: version 1 has 16 data codewords, two of which go to mode, length
// and terminator, so 14 bytes fit and 15 need version 2.
test.each([
  ['', 21],
  ['a'.repeat(14), 21],
  ['a'.repeat(15), 25],
  ['é'.repeat(10), 25], // 20 bytes
  ['a'.repeat(180), 53],
  ['a'.repeat(181), 57],
  ['a'.repeat(213), 57],
])('%j takes a symbol of %i modules a side', (text, size) => {
  expect(drawing(text).map((row) => row.length)).toEqual(Array(size).fill(size))
})

test('symbols from version 7 on say their version twice', () => {
  const symbol = encodeQr('a'.repeat(110))
  const rows = symbol.slice(0, 6).map((row) => row.slice(34, 37))
  const columns = symbol.slice(34, 37).map((row) => row.slice(0, 6))
  // Bit 0 stands in the top left module, so the 18 modules are reversed to read the highest bit
  // first; the leading 000111 is 7, the version.
  const bits = rows.flat().map(Number).reverse().join('')
  expect(bits).toBe('000111110010010100')
  expect(rows).toEqual(rows.map((_, y) => columns.map((column) => column[y])))
})

test('a text that fits no symbol is refused', () => {
  expect(() => encodeQr('a'.repeat(214))).toThrow('Data QR terlalu panjang (214 byte, maks. 213)')
})
