/*
 * Writes a workbook and a ZIP with the program's own writers and opens them with read-excel-file
 * and fflate. A mistake that the program's writer and reader share would pass a round trip between
 * them, but not this.
 */
import { unzipSync } from 'fflate'
import readXlsxFile from 'read-excel-file/node'
import { expect, test } from 'vitest'
import { writeXlsxWorkbook } from './xlsx-writer'
import { packed, writeZip } from './zip-writer'

// What is written here is opened by what others wrote to read it.

test('a workbook has its texts, numbers and long phone numbers', async () => {
  const rows = [
    ['nama', 'telepon', 'harga'],
    ['Siti "Ita" & Budi, lt. 2\n=1+1', '+6281234567890', 1500000.5],
    ['=1+1', '0812', -3],
  ]
  // Text that begins with = or + must come back as the same text, neither calculated nor turned
  // into a number.
  const file = writeXlsxWorkbook([{ name: 'Data', rows, textColumns: new Set([1]) }])
  expect(await readXlsxFile(Buffer.from(file))).toEqual([{ sheet: 'Data', data: rows }])
})

test('every file of a ZIP is found whole', async () => {
  const text = new TextEncoder().encode('Data Anda\r\n')
  const list = new Uint8Array(100_000).fill(65)
  const zip = writeZip([
    { name: 'BACA-SAYA.txt', data: text },
    await packed({ name: 'lengkap/a.csv', data: list }),
  ])
  expect(unzipSync(zip)).toEqual({ 'BACA-SAYA.txt': text, 'lengkap/a.csv': list })
})
