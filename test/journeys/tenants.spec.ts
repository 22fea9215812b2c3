/*
 * Follows one tenant's record from being added to being erased. Between the two it is searched
 * for, changed, and left half changed when the page reloads. The unsaved number is watched in
 * localStorage, where it must outlive the reload but not the erasure.
 */
import { expect } from '@playwright/test'
import { createStore, openFromHome, signIn } from './people'
import { test } from './thumb'

test('a tenant is added, found by a part of the phone number and changed', async ({ page }) => {
  await createStore(page)
  await openFromHome(page, 'more-tenants')
  // A screen reader says where its user has come to.
  await expect(page.getByRole('heading', { name: 'Penghuni', level: 1 })).toBeFocused()
  await page.getByTestId('tenants-add').click()
  await page.getByTestId('tenant-name').pressSequentially('Rina Amelia')
  await page.keyboard.press('Enter')
  await page.getByTestId('tenant-phone').pressSequentially('0812-3456-7890')
  await page.getByTestId('tenant-gender-P').click()
  // Eight digits are too few and must be refused. The form keeps them, so the next typing only
  // adds the rest.
  await page.getByTestId('tenant-ephone').pressSequentially('0813 1111')
  await page.getByTestId('tenant-save').click()
  await expect(page.getByText('No. HP tidak valid')).toBeVisible()
  await page.getByTestId('tenant-ephone').pressSequentially(' 2222')
  await page.getByTestId('tenant-save').click()
  await expect(page.getByText('Penghuni disimpan')).toBeVisible()

  // She has no room yet.
  await page.getByTestId('tenants-search').pressSequentially('4567')
  await page.getByTestId('tenants-others').click()
  await page.getByText('Rina Amelia').click()
  await page.getByTestId('tenant-edit').click()
  await expect(page.getByTestId('tenant-ephone')).toHaveValue('0813 1111 2222')
  await page.getByTestId('tenant-ephone').fill('0815-5555-6666')
  await page.getByTestId('tenant-save').click()

  await expect(page.getByText('0815-5555-6666')).toBeVisible()
  await page.getByRole('button', { name: 'Kembali' }).click()
  // Coming back from the tenant must not lose the search.
  await expect(page.getByTestId('tenants-search')).toHaveValue('4567')
  await page.getByTestId('tenants-search').fill('9999')
  await expect(page.getByText('Belum ada penghuni di sini.')).toBeVisible()
  await page.getByRole('button', { name: 'Kosongkan pencarian' }).click()
  await page.getByText('Rina Amelia').click()
  await page.getByTestId('tenant-edit').click()
  await expect(page.getByTestId('tenant-ephone')).toHaveValue('0815-5555-6666')

  // The phone ends the app in the middle of a change.
  const kept = () => page.evaluate(() => JSON.stringify(localStorage))
  await page.getByTestId('tenant-ephone').fill('0817-7777-8888')
  // Polled, because the draft need not be stored at the very moment of typing.
  await expect.poll(kept).toContain('0817-7777-8888')
  await page.reload()
  // The reload ended the session too, so the owner signs in again.
  await signIn(page)
  await openFromHome(page, 'more-tenants')
  await page.getByTestId('tenants-others').click()

  // She never moved in, and asks to be forgotten.
  await page.getByText('Rina Amelia').click()
  // Shows that the draft is still there just before the erasure. Without this, its absence at the
  // end would prove nothing.
  expect(await kept()).toContain('0817-7777-8888')
  await page.getByTestId('tenant-erase').click()
  await page.getByTestId('erase-reason').fill('Diminta penghuni')
  await page.getByTestId('erase-ok').click()
  await expect(page.getByRole('heading', { name: 'Penghuni dihapus' })).toBeVisible()
  await expect(page.getByTestId('tenant-erase')).toBeHidden()
  // Erasing must also take the draft that was never saved, not only the record in the database.
  expect(await kept()).not.toContain('0817-7777-8888')
})
