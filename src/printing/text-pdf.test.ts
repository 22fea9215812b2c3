/*
 * Checks the PDF on two levels: the raw bytes, where offsets, lengths and drawn rows must agree,
 * and the text a PDF library extracts from it. The raw tests read the file as latin1, which makes
 * one character of each byte, so positions in the string are positions in the file.
 */
import { extractText } from 'unpdf'
import { expect, test } from 'vitest'
import { writeTextPdf } from './text-pdf'

const textOf = (pdf: Uint8Array) => Buffer.from(pdf).toString('latin1')
/**
 * Gives the drawn strings in file order, title first on each page, still with their PDF escapes.
 */
const shown = (pdf: Uint8Array) => [...textOf(pdf).matchAll(/Td \((.*)\) Tj/g)].map((row) => row[1])

test('the table of a file points at its objects', () => {
  const file = textOf(writeTextPdf('Laporan kos', []))
  const xrefAt = Number(/startxref\n(\d+)\n%%EOF\n$/.exec(file)?.[1])
  // The seven entries are the free entry 0 and six objects: catalog, page list, two fonts, and the
  // content and page object of a single page.
  const [, count, ...offsets] = file.slice(xrefAt).match(/^(?:xref|0 \d+|\d{10} \d{5} [nf] )$/gm)!
  expect(count).toBe('0 7')
  expect(offsets[0]).toBe('0000000000 65535 f ')
  expect(
    offsets.slice(1).map((entry) => file.slice(Number(entry.slice(0, 10))).slice(0, 7)),
  ).toEqual([1, 2, 3, 4, 5, 6].map((number) => `${number} 0 obj`))
  expect(file).toContain('/Size 7 /Root 1 0 R')
  const [, length, stream] = /\/Length (\d+) >>\nstream\n(.*)endstream/s.exec(file)!
  expect(stream).toBe('BT /F2 11 Tf 36 801.89 Td (Laporan kos) Tj ET\n')
  expect(stream).toHaveLength(Number(length))
})

test('pages are numbered from the second one on', () => {
  const lines = Array.from({ length: 77 }, (_, i) => `baris ${i + 1}`)
  expect(shown(writeTextPdf('Daftar', lines.slice(0, 76)))).toEqual([
    'Daftar',
    ...lines.slice(0, 76),
  ])
  expect(shown(writeTextPdf('Daftar', lines))).toEqual([
    'Daftar (1/2)',
    ...lines.slice(0, 76),
    'Daftar (2/2)',
    'baris 77',
  ])
  // The 76th row lies 75 steps of 10.2 below 779.89, which is 14.89 and still on the paper.
  expect(textOf(writeTextPdf('Daftar', lines))).toContain('36 14.89 Td (baris 76)')
})

test('a line longer than the page goes on in the next row, also onto the next page', () => {
  // Exactly 96 characters before escaping, so the line is left alone and keeps its run of spaces.
  const fits = `(Budi)    (${'x'.repeat(85)}`
  const clause = `${'Penyewa menjaga kebersihan. '.repeat(4)}Selesai.`
  const pdf = writeTextPdf('Perjanjian', [fits, ...Array(74).fill(''), clause, 'a\nb'])
  expect(shown(pdf).slice(1, 2)).toEqual([`\\(Budi\\)    \\(${'x'.repeat(85)}`])
  // The clause starts in row 76, the last of page one, and breaks after 91 characters because
  // "menjaga" would make it 99.
  expect(shown(pdf).slice(76)).toEqual([
    'Penyewa menjaga kebersihan. Penyewa menjaga kebersihan. Penyewa menjaga kebersihan. Penyewa',
    'Perjanjian (2/2)',
    'menjaga kebersihan. Selesai.',
    'a',
    'b',
  ])
})

test('an accent typed as a sign of its own leaves no question mark', () => {
  // The line has 97 signs as typed but 96 once composed, so it must stay in one row.
  const line = `Cafe\u0301${'x'.repeat(92)}`
  expect(shown(writeTextPdf('Cafe\u0301', [line]))).toEqual(['Cafe', `Cafe${'x'.repeat(92)}`])
})

test('a PDF reader shows the document', async () => {
  const lines = ['Kamar A1 · Rp1.250.000', 'C:\\kos (lama', ...Array(80).fill('x')]
  const { text } = await extractText(writeTextPdf('Café (Melati)', lines))
  expect(text.map((page) => page.split('\n'))).toEqual([
    ['Cafe (Melati) (1/2)', 'Kamar A1 - Rp1.250.000', 'C:\\kos (lama', ...Array(74).fill('x')],
    ['Cafe (Melati) (2/2)', ...Array(6).fill('x')],
  ])
})
