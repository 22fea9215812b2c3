import { expect, test } from '@playwright/test'
import { fillPhone, sampleHouseWithStaff } from './filled-phone'
import { lookUp, typePin } from './people'

test('a guard finds whose vehicle it is and notes a guest', async ({ page }) => {
  await fillPhone(page, await sampleHouseWithStaff())
  await page.goto('/')
  await page.getByTestId('login-agus').click()
  await typePin(page, '1234')
  await expect(page.getByText('Halo, Agus · Satpam')).toBeVisible()
  await expect(page.getByTestId('home-nav').getByRole('link')).toHaveText(['Beranda', 'Lainnya'])
  await lookUp(page)
})
