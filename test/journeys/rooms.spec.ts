/*
 * Sets up rooms the way an owner does, with the slips that happen on a phone. The first test
 * follows a half-filled form through a detour, a new load and a deliberate leave. The second goes
 * from the first room type to 40 rooms and then hands the phone to a member of staff with fewer
 * rights. The third gives a second building a room name that the first one already has.
 */
import { expect, type Locator } from '@playwright/test'
import { fillPhone, houseOfTwoBuildings } from './filled-phone'
import { createStore, openFromHome, signIn, typePin } from './people'
import { test } from './thumb'

/** As a hurried thumb does on a slow phone: the page has saved, but still stands there. */
const tapAgainWhileClosing = (button: Locator) =>
  button.evaluate((element: HTMLElement) => {
    // The next `history.go` is held back for 100 ms, and in that gap the button is tapped a second
    // time. The original is put back first, so the second tap and the delayed step use the real
    // one. It only bites where closing the page goes through `history.go`.
    const { go } = history
    history.go = (steps) => {
      history.go = go
      setTimeout(() => {
        element.click()
        history.go(steps)
      }, 100)
    }
    // The first tap, which must come after the replacement is in place.
    element.click()
  })

test('what was typed waits for its owner, and only the button saves', async ({ page }) => {
  await createStore(page)
  await openFromHome(page, 'settings-add-rooms')
  const rooms = page.getByTestId('rooms-floor-0')
  // Tapped and typed, not filled: the field starts with 5, so the 8 replaces it only if the tap
  // selects what stands there.
  await rooms.tap()
  await page.keyboard.type('8')
  await expect(rooms).toHaveValue('8')

  await page.getByRole('link', { name: 'Buat jenis kamar dulu' }).click()
  await page.getByTestId('types-add').click()
  // One character more than the 60 allowed.
  await page.getByTestId('type-name').fill('x'.repeat(61))
  const price = page.getByTestId('type-price-1')
  await price.fill('1250000')
  // The caret stands behind the 5 of 1.250.000. Backspace leaves 120.000, and the 3 must land
  // behind the 2 to give 1.230.000, so the caret has to keep its place among the digits while the
  // points move.
  await price.evaluate((field: HTMLInputElement) => field.setSelectionRange(4, 4))
  await page.keyboard.press('Backspace')
  await page.keyboard.type('3')
  await expect(price).toHaveValue('1.230.000')
  // Enter leads to the next price and must not save the form.
  await page.keyboard.press('Enter')
  await expect(page.getByTestId('type-price-3')).toBeFocused()
  await page.getByTestId('type-save').click()
  await expect(page.getByTestId('type-name')).toHaveAccessibleDescription(/maksimal 60 karakter/)
  await page.getByTestId('type-name').fill('Standar')
  await page.getByTestId('type-save').click()
  await expect(page.getByText('Rp1.230.000/bulan')).toBeVisible()
  await page.goBack()
  await expect(rooms).toHaveValue('8')

  // Loads the app anew, so the 8 can't come from the memory of the page. It has to be found again
  // after signing in.
  await page.goto('/')
  await page.getByText('Sari Dewi').click()
  await typePin(page, '1234')
  await openFromHome(page, 'settings-add-rooms')
  await expect(rooms).toHaveValue('8')
  await page.goBack()
  // Leaving on purpose drops the draft, so the form opens with its own 5 again.
  await page.getByTestId('form-leave').click()
  await expect(page.getByTestId('settings-add-rooms')).toBeVisible()
  await openFromHome(page, 'settings-add-rooms')
  await expect(rooms).toHaveValue('5')
})

test('an owner sets up the rooms, and a guard takes over the phone', async ({ page }) => {
  await createStore(page)
  await openFromHome(page, 'settings-types')
  await page.getByTestId('types-add').click()
  await page.getByTestId('type-name').fill('Standar')
  await page.getByTestId('type-price-1').fill('1200000')
  await expect(page.getByTestId('type-price-1')).toHaveValue('1.200.000')
  await tapAgainWhileClosing(page.getByTestId('type-save'))
  // A type saved twice by the double tap would fail here, because the text would match two
  // elements.
  await expect(page.getByText('Rp1.200.000/bulan · 0 kamar')).toBeVisible()

  await page.goBack()
  await openFromHome(page, 'settings-add-rooms')
  // 14 rooms on the first floor and 13 on each of the two others make the 40.
  await page.getByTestId('rooms-floor-0').fill('14')
  for (const index of [1, 2]) {
    await page.getByTestId('rooms-add-floor').click()
    await page.getByTestId(`rooms-floor-${index}`).fill('13')
  }
  await page.getByTestId('rooms-save').click()
  await expect(page.getByText('40 kamar ditambahkan')).toBeVisible()

  await openFromHome(page, 'home-board')
  await expect(page.getByTestId('board-filter-KOSONG')).toHaveText('Kosong 40')
  await page.getByText('002', { exact: true }).click()
  await page.getByTestId('room-repair').click()
  await expect(page.getByTestId('room-status')).toContainText('Perbaikan')
  await page.goBack()
  // A room under repair no longer counts as free: 40 less 1.
  await expect(page.getByTestId('board-filter-KOSONG')).toHaveText('Kosong 39')

  // Whoever signs in starts at the home, wherever the page was loaded anew.
  await page.goto('/staf')
  await page.getByText('Sari Dewi').click()
  await typePin(page, '1234')
  await expect(page).toHaveURL('/')
  await openFromHome(page, 'settings-staff')
  await page.getByTestId('staff-add').click()
  await page.getByLabel('Nama', { exact: true }).fill('Budi Santoso')
  await page.getByLabel('Username').fill('budi')
  await page.getByLabel('PIN (4–8 angka)').fill('4321')
  await page.getByLabel('Ulangi PIN').fill('4321')
  // Who doesn't wait for the answer is taken back once, not twice.
  await page.getByTestId('staff-save').evaluate((save: HTMLElement) => {
    // Both clicks happen in one go inside the page, so the way back is taken before the answer to
    // the save can arrive.
    save.click()
    document.querySelector<HTMLElement>('[aria-label="Kembali"]')?.click()
  })
  await expect(page.getByText('Staf Budi Santoso ditambahkan')).toBeVisible()
  // Still finding this button shows that the page went back one step only, to the list of staff.
  await page.getByTestId('staff-add').click()

  await page.goto('/')
  await page.getByText('Budi Santoso').click()
  await typePin(page, '4321')
  await openFromHome(page, 'home-settings')
  // Awaited first, so that the next line judges settings that are already drawn.
  await expect(page.getByTestId('settings-printer')).toBeVisible()
  await expect(page.getByTestId('settings-staff')).toBeHidden()
})

test('the second building gets its rooms', async ({ page }) => {
  await fillPhone(page, await houseOfTwoBuildings())
  await signIn(page)
  await openFromHome(page, 'settings-add-rooms')
  await page.getByTestId('rooms-pattern-BEBAS').click()
  await page.getByTestId('rooms-free').fill('A1')
  await page.getByTestId('rooms-save').click()
  await expect(page.getByTestId('rooms-free')).toHaveAccessibleDescription(
    /sudah ada di gedung ini/,
  )
  // The form keeps A1 while the building changes. A room name has to be unique within its
  // building, not across the store.
  await page.getByRole('button', { name: 'Cimahi' }).click()
  await page.getByTestId('rooms-save').click()
  await expect(page.getByText('1 kamar ditambahkan')).toBeVisible()
})
