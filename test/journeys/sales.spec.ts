/*
 * Looks up an old sale, shares its receipt, takes part of it back, and then cancels a different
 * one. Each change is checked twice, on the sale itself and, for the refund, in the list as well.
 * The first sale was partly on credit, so its refund is split between debt and cash.
 */
import { readFile } from 'node:fs/promises'
import { expect } from '@playwright/test'
import { fillPhone, storeWithSales } from './filled-phone'
import { openFromHome, typePin } from './people'
import { test } from './thumb'

test('a sale is found again, given back in part, and another one cancelled', async ({ page }) => {
  await fillPhone(page, await storeWithSales())
  await page.goto('/')
  await page.getByTestId('login-sari').click()
  await typePin(page, '1234')
  await openFromHome(page, 'more-sales')

  await page.getByTestId('sales-search').fill('rina')
  // Looked up anew at each use: with the search filled it means one sale, and once the search is
  // emptied the whole list, hence `first()` further down.
  const found = page.getByTestId(/^sale-INV/)
  await expect(found).toHaveCount(1)
  await found.click()
  const shared = page.waitForEvent('download')
  await page.getByTestId('sale-share').click()
  expect(await readFile(await (await shared).path(), 'utf8')).toContain('*** SALINAN ***')

  await page.getByTestId('sale-refund').click()
  const save = page.getByTestId('refund-save')
  await expect(save).toBeDisabled()
  await page.getByTestId('refund-more').first().click()
  // A part of it was never paid.
  await expect(page.getByTestId('refund-amounts')).toContainText('Memotong piutangRp10.000')
  // Pressed without a reason, this must not save yet. The press after the reason does.
  await save.click()
  await page.getByTestId('refund-reason').fill('Tidak jadi')
  await save.click()
  // The goods taken back are worth Rp50.000: Rp10.000 comes off the debt and only the other
  // Rp40.000 is paid out in cash.
  await expect(page.getByTestId('refund-saved')).toContainText('Dikembalikan (Tunai)Rp40.000')
  await page.getByTestId('refund-done').click()
  await expect(page.getByTestId('sale-note')).toContainText('Sudah ada retur')

  await page.goBack()
  await expect(found).toContainText('diretur Rp50.000')
  await page.getByTestId('sales-search').fill('')
  await expect(page.getByTestId('sales-summary')).toContainText('transaksi')
  await found.first().click()
  await page.getByTestId('sale-void').click()
  // Comes without a reason, so the dialog must stay open and ask for one.
  await page.getByTestId('void-ok').click()
  await page.getByTestId('void-reason').fill('Salah input')
  await page.getByTestId('void-ok').click()
  await expect(page.getByTestId('sale-voided')).toContainText('Alasan: Salah input')
  await expect(page.getByTestId('sale-refund')).toBeHidden()
})
