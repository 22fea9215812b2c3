/*
 * Follows the stickers of a filled house from the first PDF sheet to a replacement on the receipt
 * printer, and then to being switched off. The printer is chosen first, since the thermal print
 * later relies on it. One motorbike's row is read after each step to see which number it carries.
 */
import { expect, type Page } from '@playwright/test'
import { fillPhone, houseWithVehicles } from './filled-phone'
import { paper, placePrinter } from './nearby-printer'
import { openFromHome, signIn } from './people'
import { test } from './thumb'

/** Without its menu entry, which only a house with a guard post shows. */
const openStickers = (page: Page) =>
  page.evaluate(() => {
    history.pushState(null, '', '/stiker-kendaraan')
    // pushState changes the address without telling anybody, so the event is sent by hand for the
    // app to notice the new path.
    dispatchEvent(new PopStateEvent('popstate'))
  })

test('stickers are printed as a sheet and on the receipt printer, replaced and switched off', async ({
  page,
}) => {
  await page.addInitScript(placePrinter)
  await fillPhone(page, await houseWithVehicles())
  await signIn(page)
  await openFromHome(page, 'settings-printer')
  await page.getByTestId('printer-find').click()
  await expect(page.getByTestId('printer-current')).toBeVisible()

  await openStickers(page)
  const motorbike = page.getByTestId('sticker-D 4821 KQ')
  await expect(motorbike).toContainText('Rina · 101 · Belum punya stiker')
  // Starts waiting before the click, or a quick download could be missed.
  const sheet = page.waitForEvent('download')
  await page.getByText('Cetak 3 stiker yang belum ada (PDF)').click()
  expect((await sheet).suggestedFilename()).toBe('stiker-kendaraan.pdf')
  await expect(page.getByTestId('sticker-print-missing')).toHaveText(
    'Semua kendaraan sudah punya stiker',
  )
  await expect(motorbike).toContainText('Rina · 101 · KM-M-001')

  // The menu is opened anew for each choice.
  const choose = async (key: string) => {
    await page.getByTestId('sticker-menu-D 4821 KQ').click()
    await page.getByTestId(`sticker-${key}`).click()
  }
  await choose('replace')
  await page.getByTestId('sticker-lost').click()
  await expect(motorbike).toContainText('KM-M-001-2 · belum dicetak')
  await choose('thermal')
  await expect(page.getByText('Stiker dicetak')).toBeVisible()
  const { lines } = await paper(page)
  // The replacement is what gets printed: its number ends in -2, and the QR code holds DK1. and 16
  // more characters, whatever they are.
  expect(lines.map((line) => line.trim())).toEqual([
    'Kos Melati',
    'D 4821 KQ',
    expect.stringMatching(/^\[QR DK1\..{16}\]$/),
    'KM-M-001-2',
    '',
  ])
  await choose('revoke')
  await page.getByTestId('sticker-revoke-ok').click()
  await expect(motorbike).toContainText('Belum punya stiker')
})
