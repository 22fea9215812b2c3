/*
 * Drives the app in a browser to check what lies on top of what: a floating button, dialogs,
 * messages above the PIN keys, and enlarged text in its tile. The two helpers run inside the page
 * through evaluate, so they can use the DOM and their own argument but nothing else of this
 * module. One lists what a button covers or leaves out of reach, and an empty list is the good
 * result. The other turns a click that falls through a dialog into the word "tembus", which the
 * journeys then expect not to find.
 */
import { expect } from '@playwright/test'
import { createStore, openFromHome, typePin } from './people'
import { test } from './thumb'

/** Clicks that reach the page below a dialog leave a word on it. */
function noteClicksOnPage() {
  // The word goes into the body, outside root, so it stays to be found even if the app renders
  // root anew.
  const root = document.getElementById('root') as HTMLElement
  root.addEventListener('click', () => document.body.append('tembus'))
}

/** What else can be tapped at the height of a button, and what lies behind or below it. */
function tappableAround(button: Element) {
  // Probes a grid of points, 8 px apart, over the whole width of the window. A button from 600 to
  // 656 gives seven rows, 600 to 648, and a window 360 wide gives 45 columns, 4 to 356.
  const { top, bottom } = button.getBoundingClientRect()
  const found = new Set<string | null>()
  for (let y = top; y < bottom; y += 8) {
    for (let x = 4; x < innerWidth; x += 8) {
      // The topmost element at a point may be an icon or a span, so closest climbs to the link or
      // button around it. What lies right behind the button itself can't show up here, as the
      // button is on top.
      const hit = document.elementFromPoint(x, y)?.closest('a, button')
      if (hit && hit !== button) found.add(hit.textContent)
    }
  }
  // At the top of a page, content behind the button can still be scrolled out from under it, so
  // this part waits until the page has moved. With the button's top at 600, a link ending at 610
  // is then reported, one ending at 600 isn't.
  if (scrollY > 0) {
    for (const other of document.querySelectorAll('main :is(a, button)')) {
      const isBelow = other !== button && other.getBoundingClientRect().bottom > top
      if (isBelow) found.add(other.textContent)
    }
  }
  // Texts go back to the test instead of elements, as evaluate hands over plain data. A failure
  // thus names what was covered.
  return [...found]
}

test('the button for adding covers nothing, wherever the page was scrolled to', async ({
  page,
}) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  const add = page.getByTestId('home-new')
  for (const tab of ['nav-home', 'nav-rooms']) {
    await page.getByTestId(tab).click()
    await expect(page.getByTestId(tab === 'nav-home' ? 'home-board' : 'room-101')).toBeAttached()
    await expect(add).toBeInViewport({ ratio: 1 })
    expect(await add.evaluate(tappableAround)).toEqual([])
    await page.evaluate(() => scrollTo(0, document.body.scrollHeight))
    // Polled, because the layout may settle a moment after the scroll.
    await expect.poll(() => add.evaluate(tappableAround)).toEqual([])
  }
})

test('what lies over a page closes alone and keeps a hurried second tap', async ({ page }) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'home-board')
  // Holding for 800 ms picks the room; the short click further down opens it instead.
  await page.getByText('101', { exact: true }).click({ delay: 800 })
  await page.getByTestId('board-picked-type').click()
  const types = page.getByRole('heading', { name: 'Jenis kamar untuk 1 kamar' })
  await expect(types).toBeVisible()
  // The first Escape may close the upper layer alone: the picked rooms must outlast it, and the
  // second Escape lets go of them.
  await page.keyboard.press('Escape')
  await expect(types).toBeHidden()
  await expect(page.getByTestId('board-picked')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByTestId('board-picked')).toBeHidden()

  await page.getByText('101', { exact: true }).click()
  await page.getByTestId('room-edit').click()
  await page.getByTestId('room-delete').click()
  const no = page.getByRole('button', { name: 'Batal' })
  const { x, y } = (await no.boundingBox())!
  // Starts listening once the dialog is open, so the clicks that led here leave no word.
  await page.evaluate(noteClicksOnPage)
  // Taps go to coordinates, not to the button: the first one closes the dialog, and a locator
  // would then wait for a button that is gone.
  await page.touchscreen.tap(x + 10, y + 10)
  await page.touchscreen.tap(x + 10, y + 10)
  await expect(no).toBeHidden()
  await expect(page.getByText('tembus')).toBeHidden()
})

test('a second tap does not hit what lay below a closed dialog', async ({ page }) => {
  await createStore(page)
  await openFromHome(page, 'home-pin')
  const no = page.getByRole('button', { name: 'Batal' })
  await expect(no).toBeInViewport()
  const { x, y } = (await no.boundingBox())!
  await page.evaluate(noteClicksOnPage)
  await page.mouse.click(x + 10, y + 10)
  await expect(no).toBeHidden()
  await page.mouse.click(x + 10, y + 10)
  await expect(page.getByText('tembus')).toBeHidden()
})

test('the way back from the PIN leads to the names, and messages leave the keys in sight', async ({
  page,
}) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'home-lock')
  await page.getByTestId('login-contoh').click()
  await expect(page.getByRole('button', { name: 'OK' })).toBeInViewport({ ratio: 1 })
  await typePin(page, '9999')
  const refusal = page.getByText('Username atau PIN salah')
  await expect(refusal).toBeVisible()
  // The lower edge of the message has to end above the upper edge of the first key.
  const { y, height } = (await refusal.boundingBox())!
  const firstKey = (await page.getByRole('button', { name: '1', exact: true }).boundingBox())!
  expect(y + height).toBeLessThan(firstKey.y)

  await page.keyboard.press('Escape')
  await expect(page.getByText('Siapa yang bertugas?')).toBeVisible()
  await page.getByTestId('login-contoh').click()
  await expect(page.getByText('PIN contoh: 1234')).toBeVisible()
  await typePin(page, '1234')
  await expect(page.getByTestId('home-board')).toBeVisible()
})

test('the board says once how rooms are picked, and large letters stay in its tiles', async ({
  page,
}) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await openFromHome(page, 'home-board')
  const hint = page.getByTestId('board-picking-hint')
  await expect(hint).toBeVisible()
  await page.getByText('101', { exact: true }).click({ delay: 800 })
  await expect(page.getByTestId('board-picked')).toBeVisible()
  await page.getByRole('button', { name: 'Batal pilih' }).click()

  await page.getByText('104', { exact: true }).click()
  await page.getByTestId('room-repair').click()
  await page.evaluate(() => {
    document.documentElement.style.fontSize = '200%'
  })
  // The enlarged font is set on the document itself and would be lost if that were loaded anew, so
  // the board is reached by going back.
  await page.goBack()
  await expect(page.getByTestId('room-104')).toContainText('Perbaikan')
  await expect(hint).toBeHidden()
  // The difference is 0 when the content fits, and otherwise the number of pixels that stick out
  // sideways.
  const overflow = await page
    .getByTestId('room-104')
    .evaluate((tile) => tile.scrollWidth - tile.clientWidth)
  expect(overflow).toBe(0)
})
