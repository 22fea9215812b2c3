/*
 * Starts the app from an address that carries a push message and checks that the page it asks for
 * survives the sign-in. Going back from there must lead to the home, though the home wasn't
 * visited before.
 */
import { expect } from '@playwright/test'
import { fillPhone, sampleHouseWithStaff } from './filled-phone'
import { typePin } from './people'
import { test } from './thumb'

test('a tapped notification starts the app and opens its page after the sign-in', async ({
  page,
}) => {
  await fillPhone(page, await sampleHouseWithStaff())
  const message = JSON.stringify({ type: 'kos_ticket_due' })
  await page.goto(`/?push=${encodeURIComponent(message)}`)
  await page.getByTestId('login-sari').click()
  await typePin(page, '1234')
  await expect(page).toHaveURL(/\/gangguan\?pilih=LATE$/)
  await expect(page.getByRole('heading', { name: 'Gangguan' })).toBeVisible()
  await page.goBack()
  await expect(page).toHaveURL(/\/$/)
  await expect(page.getByTestId('home-store')).toBeVisible()
})
