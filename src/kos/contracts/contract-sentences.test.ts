/*
 * Checks the exact wording of agreements, late fees and the rule for booking money, from what is
 * stored to the sentence in the contract.
 */
import { expect, test } from 'vitest'
import { agreementText } from './contract-agreement'
import { bookingRuleSentence, lateFeeSentence } from './contract-sentences'

test.each([
  ['LINK', 'Sudah disetujui (lewat tautan)'],
  ['IN_STORE', 'Sudah disetujui (di tempat)'],
] as const)('an agreement by %s reads "%s"', (agreed_channel, text) => {
  expect(agreementText({ agreed_at: '2026-03-05', agreed_channel })).toBe(text)
})

// Some rows carry values their mode doesn't use: the cap of ONCE and the amount of OFF must not
// show. 250 basis points read "2,5%", while 200 read "2%" without a decimal.
test.each([
  [
    { mode: 'PER_DAY', amount_idr: 10_000, cap_idr: 50_000 },
    'Rp10.000 per hari, paling banyak Rp50.000',
  ],
  [{ mode: 'ONCE', amount_idr: 10_000, cap_idr: 50_000 }, 'Rp10.000 sekali'],
  [{ mode: 'PERCENT', bps: 250 }, '2,5% dari sisa tagihan'],
  [{ mode: 'PERCENT', bps: 200 }, '2% dari sisa tagihan'],
  [{ mode: 'OFF', amount_idr: 10_000 }, 'tidak ada'],
])('the late fee %j is "%s"', (late, text) => expect(lateFeeSentence(late)).toBe(text))

// Without a rule (null) the money is taken off the first rent.
test('booking money goes to the deposit only where that was agreed', () => {
  expect(bookingRuleSentence('JADI_DEPOSIT')).toMatch(/^menjadi bagian uang jaminan/)
  expect([bookingRuleSentence('POTONG_SEWA'), bookingRuleSentence(null)]).toEqual(
    Array(2).fill('memotong sewa pertama; bila batal sebelum masuk, tanda jadi hangus'),
  )
})
