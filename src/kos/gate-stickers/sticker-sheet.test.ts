/*
 * Reads the sticker sheet as plain PDF text and checks the places of the cut lines, the split into
 * pages and the fitting of long headings. The expected coordinates are points counted from the
 * lower left corner of an A4 page.
 */
import { expect, test } from 'vitest'
import { buildStickerSheetPdf } from './sticker-sheet'

const sticker = {
  code: 'DK1.AAAAbbbbCCCCdddd',
  kind: 'MOTOR',
  number: 'KMI-M-001',
  plate: 'D 4821 KQ',
  heading: 'Kos Melati Indah',
}
/** Without the codes, whose lines are very long. */
const linesOf = (changes: Partial<typeof sticker>[]) =>
  new TextDecoder('latin1')
    .decode(buildStickerSheetPdf(changes.map((change) => ({ ...sticker, ...change }))))
    .split('\n')
    .filter((line) => line.length < 1000)
/**
 * The heading is the first text drawn on a sticker, so the first BT line is the one.
 */
const headingOf = (heading: string) => linesOf([{ heading }]).find((line) => line.startsWith('BT'))

test('a motorbike gets a round sticker at the top left, to be cut out', () => {
  const pdf = linesOf([{}])
  expect(pdf).toContain(
    'q 0.6 0.6 0.6 RG 0.8 w [3 2] 0 d 204.1 749.76 m 204.1 788.9 172.37 820.63 133.23 820.63 c' +
      ' 94.09 820.63 62.36 788.9 62.36 749.76 c 62.36 710.62 94.09 678.9 133.23 678.9 c' +
      ' 172.37 678.9 204.1 710.62 204.1 749.76 c S Q',
  )
  expect(pdf).toContain('<< /Type /Pages /Kids [5 0 R] /Count 1 >>')
  // Six objects and the free entry 0 make seven entries in the cross-reference table.
  expect(pdf).toContain('0 7')
})

test('round stickers come first, 15 to a page, then the cars, 6 to a page', () => {
  // The cars are passed in first to show that the sheet reorders them. 16 round stickers need two
  // pages and 7 cars two more.
  const pdf = linesOf([...Array(7).fill({ kind: 'MOBIL' }), ...Array(16).fill({ kind: 'SEPEDA' })])
  expect(pdf).toContain('<< /Type /Pages /Kids [5 0 R 7 0 R 9 0 R 11 0 R] /Count 4 >>')
  const cuts = pdf
    .join('\n')
    .split('endstream')
    .map((page) => [page.match(/ c S Q/g)?.length ?? 0, page.match(/ re S Q/g)?.length ?? 0])
  expect(cuts.slice(0, 4)).toEqual([
    [15, 0],
    [1, 0],
    [0, 6],
    [0, 1],
  ])
  // The first car's frame, 80 mm wide.
  expect(pdf).toContain('q 0.6 0.6 0.6 RG 0.8 w [3 2] 0 d 56.7 562.68 226.77 226.77 re S Q')
})

test('a long text shrinks, then loses its end; signs of its own keep the file whole', () => {
  // Even at the smallest size of 5 this heading is too wide, so it is cut as well.
  expect(headingOf('Rumah Kos Ibu Sri Wahyuningsih Sejahtera')).toMatch(
    /^BT \/F2 5 Tf .*\(Rumah Kos Ibu Sri Wahyuningsih S\) Tj ET$/,
  )
  // One half-point step down from 7.5 is enough here.
  expect(headingOf('Kos Melati Indah 2 Timur')).toMatch(/F2 7 Tf .*Timur\)/)
  expect(headingOf('Café ☕ (A\\B)')).toContain('(Cafe ? \\(A\\\\B\\))')
  expect(() => buildStickerSheetPdf([])).toThrow('Belum ada stiker untuk dicetak')
})
