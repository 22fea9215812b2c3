/*
 * Registers an owner against a cloud that lives in the test, confirms the e-mail, switches on the
 * backup of the house, then signs out and in again. The test steers both sides: it taps in the
 * page, and it makes requests fail or wait and changes the account directly in the cloud object.
 * The button on the home leads on at each stage and disappears once the house is backed up.
 */
import { expect } from '@playwright/test'
import { StandInCloud } from '../cloud/cloud'
import { reach } from './cloud-line'
import { createStore } from './people'
import { test } from './thumb'

test('an owner follows the home until the house is in the cloud, and signs out and in again', async ({
  page,
}) => {
  const cloud = new StandInCloud()
  await reach(cloud, page.context())
  await createStore(page)
  await page.getByTestId('home-free-link-go').click()
  await expect(page.getByTestId('owner-reg-name')).toHaveValue('Sari Dewi')
  await page.getByTestId('owner-reg-phone').fill('0812-3456-7890')
  // Misspelt on purpose: the fix offered by the form has to turn it into the gmail.com address
  // expected later.
  await page.getByTestId('owner-reg-email').fill('sari@gmial.com')
  await page.getByTestId('owner-reg-email-fix').click()
  await page.getByTestId('owner-reg-password').fill('melati-8-kamar')
  await page.getByTestId('owner-reg-submit').click()
  await expect(page.getByText('Centang persetujuan')).toBeVisible()
  await page.getByTestId('owner-reg-terms').check()
  // The first sending fails, and the same button is tapped again with nothing typed anew, so the
  // form has to keep what was entered.
  cloud.fail('POST /api/v1/accounts/auth/register', { breaks: 'after' })
  await page.getByTestId('owner-reg-submit').click()
  await expect(page.getByText('Butuh internet untuk masuk')).toBeVisible()
  // Looks through all of localStorage for the beginning of the password, which must not be left
  // there after the failure.
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('melati-8')
  await page.getByTestId('owner-reg-submit').click()

  await expect(page.getByTestId('wait-email')).toHaveText('sari@gmail.com')
  await expect(page.getByTestId('wait-resend')).toBeDisabled()
  await page
    .context()
    .route('https://mail.google.com/', (route) => route.fulfill({ body: 'Inbox' }))
  // Listens before the tap, so the window can't open unnoticed.
  const mail = page.waitForEvent('popup')
  await page.getByTestId('wait-open-mail').click()
  await expect((await mail).getByText('Inbox')).toBeVisible()
  await (await mail).close()
  await page.getByTestId('wait-check').click()
  await expect(page.getByText('E-mail belum dikonfirmasi.')).toBeVisible()
  // Changes the account in the cloud alone; the page learns of it when it is told that it has come
  // back into view.
  cloud.accounts.confirm()
  // Back from the mail app, nobody has to tap anything.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(page.getByText('E-mail terkonfirmasi.', { exact: true })).toBeVisible()
  const nextStep = page.getByTestId('home-free-link')
  await expect(nextStep).toContainText('cadangkan data kos ke server')
  await page.getByTestId('home-free-link-go').click()
  await page.getByRole('button', { name: 'Nanti' }).last().click()
  await expect(nextStep).toBeVisible()
  // Putting it off must send nothing: the cloud has no row of the house until the owner agrees.
  expect(cloud.sync.log().rows('business_profile')).toEqual([])
  await page.getByTestId('home-free-link-go').click()
  await page.getByTestId('sync-enable-ok').click()
  await expect(page.getByText('Sinkron aktif')).toBeVisible()
  await expect(nextStep).toBeHidden()
  // The message may appear before the upload is through, so the log is asked repeatedly.
  await expect
    .poll(() => cloud.sync.log().rows('business_profile'))
    .toMatchObject([{ name: 'Kos Melati' }])

  await page.getByTestId('home-menu').click()
  await page.getByTestId('home-menu-settings').click()
  await page.getByTestId('owner-manage').click()
  await page.getByTestId('owner-logout').click()
  await page.getByTestId('owner-logout-ok').click()
  await page.getByTestId('owner-sign-in').click()
  // Signs in with the phone number, while the account was confirmed by e-mail.
  await page.getByTestId('owner-login').fill('0812-3456-7890')
  await page.getByTestId('owner-password').fill('melati-8-kamar')
  // Who goes back while the line is slow stays there, though the e-mail waits for its confirmation.
  cloud.accounts.all[0]!.emailConfirmed = false
  // Holds the answer back for two seconds, which leaves time to go back before it comes.
  cloud.fail('POST /api/v1/accounts/auth/login', { waitMs: 2000 })
  await page.getByTestId('owner-login-submit').click()
  await page.goBack()
  await expect(page.getByText('E-mail belum dikonfirmasi')).toBeVisible()
  // A late jump to another page would come after the message, so it gets half a second to happen
  // before the place is checked.
  await page.waitForTimeout(500)
  await expect(page.getByTestId('owner-manage')).toBeVisible()
})
