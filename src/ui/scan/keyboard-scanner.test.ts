/*
 * Feeds scannedKeys made-up keys and times, so the limits between scanner and person are checked
 * without a browser or real waiting.
 */
import { expect, test } from 'vitest'
import { scannedKeys } from './keyboard-scanner'

const plain = { ctrlKey: false, altKey: false, metaKey: false }

/** Types with a pause before each key, and gives what was scanned and which keys were taken. */
function type(keys: string[], pause: number, lastPause = pause) {
  const codes: string[] = []
  const take = scannedKeys((code) => codes.push(code))
  let at = 0
  const taken = keys.map((key, i) => {
    // Only the last key, the one that ends the code, gets its own pause.
    at += i === keys.length - 1 ? lastPause : pause
    return take({ key, ...plain }, at)
  })
  return { codes, lastTaken: taken.at(-1) }
}

// In the last row the keys come at 10, 20, 30 and 91 ms. The gap of 61 clears the text, so Enter
// finds nothing to report.
test.each([
  ['DK1.aB-_x', 'Enter', 10, 10, ['DK1.aB-_x']],
  ['ABC', 'Tab', 60, 60, ['ABC']],
  ['AB', 'Enter', 10, 10, []],
  [' A ', 'Enter', 10, 10, []],
  ['ABC', 'Enter', 61, 61, []], // a person
  ['ABC', 'Enter', 10, 61, []],
])('%j and %s, %i and %i ms apart: %j', (text, end, pause, lastPause, codes) => {
  const typed = type([...text, end], pause, lastPause)
  expect(typed).toEqual({ codes, lastTaken: codes.length > 0 })
})

test('capitals come with a shift key, and shortcuts stay the browser’s', () => {
  expect(type(['Shift', 'A', 'b', 'Shift', 'C', 'Enter'], 5).codes).toEqual(['AbC'])
  const take = scannedKeys(() => {})
  // False leaves the key to the browser.
  expect(take({ key: 'r', ...plain, ctrlKey: true }, 0)).toBe(false)
})
