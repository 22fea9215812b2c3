import { expect, test } from '@playwright/test'
import { createStore } from './people'

/** Clicks that reach the page below a dialog leave a word on it. */
function noteClicksOnPage() {
  const root = document.getElementById('root') as HTMLElement
  root.addEventListener('click', () => document.body.append('tembus'))
}

test('what lies over a page closes alone and keeps a hurried second tap', async ({ page }) => {
  await page.goto('/')
  await page.getByTestId('kos-sample-open').click()
  await page.getByTestId('home-rooms').click()
  await page.getByText('101', { exact: true }).click({ delay: 800 })
  await page.getByTestId('board-picked-type').click()
  const types = page.getByRole('heading', { name: 'Jenis kamar untuk 1 kamar' })
  await expect(types).toBeVisible()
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
  await page.evaluate(noteClicksOnPage)
  await page.touchscreen.tap(x + 10, y + 10)
  await page.touchscreen.tap(x + 10, y + 10)
  await expect(no).toBeHidden()
  await expect(page.getByText('tembus')).toBeHidden()
})

test('a second tap does not hit what lay below a closed dialog', async ({ page }) => {
  await createStore(page)
  await page.getByTestId('home-pin').click()
  const no = page.getByRole('button', { name: 'Batal' })
  await expect(no).toBeInViewport()
  const { x, y } = (await no.boundingBox())!
  await page.evaluate(noteClicksOnPage)
  await page.mouse.click(x + 10, y + 10)
  await expect(no).toBeHidden()
  await page.mouse.click(x + 10, y + 10)
  await expect(page.getByText('tembus')).toBeHidden()
})
