/*
 * Lets two browser contexts act as two phones of one store, with a cloud held by the test between
 * them. The first phone turns syncing on and sends a sale with its proof of payment. The second
 * joins, sees the picture, cancels the sale while the cloud can't be reached, and sends that
 * later. The order matters: one phone must have sent its changes, seen as 0 waiting, before the
 * other one looks for them.
 */
import { expect, type Page } from '@playwright/test'
import { cloudOfOwner } from '../cloud/owner'
import { reach } from './cloud-line'
import { fillPhone, storeWithSale } from './filled-phone'
import { openFromHome, signIn, typePin } from './people'
import { test } from './thumb'

/**
 * Expects the owner's login form to be open. Both phones use the same account, which is what
 * brings them to the same store.
 */
async function signInOwner(page: Page) {
  await page.getByTestId('owner-login').fill('sari@kos.example')
  await page.getByTestId('owner-password').fill('melati-8-kamar')
  await page.getByTestId('owner-login-submit').click()
}

const newestSale = (page: Page) => page.getByTestId(/^sale-INV/).first()

async function addProof(page: Page) {
  await openFromHome(page, 'more-sales')
  await newestSale(page).click()
  await page.getByTestId(/^proof-add/).click()
  const gallery = page.waitForEvent('filechooser')
  await page.getByTestId('proof-gallery').click()
  const picture = { name: 'bukti.png', mimeType: 'image/png', buffer: await page.screenshot() }
  await (await gallery).setFiles(picture)
  // The picture has to reach the cloud before this text appears, so it gets a minute and not the
  // usual wait.
  await expect(page.getByText('Tersimpan juga di server')).toBeVisible({ timeout: 60_000 })
}

test('a second phone joins the store, works without a network and tells the first one later', async ({
  page: first,
  browser,
  baseURL,
}) => {
  const { cloud } = await cloudOfOwner()
  await reach(cloud, first.context())
  await fillPhone(first, await storeWithSale())
  await signIn(first)
  await first.getByTestId('home-sync').click()
  await first.getByTestId('owner-sign-in').click()
  await signInOwner(first)
  await first.getByTestId('sync-enable').click()
  await first.getByTestId('sync-enable-ok').click()
  await expect(first.getByTestId('sync-pending')).toHaveText('0 perubahan')
  await addProof(first)
  // Others hear with the next run that the picture can be had.
  await openFromHome(first, 'home-sync')
  await first.getByTestId('sync-now').click()
  await expect(first.getByTestId('sync-pending')).toHaveText('0 perubahan')

  // A context of its own shares no storage with the first one, so the app starts there as on a new
  // phone. It needs its own `reach` before its page loads anything.
  const phone = await browser.newContext({ ...test.info().project.use, baseURL: baseURL! })
  await reach(cloud, phone)
  const second = await phone.newPage()
  await second.goto('/')
  await second.getByTestId('welcome-join').click()
  await second.getByTestId('join-owner').click()
  await signInOwner(second)
  // Refused, because the first phone already has this code. The next one is typed small, too, and
  // turns up as H2 in the list of devices.
  await second.getByTestId('device-code').fill('h1')
  await second.getByTestId('join-submit').click()
  await expect(second.locator('form')).toContainText('sudah dipakai perangkat lain')
  await second.getByTestId('device-code').fill('h2')
  await second.getByTestId('join-submit').click()
  await second.getByTestId('login-sari').click()
  await typePin(second, '1234')

  await openFromHome(second, 'more-sales')
  await newestSale(second).click()
  await second.getByTestId(/^proof-row/).click()
  // The second phone never took this picture, so it can only have come through the cloud.
  await expect(second.getByAltText('Foto bukti bayar')).toBeVisible()
  await second.goBack()

  // Every call fails until `reconnect` is called. The high count keeps repeated attempts from
  // using up the failures before that.
  const reconnect = cloud.fail('*', { breaks: 'before' }, { times: 1000 })
  await second.getByTestId('sale-void').click()
  await second.getByTestId('void-reason').fill('Salah input')
  await second.getByTestId('void-ok').click()
  // The sale is cancelled on this phone at once. Only telling the others has to wait.
  await expect(second.getByText('HP lain baru tahu')).toBeVisible()
  reconnect()
  await openFromHome(second, 'home-sync')
  await second.getByTestId('sync-now').click()
  await expect(second.getByTestId('sync-pending')).toHaveText('0 perubahan')

  await openFromHome(first, 'home-sync')
  await first.getByTestId('sync-devices').click()
  await expect(first.getByTestId('sync-device-H2')).toBeVisible()
  // The count of waiting changes would say nothing here, as the first phone has none of its own.
  // Whether the run brought anything shows on the sale.
  await first.getByTestId('sync-now').click()
  await openFromHome(first, 'more-sales')
  await newestSale(first).click()
  await expect(first.getByTestId('sale-voided')).toContainText('Alasan: Salah input')
  await phone.close()
})
