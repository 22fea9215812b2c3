/*
 * Checks the check sums against known values, and that the reader gets names, order and texts back
 * from an archive, with a folder in a name and an empty file among them.
 */
import { expect, test } from 'vitest'
import { readZipEntries, zipEntryText } from './zip-reader'
import { crc32, writeZip } from './zip-writer'

const encode = (text: string) => new TextEncoder().encode(text)

test('check sums are those of every other ZIP program', () => {
  // Without data the start value is just inverted twice, which gives 0.
  expect([crc32(encode('abc')), crc32(encode(''))]).toEqual([0x352441c2, 0])
})

test('files keep their order and content', async () => {
  const files = { 'BACA-SAYA.txt': 'Data Anda', 'lengkap/kamar.csv': 'kode\r\nA1\r\n', kosong: '' }
  const zip = writeZip(Object.entries(files).map(([name, text]) => ({ name, data: encode(text) })))
  const entries = readZipEntries(zip)
  expect([...entries.byName.keys()]).toEqual(Object.keys(files))
  for (const [name, text] of Object.entries(files)) {
    expect(await zipEntryText(entries, name)).toBe(text)
  }
})
