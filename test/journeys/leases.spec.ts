/*
 * Takes the sample house and enters a lease for a free room, mostly by typing blindly to see that
 * focus moves on.
 */
import { expect } from '@playwright/test'
import { openFromHome } from './people'
import { test } from './thumb'

test('a new tenant moves in within a few taps', async ({ page }) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'home-new-lease')
  await page.getByTestId('lease-room').click()
  await page.getByText('Kamar 004').click()
  await expect(page.getByTestId('lease-monthly')).toHaveValue('1.200.000')
  await page.getByTestId('lease-name').click()
  await page.keyboard.type('Rina Amelia')
  await page.keyboard.press('Enter')
  // Goes to whatever has the focus, so Enter must have moved it on from the name.
  await page.keyboard.type('0812-3456-7890')
  await page.getByTestId('lease-deposit-all').click()
  await expect(page.getByTestId('lease-deposit-paid')).toHaveValue('1.200.000')
  // A double click must still make one lease: the name is looked up on the board later, and two
  // matches would fail there.
  await page.getByTestId('lease-save').dblclick()
  await expect(page).toHaveURL(/\/kontrak\/[-\w]{36}\?baru=1$/)
  await expect(page.getByTestId('lease-welcome')).toBeVisible()

  // The way back doesn't lead into the form again.
  await page.goBack()
  await openFromHome(page, 'home-board')
  await expect(page.getByText('Rina Amelia')).toBeVisible()
})
