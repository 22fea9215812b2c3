/*
 * Checks that a tap's single point leaves a signature unsigned, and that new points join the last
 * stroke only once one has begun.
 */
import { expect, test } from 'vitest'
import { extendLast, isUnsigned } from './strokes'

test('only a drag signs, taps do not', () => {
  const at = (x: number) => ({ x, y: 10 })
  expect(extendLast([], [at(1)])).toEqual([])
  const taps = [[at(1)], [at(5)]]
  expect([[], taps].map(isUnsigned)).toEqual([true, true])
  const drawn = extendLast(taps, [at(6), at(7)])
  expect(drawn).toEqual([[at(1)], [at(5), at(6), at(7)]])
  expect(isUnsigned(drawn)).toBe(false)
})
