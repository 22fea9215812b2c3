/*
 * Puts a Bluetooth printer into the page and reads back what was sent to it. placePrinter is meant
 * to run in the browser, so it can't use anything imported here; the bytes it gathers in
 * window.printed are the one link to paper, which empties them as it reads.
 */
import type { Page } from '@playwright/test'
import { printedPaper } from '../printed-paper'

/** A printer nearby, which the user picks from the browser's list. */
export function placePrinter() {
  const printed: number[] = []
  const place = {
    properties: { write: true, writeWithoutResponse: false },
    writeValueWithResponse: async (bytes: Uint8Array) => void printed.push(...bytes),
  }
  const service = {
    uuid: '000018f0-0000-1000-8000-00805f9b34fb',
    getCharacteristic: async () => place,
  }
  const gatt = {
    connected: false,
    async connect() {
      gatt.connected = true
      return { getPrimaryServices: async () => [service] }
    },
    disconnect() {
      gatt.connected = false
    },
  }
  const bluetooth = {
    getAvailability: async () => true,
    requestDevice: async () => ({ name: 'RPP02N', gatt }),
  }
  Object.defineProperty(navigator, 'bluetooth', { value: bluetooth })
  // Hides the serial port, leaving Bluetooth as the way to a printer.
  Object.defineProperty(navigator, 'serial', { value: undefined })
  Object.assign(window, { printed })
}

/** What has come out of it since the last look. */
export const paper = async (page: Page) =>
  printedPaper(await page.evaluate<number[]>('window.printed.splice(0)'), 58)
