/*
 * Checks the rounding of halves, in money and elsewhere, and the splitting of a total into whole
 * shares.
 */
import { expect, test } from 'vitest'
import { bpsOf, roundHalfUp, roundMoney, splitByWeights } from './rounding'

test('halves of a rupiah go away from zero in money, and up elsewhere', () => {
  expect([2.5, -2.5, 0.5, -0.5, -2.6, -0.4].map(roundMoney)).toEqual([3, -3, 1, -1, -3, 0])
  expect([2.5, -2.5, -0.5].map(roundHalfUp)).toEqual([3, -2, 0])
  expect(bpsOf(100_000, 1100)).toBe(11_000)
})

// 10 over three equal weights is 3 each; the 1 left over goes to the first, as equal fractions
// keep their order.
test.each([
  [10, [1, 1, 1], [4, 3, 3]],
  [100, [1, 2, 0], [33, 67, 0]],
  [7, [0, 0], [0, 0]],
])('%i over %j gives %j', (total, weights, shares) =>
  expect(splitByWeights(total, weights)).toEqual(shares),
)
