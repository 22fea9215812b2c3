/*
 * A guard signs in on a phone filled with a sample house and does three errands from the home
 * page: a plate, a guest and a parcel. None needs the result of another, but each starts where the
 * last one ended.
 */
import { expect } from '@playwright/test'
import { fillPhone, sampleHouseWithStaff } from './filled-phone'
import { typePin } from './people'
import { test } from './thumb'

test('a guard finds whose vehicle it is, notes a guest and looks for a parcel', async ({
  page,
}) => {
  await fillPhone(page, await sampleHouseWithStaff())
  await page.goto('/')
  await page.getByTestId('login-agus').click()
  await typePin(page, '1234')
  await expect(page.getByText('Halo, Agus · Satpam')).toBeVisible()
  await expect(page.getByTestId('home-nav').getByRole('link')).toHaveText(['Beranda', 'Lainnya'])

  // The size is kept so that the full screen can be given back after the plate search.
  const { width, height } = page.viewportSize()!
  await page.getByTestId('satpam-plate').click()
  // The keyboard takes its part of the screen.
  await page.setViewportSize({ width, height: height - 300 })
  // Three signs from the middle are enough, whatever the case or spaces: 57t is found in B 3157
  // TZE.
  await page.getByTestId('satpam-plate').pressSequentially('57t')
  const found = page.getByTestId('plate-B 3157 TZE')
  await expect(found).toContainText('Kamar 003 · Siti')
  // The whole result must fit above the keyboard, not just its edge.
  await expect(found).toBeInViewport({ ratio: 1 })
  await page.setViewportSize({ width, height })

  await page.getByTestId('satpam-guest').click()
  await page.getByRole('link', { name: 'Kamar 003' }).click()
  await page.getByTestId('guest-name').fill('Rina')
  await page.getByTestId('guest-save').click()
  await expect(page.getByText('Kamar 003: Rina')).toBeVisible()

  await expect(page.getByTestId('satpam-packages')).toContainText('Paket menunggu (3)')
  await page.getByText('P-0002 · Barang').click()
  await expect(page).toHaveURL(/\/paket\/.+/)
  await expect(page.getByText('Kamar 101 · Fajar')).toBeVisible()
})
