import { expect, type Page } from '@playwright/test'
import { fillPhone, guardPostPhone } from './filled-phone'
import { openFromHome, typePin } from './people'
import { test } from './thumb'

/** Its name tells where the tenant is. */
const tile = (page: Page, name: string) => page.getByRole('button', { name: `${name}, di ` })

async function signIn(page: Page, username: string) {
  await page.getByTestId(`login-${username}`).click()
  await typePin(page, '1234')
  await expect(page.getByTestId('gate-post')).toBeVisible()
}

/** Within a moment, as no test types from outside on a busy machine. */
const scanByHand = (page: Page, code: string) =>
  page.evaluate(
    (keys) => {
      for (const key of keys) {
        document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
      }
    },
    [...code, 'Enter'],
  )

test("a guard's evening: who leaves and comes home, a visitor, a sticker and the next guard", async ({
  page,
}) => {
  await fillPhone(page, await guardPostPhone())
  await page.goto('/')
  await signIn(page, 'agus')
  await page.getByTestId('gate-accept').click()
  await expect(page.getByTestId('gate-accept-card')).toBeHidden()

  // One after the other: that somebody is out late would move the next one, so it waits.
  await tile(page, 'Budi').click()
  await expect(tile(page, 'Budi')).toContainText(/keluar \d/)
  await expect(page.getByTestId('gate-closing')).toBeHidden()
  await tile(page, 'Rina').click()
  await expect(page.getByTestId('gate-toast-text')).toHaveText(/^Rina keluar/)
  await page.getByTestId('gate-toast-vehicle').click()
  await expect(page.getByTestId('gate-toast-text')).toContainText('D 4821 KQ')
  await expect(page.getByTestId('gate-filter-DI_LUAR')).toContainText('2')

  // The wrong one, by the button; and by a second tap.
  await tile(page, 'Maya').click()
  await expect(page.getByTestId('gate-toast-text')).toHaveText(/^Maya keluar/)
  await page.getByTestId('gate-undo').click()
  await expect(tile(page, 'Maya')).toContainText('belum ada catatan')
  await tile(page, 'Maya').click()
  await expect(tile(page, 'Maya')).toContainText(/keluar \d/)
  await tile(page, 'Maya').click()
  await expect(page.getByTestId('gate-toast-text')).toHaveText('Maya: dibatalkan')
  await expect(tile(page, 'Maya')).toContainText('belum ada catatan')

  await page.getByTestId('gate-search').click()
  await page.getByTestId('gate-search-typed').fill('102')
  await expect(tile(page, 'Rina')).toBeHidden()
  // Sooner, a second tap would take the first one back.
  await page.waitForTimeout(5000)
  await tile(page, 'Budi').click()
  await expect(tile(page, 'Budi')).toContainText('masuk')
  await page.getByTestId('gate-search-close').click()

  await page.getByTestId('gate-guests').click()
  await page.getByTestId('guest-in-open').click()
  await page.getByTestId('guest-room-102').click()
  await page.getByTestId('guest-in-save').click()
  await expect(page.getByText('Kamar 102 · 1 orang')).toBeVisible()
  // A motorbike comes while the guard is on another page.
  await scanByHand(page, 'DK1.aB3_-xYzQw9LmNoP')
  await expect(page.getByTestId('gate-sticker-plate')).toContainText('B 3157 TZE')
  await page.getByTestId('gate-sticker-KELUAR').click()
  await expect(page.getByTestId('gate-sticker-plate')).toBeHidden()
  await page.getByRole('button', { name: 'Kembali' }).click()
  await expect(page.getByTestId('gate-guests')).toHaveText('Tamu di dalam 1')
  await expect(page.getByTestId('gate-closing')).toBeVisible()
  await expect(tile(page, 'Maya')).toContainText('keluar')

  await page.getByTestId('gate-menu').click()
  await page.getByTestId('gate-menu-log').click()
  await expect(page.getByTestId('gate-log')).toContainText(
    'Maya · 201Keluar · B 3157 TZE · oleh Agus',
  )
  await page
    .getByRole('button', { name: /^Koreksi .* Budi/ })
    .first()
    .click()
  await page.getByTestId('gate-log-turn').click()
  await expect(page.getByTestId('gate-log')).toContainText('Keluar · arah diubah')
  await page.getByRole('button', { name: 'Kembali' }).click()
  await expect(tile(page, 'Budi')).toContainText('Di luar')

  await page.getByTestId('gate-menu').click()
  await page.getByTestId('gate-menu-guard').click()
  const handover = 'Jaga Agus: 3 keluar, 1 masuk, 0 tugas wali terbuka, 1 tamu belum pulang.'
  await expect(page.getByText(handover)).toBeVisible()
  await page.getByTestId('gate-change-lock').click()
  await signIn(page, 'joko')
  await expect(page.getByTestId('gate-accept-card')).toContainText(handover)
  // What is tapped above answers at once, also between two who pass.
  await tile(page, 'Budi').click()
  await page.getByTestId('gate-accept').click()
  await expect(page.getByTestId('gate-accept-card')).toBeHidden({ timeout: 4000 })
  await expect(page.getByTestId('gate-duty')).toHaveText('Jaga: Joko')

  // Whoever has looked at the home finds the post again at the next sign-in.
  await page.getByTestId('gate-menu').click()
  await page.getByTestId('gate-menu-home').click()
  await expect(page).toHaveURL('/')
  await openFromHome(page, 'home-lock')
  await signIn(page, 'joko')
})
