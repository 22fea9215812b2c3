/*
 * Runs the app with a Bluetooth printer placed in the page and checks both the messages on the
 * screen and the paper that came out. Reading the paper also empties it, so each look sees just
 * what was printed since the one before.
 */
import { expect } from '@playwright/test'
import { fillPhone, houseWithBills } from './filled-phone'
import { paper, placePrinter } from './nearby-printer'
import { createStore, openFromHome, signIn } from './people'
import { test } from './thumb'

test('a printer is chosen and tried out, and prints the recap of a closed shift', async ({
  page,
}) => {
  // Must come before the first page is loaded, as the script runs whenever a document starts.
  await page.addInitScript(placePrinter)
  await createStore(page)
  await openFromHome(page, 'settings-printer')
  await page.getByTestId('printer-find').click()
  await expect(page.getByTestId('printer-current')).toContainText('RPP02N')
  await page.getByTestId('printer-test').click()
  await expect(page.getByText('Struk tes tercetak di RPP02N')).toBeVisible()
  expect((await paper(page)).lines).toContain('  [QR https://dravio.example]')

  await page.goBack()
  await openFromHome(page, 'more-cash')
  await page.getByTestId('shift-open').click()
  await page.getByTestId('shift-close').click()
  await page.getByTestId('shift-counted').fill('0')
  await page.getByTestId('shift-close-ok').click()
  await expect(page.getByText('Rekap shift tercetak di RPP02N')).toBeVisible()
  // The shift was opened and closed without a sale and 0 was counted, so 0 stands on the recap.
  expect((await paper(page)).lines).toContain('Dihitung                       0')
})

test('only the first receipt of a payment opens the cash drawer', async ({ page }) => {
  await page.addInitScript(placePrinter)
  await fillPhone(page, await houseWithBills())
  await signIn(page)
  await openFromHome(page, 'home-bills')
  await page.getByTestId('bills-issue-all').click()
  await page.getByTestId('bills-issue-ok').click()
  await expect(page.getByTestId('queue-progress')).toBeVisible()
  // Loads the page anew, which also places a new printer, so the printer is looked for after this.
  await signIn(page)
  await openFromHome(page, 'settings-printer')
  await page.getByTestId('printer-find').click()
  await expect(page.getByTestId('printer-current')).toContainText('RPP02N')
  await page.goBack()
  await openFromHome(page, 'home-receive')
  await page.getByText('102 · Budi Santoso').click()
  await page.getByTestId('pay-save').click()
  await page.getByTestId('pay-receipt').click()
  const printed = []
  for (let copies = 0; copies < 2; copies++) {
    await page.getByTestId(/^receipt-print-/).click()
    await expect(page.getByText('Kuitansi tercetak di RPP02N')).toBeVisible()
    // Waits until the message is gone, or the second round would take it for its own and read the
    // paper too early.
    await expect(page.getByText('Kuitansi tercetak di RPP02N')).toBeHidden()
    printed.push(await paper(page))
  }
  // The drawer opens with the first copy and stays shut for the second, while the printed lines
  // are the same on both.
  expect(printed.map(({ drawerOpened }) => drawerOpened)).toEqual([1, 0])
  expect(printed[1]?.lines).toEqual(printed[0]?.lines)
})
