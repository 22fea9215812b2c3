/*
 * Checks what `errorText` tells the user and what `String` gives to support: the code, the message
 * and, if there are any, the details in brackets.
 */
import { expect, test } from 'vitest'
import { AppError, errorText } from './app-error'

test('an error shows its message to the user and its details to support', () => {
  expect(errorText(new AppError('VALIDATION', 'Nama wajib diisi'))).toBe('Nama wajib diisi')
  expect(errorText(new TypeError('x'))).toBe('Terjadi kesalahan: TypeError: x')
  // This failure is known only by words in its message, and then advice replaces them.
  expect(
    errorText(new TypeError('Failed to fetch dynamically imported module: https://x/a.js')),
  ).toMatch('Sambungkan HP ke internet sebentar')
  expect(String(new AppError('BT_OFF', 'Bluetooth mati'))).toBe('BT_OFF: Bluetooth mati')
  expect(String(new AppError('BT_OFF', 'Bluetooth mati', 'kode 3'))).toBe(
    'BT_OFF: Bluetooth mati [kode 3]',
  )
})
