/*
 * A new house gets a shift with cash in the drawer, then a gas facility that is checked and
 * restocked. The shift has to be opened first, since the last step reads from its drawer what the
 * gas has cost.
 */
import { expect } from '@playwright/test'
import { createStore, openFromHome } from './people'
import { test } from './thumb'

test('the gas of a new house is checked with a photo and bought from the drawer', async ({
  page,
}) => {
  await createStore(page)
  await openFromHome(page, 'home-shift')
  await page.getByTestId('shift-opening').fill('500000')
  await page.getByTestId('shift-open').click()
  await expect(page.getByTestId('shift-drawer')).toContainText('Rp500.000')

  await openFromHome(page, 'home-facilities')
  await expect(page.getByText('Belum ada fasilitas.')).toBeVisible()
  await page.getByTestId('facility-add').click()
  await page.getByTestId('ftpl-GAS').click()
  await page.getByTestId('ftpl-ok').click()
  await expect(page.getByText('Normal · cadangan 2')).toBeVisible()

  // The locator is looked up afresh at each use, so after the check it can show that the task has
  // left the list.
  const due = page.getByText('Cek gas & bersih dapur')
  await due.click()
  const picker = page.waitForEvent('filechooser')
  await page.getByTestId('fcheck-photo').click()
  // A screenshot of the page serves as a real JPEG, so no picture has to be kept with the tests.
  const buffer = await page.screenshot({ type: 'jpeg' })
  await (await picker).setFiles({ name: 'dapur.jpg', mimeType: 'image/jpeg', buffer })
  await page.getByTestId('fcheck-note').fill('Selang masih bagus')
  await page.getByTestId('fcheck-ok').click()
  await expect(page.getByText('Cek tersimpan')).toBeVisible()
  await expect(due).toBeHidden()

  await page.getByText('Gas LPG dapur bersama').click()
  await expect(page.getByTestId('facility-history')).toContainText('Selang masih bagus · berfoto')
  await page.getByTestId('fevent-buy').click()
  await page.getByTestId('fbuy-plus').click()
  await expect(page.getByTestId('fbuy-qty')).toHaveText('2')
  // The price is for the whole purchase: two cylinders raise the spares from 2 to 4, and the
  // drawer falls from 500.000 to 500.000 - 44.000 = 456.000.
  await page.getByTestId('fbuy-price').fill('44000')
  await page.getByTestId('fbuy-ok').click()
  await expect(page.getByTestId('facility-status')).toContainText('Terpasang 1 · cadangan 4')
  await openFromHome(page, 'home-shift')
  await expect(page.getByTestId('shift-drawer')).toContainText('Rp456.000')
})
