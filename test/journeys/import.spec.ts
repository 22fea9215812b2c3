/*
 * Both journeys move a house in from a spreadsheet made on the spot. The first goes from a sheet
 * with one wrong row to a full import, a repeated one and the backup taken on the way; the second
 * needs a price per kWh before its row is accepted, then corrects the imported meter value.
 */
import { expect, type Page } from '@playwright/test'
import { type CellValue, writeXlsx } from '../../src/data_io/xlsx-writer'
import { createStore, openFromHome } from './people'
import { test } from './thumb'

const columns = [
  'No. Kamar',
  'Jenis',
  'Harga',
  'Nama',
  'HP',
  'Tanggal masuk',
  'Deposit',
  'Tunggakan',
]

/**
 * The header becomes row 1 of the sheet, so the entry at index 0 is reported as row 2. The wait
 * for the file chooser starts before the tap that opens it.
 */
async function pickSheet(page: Page, name: string, rows: CellValue[][], header = columns) {
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId('kimp-pick').click()
  const buffer = Buffer.from(writeXlsx('Data', [header, ...rows]))
  await (await chooser).setFiles({ name, mimeType: '', buffer })
}

test('an owner moves a house in from its spreadsheet once every row is right', async ({ page }) => {
  await createStore(page)
  await openFromHome(page, 'settings-kos-import')
  // Padding keeps all phone numbers equally long and different: index 7 gives 081200000107. Only
  // the first tenant has arrears.
  const tenants = Array.from({ length: 30 }, (_, index) => [
    ...[`A${index + 1}`, 'Standar', 1_500_000, `Penghuni ${index + 1}`],
    ...[
      `0812000001${String(index).padStart(2, '0')}`,
      '15/08/2026',
      1_000_000,
      index ? '' : 250_000,
    ],
  ])
  // This makes a copy, so the right rows stay whole for the next pick. Index 20 is room A21 in row
  // 22.
  const wrong = tenants.with(20, ['A21', 'Standar', '15,000', 'Budi', '0813', '31/02/2026', '', ''])

  await pickSheet(page, 'kos-lama.xlsx', wrong)
  await expect(page.getByTestId('kimp-summary')).toContainText('1 baris perlu diperbaiki')
  const row = page.getByTestId('kimp-row-22')
  await expect(row).toContainText('Baris 22 · Kamar A21 · Budi')
  await expect(row).toContainText('nomor HP tidak valid (terlalu pendek): 0813')
  await expect(row).toContainText('Tanggal masuk tidak ada di kalender: "31/02/2026"')
  // One wrong row holds back the whole sheet: there is no button to save the other 29.
  await expect(page.getByTestId('kimp-save')).toHaveCount(0)

  await pickSheet(page, 'kos-lama.xlsx', tenants)
  await expect(page.getByTestId('kimp-summary')).toContainText('30 baris siap disimpan')
  // Were the second tap to import again, the result would no longer speak of 30 new rooms.
  await page.getByRole('button', { name: 'Simpan 30 baris' }).dblclick()
  await expect(page.getByTestId('kimp-done')).toContainText(
    '30 kamar baru, 1 jenis kamar baru, 30 penghuni baru, 30 kontrak.',
  )
  await expect(page.getByTestId('kimp-done')).toBeInViewport({ ratio: 1 })

  // The same again brings nothing, and the copy from before the first time stays the newest.
  await pickSheet(page, 'kos-lama.xlsx', tenants)
  await page.getByRole('button', { name: 'Simpan 30 baris' }).click()
  await expect(page.getByTestId('kimp-done')).toContainText(
    'tidak ada yang diubah. Impor sebelumnya salah? Pulihkan backup',
  )
  await openFromHome(page, 'settings-backup')
  const copies = page.getByTestId(/^backup-dravio-\d+-\d+\.sqlite$/)
  // Two imports were confirmed, but the second changed nothing and must not add a copy.
  await expect(copies).toHaveCount(1)
  await page.getByRole('button', { name: /^Pilihan dravio-\d+-\d+\.sqlite$/ }).click()
  await page.getByTestId('backup-restore').click()
  // No contracts in it means that the copy was made before the first import wrote anything.
  await expect(page.getByText('Kos Melati · 0 kontrak · 0 transaksi.')).toBeVisible()
  await page.getByRole('button', { name: 'Batal' }).click()
  await openFromHome(page, 'home-board')
  await expect(page.getByText('30 kamar · 0 kosong')).toBeVisible()
})

test('a house that counts electricity by kWh comes in once it has a price, and a wrong value is taken back', async ({
  page,
}) => {
  await createStore(page)
  // These nine cells match the shared columns and the one for electricity; the meter value is
  // added as the tenth at each pick.
  const room = ['1', 'Standar', 1_500_000, 'Budi', '081200000101', '15/08/2025', '', '', 'Submeter']
  const header = [...columns, 'Listrik', 'Angka meteran']
  await openFromHome(page, 'settings-kos-import')
  await pickSheet(page, 'kos-lama.xlsx', [[...room, 1940]], header)
  await expect(page.getByTestId('kimp-row-2')).toContainText(
    'Harga per kWh belum ada. Isi dulu di Aturan sewa, listrik & air.',
  )
  await page.goBack()
  await openFromHome(page, 'settings-rent')
  await page.getByTestId('electricity-SUBMETER').click()
  await page.getByTestId('electricity-kwh').fill('1500')
  await page.getByRole('button', { name: 'Simpan' }).click()

  await openFromHome(page, 'settings-kos-import')
  await pickSheet(page, 'kos-lama.xlsx', [[...room, 1940]], header)
  await page.getByRole('button', { name: 'Simpan 1 baris' }).click()
  await expect(page.getByTestId('kimp-done')).toBeVisible()
  await page.goBack()
  await openFromHome(page, 'more-meters')
  await expect(page.getByText(/^Bulan lalu 1.940 kWh/)).toBeVisible()
  // The new value is below last month's 1.940, which a meter can't do by itself, so the app offers
  // to call the old one a typing error.
  for (const key of '1340') await page.getByTestId(`meter-key-${key}`).tap()
  await page.getByTestId('meter-save').click()
  await page.getByRole('button', { name: '1.940 salah ketik' }).click()
  await expect(page.getByText('Sudah diisi 1.340 kWh')).toBeVisible()
})
