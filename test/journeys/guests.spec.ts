/*
 * Two guests are added to the same lease of the sample house, one paid for at once and one left
 * for the bill. The second count relies on the first guest having been stored just once.
 */
import { expect } from '@playwright/test'
import { openFromHome } from './people'
import { test } from './thumb'

test('one guest pays cash and gets a receipt, another one goes on the next bill', async ({
  page,
}) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'home-board')
  await page.getByText('Maya').click()
  await page.getByTestId('room-lease').click()
  await page.getByTestId('lease-guest-add').click()
  await page.getByTestId('guest-name').fill('Dewi Lestari')
  // Reading and moving the date in UTC keeps the time zone of the machine from shifting the day:
  // 2026-03-31 becomes 2026-04-01. The form proposes one night, so this makes two.
  const lastDay = new Date(`${await page.getByTestId('guest-to').inputValue()}T00:00:00Z`)
  lastDay.setUTCDate(lastDay.getUTCDate() + 1)
  await page.getByTestId('guest-to').fill(lastDay.toISOString().slice(0, 10))
  await expect(page.getByTestId('guest-quote')).toHaveText('Biaya2 malamRp100.000')
  await page.getByTestId('guest-pay-LANGSUNG').click()
  await page.getByTestId('guest-save').dblclick()
  await expect(page.getByText('Bayar tamu Rp100.000')).toBeVisible()
  await page.getByTestId('guest-pay-CASH').dblclick()
  await expect(page.getByTestId('guest-receipt')).toContainText('Diterima dari Maya Anggraini')
  await page.getByTestId('guest-receipt-done').click()
  const guests = page.getByTestId(/^lease-guest-T/)
  // A single text is expected of a single element, so a second guest from the double tap would
  // fail here.
  await expect(guests).toHaveText(/^Dewi Lestari.*2 malam · Rp100\.000 · dibayar langsung/)

  await page.getByTestId('lease-guest-add').click()
  await page.getByTestId('guest-name').fill('Agus Salim')
  await page.getByTestId('guest-save').click()
  await expect(guests).toHaveCount(2)
  await expect(guests.filter({ hasText: 'Agus' })).toContainText('masuk tagihan berikutnya')
})
