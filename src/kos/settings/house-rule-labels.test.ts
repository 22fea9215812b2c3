/*
 * Checks the short labels on rules that went through `mergeHouseRules`, so its defaults count too:
 * the last case names no smoking rule yet reads `Tanpa rokok`.
 */
import { expect, test } from 'vitest'
import { houseRuleLabels } from './house-rule-labels'
import { mergeHouseRules } from './house-rules'

// An overnight price of 0 gives the label without a price.
test.each([
  [
    { couples: true, smoking: 'AREA', pets: 'SOME', overnight: 'YES', overnightPriceIdr: 25_000 },
    'CAMPUR',
    'Campur · Pasutri boleh · Tanpa rokok · Hewan tertentu boleh · Tamu menginap Rp25.000/malam',
  ],
  [
    { smoking: 'YES', pets: 'YES', overnight: 'YES', overnightPriceIdr: 0 },
    'PUTRI',
    'Khusus wanita · Boleh hewan · Tamu boleh menginap',
  ],
  // What only a newer phone knows is left out.
  [{ pets: 'FISH', overnight: 'NO' }, 'PUTRA', 'Khusus pria · Tanpa rokok · Tanpa tamu menginap'],
])('the rules %j of a room for %s in short', (rules, genderRule, text) => {
  expect(houseRuleLabels(mergeHouseRules(rules, {}, genderRule))).toBe(text)
})
