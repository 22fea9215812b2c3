/*
 * A new store is turned into a house with rooms through the setup form, from a checked preview and
 * a refused empty price to the room board.
 */
import { expect } from '@playwright/test'
import { createStore } from './people'
import { test } from './thumb'

test('an owner sets up the whole house on the first day', async ({ page }) => {
  await createStore(page)
  await page.getByTestId('home-setup-go').click()
  await expect(page.getByTestId('setup-name')).toHaveValue('Kos Melati')
  await page.getByTestId('setup-floors').fill('3')
  await page.getByTestId('setup-per-floor').fill('5')
  // Three floors of five make 15, and floors count from 0, so the last room is 205.
  await expect(page.getByTestId('setup-preview')).toHaveText('15 kamar: 001, 002, 003 … 205')
  await page.getByTestId('setup-price').fill('')
  await page.getByTestId('setup-save').click()
  await expect(page.getByText('Isi harga sewa per bulan')).toBeVisible()
  await page.getByTestId('setup-price').fill('1500000')
  // A hurried thumb must not build the house twice.
  await page.getByRole('button', { name: 'Buat 15 kamar' }).dblclick()
  await expect(page.getByText('15 kamar siap di papan kamar')).toBeVisible()
  await page.getByText('Papan kamar', { exact: true }).click()
  await expect(page.getByText('Kosong 15')).toBeVisible()
})
