import { expect } from '@playwright/test'
import { cloudOfOwner, newOwner } from '../cloud/owner'
import { reach } from './cloud-line'
import { fillPhone, houseWithBills } from './filled-phone'
import { openFromHome, signIn } from './people'
import { test } from './thumb'

// Without these the page could not read back what the app has copied.
test.use({ permissions: ['clipboard-read', 'clipboard-write'] })

test('a tenant gets a new link and the agreement; free rooms get a page', async ({
  page,
  context,
}) => {
  // Set on the context because the chat opens in a page of its own, which a route on this page
  // would not reach.
  await context.route('https://wa.me/**', (route) => route.fulfill({ body: 'Chat' }))
  const { cloud } = await cloudOfOwner()
  await reach(cloud, context)
  await fillPhone(page, await houseWithBills())
  await signIn(page)
  await page.getByTestId('home-sync').click()
  await page.getByTestId('owner-sign-in').click()
  await page.getByTestId('owner-login').fill('sari@kos.example')
  await page.getByTestId('owner-password').fill(newOwner.password)
  await page.getByTestId('owner-login-submit').click()
  await page.getByTestId('sync-enable').click()
  await page.getByTestId('sync-enable-ok').click()
  // Waits until nothing is left to send before the links are used.
  await expect(page.getByTestId('sync-pending')).toHaveText('0 perubahan')

  await openFromHome(page, 'home-board')
  await page.getByText('Rina Amelia').click()
  await page.getByText('Kontrak KS0001').first().click()
  const links = page.getByTestId('lease-links')
  await links.getByTestId('lease-link-copy').click()
  // A function, since the clipboard is read again after the link has changed.
  const copied = () => page.evaluate(() => navigator.clipboard.readText())
  const old = await copied()
  await expect(links).toContainText(old)
  await links.getByTestId('lease-link-rotate').click()
  await page.getByTestId('lease-link-rotate-yes').click()
  await expect(links).not.toContainText(old)
  // The clipboard still holds the old link, so the new one is copied before the chat text is
  // compared with it.
  await links.getByTestId('lease-link-copy').click()
  const chat = context.waitForEvent('page')
  await links.getByTestId('lease-link-wa').click()
  expect(new URL((await chat).url()).searchParams.get('text')).toContain(await copied())
  await (await chat).close()
  await links.getByTestId('lease-link-agreement').click()
  await expect(page.getByText('Perjanjian sudah ada di tautan penghuni')).toBeVisible()
  // Looks into the cloud itself, as the message on the screen alone does not prove that the
  // agreement arrived.
  expect(cloud.linkPages.agreements.size).toBe(1)

  await openFromHome(page, 'more-vacancy')
  // The capitals and both spaces are there on purpose: the address must become kos-melati, without
  // a dash at the end.
  await page.getByTestId('vacancy-slug').fill('Kos Melati ')
  await page.getByTestId('vacancy-slug-save').click()
  await expect(page.getByTestId('vacancy-url')).toContainText('https://kos.example/k/kos-melati')
  await expect(page.getByTestId('vacancy-slug')).toHaveValue('kos-melati')
  await page.getByTestId('vacancy-hidden').click()
  await page.getByTestId('vacancy-room-101').click()
  await expect(page.getByTestId('vacancy-hidden')).toContainText('1 kamar')
  // This click switches the page off, and the preview has to say so.
  await page.getByTestId('vacancy-enabled').click()
  await expect(page.getByTestId('vacancy-preview')).toHaveText('Halaman sedang dimatikan.')
})
