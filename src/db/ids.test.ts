/*
 * Checks the shape and order of new row ids, the fixed id of a text and the UTC form of
 * timestamps, with the app's clock replaced to repeat a millisecond or run backwards.
 */
import { expect, test } from 'vitest'
import { isoUtc, setAppClock } from './clock'
import { newId, stableIdFromText } from './ids'

test('ids keep rising, within a millisecond and when the clock is set back', () => {
  const start = timeOf(newId()) + 1 // later than any id that was made before
  const ids: string[] = []
  for (const ms of [0, 0, 0, 1, -5000, -5000, 2]) {
    setAppClock(() => new Date(start + ms))
    ids.push(newId())
  }
  // Equal only if no id came twice and each sorts after the one before.
  expect(ids).toEqual([...new Set(ids)].sort())
  for (const id of ids) {
    expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-7[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/)
  }
  expect(timeOf(ids[0]!)).toBe(start)
})

/**
 * The first 12 hex digits are the milliseconds; only one dash lies among them.
 */
const timeOf = (id: string) => Number.parseInt(id.replace('-', '').slice(0, 12), 16)

test('a text gives the same id on every phone', () => {
  // The SHA-256 of abc, with the 13th digit c and the 17th digit 4 both turned into 8.
  expect(stableIdFromText('abc')).toBe('ba7816bf-8f01-8fea-8141-40de5dae2223')
})

test('timestamps are UTC', () => {
  expect(isoUtc(new Date('2026-03-15T10:05:07.250+07:00'))).toBe('2026-03-15T03:05:07.250Z')
})
