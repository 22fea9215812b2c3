/*
 * Hands out two parcels in the two ways there are here: the first by its code, with a fee to be
 * paid, the second by the name and signature of whoever fetches it. Then it checks that the
 * waiting list is empty and that the fee shows among the sales.
 */
import { expect } from '@playwright/test'
import { fillPhone, houseWithParcels } from './filled-phone'
import { openFromHome, signIn } from './people'
import { test } from './thumb'

test('a parcel is fetched with its code and paid for, one whose code nobody told by who signs', async ({
  page,
}) => {
  await fillPhone(page, await houseWithParcels())
  await signIn(page)
  await openFromHome(page, 'home-packages')
  await page.getByText('P-0001').click()
  await expect(page.getByTestId('package-pay')).toContainText('Rp50.000')
  await page.getByTestId('package-out').click()
  // A wrong code first: it costs one try, leaves 4 and keeps the dialog open for the right one.
  await page.getByTestId('package-code').fill('1111')
  await page.getByTestId('package-code-ok').click()
  await expect(page.getByRole('dialog')).toContainText('Kode belum cocok. Sisa 4 kali coba.')
  await page.getByTestId('package-code').fill('4821')
  await page.getByTestId('package-code-ok').click()
  await expect(page.getByText('Paket diserahkan')).toBeVisible()
  await expect(page.getByTestId('package-out')).toBeHidden()
  await expect(page.getByTestId('package-trail')).toContainText('Diambil')

  await page.goBack()
  await page.getByText('P-0002').click()
  // This parcel has no separate way out for others; the usual button asks for the name straight
  // away.
  await expect(page.getByTestId('package-out-other')).toBeHidden()
  await page.getByTestId('package-out').click()
  await page.getByTestId('package-other-name').fill('Budi')
  await page.getByTestId('package-other-ok').click()
  // A name alone isn't enough, a photo or a signature must come with it.
  await expect(page.getByText('Foto pengambil atau tanda tangan wajib')).toBeVisible()
  await page.getByTestId('package-other-sign').click()
  await expect(page.getByText('Paket P-0002 diambil oleh Budi.')).toBeVisible()
  const { x, y } = (await page.getByTestId('signature-area').boundingBox())!
  await page.mouse.move(x + 30, y + 80)
  await page.mouse.down()
  await page.mouse.move(x + 200, y + 40, { steps: 5 })
  await page.mouse.up()
  await page.getByTestId('sign-ok').click()
  // Signing only adds the proof; the handover itself is confirmed by this second OK.
  await page.getByTestId('package-other-ok').click()
  await expect(page.getByTestId('package-summary')).toContainText('oleh Budi')
  await expect(page.getByRole('img', { name: 'Foto paket' })).toBeVisible()
  await page.goBack()
  await expect(page.getByText('Tidak ada paket menunggu')).toBeVisible()

  await openFromHome(page, 'home-sales')
  // The fee may be shown in more than one place, and without first a second match would fail.
  await expect(page.getByText('Rp50.000').first()).toBeVisible()
})
