/*
 * Two journeys start from the same filled house. In the first, one page goes from issuing bills
 * through the chat queue to payments and a receipt, so each step builds on the credit and bills
 * left by the one before. The second uses a browser profile in a folder of its own, ends that
 * browser while a payment can still be undone, and opens the folder again to see what was kept.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, expect } from '@playwright/test'
import { fillPhone, houseWithBills } from './filled-phone'
import { openFromHome, signIn } from './people'
import { test } from './thumb'

test('bills are issued and sent, one is paid, and its receipt goes to the tenant', async ({
  page,
  context,
}) => {
  // The route sits on the context because a chat opens in a page of its own, whose first request a
  // route on this page would not catch.
  await context.route('https://wa.me/**', (route) => route.fulfill({ body: 'Chat' }))
  // Waiting starts before the tap, otherwise a chat that opens at once would be missed. The
  // message comes back decoded from the address, or as null when it has none.
  const chatOpenedBy = async (testId: string | RegExp) => {
    const opened = context.waitForEvent('page')
    await page.getByTestId(testId).click()
    const chat = await opened
    const text = new URL(chat.url()).searchParams.get('text')
    await chat.close()
    return text
  }
  await fillPhone(page, await houseWithBills())
  await signIn(page)

  await openFromHome(page, 'home-bills')
  await page.getByTestId('bills-issue-all').click()
  await page.getByTestId('bills-issue-ok').click()
  await expect(page.getByTestId('queue-progress')).toHaveText('0 dari 3 sudah dikirim')
  expect(await chatOpenedBy('queue-next')).toContain('Halo Rina Amelia, tagihan kamar 101')
  await expect(page.getByTestId('queue-progress')).toHaveText('1 dari 3 sudah dikirim')
  // A chat that doesn't open sends nothing.
  await page.evaluate(() => {
    // This lasts only until the document is loaded anew; the receipt further down needs the real
    // function again.
    window.open = () => null
  })
  await page.getByTestId('queue-next').click()
  await expect(page.getByText('WhatsApp tidak bisa dibuka')).toBeVisible()
  await expect(page.getByTestId('queue-progress')).toHaveText('1 dari 3 sudah dikirim')

  await signIn(page)
  await openFromHome(page, 'home-receive')
  await page.getByText('102 · Budi Santoso').click()
  // The bill is Rp1.000.000, so Rp200.000 is left over as credit, and the next rent is later
  // offered at 1.000.000 - 200.000 = 800.000.
  await page.getByTestId('pay-amount').fill('1200000')
  await page.getByTestId('pay-save').click()
  await page.getByTestId('pay-undo').click()
  await expect(page.getByText('Dibatalkan, belum ada yang disimpan')).toBeVisible()
  await expect(page.getByTestId('pay-amount')).toHaveValue('1.200.000')
  await page.getByTestId('pay-save').click()
  await page.getByTestId('pay-receipt').click()
  await expect(page.getByText('Kelebihan Rp200.000 jadi saldo penghuni.')).toBeVisible()
  expect(await chatOpenedBy(/^receipt-wa-/)).toMatch(/KUITANSI KWT.*Diterima dari Budi Santoso/s)
  await page.getByTestId('pay-close').click()
  await expect(page.getByTestId('pay-rooms')).toBeVisible()
  // He may bring his next rent, with what he has left.
  await page.getByText('102 · Budi Santoso').click()
  await expect(page.getByTestId('pay-early')).toContainText('Saldo sekarang Rp200.000')
  await expect(page.getByTestId('pay-amount')).toHaveValue('800.000')
  await page.getByTestId('pay-other').click()

  // Gone before the payment was even noted.
  await page.getByText('101 · Rina Amelia').click()
  const save = page.getByTestId('pay-save')
  // Both calls run in one go inside the page, so it is left before the app can react to the tap.
  // Two separate steps would give it time to finish.
  await save.evaluate((button: HTMLElement) => {
    button.click()
    history.back()
  })
  await expect(page.getByText('Pembayaran Rp1.000.000 tersimpan')).toBeVisible()
})

test('a payment that could still be undone is stored after the browser was killed', async ({
  baseURL,
  launchOptions,
}) => {
  const folder = await mkdtemp(join(tmpdir(), 'phone-'))
  const openPhone = async () => {
    const context = await chromium.launchPersistentContext(folder, { ...launchOptions, baseURL })
    return { context, page: context.pages()[0]! }
  }
  const first = await openPhone()
  await fillPhone(first.page, await houseWithBills())
  await signIn(first.page)
  await openFromHome(first.page, 'home-bills')
  await first.page.getByTestId('bills-issue-all').click()
  await first.page.getByTestId('bills-issue-ok').click()
  await expect(first.page.getByTestId('queue-progress')).toBeVisible()
  await signIn(first.page)
  await openFromHome(first.page, 'home-receive')
  await first.page.getByText('102 · Budi Santoso').click()
  await first.page.getByTestId('pay-save').click()
  await expect(first.page.getByTestId('pay-undo-bar')).toBeVisible()
  const browser = await first.context.browser()!.newBrowserCDPSession()
  // The wait has to begin before the crash, or the close could pass unnoticed.
  const killed = first.context.waitForEvent('close')
  browser.send('Browser.crash').catch(() => {}) // nobody is left to answer
  await killed

  const { context, page } = await openPhone()
  await signIn(page)
  await openFromHome(page, 'home-bills')
  // The payment was never confirmed beyond its undo bar, so a paid bill here means it had reached
  // the folder before the end.
  await expect(page.getByTestId(/^bill-102-/).getByText('Lunas')).toBeVisible()
  await context.close()
  await rm(folder, { recursive: true })
})
