/*
 * Sets up a house of two rooms with metered electricity and water, goes offline and then reads the
 * meters in one long journey. The steps build on each other: the types give the rooms their
 * meters, and the service worker must be ready before the line is cut. After that, drafts, saved
 * readings and corrections have to live on the phone alone.
 */
import { expect, type Page } from '@playwright/test'
import { createStore, openFromHome, typePin } from './people'
import { offlineTest } from './thumb'

async function typeValue(page: Page, value: string) {
  // Taps the app's own keys one by one, so a value may hold only characters that have a key, the
  // comma among them.
  for (const key of value) await page.getByTestId(`meter-key-${key}`).tap()
}

offlineTest(
  'a round of meters is broken off, goes on where it stood and is corrected, all offline',
  async ({ page, context }) => {
    await createStore(page)
    await openFromHome(page, 'settings-types')
    await page.getByTestId('types-add').click()
    await page.getByTestId('type-name').fill('Standar')
    await page.getByTestId('type-price-1').fill('1200000')
    await page.getByTestId('electricity-SUBMETER').click()
    await page.getByTestId('electricity-kwh').fill('1500')
    await page.getByTestId('water-METERAN').click()
    await page.getByTestId('water-m3').fill('3500')
    await page.getByTestId('type-save').click()
    await expect(page.getByText('Rp1.200.000/bulan')).toBeVisible()
    await page.goBack()
    await openFromHome(page, 'settings-add-rooms')
    await page.getByTestId('rooms-floor-0').fill('2')
    await page.getByTestId('rooms-save').click()
    await expect(page.getByText('2 kamar ditambahkan')).toBeVisible()
    // Without a ready worker, loading the page again offline would fail. The empty then keeps the
    // registration, which can't be handed over to the test, from being returned.
    await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}))
    await context.setOffline(true)

    const room = page.getByTestId('meter-room')
    const value = page.getByTestId('meter-value')
    const progress = page.getByTestId('meter-progress')
    await openFromHome(page, 'more-meters')
    await expect(room).toHaveText(/1 · Listrik$/)
    // On the smallest phone, too, no key lies under the button.
    await page.setViewportSize({ width: 320, height: 568 })
    const bar = await page.getByTestId('meter-save').boundingBox()
    const lastKey = await page.getByTestId('meter-key-⌫').boundingBox()
    expect(lastKey!.y + lastKey!.height).toBeLessThan(bar!.y)
    await typeValue(page, '1200,5')
    // A hurried thumb taps twice: the next meter must not be saved or skipped.
    await page.getByTestId('meter-save').dblclick()
    await expect(room).toHaveText(/1 · Air$/)
    // Two rooms with two meters each make 4. The second half of the double tap must not have
    // counted.
    await expect(progress).toHaveText('1 dari 4 sudah diisi')
    await typeValue(page, '35')

    // The phone ends the app, as it does while its camera is open.
    await page.goto('/')
    await page.getByText('Sari Dewi').click()
    await typePin(page, '1234')
    await openFromHome(page, 'more-meters')
    await expect(room).toHaveText(/1 · Air$/)
    // The 35 was typed but never saved, and still survives the reload. The next key adds to it,
    // which gives the 351 seen later.
    await expect(value).toHaveText('35')
    await typeValue(page, '1')
    await page.getByTestId('meter-save').tap()
    await expect(room).toHaveText(/2 · Listrik$/)
    // Sooner, it would be the second half of a double tap.
    await page.waitForTimeout(500)
    await page.getByTestId('meter-prev').tap()
    await expect(page.getByText('Sudah diisi 351 m³')).toBeVisible()
    // On a meter that is already saved, typing begins afresh: 36 replaces 351 and isn't added
    // behind it.
    await typeValue(page, '36')
    await page.getByTestId('meter-save').tap()
    // Still 2, as a correction replaces a reading and doesn't count as another one.
    await expect(progress).toHaveText('2 dari 4 sudah diisi')

    await page.goBack()
    await openFromHome(page, 'home-board')
    // Matches the room by its last digit, whatever stands before it.
    await page.getByText(/^\d*1$/).click()
    await expect(page.getByTestId('room-meter-AIR')).toContainText('Air: 36 m³')
    await page.getByTestId('room-meter-AIR').click()
    await expect(room).toHaveText(/1 · Air$/)
    // Opened from the room, the meter leads back there after saving and not on to the next one.
    await typeValue(page, '37')
    await page.getByTestId('meter-save').tap()
    await expect(page.getByTestId('room-meter-AIR')).toContainText('Air: 37 m³')
  },
)
