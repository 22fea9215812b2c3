/*
 * Checks the import from a picked file to the finished sheet: what a file is taken for, which rows
 * survive, and the exact text of the refusals. Nearly everything enters through readImportFile,
 * which reads on the same thread where no Worker is defined. One test calls buildImportSheet
 * directly, because it needs a row larger than is practical to write as a file.
 */
import { expect, test } from 'vitest'
import { maxTextBytes } from './import-refusal'
import { buildImportSheet } from './import-sheet'
import { readImportFile } from './read-in-worker'
import { writeXlsx } from './xlsx-writer'

const read = (file: string | Uint8Array, name = 'data.csv', headerRows?: number) =>
  readImportFile(new File([file as Uint8Array<ArrayBuffer>], name), headerRows)

test('a file becomes headers and numbered data rows without the blank ones', async () => {
  const sheet = await read('\n" Nama ",Harga\n ,\n Siti ,5000\n', 'Data.Txt')
  expect(sheet).toMatchObject({ headers: ['Nama', 'Harga'], format: 'csv', headerLine: 2 })
  expect(sheet.rows).toMatchObject([{ number: 4, cells: [' Siti ', '5000'] }])
  expect(sheet.allRows.map(({ number }) => number)).toEqual([2, 4])

  // What the file holds counts, not what it is called.
  const workbook = writeXlsx('Data', [['Nama'], ['Siti'], [5000]])
  for (const name of ['data.xlsx', 'data.csv', 'data']) {
    const { format, rows } = await read(workbook, name)
    expect([format, ...rows.map(({ cells }) => cells[0])]).toEqual(['xlsx', 'Siti', '5000'])
  }
})

// The order of the checks matters here: emptiness comes before the name, the name .xls outweighs
// ZIP content, and size is looked at last.
test.each<[file: string | Uint8Array, name: string, message: string]>([
  ['', 'data.csv', 'File kosong'],
  [';;\n \n', 'data.csv', 'File kosong: tidak ada baris judul kolom'],
  ['nama', 'data.pdf', 'Pilih file .xlsx atau .csv'],
  ['nama', 'data', 'Pilih file .xlsx atau .csv'],
  ['nama', 'data.xlsx', 'File .xlsx rusak atau bukan file Excel'],
  [
    writeXlsx('Data', [['nama']]),
    'data.xls',
    'File .xls (Excel lama) belum bisa dibaca. Buka di Excel / Google Sheets lalu simpan sebagai .xlsx atau .csv',
  ],
  [
    new Uint8Array(maxTextBytes + 1).fill(65),
    'data.csv',
    'File terlalu besar untuk dibaca di HP. Bagi menjadi beberapa file',
  ],
])('refusal %#', async (file, name, message) => {
  await expect(read(file, name)).rejects.toMatchObject({ code: 'VALIDATION', message })
})

test('a workbook with a password is not called an old one', async () => {
  // Builds just enough of an old container: 4 signature bytes and 508 zeros, then a stream name in
  // UTF-16. The signature decides the format even under the name data.xlsx, and the stream name
  // alone tells a locked workbook from an old one.
  const compound = (stream: string) => {
    const name = Buffer.from(stream, 'utf16le')
    return Uint8Array.of(0xd0, 0xcf, 0x11, 0xe0, ...Array(508).fill(0), ...name, 0, 0)
  }
  await expect(read(compound('EncryptedPackage'), 'data.xlsx')).rejects.toThrow(
    'File ini dikunci dengan kata sandi',
  )
  await expect(read(compound('Workbook'), 'data.xlsx')).rejects.toThrow('File .xls (Excel lama)')
})

test('a film is refused without being read', async () => {
  const film = new File(['\0\0\0 ftypisom'], 'liburan.mp4')
  // Only the whole film is rigged to fail. The slice of its first 16 bytes is a Blob of its own
  // and can still be read.
  film.arrayBuffer = () => expect.fail()
  await expect(readImportFile(film)).rejects.toThrow('Pilih file .xlsx atau .csv')
})

test('one text shown in every cell cannot become more than a phone can hold', () => {
  // 200 cells of 200,000 signs make 40,000,000, above the limit of 33,554,432, yet they share one
  // string in memory.
  const cells = Array(200).fill('x'.repeat(200_000))
  const row = { number: 1, cells, numericCells: new Set<number>(), dateCells: new Set<number>() }
  expect(() => buildImportSheet([row], 'xlsx')).toThrow('File terlalu besar')
})

test('5,000 data rows are read; titles above the header do not count', async () => {
  const rows = (count: number) => 'Siti,0812\n'.repeat(count)
  expect((await read(`Nama,HP\n\n${rows(5000)}`)).rows).toHaveLength(5000)
  await expect(read(`Nama,HP\n${rows(5001)}`)).rejects.toThrow(
    'Maksimal 5.000 baris per impor (file ini 5.001 baris). Bagi menjadi beberapa file',
  )
  // With 15 header rows the limit is 5,015 rows in all: 2 titles, the header and 5,000 data rows
  // make 5,003 and pass, while 5,016 do not.
  const titles = 'Daftar penghuni,\nKos Melati,\n'
  expect((await read(`${titles}Nama,HP\n${rows(5000)}`, 'data.csv', 15)).allRows).toHaveLength(5003)
  await expect(read(rows(5016), 'data.csv', 15)).rejects.toThrow('Maksimal 5.000 baris')
})
