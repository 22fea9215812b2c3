/*
 * Follows two wishes of a tenant from the cloud to the phone, and one answer back. The test plays
 * the tenant by calling the cloud directly with the track code of an occupant. Nothing moves
 * between the two sides until a sync, so one is asked for after the wishes and another after the
 * answer.
 */
import { expect } from '@playwright/test'
import { cloudOfOwner, newOwner } from '../cloud/owner'
import { reach } from './cloud-line'
import { fillPhone, sampleHouseWithStaff } from './filled-phone'
import { openFromHome, signIn } from './people'
import { test } from './thumb'

test('what a tenant asks for reaches the house, and the answer the tenant', async ({ page }) => {
  const { cloud } = await cloudOfOwner()
  await reach(cloud, page.context())
  await fillPhone(page, await sampleHouseWithStaff())
  await signIn(page)
  await openFromHome(page, 'home-sync')
  await page.getByTestId('owner-sign-in').click()
  await page.getByTestId('owner-login').fill('sari@kos.example')
  await page.getByTestId('owner-password').fill(newOwner.password)
  await page.getByTestId('owner-login-submit').click()
  await page.getByTestId('sync-enable').click()
  await page.getByTestId('sync-enable-ok').click()
  // The track code is read from the cloud's log below, so the phone must have sent everything by
  // now.
  await expect(page.getByTestId('sync-pending')).toHaveText('0 perubahan')

  const occupants = cloud.sync.log().rows('kos_lease_occupants') as { track_code: string }[]
  const link = occupants[0]!.track_code
  // The id it returns finds the card on the screen and, at the end, the row in the cloud.
  const wish = cloud.tenants.ask(link, 'PERPANJANG', { months: 3 }, { typedName: 'Wulan' })
  cloud.tenants.ask(link, 'GANGGUAN', { category: 'AC', note: 'AC menetes' })
  await page.getByTestId('sync-now').click()

  await openFromHome(page, 'more-requests')
  const card = page.getByTestId(`link-request-${wish}`)
  await expect(card).toContainText('Minta perpanjang 3 bulan')
  await card.getByRole('link', { name: 'Buka kontrak' }).click()
  await expect(page).toHaveURL(/\/kontrak\//)
  // Looking at the lease settles nothing: the card must still be there to be marked as handled.
  await page.goBack()
  await card.getByRole('button', { name: 'Sudah ditangani' }).click()
  await expect(page.getByText('Ditandai sudah ditangani')).toBeVisible()
  await expect(card).toBeHidden()

  await openFromHome(page, 'more-tickets')
  // The second wish, a fault, is found among the tickets and not with the requests.
  await expect(page.getByText('dari tautan')).toBeVisible()
  await openFromHome(page, 'home-sync')
  await page.getByTestId('sync-now').click()
  await expect(page.getByTestId('sync-pending')).toHaveText('0 perubahan')
  const answer = cloud.sync.log().row('kos_link_requests', wish)?.data
  // The decision is added to what was asked: the 3 months must still be in the same payload.
  expect(JSON.parse(String(answer?.payload_json))).toMatchObject({ months: 3, decision: 'DONE' })
})
