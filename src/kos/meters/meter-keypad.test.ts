/*
 * Presses keys one by one from an empty field to check the keypad's text and value, and separately
 * parses what the phone's own keyboard gives.
 */
import { expect, test } from 'vitest'
import {
  type MeterKey,
  parseTypedMeterValue,
  pressMeterKey,
  shownMeterText,
  typedMeterMilli,
} from './meter-keypad'

// In the last case twelve digits fill the field: the 3 is dropped, the comma still fits, the 5
// doesn't.
test.each([
  ['05', '5', 5_000],
  [',', '0', null],
  ['2071,', '2.071,', 2_071_000],
  ['12,3456', '12,345', 12_345],
  ['12,,5', '12,5', 12_500],
  ['12,⌫', '12', 12_000],
  ['1234567890123,5', '123.456.789.012,', 123_456_789_012_000],
])('the keys %s show %s', (keys, shown, milli) => {
  const typed = [...keys].reduce((text, key) => pressMeterKey(text, key as MeterKey), '')
  expect([shownMeterText(typed), typedMeterMilli(typed)]).toEqual([shown, milli])
})

test.each([
  ['12.5', 12_500],
  ['12,5', 12_500],
  [' 2071.25 ', 2_071_250],
  ['2.071', null], // 2071 or 2,071
  ['2.071,5', null],
  ['', null],
])('"%s" from a keyboard is %s', (typed, milli) => expect(parseTypedMeterValue(typed)).toBe(milli))
