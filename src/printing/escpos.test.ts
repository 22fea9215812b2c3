/*
 * Compares print jobs byte by byte with ESC/POS commands written out as numbers, put together from
 * shared pieces for start, end and alignment. The cases cover text styles, QR codes drawn by the
 * printer or sent as a picture, barcodes and refused input. The last test goes the other way and
 * reads the text of QR codes back from what printedPaper makes of the job.
 */
import { expect, test } from 'vitest'
import { printedPaper } from '../../test/printed-paper'
import { code128Commands, encodeEscPos, qrNativeCommands } from './escpos'
import { printBarcodeLine, printQrLine, type ReceiptLine, receiptLine } from './receipt-line'

const start = [27, 64]
const end = [27, 97, 0, 27, 100, 4, 29, 86, 66, 0]
const left = [27, 97, 0]
const center = [27, 97, 1]
const ascii = (text: string) => [...new TextEncoder().encode(text)]

test('styles are switched only where they change, and off at the end', () => {
  const job = encodeEscPos(
    [
      receiptLine('Kos', { align: 'center', bold: true, big: true }),
      receiptLine('Café\n', { align: 'center', big: true }),
      receiptLine('Total', { align: 'right', big: true }),
    ],
    'image',
    58,
  )
  expect([...job]).toEqual([
    ...[...start, ...center, 27, 69, 1, 29, 33, 1, ...ascii('Kos\n')],
    ...[27, 69, 0, ...ascii('Cafe?\n')],
    ...[27, 97, 2, ...ascii('Total\n')],
    ...[29, 33, 0, ...end],
  ])
  expect([...encodeEscPos([], 'image', 58)]).toEqual([...start, ...end])
})

test('a printer that draws QR codes gets the text', () => {
  expect([...encodeEscPos([printQrLine('https://kos.id')], 'native', 80)]).toEqual([
    ...[...start, ...center],
    ...[29, 40, 107, 4, 0, 49, 65, 50, 0],
    ...[29, 40, 107, 3, 0, 49, 67, 6],
    ...[29, 40, 107, 3, 0, 49, 69, 49],
    ...[29, 40, 107, 17, 0, 49, 80, 48, ...ascii('https://kos.id')],
    ...[29, 40, 107, 3, 0, 49, 81, 48, 10],
    ...end,
  ])
  // The three commands before it take 9 + 8 + 8 = 25 bytes. The text's 260 bytes and 3 leading
  // ones make 263 = 256 + 7, sent as low byte 7 and high byte 1.
  expect([...qrNativeCommands('a'.repeat(260), 5)].slice(25, 30)).toEqual([29, 40, 107, 7, 1])
})

// The smallest code has 21 modules and a quiet zone of 4 on both sides, 29 in all: 29 × 5 = 145,
// 29 × 6 = 174, 29 × 7 = 203.
test.each([
  [undefined, 58, 145],
  [undefined, 80, 174],
  [7, 58, 203],
])('a QR code of %s dots a module on %i mm paper is %i dots wide', (qrDots, paper, dots) => {
  const job = encodeEscPos([printQrLine('KOS', qrDots)], 'image', paper)
  const bytesPerRow = Math.ceil(dots / 8)
  expect([...job.slice(5, 13)]).toEqual([29, 118, 48, 0, bytesPerRow, 0, dots, 0])
  expect([...job.slice(13 + bytesPerRow * dots)]).toEqual([10, ...end])
})

// The alignment is switched before the length is checked, so "center" is still sent for the code
// that is then left out.
test.each(['native', 'image'] as const)('too long a QR text leaves the rest (%s)', (qrMode) => {
  const lines = [printQrLine('a'.repeat(300)), receiptLine('Terima kasih')]
  expect([...encodeEscPos(lines, qrMode, 58)]).toEqual([
    ...[...start, ...center, ...left, ...ascii('Terima kasih\n'), ...end],
  ])
})

test('a barcode is sent as Code 128 with its text below', () => {
  const commands = [29, 104, 60, 29, 119, 2, 29, 72, 2, 29, 107, 73]
  expect([...encodeEscPos([printBarcodeLine('LDR-20261017-0001')], 'image', 80)]).toEqual([
    ...[...start, ...center, ...commands, 19, ...ascii('{BLDR-20261017-0001\n'), ...end],
  ])
  expect([...code128Commands('a{', 58)].slice(12)).toEqual([5, ...ascii('{Ba{{\n')])
  // 444 dots, of which 58 mm paper has 384: pairs of digits make it 378.
  expect([...code128Commands('LDR-20261017-0001', 58)].slice(12)).toEqual([
    ...[19, ...ascii('{BLDR-{C'), 20, 26, 10, 17, ...ascii('{B-{C'), 0, 1, 10],
  ])
})

test('what cannot be printed is refused instead of garbling the paper', () => {
  expect(() => code128Commands('KÖS', 58)).toThrow('Data barcode tidak bisa dicetak: KÖS')
  // With "{B" in front these are 256 bytes, one more than the single length byte can tell.
  expect(() => code128Commands('x'.repeat(254), 58)).toThrow(RangeError)
  // The cast gets a value past the compiler that only the check at run time can refuse.
  const justified = { ...receiptLine('x'), align: 'justify' } as unknown as ReceiptLine
  expect(() => encodeEscPos([justified], 'image', 58)).toThrow(RangeError)
})

test('a scanner reads the printed QR codes of every size', async () => {
  // The byte capacities of QR versions 1 to 10 at error correction level M.
  for (const length of [14, 26, 42, 62, 84, 106, 122, 152, 180, 213]) {
    const text = 'https://contoh.id/kamar-12/'.repeat(8).slice(0, length)
    const paper = await printedPaper([...encodeEscPos([printQrLine(text)], 'image', 58)], 58)
    expect(paper.lines.join('').trim()).toBe(`[QR ${text}]`)
  }
})
