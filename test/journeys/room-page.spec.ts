/*
 * Finds a free room on the sample house's timeline, sends its advert and goes back to where the
 * search stood. The week is carried in the address, which is why `mulai` is looked for there at
 * the end.
 */
import { expect } from '@playwright/test'
import { openFromHome } from './people'
import { test } from './thumb'

test('a free room is found on the timeline and its advert sent', async ({ page }) => {
  // Runs before the page's own scripts on every load, so the replacement is there whenever the app
  // looks for a share sheet.
  await page.addInitScript(() => {
    navigator.share = async (data) => {
      document.title = data?.text ?? ''
    }
  })
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'more-timeline')
  await page.getByTestId('kennel-next').click()
  await page.getByTestId('timeline-toggle').click()
  await page.getByRole('button', { name: 'Kosong' }).first().click()
  await expect(page.getByTestId('room-status')).toHaveText('Kosong')
  await page.getByTestId('room-card').click()
  await expect(page).toHaveTitle(/Kamar 004 Standar .* Kamar kosong, bisa langsung masuk\./)

  // The way back leads to the same week, in the same form.
  await page.goBack()
  await expect(page.getByTestId('timeline-toggle')).toHaveText('Papan')
  await expect(page).toHaveURL(/mulai=/)
})
