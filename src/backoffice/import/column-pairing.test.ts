/*
 * Runs imports through `pickImport` on a fresh store per test and looks at how headers were
 * paired, where the header row was found, which choices are remembered and who may import. The
 * expected pairings follow `pairHeaders`: a known name is sure, similar words are a guess, and a
 * second claim on a column is a duplicate. The test of rights rewrites the role in the database
 * and signs in again each time.
 */
import { beforeEach, expect, test } from 'vitest'
import { pickImport, type Rows } from '../../../test/data-import'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { updateRow } from '../../db/rows'
import { HEADER_ROWS } from './column-pairing'
import type { ImportKind } from './import-kinds'

let app: TestApp
beforeEach(async () => {
  app = await testStore()
})

/**
 * Boils each match down to its level and column, so an unpaired header reads `none null`. One row
 * of data is put below the given headers.
 */
const pair = async (kind: ImportKind, ...rows: Rows) => {
  const picked = await pickImport(app, { kind, file: [...rows, ['x']] })
  return {
    ...picked,
    keys: picked.pairing.matches.map(({ column, level }) => `${level} ${column}`),
  }
}

test('columns are known by their own names, those of other programs, and words alike', async () => {
  const { keys, mustMap, pairing } = await pair('customers', [
    ...['Nama Pelanggan *', 'HP', 'No. Telepon (WA)', 'date-of-birth', 'Alamat Rumah Sekarang', ''],
    ...['Sisa Saldo Titipan', 'Warna'],
  ])
  // A guess needs a likeness above 0.5. `Alamat Rumah Sekarang` shares one word with `alamat`: 2 ×
  // 1 / (3 + 1) = 0.5, not enough. `Sisa Saldo Titipan` shares two with `saldo_titipan`: 2 × 2 /
  // (3 + 2) = 0.8.
  expect(keys).toEqual([
    ...['sure nama', 'sure telepon', 'none null', 'sure tanggal_lahir', 'none null', 'none null'],
    ...['guess saldo_deposit', 'none null'],
  ])
  expect(pairing.matches[2]).toMatchObject({ duplicateOf: 'telepon' })
  expect(mustMap).toBe(true)
  expect((await pair('products', ['Nama', 'Harga Jual Per Pcs'])).keys).toEqual([
    ...['sure nama', 'guess harga_jual'],
  ])
})

test('titles above the header are passed over and do not count', async () => {
  // Fourteen titles put the header in row 15, the last one that is searched; with one title more
  // it would be missed.
  const titles = Array.from({ length: HEADER_ROWS - 1 }, (_, index) => [`Laporan ${index}`])
  const goods = (count: number) =>
    Array.from({ length: count }, (_, index) => [`Barang ${index}`, 1])
  const file = (count: number) => [...titles, ['Nama', 'Harga'], ...goods(count)]
  const pick = (count: number) => pickImport(app, { kind: 'products', file: file(count) })
  const { pairing, rows } = await pick(5000)
  expect(pairing).toMatchObject({ skippedAbove: 15, sheet: { headers: ['Nama', 'Harga'] } })
  expect(rows).toHaveLength(5000)
  await expect(pick(5001)).rejects.toThrow('Maksimal 5.000 baris per impor')
  // Below a header that is found first, more rows were read than may be saved.
  const untitled = [['Nama', 'Harga'], ...goods(5001)]
  await expect(pickImport(app, { kind: 'products', file: untitled })).rejects.toThrow(
    'Maksimal 5.000 baris per impor. Bagi menjadi beberapa file',
  )
})

test('a choice is remembered for files with the same headers', async () => {
  const file = [
    ['Orang', 'Nomor', 'Utang lama', 'Rumah'],
    ['Rina', '081234567801', 75_000, 'Bandung'],
  ]
  const pick = (receivablesOnly = false) =>
    pickImport(app, {
      kind: 'customers',
      file,
      receivablesOnly,
      choice: ['nama', 'telepon', 'saldo_piutang', 'alamat'],
    })
  const first = await pick()
  expect(first).toMatchObject({ mustMap: true, isRemembered: false })
  app.core.dataImport.rememberPairing(first.pairing, ['nama', 'telepon', null, 'alamat'])
  expect(await pick()).toMatchObject({
    mustMap: false,
    isRemembered: true,
    choice: ['nama', 'telepon', null, 'alamat'],
  })
  // Debts are chosen by themselves, and that takes nothing away from the customers.
  const debts = await pick(true)
  expect(debts.mustMap).toBe(true)
  app.core.dataImport.rememberPairing(debts.pairing, ['nama', 'telepon', 'saldo_piutang', null])
  expect((await pick()).choice).toEqual(['nama', 'telepon', null, 'alamat'])

  // Each `K` header makes a new set of headers. With the two pairings from above that is 31, and
  // the customers' one, remembered first, has been dropped by then.
  for (let index = 0; index < 29; index++) {
    const other = await pickImport(app, {
      kind: 'products',
      file: [
        ['Nama', 'Harga', `K${index}`],
        ['x', 1],
      ],
    })
    app.core.dataImport.rememberPairing(other.pairing, other.choice)
  }
  expect((await pick()).isRemembered).toBe(false)
  app.db.writeMeta('import_mappings', '{damaged')
  // Asks for the debts, since the customers' pairing is gone already and would give false with
  // intact data too.
  expect((await pick(true)).isRemembered).toBe(false)
})

test('each kind needs its right, and costs need theirs', async () => {
  const file = [
    ['Nama', 'Harga', 'COGS'],
    ['Teh', 5000, 3500],
  ]
  const manager = addStaff(app, 'MANAGER')
  const allow = (...keys: string[]) => {
    const permissions_json = JSON.stringify(keys)
    updateRow(app.db, 'roles', { permissions_json }, "system_role = 'MANAGER'", [])
    signInAs(app, manager)
  }
  allow('settings.manage', 'catalog.manage')
  const { messages, mustMap, save } = await pickImport(app, { kind: 'products', file })
  // `COGS` is recognised but left out on purpose without the right to see costs, so nobody has to
  // map it.
  expect(mustMap).toBe(false)
  expect(messages).toEqual(['Kolom harga modal diabaikan (butuh akses "Lihat harga modal")'])
  save()
  expect(app.db.selectOne('SELECT cost_price FROM item_variants WHERE sell_price = 5000')).toEqual({
    cost_price: 0,
  })
  const customers = {
    kind: 'customers',
    file: [
      ['Nama', 'HP'],
      ['Rina', '081234567801'],
    ],
  } as const
  await expect(pickImport(app, customers)).rejects.toThrow('akses')
  allow('settings.manage', 'customers.manage')
  await expect(pickImport(app, customers)).rejects.toThrow(
    'Impor pelanggan butuh akses "Lihat kontak pelanggan"',
  )
  // Now the rights of the kind are there and `settings.manage` is missing, so the refusal comes
  // from the call itself.
  allow('customers.contact', 'customers.manage')
  await expect(pickImport(app, customers)).rejects.toThrow('Anda tidak memiliki akses')
})
