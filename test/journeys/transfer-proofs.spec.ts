/*
 * This journey joins two sides of a transfer: the owner's phone, driven through its screens, and a
 * cloud in the test process that the tenant's proof is put into directly. The owner first issues
 * the bills and turns on sync, so that the cloud holds the rows from which the tenant's request is
 * built. A second sync then brings the proof to the phone, where it is accepted and settles the
 * bill.
 */
import { expect } from '@playwright/test'
import { cloudOfOwner, newOwner } from '../cloud/owner'
import { reach } from './cloud-line'
import { fillPhone, houseWithBills } from './filled-phone'
import { openFromHome, signIn } from './people'
import { test } from './thumb'

test('a tenant sends a photo of a transfer, and the bill is paid once it was seen in the bank', async ({
  page,
}) => {
  const { cloud } = await cloudOfOwner()
  await reach(cloud, page.context())
  await fillPhone(page, await houseWithBills())
  await signIn(page)
  await openFromHome(page, 'home-bills')
  await page.getByTestId('bills-issue-all').click()
  await page.getByTestId('bills-issue-ok').click()
  await expect(page.getByTestId('queue-progress')).toBeVisible()
  await signIn(page)
  await page.getByTestId('home-sync').click()
  await page.getByTestId('owner-sign-in').click()
  await page.getByTestId('owner-login').fill('sari@kos.example')
  await page.getByTestId('owner-password').fill(newOwner.password)
  await page.getByTestId('owner-login-submit').click()
  await page.getByTestId('sync-enable').click()
  await page.getByTestId('sync-enable-ok').click()
  // With no change pending, the phone's rows have reached the cloud. The lookups below read the
  // cloud's log, and without this wait they could find no tenant or bill.
  await expect(page.getByTestId('sync-pending')).toHaveText('0 perubahan')

  const rowsOf = (table: string) => cloud.sync.log().rows(table) as Record<string, string>[]
  const tenant = rowsOf('customers').find(({ name }) => name === 'Budi Santoso')!
  const bill = rowsOf('bill_invoices').find(({ customer_id }) => customer_id === tenant.id)!
  // The track code stands on the occupant's row and not on the customer's, hence a third lookup by
  // the same customer id.
  const occupant = rowsOf('kos_lease_occupants').find(
    ({ customer_id }) => customer_id === tenant.id,
  )!
  const photo = new Blob([new Uint8Array(await page.screenshot())], { type: 'image/png' })
  // The proof goes into the cloud without passing the phone, and the returned id names its entry
  // in the list below. Its amount, 900,000, differs from the 1,000,000 typed later, so the owner's
  // figure has to win for the bill to be paid in full.
  const id = cloud.tenants.ask(
    occupant.track_code!,
    'BUKTI',
    { invoiceId: bill.id!, amount: 900_000, note: 'Dari BCA' },
    { photos: [photo], typedName: 'Budi' },
  )
  await page.getByTestId('sync-now').click()
  await openFromHome(page, 'home-stat-proofs')
  await page.getByTestId(`proof-${id}`).click()
  await page.getByRole('button', { name: 'Perbesar foto bukti 1' }).click()
  await expect(page.getByTestId('link-file-large').getByAltText('Foto bukti 1')).toBeVisible()
  await page.getByTestId('link-file-large').getByRole('button', { name: 'Kembali' }).click()
  await page.getByTestId('proof-amount').fill('1000000')
  await page.getByTestId('proof-accept').click()
  // The wrapped `dblclick` pauses only before its first tap, so its two taps still come at once,
  // as from an impatient thumb. The payment must be recorded all the same.
  await page.getByTestId('proof-accept-ok').dblclick()
  await expect(page.getByText('Pembayaran dicatat')).toBeVisible()
  await expect(page.getByText('Tidak ada bukti yang menunggu')).toBeVisible()
  await openFromHome(page, 'home-bills')
  await expect(page.getByTestId(/^bill-102-/).getByText('Lunas')).toBeVisible()
})
