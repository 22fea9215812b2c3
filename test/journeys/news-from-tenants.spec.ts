/*
 * Connects a phone holding the sample house to a cloud in the test's own process, then lets a
 * tenant and a guardian ask for something there. Nobody reloads the page: the requests have to
 * arrive by themselves, on the home and over any other page.
 */
import { expect } from '@playwright/test'
import { nowIso } from '../../src/db/clock'
import { cloudOfOwner, newOwner } from '../cloud/owner'
import { reach } from './cloud-line'
import { fillPhone, sampleHouseWithStaff } from './filled-phone'
import { signIn } from './people'
import { test } from './thumb'

test('what tenants and guardians ask for on their pages appears by itself', async ({
  page,
  context,
}) => {
  const { cloud } = await cloudOfOwner()
  await reach(cloud, context)
  await fillPhone(page, await sampleHouseWithStaff())
  await signIn(page)
  await page.getByTestId('home-sync').click()
  await page.getByTestId('owner-sign-in').click()
  await page.getByTestId('owner-login').fill('sari@kos.example')
  await page.getByTestId('owner-password').fill(newOwner.password)
  await page.getByTestId('owner-login-submit').click()
  await page.getByTestId('sync-enable').click()
  await page.getByTestId('sync-enable-ok').click()
  // Everything on the phone must have gone up first, as the track codes below are read from the
  // cloud's log.
  await expect(page.getByTestId('sync-pending')).toHaveText('0 perubahan')
  await page.goBack()

  const linksOf = (table: string) =>
    (cloud.sync.log().rows(table) as { track_code: string }[]).map(({ track_code }) => track_code)
  const requests = page.getByTestId('home-requests')
  // Taken before the tenant asks, or the change could already be in it.
  const before = await requests.innerText()
  cloud.tenants.ask(linksOf('kos_lease_occupants')[0]!, 'PERPANJANG', { months: 3 })
  // Compares innerText with innerText; the default, textContent, could differ without any news.
  await expect(requests).not.toHaveText(before, { timeout: 60_000, useInnerText: true })

  // A guard who reads something else is called all the same.
  await page.getByTestId('home-gate-tile').click()
  await page.getByTestId('gate-menu').click()
  await page.getByTestId('gate-menu-settings').click()
  // Due right now, so the alarm has no reason to wait.
  cloud.tenants.askAsGuardian(linksOf('kos_guardians')[0]!, 'BANGUNKAN', { dueAt: nowIso() })
  const alarm = page.getByTestId('task-alarm')
  await expect(alarm).toContainText('Waktunya: Bangunkan Wulan', { timeout: 60_000 })
  await page.getByTestId('task-alarm-open').click()
  await expect(page.getByTestId('task-take')).toBeVisible()
  await expect(alarm).toBeHidden()
})
