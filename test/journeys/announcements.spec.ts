/*
 * Plays two ways of telling tenants something in the browser: an emergency, written to rooms one
 * by one through WhatsApp, and an announcement to chosen floors. The first begins with the sample
 * house, the second with a phone filled with two buildings. Both check how many rooms are to be
 * told, and what is on the screen after going back.
 */
import { expect } from '@playwright/test'
import { fillPhone, houseOfTwoBuildings } from './filled-phone'
import { signIn } from './people'
import { test } from './thumb'

test('an emergency reaches the silent rooms one after another, until it is over', async ({
  page,
  context,
}) => {
  // Set on the context, not the page, because chats open in windows of their own. The empty answer
  // keeps them off the network.
  await context.route('https://wa.me/**', (route) => route.fulfill({ body: '' }))
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await page.getByTestId('emergency-button').click()
  await page.getByTestId('emergency-tpl-KEBAKARAN').click()
  await page.getByTestId('emergency-send').click()
  await expect(page.getByTestId('ack-banner')).toHaveText('DARURAT: Kebakaran')
  // Nothing leaves a phone without sync.
  await expect(page.getByTestId('ack-told-nobody')).toBeVisible()
  await expect(page.getByTestId('ack-count')).toHaveText('10 kamar perlu dikabari')

  const write = page.getByTestId('ack-next-wa')
  for (const name of ['Wulan', 'Rizky']) {
    // Waiting has to begin before the click, or a window that opens at once could be missed; so
    // there is no await yet.
    const chat = page.waitForEvent('popup')
    await write.click()
    const text = new URL((await chat).url()).searchParams.get('text')
    expect(text).toContain(`Halo ${name}, ada DARURAT di kos: Kebakaran.`)
    await (await chat).close()
  }
  await expect(write).toHaveText('Kirim WA ke berikutnya (2 terkirim)')
  // A chat that the browser keeps shut has told nobody.
  await page.evaluate(() => {
    // What a browser returns when it blocks a popup.
    window.open = () => null
  })
  await write.click()
  await expect(page.getByText('WhatsApp tidak bisa dibuka')).toBeVisible()
  // Still 2: the failed attempt was not counted.
  await expect(write).toHaveText('Kirim WA ke berikutnya (2 terkirim)')

  await page.goBack()
  await page.getByText('DARURAT: Kebakaran', { exact: true }).click()
  await page.getByTestId('ack-close').click()
  await expect(page.getByTestId('ack-banner')).toBeHidden()
  // Nothing is left here that would warn people again.
  await expect(write).toBeHidden()
  await expect(page.getByTestId('ack-copy-group')).toBeHidden()
  await page.goBack()
  await expect(page.getByTestId('emergency-button')).toBeVisible()
  await expect(page.getByText('DARURAT: Kebakaran', { exact: true })).toBeHidden()
})

test('an announcement goes to chosen floors of one building, and to nobody by mistake', async ({
  page,
}) => {
  await fillPhone(page, await houseOfTwoBuildings())
  await signIn(page)
  await page.getByTestId('home-announce').click()
  await page.getByTestId('ann-new').click()
  await page.getByTestId('ann-tpl-AIR_MATI').click()
  await page.getByTestId('ann-target-FLOOR').click()
  await page.getByTestId('ann-floor-1').click()
  // The floor that was chosen is one of the other building.
  await page.getByRole('button', { name: 'Cimahi' }).click()
  await page.getByTestId('ann-send').click()
  // Floor 1 was chosen before the building changed, and that choice must not carry over to the
  // same number in Cimahi.
  await expect(page.getByText('Pilih minimal satu lantai')).toBeVisible()
  await page.getByTestId('ann-floor-1').click()
  await page.getByTestId('ann-send').click()
  await expect(page.getByTestId('ack-count')).toHaveText('1 kamar perlu dikabari')
  await expect(page.getByText('Kamar B1: 1 penghuni')).toBeVisible()
  // Back to the list, not to the form that was sent.
  await page.goBack()
  await expect(page.getByText('Penting: Air mati', { exact: true })).toBeVisible()
})
