/*
 * Checks the one way of writing JSON on which the checksum of a debt book rests, and then the
 * refusals of moveDebtBookIn, by code for bad content and by message for staff without the right.
 */
import { expect, test } from 'vitest'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { sha256Hex } from '../../values/hash'
import { canonicalJson } from './canonical-json'
import { moveDebtBookIn } from './move-debt-book'

// Only the outer sha256 is left out; the one inside "a" stays. 1e3 becomes 1000.0, as it was not
// written as a whole number, while the twenty digits of "c" all survive. Digits within a text are
// left alone.
test.each([
  [
    '{ "b": [1, 5.0, 1e3, -2.50],\n "a": {"z": null, "sha256": "x"}, "sha256": "y" }',
    '{"a":{"sha256":"x","z":null},"b":[1,5.0,1000.0,-2.5]}',
  ],
  [
    '{"a":"n1 \\" \\u00e9 \\/ \\u0001 12","b":1e21,"c":12345678901234567890}',
    '{"a":"n1 \\" é / \\u0001 12","b":1e+21,"c":12345678901234567890}',
  ],
])('%s is written in one way', (json, canonical) => {
  expect(canonicalJson(json, 'sha256')).toBe(canonical)
})

/**
 * The sum can be taken before it is added, since canonicalJson leaves that member out again.
 * Another sum can be given to get a wrong one.
 */
const packed = (content: string, sum = sha256Hex(canonicalJson(`{${content}}`, 'sha256'))) =>
  new TextEncoder().encode(`{"sha256":"${sum}", ${content}}`)

test('a debt book is refused, with what is wrong with it', async () => {
  const app = await testStore()
  const format = '"format":"dravio-utang-move"'
  const codeOf = (bytes: Uint8Array) => {
    try {
      return moveDebtBookIn(app.app.store(), bytes)
    } catch (error) {
      return (error as { code: string }).code
    }
  }
  const sound = packed(`${format}, "schema":1, "book":{"id":"a"}`)
  expect(codeOf(sound)).toBe('NOT_POS')
  expect(codeOf(packed(`${format}, "schema":2`))).toBe('SCHEMA_NEWER')
  // The text "1" is not taken for the number 1.
  expect(codeOf(packed(`${format}, "schema":"1"`))).toBe('SCHEMA_NEWER')
  expect(codeOf(packed(`${format}, "schema":1`, 'AB'))).toBe('HASH_BAD')
  expect(codeOf(packed('"format":"x", "schema":1'))).toBe('HASH_BAD')
  for (const text of ['', '[]', '{1:2}', 'x']) {
    expect(codeOf(new TextEncoder().encode(text))).toBe('HASH_BAD')
  }
  // Braces around 0xff, a byte that never occurs in UTF-8.
  expect(codeOf(new Uint8Array([0x7b, 0xff, 0x7d]))).toBe('HASH_BAD')
  signInAs(app, addStaff(app, 'ADMIN'))
  expect(() => moveDebtBookIn(app.app.store(), sound)).toThrow('Hanya pemilik toko')
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => moveDebtBookIn(app.app.store(), sound)).toThrow('Anda tidak memiliki akses')
})
