/*
 * Sends the files that the import hands out back through the import. Templates must be accepted
 * without any mapping or message, and the workbook of wrong rows must keep the cells, the headers
 * and the numbers of the file it came from. Each test starts with a new store.
 */
import { beforeEach, expect, test } from 'vitest'
import { pickImport } from '../../../test/data-import'
import { type TestApp, testStore } from '../../../test/store'
import { readImportSheet } from '../../data_io/import-reader'
import { writeXlsx } from '../../data_io/xlsx-writer'
import type { SharedFile } from '../../platform/share'
import { errorRowsFile } from './error-rows'
import { offeredImportKinds } from './import-kinds'

let app: TestApp
beforeEach(async () => {
  app = await testStore()
})

/**
 * Flattens the delivery, so that tests can take the name and content of the file directly.
 */
const template = (...args: Parameters<TestApp['core']['dataImport']['template']>) => {
  const delivery = app.core.dataImport.template(...args) as { subject: string; file: SharedFile }
  return { ...delivery, ...delivery.file }
}

// Two kinds in two formats make four cases. The one row expected back is the example row of the
// template.
test.each(offeredImportKinds.flatMap((kind) => [[kind, 'csv'] as const, [kind, 'xlsx'] as const]))(
  'the template for %s as %s can be imported as it is',
  async (kind, format) => {
    const { name, content } = template(kind, format)
    const { rows, messages, mustMap } = await pickImport(app, { kind, file: content, name })
    expect({ messages, mustMap }).toEqual({ messages: [], mustMap: false })
    expect(rows).toMatchObject([{ action: 'create', errors: [] }])
  },
)

test('wrong rows are given back as they stand in the file, and can be picked again', async () => {
  // The row of Rina is right and must not come back; it is also one cell short. "Warna" is a
  // column the import does not know, yet it has to survive with its value.
  const file = [
    ['Nama', 'No HP', 'Warna'],
    ['Rina', '081234567801'],
    ['', '0812', 'Biru'],
  ]
  const { pairing, rows } = await pickImport(app, { kind: 'customers', file })
  const { name, content } = errorRowsFile(pairing.task, pairing.sheet, rows)
  expect(name).toBe('baris-salah-pelanggan.xlsx')
  const { headers, rows: wrong } = await readImportSheet(content, name)
  expect(headers).toEqual(['Nama', 'No HP', 'Warna', 'Kesalahan'])
  expect(wrong.map(({ cells }) => cells)).toEqual([
    ['', '0812', 'Biru', 'nama wajib diisi; nomor HP tidak valid (terlalu pendek): 0812'],
  ])
})

test('a number in a wrong row is the same one when the row is corrected', async () => {
  const header = ['nama', 'satuan', 'harga_jual', 'stok_awal']
  const pick = (file: Uint8Array) =>
    pickImport(app, { kind: 'products', file, name: 'produk.xlsx' })
  // The empty name makes the row fail, so that it lands in the file of wrong rows with its
  // numbers.
  const { pairing, rows } = await pick(writeXlsx('Data', [header, ['', 'kg', 12_000, 2.125]]))
  const { content } = errorRowsFile(pairing.task, pairing.sheet, rows)
  const { rows: wrong } = await readImportSheet(content, 'salah.xlsx')
  expect(wrong[0]!.cells.slice(0, 4)).toEqual(['', 'kg', '12000', '2.125'])
  // The indexes of harga_jual and stok_awal. Had 2.125 been written as text, column 3 would be
  // missing here.
  expect([...wrong[0]!.numericCells]).toEqual([2, 3])
})
