/*
 * Walks one owner through publishing a house on the public map, against a cloud that the test
 * holds in its own hands. `cloudOfOwner` makes that cloud, `reach` joins the browser context to
 * it, and the screens do the rest. The profile is saved twice, first listed and then not, and
 * after each save the page is made to look hidden and visible again so that the waiting change
 * goes out. What has arrived is read straight from the cloud's directory, not from the screen.
 */
import { expect, type Page } from '@playwright/test'
import { cloudOfOwner, newOwner } from '../cloud/owner'
import { reach } from './cloud-line'
import { fillPhone, storeToPublish } from './filled-phone'
import { openFromHome, signIn } from './people'
import { test } from './thumb'

/** With the return what waits is sent at once. */
const lookAtAnotherApp = (page: Page) =>
  page.evaluate(() => {
    // The order counts: the page has to end as visible. Each pass lays a property of its own over
    // the browser's, and without `configurable` the second pass would throw.
    for (const value of ['hidden', 'visible']) {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
  })

test('an owner puts the house on the public map, shares its address and takes it off', async ({
  page,
}) => {
  const { cloud } = await cloudOfOwner()
  // A function, so that each call reads the directory anew. Before the first outlet is there it
  // gives undefined.
  const published = () => [...cloud.directory.outlets.values()][0]
  await reach(cloud, page.context())
  await fillPhone(page, await storeToPublish())
  await signIn(page)
  await openFromHome(page, 'settings-profile')
  await page.getByTestId('profile-public-profile').click()
  await page.getByTestId(/^pending-approve/).click()
  await expect(page.getByTestId('pp-point')).toHaveValue('-6.914744, 107.709810')

  await page.getByTestId('opening-hours').click()
  await page.getByTestId('opening-hours-save').click()
  await expect(page.getByTestId('pp-preview')).toContainText('Jam buka 08:00–21:00')
  await page.getByTestId('pp-listed').click()
  // This save is meant to be refused: the house is to be listed, but no area is chosen yet. The
  // message must go as soon as one is picked.
  await page.getByTestId('pp-save').click()
  await expect(page.getByTestId('pp-error-area')).toHaveText('Pilih kecamatan')
  await page.getByTestId('pp-region-search').fill('cibiru')
  await page.getByTestId('pp-region-hit-0').click()
  await expect(page.getByTestId('pp-error-area')).toBeHidden()
  await page.getByTestId('pp-prices-edit').click()
  await page.getByText('Galon').click()
  await page.getByTestId('pp-prices-pick-done').click()
  await expect(page.getByTestId('pp-prices')).toContainText('Rp20.000')

  // Nothing typed is lost on the way to the account that is still missing.
  await page.getByTestId('pp-status-way').click()
  await page.getByRole('link', { name: 'Masuk' }).click()
  await page.getByTestId('owner-login').fill('sari@kos.example')
  await page.getByTestId('owner-password').fill(newOwner.password)
  await page.getByTestId('owner-login-submit').click()
  await expect(page.getByTestId('pp-region-chosen')).toHaveText('Cibiru, Kota Bandung, Jawa Barat')
  await page.getByTestId('pp-save').click()
  await expect(page.getByText('Profil peta disimpan')).toBeVisible()
  await lookAtAnotherApp(page)

  await page.getByTestId('profile-public-profile').click()
  await expect(page.getByTestId('pp-status')).toContainText('Tampil di dravio.example')
  await expect(page.getByText('Jam buka belum diisi')).toBeHidden()
  // Read once, without waiting, so it has to come after the status line has shown the house as
  // listed.
  expect(published()).toMatchObject({
    listed: true,
    profile: { location_source: 'GPS', location_accuracy_m: 12 },
    prices: [{ name: 'Galon', price: 20_000 }],
  })
  // Stands in for the system's share sheet and leaves the text in the title, where the test can
  // read it. It is gone with the next load of the page, so none may come before the tap.
  await page.evaluate(() => {
    navigator.share = async ({ text } = {}) => {
      document.title = text ?? ''
    }
  })
  await page.getByTestId('pp-share').click()
  await expect(page).toHaveTitle('https://dravio.example/toko/kota-bandung/toko-utama')

  await page.getByTestId('pp-listed').click()
  await page.getByTestId('pp-save').click()
  await expect(page.getByTestId('profile-public-profile')).toContainText('Belum tampil di peta')
  await lookAtAnotherApp(page)
  // Polled, because sending goes on after the event has returned. The outlet must still be there
  // and be marked as not listed: a missing one gives undefined, which is not false.
  await expect.poll(() => published()?.listed).toBe(false)
})
