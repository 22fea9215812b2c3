/*
 * Follows one lease from moving in to its closing, with the deposit as the thread: 3,000,000 is
 * paid, two charges are taken off, and the rest goes back to the tenant. The order matters, since
 * each amount checked builds on the charges before it, and the signature is given after the last
 * change has been saved. In between, the journey leaves the settlement for the room check and
 * returns, to see that nothing entered there is lost.
 */
import { expect } from '@playwright/test'
import { openFromHome } from './people'
import { test } from './thumb'

test('a tenant leaves: notice, settlement, agreement, money back, lease closed', async ({
  page,
}) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'home-new-lease')
  await page.getByTestId('lease-room').click()
  await page.getByText('Kamar 004').click()
  await page.getByTestId('lease-name').fill('Rina Amelia')
  await page.getByTestId('lease-phone').fill('081234567890')
  await page.getByTestId('lease-deposit').fill('3000000')
  await page.getByTestId('lease-deposit-all').click()
  await page.getByTestId('lease-save').click()

  await page.getByTestId('lease-leave').click()
  await page.getByTestId('ask-ok').click()
  await page.getByTestId('lease-moveout').click()
  // Adds one charge with a label, an amount and a reason. The amount is typed as a user might,
  // once as "Rp 50.000" and once as "300000", and both must be understood.
  const charge = async (label: string, amount: string) => {
    await page.getByTestId('mo-add').click()
    await page.getByTestId('mo-m-label').fill(label)
    await page.getByTestId('mo-m-amount').fill(amount)
    await page.getByTestId('mo-m-reason').fill('Dilihat waktu cek kamar')
    await page.getByTestId('mo-m-ok').click()
  }
  await charge('Kunci hilang', 'Rp 50.000')
  // 3,000,000 less 50,000 for the key.
  await expect(page.getByTestId('mo-refund')).toContainText('Rp2.950.000')

  // What stands on the page waits there while the room is checked.
  await page.getByTestId('mo-check').click()
  await page.getByTestId('insp-finish').click()
  await expect(page.getByTestId('insp-finish')).toBeHidden()
  await page.goBack()
  await expect(page.getByTestId('mo-check')).toContainText('Cek keluar selesai')
  await expect(page.getByTestId('mo-refund')).toContainText('Rp2.950.000')
  await page.getByTestId('mo-method-TRANSFER').click()
  await page.getByTestId('mo-room-PERBAIKAN').click()
  await page.getByTestId('mo-save').click()
  await expect(page.getByTestId('mo-finish')).toBeVisible()

  // So does what is changed once it was saved.
  await charge('Lemari pecah', '300000')
  // 2,950,000 less another 300,000. This change isn't saved yet when the room check is opened, and
  // must still be there afterwards.
  await expect(page.getByTestId('mo-refund')).toContainText('Rp2.650.000')
  await page.getByTestId('mo-check').click()
  await expect(page).toHaveURL(/cek-kondisi/)
  await page.goBack()
  await expect(page.getByTestId('mo-refund')).toContainText('Rp2.650.000')
  await page.getByTestId('mo-save').click()

  await page.getByTestId('mo-sign').click()
  const { x, y } = (await page.getByTestId('signature-area').boundingBox())!
  // Draws a stroke with the mouse held down. The steps in between produce several move events, so
  // there is a line and not just two points.
  await page.mouse.move(x + 30, y + 80)
  await page.mouse.down()
  await page.mouse.move(x + 200, y + 40, { steps: 5 })
  await page.mouse.up()
  await page.getByTestId('sign-ok').click()
  await expect(page.getByTestId('mo-answer')).toContainText('Rina Amelia: setuju')

  // Set on the context and not on the page, because the chat opens in a window of its own, which a
  // route on this page wouldn't cover.
  await page.context().route('https://wa.me/**', (chat) => chat.fulfill({ body: 'WhatsApp' }))
  await page.getByTestId('mo-finish').click()
  await expect(page.getByRole('dialog')).toContainText('masuk perbaikan')
  await page.getByTestId('mo-pin').fill('1234')
  // Waiting begins before the click, or a window that opens at once would be missed.
  const chat = page.waitForEvent('popup')
  await page.getByTestId('mo-confirm').click()
  await expect((await chat).getByText('WhatsApp')).toBeVisible()
  // The message travels percent-encoded in the address, so it is decoded before its text can be
  // compared.
  expect(decodeURIComponent((await chat).url())).toContain('Rp2.650.000 sudah kami kembalikan')
  await expect(page.getByTestId('mo-done')).toHaveText('Selesai, Rp2.650.000 dikembalikan')
  await page.goBack()
  await expect(page.getByTestId('lease-moveout')).toContainText('Hitung keluar selesai')
  await expect(page.getByTestId('lease-deposit-held')).toContainText('Rp0')
})
