/*
 * Checks where a round of meters resumes after a break, and where it starts once all lines are
 * done.
 */
import { expect, test } from 'vitest'
import { placeToGoOn } from './round-place'

const lines = ['A', 'B', 'C', 'D'].map((key) => ({ key, isDone: key === 'A' || key === 'C' }))
const today = '2026-03-05'

// In the third row C is done and has no typed text, so the search runs C, D, A, B and stops at D.
test.each([
  [{}, 'B', ''],
  [{ on: today, key: 'C', typed: '207' }, 'C', '207'],
  [{ on: today, key: 'C', typed: '' }, 'D', ''],
  [{ on: '2026-03-04', key: 'D', typed: '207' }, 'B', ''],
  [{ on: today, key: 'gone', typed: '207' }, 'B', ''],
])('after %j a round goes on at %s', (kept, key, typed) =>
  expect(placeToGoOn(lines, kept, today)).toEqual({ key, typed }),
)

test('a round that is complete begins anew', () => {
  const done = lines.map((line) => ({ ...line, isDone: true }))
  expect(placeToGoOn(done, { on: today, key: 'D', typed: '' }, today).key).toBe('A')
})
