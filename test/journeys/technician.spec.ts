/*
 * Hands one repair from the owner to a member of staff on a single phone. The owner gives him the
 * technician's job, reports the fault, assigns it and notes its cost, then locks the app. The
 * technician signs in on the same phone, finds the ticket on his home page and finishes it.
 */
import { expect } from '@playwright/test'
import { fillPhone, houseWithGuard } from './filled-phone'
import { openFromHome, signIn, typePin } from './people'
import { test } from './thumb'

test('a technician is handed a repair, and finds it first thing', async ({ page }) => {
  await fillPhone(page, await houseWithGuard())
  await signIn(page)
  await openFromHome(page, 'more-staff-jobs')
  await page.getByRole('button', { name: 'Teknisi' }).click()
  await expect(page.getByText('Gangguan yang ditugaskan')).toBeVisible()
  await openFromHome(page, 'home-tickets')
  await page.getByTestId('ticket-new').click()
  await page.getByTestId('ticket-area-DAPUR').click()
  await page.getByTestId('ticket-save').click()
  await page.getByText('G-0001').click()
  await page.getByTestId('ticket-assign').click()
  await page.getByRole('button', { name: 'Budi' }).click()
  await expect(page.getByTestId('ticket-assign')).toContainText('Budi')
  await page.getByTestId('ticket-cost').click()
  // Typed as bare digits, and shown below as Rp75.000.
  await page.getByTestId('cost-amount').fill('75000')
  await page.getByTestId('cost-ok').click()
  await expect(page.getByTestId('ticket-cost')).toContainText('Rp75.000 · biaya gedung')
  // Locking brings back the list of names, where the other person can sign in.
  await openFromHome(page, 'home-lock')

  await page.getByTestId('login-budi').click()
  // The same PIN as the owner's, because the house was set up with a copy of its hash.
  await typePin(page, '1234')
  await expect(page.getByText('Halo, Budi · Teknisi')).toBeVisible()
  // A list checks number and order too, so a third entry would fail here.
  await expect(page.getByTestId('home-nav').getByRole('link')).toHaveText(['Beranda', 'Lainnya'])
  await page.getByText('G-0001 · Lampu & listrik').click()
  await page.getByTestId('ticket-move-SELESAI').click()
  await page.getByTestId('note-ok').click()
  await expect(page.getByTestId('ticket-summary')).toContainText('Selesai')
})
