/*
 * In the sample house, a tenant's father is added as guardian, gets her consent and loses his
 * access again; then a waiting task about another guardian is worked off at the gate. That second
 * part rests on the sample's own data, not on what the first part has entered.
 */
import { expect } from '@playwright/test'
import { openFromHome } from './people'
import { test } from './thumb'

test('a tenant lets her father see when she comes home, and calls her mother back', async ({
  page,
}) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'more-tenants')
  await page.getByText('Wulan Safitri').click()
  await page.getByTestId(/^tenant-lease-/).click()
  await page.getByTestId(/^lease-wali-/).click()
  await page.getByTestId('wali-add').click()
  await page.getByTestId('wali-name').fill('Bambang Safitri')
  // This number is already on record and is refused; the form stays open, so only the number has
  // to be typed again.
  await page.getByTestId('wali-phone').fill('0812-0000-0090')
  await page.getByTestId('wali-rel-AYAH').click()
  await page.getByTestId('wali-save').click()
  await expect(page.getByText('Nomor HP ini sudah tercatat').first()).toBeVisible()
  await page.getByTestId('wali-phone').fill('0813-5555-6666')
  await page.getByTestId('wali-save').click()

  await expect(page.getByTestId('wali-consent-text')).toContainText('setuju Bambang Safitri (Ayah)')
  // Consent can't be given until the one who agrees has put down a name.
  await expect(page.getByTestId('wali-agree')).toBeDisabled()
  await page.getByTestId('wali-signer').fill('Wulan')
  await page.getByTestId('wali-agree').click()
  // This takes the guardian's whole card, a direct child of the screen, so the same locator shows
  // his state before and after the access ends.
  const father = page.getByTestId('wali-screen').locator('> *', { hasText: 'Bambang' })
  await expect(father).toContainText('Bisa melihat jam keluar-masuk sejak')
  await father.getByRole('button', { name: 'Hentikan akses' }).click()
  await page.getByTestId('wali-stop-SALAH_ORANG').click()
  await expect(father).toContainText('Akses dihentikan')

  await page.goto('/pos-jaga/tugas')
  await expect(page.getByTestId('task-alarm')).toContainText('Minta Wulan menghubungi Yanti')
  // The name is matched only at its start, as the rest of the task's text may change while it is
  // handled.
  const task = page.getByRole('button', { name: /^Tugas wali/ })
  await task.click()
  await page.getByTestId('task-take').click()
  await expect(task).toContainText('Dikerjakan')
  await task.click()
  await page.getByTestId('task-result-DISAMPAIKAN').click()
  await expect(task).toContainText('Sudah disampaikan')
})
