/*
 * Runs the export through the app core on a fresh test store and inspects the zip it hands over. A
 * shared helper unpacks the archive once and gives readers for its sheets and text entries. The
 * large test plants customers, a product, a sale and several secret values, then looks for them in
 * the lists, the table copies and the activity log. The others cover permission and file naming.
 */
import { expect, test } from 'vitest'
import { sell } from '../../../test/sales'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { readImportSheet } from '../../data_io/import-reader'
import { readZipEntries, zipEntryText } from '../../data_io/zip-reader'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import type { SharedFile } from '../../platform/share'
import { saveProduct } from '../catalog/save-product'
import { createCustomer } from '../customers/customers'
import { exportFileName } from './export-all-data'

async function exported({ core }: TestApp) {
  const { file } = (await core.dataExport.all()) as { file: SharedFile }
  const entries = readZipEntries(file.content)
  // Throws if the archive has no entry of that name, so a missing sheet fails the test that asks
  // for it.
  const sheet = (name: string) => readImportSheet(entries.byName.get(name)!.packed, name)
  return {
    ...file,
    sheet,
    names: [...entries.byName.keys()],
    text: (name: string) => zipEntryText(entries, name),
  }
}

test('everything leaves in one archive, without what opens doors or accounts', async () => {
  const app = await testStore()
  const store = app.app.store()
  const customer_id = createCustomer(store, { name: 'Rina, "Ibu"', phone: '081234567801' })
  // Zaki is created before Ayu, so the expected order Ayu, Rina, Zaki shows sorting by name.
  for (const other of ['Zaki', 'Ayu']) createCustomer(store, { name: other, phone: null })
  saveProduct(store, {
    ...{ itemId: null, name: 'Beras', itemType: 'STOCKED_GOOD', categoryId: null },
    unitId: app.db.selectOne<{ id: string }>("SELECT id FROM units WHERE code = 'kg'")!.id,
    ...{ sku: null, barcode: null, sellPrice: 12_500, costPrice: 10_000, minStockMilli: 0 },
    ...{ initialStockMilli: 1500, taxable: true, favorite: false },
  })
  const secrets = ['RAHASIAtautan123', '$2b$rahasia', '4711', 'DK1.rahasiakartu']
  const [track_code, pin_hash, pickup_code, code] = secrets as [string, string, string, string]
  const person = { lease_id: 'l', customer_id, track_code }
  // Rows go in directly, without a lease being created first, because only the exported columns
  // matter here.
  insertRow(app.db, 'kos_lease_occupants', { ...newRow(), ...person })
  updateRow(app.db, 'users', { pin_hash }, '1', [])
  const parcel = { location_id: 'x', number: 'P-1', status: 'MENUNGGU', pickup_code }
  insertRow(app.db, 'kos_packages', { ...newRow(), ...parcel })
  insertRow(app.db, 'kos_gate_cards', { ...newRow(), location_id: 'x', kind: 'PENGHUNI', code })
  const reminder = { kind: 'KOS_BILL', message: `Buka https://dravio.example/k/${track_code} ya` }
  insertRow(app.db, 'customer_reminders', { ...newRow(), ...reminder })

  sell(app, { prices: [50_000], customerId: customer_id })

  const { names, text, sheet, name } = await exported(app)
  expect(name).toMatch(/^dravio-data-kos-melati-\d{8}-\d{4}\.zip$/)
  expect(names.slice(0, 3)).toEqual(['BACA-SAYA.txt', 'pelanggan.xlsx', 'produk.xlsx'])
  expect(names).not.toContain('lengkap/settings.csv')
  // Only csv and txt entries are searched, since an xlsx is itself packed and its text would not
  // show up.
  const all = (await Promise.all(names.filter((n) => /csv|txt/.test(n)).map(text))).join('\n')
  for (const secret of secrets) expect(all).not.toContain(secret)
  expect(await text('lengkap/customer_reminders.csv')).toContain(
    'Buka https://dravio.example/k/••• ya',
  )
  // The comma forces quotes around the field, and each inner quote is doubled.
  expect(await text('lengkap/customers.csv')).toContain('"Rina, ""Ibu"""')
  // The table copy keeps thousandths: 1.5 kg is stored as 1500, while stok.xlsx shows 1.5.
  expect(await text('lengkap/stock_movements.csv')).toContain(',1500,')
  expect(await text('BACA-SAYA.txt')).toContain(
    '- stok.xlsx                Stok per cabang (1 baris)',
  )
  const cellsOf = async (file: string) => (await sheet(file)).rows.map(({ cells }) => cells)
  expect((await cellsOf('pelanggan.xlsx')).map(([, person]) => person)).toEqual([
    ...['Ayu', 'Rina, "Ibu"', 'Zaki'],
  ])
  // Keys are column positions: 3 is Cabang, 4 is Stok and 5 is HPP rata-rata. Cells not named here
  // are left unchecked.
  expect(await cellsOf('stok.xlsx')).toMatchObject([
    { 0: 'Beras', 3: 'Toko Utama', 4: '1.5', 5: '10000' },
  ])
  // Column 3 is the cashier, 4 the customer and 10 the grand total.
  expect(await cellsOf('penjualan.xlsx')).toMatchObject([
    { 3: 'Sari Dewi', 4: 'Rina, "Ibu"', 10: '50000' },
  ])
  expect(await cellsOf('penjualan_item.xlsx')).toMatchObject([
    { 3: 'Layanan 1', 5: '1', 8: '50000' },
  ])
  // The log must carry the very name of the file that was handed over.
  expect(activityLog(app, { action: 'EXPORT_ALL_DATA' })).toMatchObject([
    { entity: 'system', after: { file: name } },
  ])
})

test('only who manages backups may take the data away', async () => {
  const app = await testStore()
  signInAs(app, addStaff(app, 'CASHIER'))
  await expect(app.core.dataExport.all()).rejects.toThrow('akses')
})

// A name without a usable letter or digit, or none at all, falls back to usaha. Months count from
// 0 in this Date constructor, so 11 gives the 12 in 20261205.
test.each([
  ['Kos Melati (Pusat)!', 'kos-melati-pusat'],
  ['★', 'usaha'],
  [null, 'usaha'],
])('the archive of %s is named %s', (store, slug) =>
  expect(exportFileName(store, new Date(2026, 11, 5, 8, 7))).toBe(
    `dravio-data-${slug}-20261205-0807.zip`,
  ),
)
