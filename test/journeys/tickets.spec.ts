/*
 * These lines drive one fault ticket through the app's screens, from a guard's report to its
 * closing. The test fills a phone with a prepared house, signs in as a guard, and then moves the
 * ticket forward step by step. Each step relies on the state the one before it left, so their
 * order can't change. `addPhoto` serves both the report and the proof of repair.
 */
import { expect, type Page } from '@playwright/test'
import { fillPhone, houseWithGuard } from './filled-phone'
import { openFromHome, typePin } from './people'
import { test } from './thumb'

async function addPhoto(page: Page, testId: string) {
  // The wait for the file chooser starts before the click and is awaited only afterwards. Awaiting
  // it first would block the click that opens the chooser, and starting it later could miss the
  // event.
  const camera = page.waitForEvent('filechooser')
  await page.getByTestId(testId).click()
  // A screenshot of the page itself stands in for the photo, so the test needs no image file on
  // disk.
  const buffer = await page.screenshot({ type: 'jpeg' })
  await (await camera).setFiles({ name: 'foto.jpg', mimeType: 'image/jpeg', buffer })
  // "1 foto", "Foto sesudah: 1 dari 3"
  await expect(page.getByTestId(testId)).toContainText('1')
}

test('a guard reports a fault, and it is late until somebody mends it', async ({ page }) => {
  await fillPhone(page, await houseWithGuard())
  await page.goto('/')
  await page.getByTestId('login-budi').click()
  await typePin(page, '1234')
  await openFromHome(page, 'home-tickets')
  await page.getByTestId('ticket-new').click()
  // The first save is made with an empty form on purpose: it has to be refused with a message, and
  // the form must stay open for the steps below.
  await page.getByTestId('ticket-save').click()
  await expect(page.getByText('Pilih kamar dulu')).toBeVisible()
  await page.getByTestId('ticket-unit').pressSequentially('rin')
  await page.getByRole('option', { name: '104 · Rina' }).click()
  await page.getByTestId('ticket-cat-AC').click()
  await page.getByTestId('ticket-urgency-DARURAT').click()
  await addPhoto(page, 'ticket-photo')
  await page.getByTestId('ticket-save').click()
  await page.getByText('G-0001 · AC & kipas').click()
  await expect(page.getByTestId('ticket-late')).toHaveText('Lewat target respons darurat.')
  await expect(page.getByTestId('ticket-photos').getByAltText('Foto 1')).toBeVisible()

  // Starting the work is what ends the lateness, before the repair is done: the late notice must
  // vanish here, while the ticket is still open.
  await page.getByTestId('ticket-move-DIKERJAKAN').click()
  await page.getByTestId('note-ok').click()
  await expect(page.getByTestId('ticket-late')).toBeHidden()
  await page.getByTestId('ticket-move-SELESAI').click()
  await addPhoto(page, 'note-photo')
  // A thumb beside the dialog must not throw the photo away.
  await page.mouse.click(5, 5)
  await page.getByTestId('note-tenant').fill('AC sudah dingin lagi')
  await page.getByTestId('note-ok').click()
  await expect(page.getByText('1 foto laporan · 1 foto sesudah')).toBeVisible()
  await expect(page.getByTestId('ticket-history')).toContainText('AC sudah dingin lagi')
  await page.getByTestId('ticket-move-BERES').click()
  await page.getByTestId('note-ok').click()
  await expect(page.getByTestId('ticket-summary')).toContainText('Sudah beres')
  await page.goBack()
  await expect(page.getByText('Tidak ada gangguan terbuka')).toBeVisible()
})
