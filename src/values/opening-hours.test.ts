/*
 * Checks how stored opening hours are read, including damaged ones, and that a week survives being
 * written and read again.
 */
import { expect, test } from 'vitest'
import { openingHoursToJson, parseOpeningHours, usualHours } from './opening-hours'

const monday = (hours: unknown) => JSON.stringify({ mon: hours })

// An empty object means readable text without any known day, undefined means unreadable. One bad
// time, such as "8:00" or "24:00", spoils the whole text, while a `closed` that is the text 'true'
// counts as false. Expected hours with an `open` are those of Monday.
test.each([
  ['{}', {}],
  ['{"sun":null,"holiday":{"open":"x"}}', {}],
  [monday({ open: '22:00', close: '02:00' }), { open: '22:00', close: '02:00', closed: false }],
  [
    monday({ open: '08:00', close: '21:00', closed: 'true' }),
    { open: '08:00', close: '21:00', closed: false },
  ],
  [monday({ open: '8:00', close: '21:00' }), undefined],
  [monday({ open: '08:00', close: '24:00' }), undefined],
  ['{"mon":"08:00","tue":{"open":"08:00","close":"21:00"}}', undefined],
  ['[]', undefined],
  ['null', undefined],
  ['08:00', undefined],
  ['', undefined],
  [null, undefined],
])('opening hours %s read as %o', (text, hours) =>
  expect(parseOpeningHours(text)).toEqual(hours && 'open' in hours ? { mon: hours } : hours),
)

test('a week is written in the order of its days, and an empty one as nothing', () => {
  const closed = { ...usualHours, closed: true }
  const text =
    '{"mon":{"open":"08:00","close":"21:00","closed":false},"sun":{"open":"08:00","close":"21:00","closed":true}}'
  // Sunday is handed over first and still written last.
  expect(openingHoursToJson({ sun: closed, mon: usualHours })).toBe(text)
  expect(parseOpeningHours(text)).toEqual({ mon: usualHours, sun: closed })
  expect(openingHoursToJson({})).toBeNull()
})
