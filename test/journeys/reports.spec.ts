/*
 * Reads the sample house's month report, its deposits and its list of newcomers. Figures are
 * checked on the screen, the two report files by their names and, for the PDF, its first bytes.
 * `savedAs` catches a file as the browser saves it, and `monthsOf` makes the months in two file
 * names comparable.
 */
import { readFile } from 'node:fs/promises'
import { expect, type Page } from '@playwright/test'
import { openFromHome } from './people'
import { test } from './thumb'

test('an owner reads how the month went, whose deposits lie there, and reports newcomers', async ({
  page,
}) => {
  await page.goto('/')
  await page.getByRole('button', { name: 'Coba dulu dengan Kos Contoh' }).click()
  await openFromHome(page, 'more-reports')
  const costs = page.getByTestId('report-figure-expenses')
  await expect(costs).toContainText('Rp445.000')
  await expect(page.getByTestId('report-Deposit yang Anda pegang')).toContainText('Rp2.000.000')
  const name = (await savedAs(page, 'report-xlsx')).name
  expect(name).toMatch(/^laporan-kos-\d{4}-\d\d\.xlsx$/)
  // Three quick taps lead three months back.
  for (let tap = 0; tap < 3; tap++) await page.getByTestId('report-prev').click()
  await expect(costs).toContainText('Rp0')
  const pdf = await savedAs(page, 'report-pdf')
  // Shows that none of the three taps was lost and that the PDF is of the month on the screen, not
  // of the current one.
  expect(monthsOf(name) - monthsOf(pdf.name)).toBe(3)
  expect(pdf.content.subarray(0, 5).toString()).toBe('%PDF-')

  await openFromHome(page, 'more-deposits')
  await expect(page.getByTestId('deposits-total')).toContainText('Rp2.000.000')
  await page.getByTestId('deposit-001').click()
  await expect(page).toHaveURL(/\/kontrak\//)
  await expect(page.getByText('Wulan Safitri').first()).toBeVisible()

  await openFromHome(page, 'home-rt')
  await page.getByRole('button', { name: 'Tandai 2 sudah dilaporkan' }).click()
  await expect(page.getByText('Ditandai sudah dilaporkan')).toBeVisible()
  await expect(page.getByTestId('rt-mark')).toBeHidden()
  await page.goBack()
  // The grid is awaited first, since `toBeHidden` would also pass on a home that is not drawn yet.
  await expect(page.getByTestId('home-grid')).toBeVisible()
  await expect(page.getByTestId('home-rt')).toBeHidden()
})

/**
 * Counts months through the years, so a difference holds across New Year: 2027-02 gives 24326 and
 * 2026-11 gives 24323, which is 3 apart. The first two groups of digits in the name must be year
 * and month.
 */
const monthsOf = (name: string) => {
  const [year, month] = name.match(/\d+/g)!.map(Number) as [number, number]
  return year * 12 + month
}

/** Where there is no share sheet the file is saved. */
async function savedAs(page: Page, button: string) {
  // The wait begins before the click and is awaited after it, or a quick download would be missed.
  const download = page.waitForEvent('download')
  await page.getByTestId(button).click()
  const file = await download
  return { name: file.suggestedFilename(), content: await readFile(await file.path()) }
}
