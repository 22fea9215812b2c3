/*
 * Takes in a parcel on a small screen, from two letters of a name to the finished entry. Two
 * hindrances are staged on the way: a window made lower, as by a keyboard, and a picture that is
 * slow to read.
 */
import { expect } from '@playwright/test'
import { fillPhone, houseWithBills } from './filled-phone'
import { openFromHome, signIn } from './people'
import { test } from './thumb'

test('a parcel is taken in by two letters of the name and a photo while the courier waits', async ({
  page,
}) => {
  // A screenshot serves as the photo, so the app gets a real JPEG without a file kept for it.
  const buffer = await page.screenshot({ type: 'jpeg' })
  await fillPhone(page, await houseWithBills())
  await signIn(page)
  await openFromHome(page, 'home-packages')
  await expect(page.getByText('Tidak ada paket menunggu')).toBeVisible()
  await page.getByTestId('package-new').click()
  await page.getByTestId('package-kind-BARANG').click()
  // The phone's keyboard takes a good part of the screen.
  await page.getByTestId('package-name').click()
  await page.setViewportSize({ width: 360, height: 450 })
  await page.getByTestId('package-name').pressSequentially('ma')
  const found = page.getByText('Maya Anggraini')
  await expect(found).toBeInViewport()
  // In a window 450 high, the name must begin above 340 and not cling to the lower edge.
  expect((await found.boundingBox())!.y).toBeLessThan(340)
  await found.click()
  await page.setViewportSize({ width: 360, height: 740 })
  await expect(page.getByTestId('package-unit')).toContainText('201')

  await page.getByTestId('package-save').click()
  await expect(page.getByText('Foto paket & label wajib')).toBeVisible()
  // A large picture takes a moment to read; nobody has to wait for it.
  await page.evaluate(() => {
    // Keeps the browser's own function and calls it after half a second, so the picture still
    // arrives, only late.
    const read = window.createImageBitmap
    window.createImageBitmap = async (picture: ImageBitmapSource) => {
      await new Promise((resolve) => setTimeout(resolve, 500))
      return read(picture)
    }
  })
  const camera = page.waitForEvent('filechooser')
  await page.getByTestId('package-photo').click()
  await (await camera).setFiles({ name: 'paket.jpg', mimeType: 'image/jpeg', buffer })
  // Tapped at once, while the photo may still be being read; the entry must be saved all the same.
  await page.getByTestId('package-save').click()
  await expect(page.getByText('P-0001 tercatat.')).toBeVisible()
  await expect(page.getByTestId('package-list')).toContainText('Kamar 201 · Maya Anggraini')
})
