/*
 * Takes a cash shift from its opening amount through money put in and taken out to the count at
 * the end. The expected amount in the drawer runs through the whole test: each movement changes
 * it, the count is compared with it, and the shared recap has to carry the counted sum.
 */
import { readFile } from 'node:fs/promises'
import { expect } from '@playwright/test'
import { createStore, openFromHome } from './people'
import { test } from './thumb'

test('a shift is opened, its drawer filled, emptied and counted, and its recap shared', async ({
  page,
}) => {
  await createStore(page)
  await openFromHome(page, 'more-cash')
  await page.getByTestId('shift-opening').fill('200000')
  await page.getByTestId('shift-open').click()
  await expect(page.getByTestId('shift-drawer')).toContainText('Uang di laci seharusnyaRp200.000')

  for (const [type, amount, reason] of [
    ['in', '50000', 'uang kecil'],
    ['out', '35000', 'beli lampu'],
  ] as const) {
    await page.getByTestId(`shift-cash-${type}`).click()
    await page.getByTestId('cash-amount').fill(amount)
    await page.getByTestId('cash-reason').fill(reason)
    await page.getByTestId('cash-save').click()
    // The dialog must be gone before the next round taps a button on the page behind it.
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  // 200.000 + 50.000 - 35.000 = 215.000.
  await expect(page.getByTestId('shift-drawer')).toContainText('Uang di laci seharusnyaRp215.000')

  await page.getByTestId('shift-close').click()
  const close = page.getByTestId('shift-close-ok')
  await expect(close).toBeDisabled()
  const counted = page.getByTestId('shift-counted')
  // One zero short, as a slip of the thumb: 215.000 - 21.500 leaves 193.500 missing.
  await counted.fill('21500')
  await expect(page.getByTestId('shift-difference')).toHaveText('Selisih kurang Rp193.500')
  // The keyboard's own key must not close a shift by a wrong count.
  await counted.press('Enter')
  await counted.fill('215000')
  await expect(page.getByTestId('shift-difference')).toHaveText('Pas, tidak ada selisih')

  const shared = page.waitForEvent('download')
  // Two quick clicks must still end with one closed shift and a page that is ready to open the
  // next.
  await close.dblclick()
  const recap = await readFile(await (await shared).path(), 'utf8')
  // The `s` flag lets the dots run over line breaks, from the heading down to the counted sum.
  expect(recap).toMatch(/REKAP SHIFT.*Dihitung +215\.000/s)
  await expect(page.getByTestId('shift-open')).toBeVisible()
})
