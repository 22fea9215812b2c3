/*
 * Runs each sample through asciiText and through foldToAscii, which holds the string and the bytes
 * of the folding to the same expected text.
 */
import { expect, test } from 'vitest'
import { asciiText, foldToAscii } from './ascii'

test.each([
  ['Café Señorita', 'Cafe Senorita'],
  ['Kamar A1 · 1–30 hari — “lunas” • ‘baru’', 'Kamar A1 - 1-30 hari - "lunas" * \'baru\''],
  ['3 × 3,5 m² −5…', '3 x 3,5 m2 -5.'],
  ['Rp\u00a01.000', 'Rp 1.000'],
  ['a→b ß 🏠', 'a?b ? ?'], // an emoji is one sign, though two UTF-16 units
  ['a\tb\nc\x7f', 'a?b?c?'],
])('%j prints as %j', (text, ascii) => {
  expect(asciiText(text)).toBe(ascii)
  expect(new TextDecoder().decode(foldToAscii(text))).toBe(ascii)
})
