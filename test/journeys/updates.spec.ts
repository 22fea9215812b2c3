import { type BrowserContext, expect, type Page } from '@playwright/test'
import { StandInCloud } from '../cloud/cloud'
import { reach } from './cloud-line'
import { createStore, openFromHome, signIn, typePin } from './people'
import { tapLikeThumbs, test } from './thumb'
import { serveTwoVersions } from './two-versions'

// The later version arrives through the service worker, so workers must be allowed to run in this
// spec.
test.use({ serviceWorkers: 'allow' })

/**
 * The tests use these variables and not the fixtures of the same names, whose page would belong to
 * another browser context and another address.
 */
let server: Awaited<ReturnType<typeof serveTwoVersions>>
let context: BrowserContext
let page: Page

// Each test gets a server on a free port and a new context, so no worker or stored data is carried
// over from the test before.
test.beforeEach(async ({ browser }) => {
  server = await serveTwoVersions('0.3.0', '0.4.0')
  context = await browser.newContext({ baseURL: server.address })
  page = await context.newPage()
  tapLikeThumbs(page)
})
test.afterEach(async () => {
  await context.close()
  server.close()
})

test('an owner puts a new version off, has to take it, and finds the same data', async () => {
  const cloud = new StandInCloud()
  await reach(cloud, context)
  await createStore(page)
  // The old worker has to control the page before anything is published; otherwise files of the
  // later version could be loaded while the old one is still being set up.
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  const release = {
    version: '0.4.0',
    notes: ['Lebih cepat <img src=x onerror="document.body.id=\'ran\'">'],
  }
  cloud.updates.publish(release)
  server.publish()
  await openFromHome(page, 'settings-update')
  await expect(page.getByTestId('update-version')).toHaveText('Versi di HP ini: 0.3.0')
  await page.getByTestId('update-check').click()
  // The tag must be readable as text. Had the notes been inserted as markup, it would have become
  // an element and would be missing from the text.
  await expect(page.getByTestId('update-notes')).toContainText('<img src=x')
  await page.goBack()
  await page.goBack()
  await page.getByTestId('update-later').click()

  // The maker gives up the old version: nothing else opens, and the data only with a PIN.
  cloud.updates.publish({ ...release, minVersion: '0.4.0' })
  // The minimum is now 0.4.0 and the phone has 0.3.0, so the update that could be put off a moment
  // ago has become compulsory.
  await openFromHome(page, 'settings-update')
  await page.getByTestId('update-check').click()
  await expect(page.getByText('Wajib diperbarui')).toBeVisible()
  await page.goBack()
  await page.goBack()
  await page.getByTestId('update-backup').click()
  await page.getByTestId('copy-maker-pin').fill('9999')
  await page.getByTestId('copy-maker-ok').click()
  await expect(page.getByText('Username atau PIN salah')).toBeVisible()
  await page.getByTestId('copy-maker-pin').fill('1234')
  await page.getByTestId('copy-maker-ok').click()
  await expect(page.getByTestId('backup-now')).toBeVisible()
  await page.goBack()
  await expect(page.getByTestId('update-now')).toBeVisible()
  // The PIN opens the backup page for one visit only: after going back, going forward again must
  // ask for a login.
  await page.goForward()
  await expect(page.getByText('Silakan login terlebih dahulu')).toBeVisible()
  await page.goBack()

  await page.getByTestId('update-now').click()
  await expect(page.getByTestId('update-cover')).toBeVisible()
  await expect(page.getByText('Siapa yang bertugas?')).toBeVisible()
  await expect(page.locator('#ran')).toHaveCount(0)
  await page.getByTestId('login-sari').click()
  await typePin(page, '1234')
  await expect(page.getByRole('heading', { name: 'Kos Melati' })).toBeVisible()
  await openFromHome(page, 'settings-update')
  await expect(page.getByTestId('update-version')).toHaveText('Versi di HP ini: 0.4.0')
  await openFromHome(page, 'settings-backup')
  // Taking the update must also have left a backup, recognised by the ending of its name.
  await expect(page.getByTestId(/^backup-dravio-.*-sebelum-pembaruan/)).toBeVisible()
})

/** Marks the page, and says whether the later version waits. */
const isFetched = () =>
  page.evaluate(async () => {
    // The id lives only in this document and is lost on a reload, so `#old-version` tells the old
    // page from a new one.
    document.body.id = 'old-version'
    const registration = await navigator.serviceWorker.ready
    await registration.update()
    // The new worker may still be installing when `update` resolves. Once `installing` is empty it
    // either waits or has failed, and a failed one leaves `waiting` null.
    while (registration.installing) await new Promise((resolve) => setTimeout(resolve, 50))
    return registration.waiting !== null
  })

test('a new version takes over where nobody is typing', async () => {
  await createStore(page)
  server.publish()
  expect(await isFetched()).toBe(true)
  await expect(page.locator('#old-version')).toBeVisible()
  await openFromHome(page, 'home-lock')
  await expect(page.locator('#old-version')).toHaveCount(0)
  await expect(page.getByText('Siapa yang bertugas?')).toBeVisible()
})

test('a version that comes while somebody works waits until they are done', async () => {
  await createStore(page)
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await openFromHome(page, 'settings-types')
  await page.getByTestId('types-add').click()
  // With files of two versions the app would not open any more.
  server.publish({ isHalfDone: true })
  // The worker's list holds the digest of the later start page, but the server still sends the old
  // one. The digests differ, so the installation fails and no worker waits.
  expect(await isFetched()).toBe(false)
  server.publish()
  expect(await isFetched()).toBe(true)
  // The worker is told directly to take over, without the app's own button, as if it happened
  // behind the back of somebody typing. The listener is added before the message is sent, or the
  // change could pass unnoticed.
  await page.evaluate(async () => {
    const changed = new Promise((resolve) => {
      navigator.serviceWorker.addEventListener('controllerchange', resolve)
    })
    const { waiting } = await navigator.serviceWorker.ready
    waiting?.postMessage({ type: 'SKIP_WAITING' })
    await changed
  })
  // A reload would not come at once, so the test leaves time for one before it checks that the old
  // page is still there.
  await page.waitForTimeout(1500)
  await expect(page.locator('#old-version')).toBeVisible()
  // Leaving the form for the start page ends the work, and only then may the page load anew. The
  // address is read again after each step back.
  while (new URL(page.url()).pathname !== '/') await page.goBack()
  await expect(page.locator('#old-version')).toHaveCount(0)
  await expect(page.getByText('Siapa yang bertugas?')).toBeVisible()
})

test('a version that never takes over keeps nobody out', async () => {
  const cloud = new StandInCloud()
  await reach(cloud, context)
  await createStore(page)
  cloud.updates.publish({ version: '0.4.0', minVersion: '0.4.0' })
  // A deaf worker installs and waits as usual but doesn't react to the message that asks it to
  // take over.
  server.publish({ isDeaf: true })
  expect(await isFetched()).toBe(true)
  await page.getByTestId('update-now').click()
  // The app has to stop waiting for the worker by itself, hence the long timeout.
  await expect(page.locator('#old-version')).toHaveCount(0, { timeout: 60_000 })
  await signIn(page)
  await expect(page.getByRole('heading', { name: 'Kos Melati' })).toBeVisible()
  await openFromHome(page, 'settings-update')
  await expect(page.getByTestId('update-install')).toBeEnabled()
})
