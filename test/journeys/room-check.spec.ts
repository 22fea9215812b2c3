/*
 * Takes the check of a room at move-in from its first row to the tenant's signature, with a photo,
 * an interruption and a refused finish on the way. What was entered before leaving must be there
 * when the check is resumed, and the lease has to show the tenant's consent at the end.
 */
import { expect } from '@playwright/test'
import { openFromHome } from './people'
import { test } from './thumb'

test('a room is checked with its tenant, broken off, finished and signed', async ({ page }) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'home-board')
  await page.getByTestId('room-101').click()
  await page.getByTestId('room-lease').click()
  await page.getByTestId('lease-check-in').click()
  await page.getByTestId('cond-dinding-RUSAK_RINGAN').click()
  const camera = page.waitForEvent('filechooser')
  await page.getByTestId('insp-photo-dinding').click()
  // A screenshot of the page is a real JPEG, so no picture file has to be kept for the test.
  const buffer = await page.screenshot({ type: 'jpeg' })
  await (await camera).setFiles({ name: 'dinding.jpg', mimeType: 'image/jpeg', buffer })
  await expect(page.getByAltText('Dinding, foto 1')).toBeVisible()

  // Something else comes up in the middle of it.
  await page.goBack()
  await page.getByText('Lanjutkan cek masuk').click()
  // Only the row "dinding" has been judged. Its photo doesn't count as another one.
  await expect(page.getByText('Isi 1 dari 14 baris')).toBeVisible()
  // Refused because of the meter alone. With its reading entered the same button ends the check at
  // 2 of 14 rows, so empty rows don't hold it up.
  await page.getByTestId('insp-finish').click()
  await expect(page.getByText('Isi angka meteran listrik (kwh) dulu')).toBeVisible()
  await page.getByTestId('insp-meter-meter_listrik').click()
  // Indonesian notation: the point groups thousands and the comma starts the decimals, so this is
  // 1250.5.
  await page.getByTestId('insp-ask').fill('1.250,5')
  await page.getByTestId('insp-ask-ok').click()
  await expect(page.getByTestId('insp-row-meter_listrik')).toContainText('1.250,5')
  await page.getByTestId('insp-finish').click()
  await expect(page.getByText('Cek selesai')).toBeVisible()
  await page.getByTestId('insp-sign').click()
  await expect(page.getByTestId('sign-name')).toHaveValue('Fajar Nugroho')
  const pad = (await page.getByTestId('signature-area').boundingBox())!
  await page.mouse.move(pad.x + 40, pad.y + 40)
  await page.mouse.down()
  // The steps give the pad several moves between the two corners, a drawn line and not one jump.
  await page.mouse.move(pad.x + 200, pad.y + 100, { steps: 5 })
  await page.mouse.up()
  await page.getByTestId('sign-ok').click()
  await expect(page.getByText('Disetujui penghuni')).toBeVisible()
  await expect(page.getByTestId('insp-photo-dinding')).toBeHidden()
  await page.goBack()
  await expect(page.getByTestId('lease-check-in')).toContainText('disetujui penghuni')
})
