import { expect } from '@playwright/test'
import { StandInCloud } from '../cloud/cloud'
import { reach } from './cloud-line'
import { createStore, openFromHome, signIn } from './people'
import { tapLikeThumbs, test } from './thumb'
import { serveTwoVersions } from './two-versions'

test.describe('with a later version on the server', () => {
  let server: Awaited<ReturnType<typeof serveTwoVersions>>
  test.beforeAll(async () => {
    server = await serveTwoVersions('0.3.0', '0.4.0')
  })
  test.afterAll(() => server.close())

  test('an owner takes the new version and finds the same data', async ({ browser }) => {
    const context = await browser.newContext({ baseURL: server.address })
    const cloud = new StandInCloud()
    await reach(cloud, context)
    const page = await context.newPage()
    tapLikeThumbs(page)
    await createStore(page)
    await page.waitForFunction(() => navigator.serviceWorker.controller)
    cloud.updates.publish({
      version: '0.4.0',
      notes: ['Lebih cepat <img src=x onerror="document.body.id=\'ran\'">'],
    })
    server.publish()
    await openFromHome(page, 'settings-update')
    await expect(page.getByTestId('update-version')).toHaveText('Versi di HP ini: 0.3.0')
    await page.getByTestId('update-check').click()
    await expect(page.getByTestId('update-notes')).toContainText('<img src=x')
    await page.getByTestId('update-install').click()
    await expect(page.getByTestId('update-cover')).toBeVisible()
    await expect(page.getByText('Siapa yang bertugas?')).toBeVisible()
    await signIn(page)
    await expect(page.getByRole('heading', { name: 'Kos Melati' })).toBeVisible()
    await openFromHome(page, 'settings-update')
    await expect(page.getByTestId('update-version')).toHaveText('Versi di HP ini: 0.4.0')
    await expect(page.locator('#ran')).toHaveCount(0)
    await openFromHome(page, 'settings-backup')
    await expect(page.getByTestId(/^backup-dravio-.*-sebelum-pembaruan/)).toBeVisible()
    await context.close()
  })
})
