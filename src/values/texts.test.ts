/*
 * Checks the texts that people read and type: amounts, edits in a money field, names and days. The
 * expected local times lie seven hours ahead of UTC, so the tests need to run in such a time zone.
 */
import { expect, test } from 'vitest'
import {
  addDays,
  dayBefore,
  daysBetween,
  dayTimeText,
  localDay,
  monthDate,
  parseYmd,
  shortDateText,
  shortDateTimeText,
} from './days'
import { amountOf, editAmount, groupDigits, rupiahText } from './money'
import { cleanDisplayName } from './texts'

test.each([
  [0, 'Rp0'],
  [999, 'Rp999'],
  [1000, 'Rp1.000'],
  [1250000, 'Rp1.250.000'],
  [-5000, '-Rp5.000'],
])('%i rupiah read %s', (amount, text) => expect(rupiahText(amount)).toBe(text))

// Without a caret the whole text counts as standing before it, so the cut to twelve digits drops
// the last ones.
test.each([
  ['9876543', '9.876.543'],
  ['9.876.5434', '98.765.434'],
  ['1234567890123', '123.456.789.012'], // a thirteenth digit changes nothing
  ['Rp 12.500,-', '12.500'],
  ['007', '7'],
  ['0', '0'],
  ['', ''],
])('typing "%s" into a money field shows "%s"', (typed, shown) => {
  expect(editAmount(typed).text).toBe(shown)
  expect(groupDigits(amountOf(shown))).toBe(shown || '0')
})

// The bar is the caret and "<" is backspace. In the first row 12503 stands before the caret and
// 000 after it, which gives 12.503.000; the caret then goes left past three digits and the dot.
test.each([
  ['1.250.|000', '3', '12.503|.000'],
  ['|250.000', '1', '1|.250.000'],
  ['1.250.|000', '<', '1.250|.000'], // past the dot first
  ['1.250|.000', '<', '125|.000'],
  ['1|.050.000', '<', '|050.000'], // a 2 is about to take the place of the 1
  ['|050.000', '2', '2|.050.000'],
  ['123.456|.789.012', '5', '123.456|.789.012'], // a thirteenth digit changes nothing
  ['|500', '0', '|500'],
])('in a money field, "%s" with "%s" becomes "%s"', (before, key, after) => {
  const caret = before.indexOf('|')
  // Backspace takes away the sign before the caret, which may be a dot: then no digit is lost and
  // only the caret moves.
  const left = key === '<' ? before.slice(0, caret - 1) : before.slice(0, caret) + key
  const { text, caret: next } = editAmount(left + before.slice(caret + 1), left.length)
  expect(`${text.slice(0, next)}|${text.slice(next)}`).toBe(after)
})

// An emoji is two units of a JavaScript string, yet 40 of them remain: the limit counts whole
// signs. In the last row the cut would end on a space, which goes too.
test.each([
  [' Sari\u200B\n  Dewi\u202E ', 'Sari Dewi'],
  ['\u200B\uFEFF', undefined],
  [null, undefined],
  ['😀'.repeat(45), '😀'.repeat(40)],
  [`${'a'.repeat(39)} b`, 'a'.repeat(39)],
])('the name %j is shown as %j', (name, shown) => expect(cleanDisplayName(name)).toBe(shown))

test('days are read, moved and shown without time-zone shifts', () => {
  expect(shortDateText('2026-03-05')).toBe('5 Mar 2026')
  expect([shortDateText(null), shortDateText('2026-3-5'), shortDateText('2026-13-05')]).toEqual([
    '-',
    '-',
    '-',
  ])
  expect(addDays('2026-12-31', 1)).toBe('2027-01-01')
  expect(daysBetween('2028-02-28', '2028-03-01')).toBe(2)
  // Month 14 of 2026 is February 2027, where the 30th becomes the 28th; month 0 would be December
  // 2025, so -1 is November.
  expect([monthDate(2028, 2, 31), monthDate(2026, 14, 30), monthDate(2026, -1, 5)]).toEqual([
    '2028-02-29',
    '2027-02-28',
    '2025-11-05',
  ])
  // 2100 is no leap year, as it divides by 100 but not by 400.
  expect(['2100-03-01', '2026-01-01', '2026-05-10'].map(dayBefore)).toEqual([
    '2100-02-28',
    '2025-12-31',
    '2026-05-09',
  ])
  expect(() => parseYmd('2026-02-30')).toThrow()
  // 18:00 UTC is already 01:00 of the next day there.
  expect(localDay(new Date('2026-03-14T18:00:00Z'))).toBe('2026-03-15')
  expect(dayTimeText('2026-03-05T01:07:00.000Z')).toBe('5 Mar 08:07')
  expect(shortDateTimeText('2026-12-05T00:03:00.000Z')).toBe('5 Des 2026, 07.03')
})
