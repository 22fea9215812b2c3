import { expect, type Page } from '@playwright/test'

/** From the welcome page to the home of a new store. */
export async function createStore(page: Page) {
  await page.goto('/')
  await page.getByRole('link', { name: 'Buat toko baru' }).click()
  await page.getByLabel('Nama kos').fill('Kos Melati')
  await page.getByLabel('Nama pemilik').fill('Sari Dewi')
  await page.getByLabel('Username').fill('sari')
  await page.getByLabel('PIN (4–8 angka)').fill('1234')
  await page.getByLabel('Ulangi PIN').fill('1234')
  await page.getByTestId('terms-accept-box').check()
  await page.getByTestId('create-store').click()
  await expect(page.getByText('Halo, Sari Dewi')).toBeVisible()
}

export async function typePin(page: Page, pin: string) {
  for (const digit of pin) await page.getByRole('button', { name: digit, exact: true }).click()
  await page.getByRole('button', { name: 'OK' }).click()
}

/** The owner of a store that is there already. */
export async function signIn(page: Page) {
  await page.goto('/')
  await page.getByTestId('login-sari').click()
  await typePin(page, '1234')
}

const homeParts = ['/', '/beranda/kamar', '/beranda/tagihan', '/beranda/lainnya']

/** Goes back to the home and opens what it offers there, behind "Lainnya", in its menu or in the settings. */
export async function openFromHome(page: Page, key: string) {
  const isSetting = key.startsWith('settings-')
  const path = () => new URL(page.url()).pathname
  // A page that saves may go back by itself afterwards.
  await expect(page.getByRole('button', { name: 'Menyimpan…' })).toHaveCount(0)
  while (!homeParts.includes(path()) && !(isSetting && path() === '/pengaturan')) {
    await page.goBack()
  }
  if (isSetting && path() !== '/pengaturan') {
    await page.getByTestId('home-menu').click()
    await page.getByTestId('home-menu-settings').click()
  } else if (key === 'home-pin' || key === 'home-lock') await page.getByTestId('home-menu').click()
  else if (!isSetting) {
    await page.getByTestId(key.startsWith('more-') ? 'nav-more' : 'nav-home').click()
  }
  const entry = page.getByTestId(key)
  await expect(entry).toBeVisible()
  const from = path()
  await entry.click()
  // The next step would take this page for the one that opens.
  if (key !== 'home-pin' && key !== 'home-lock') await expect.poll(path).not.toBe(from)
}
