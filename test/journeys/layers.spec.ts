import { expect, test } from '@playwright/test'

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
  await page.evaluate(() =>
    document
      .getElementById('root')!
      .addEventListener('click', () => document.body.append('tembus')),
  )
  await page.touchscreen.tap(x + 10, y + 10)
  await page.touchscreen.tap(x + 10, y + 10)
  await expect(no).toBeHidden()
  await expect(page.getByText('tembus')).toBeHidden()
})
