/*
 * A new store takes in a customer file three times: with a phone number that is too short,
 * corrected, and once more with a row it already has. The column choices made for the first file
 * are expected to be remembered for the second, so the order of the picks matters.
 */
import { expect, type Page } from '@playwright/test'
import { csvText } from '../../src/data_io/csv-writer'
import { createStore } from './people'
import { test } from './thumb'

async function pickFile(page: Page, rows: (string | number)[][]) {
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId('import-pick-customers').click()
  const buffer = Buffer.from(csvText(rows, ';'))
  await (await chooser).setFiles({ name: 'kontak.csv', mimeType: '', buffer })
}

test('an owner brings the customers of an old program in, with what they are owed', async ({
  page,
}) => {
  await createStore(page)
  // Within the app: a page that loads anew would ask for the PIN.
  await page.evaluate(() => {
    // Pushing a state alone tells nobody, so the event that a router listens to is sent by hand.
    history.pushState({ idx: 1, key: 'import' }, '', '/impor')
    dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
  })
  const header = ['Orang', 'Kontak', 'Titipan']
  const rina = ['Rina', '0812-3456-7801', 'Rp 1.250.000,-']
  await pickFile(page, [header, rina, ['Budi', '0813', '']])
  await expect(page.getByTestId('mapping-continue')).toBeDisabled()
  await page.getByTestId('mapping-pick-0').selectOption('nama')
  await page.getByTestId('mapping-pick-1').selectOption('telepon')
  await page.getByTestId('mapping-pick-2').selectOption('saldo_deposit')
  await page.getByTestId('mapping-continue').click()
  // The header counts as row 1 and Rina as row 2, which makes Budi row 3.
  await expect(page.getByTestId('import-row-3')).toContainText(
    'Baris 3: nomor HP tidak valid (terlalu pendek): 0813',
  )
  await expect(page.getByTestId('import-save')).toBeDisabled()
  await page.getByTestId('import-pages').getByRole('button', { name: 'Kembali' }).click()

  await pickFile(page, [header, rina, ['Budi', '081234567802', '']])
  await expect(page.getByText('Memakai pasangan kolom yang sama')).toBeVisible()
  await page.getByTestId('import-save').click()
  await page.getByTestId('import-confirm').click()
  await expect(page.getByTestId('import-result')).toContainText('2 data baru')
  // Budi's deposit is empty, so two customers bring only one opening balance.
  await expect(page.getByTestId('import-result')).toContainText('1 saldo awal dicatat')
  await page.getByTestId('import-done').click()
  await pickFile(page, [header, rina])
  await expect(page.getByTestId('import-blocked')).toContainText('Semua data sudah sama')
})
