/*
 * Tests the plain calculations behind facility checks: the days a schedule falls on and its
 * wording, how near an expiry date is, and how stored stock is read. Days and zone are passed in,
 * so neither the clock nor a store plays a part.
 */
import { expect, test } from 'vitest'
import { calendarDays, checkDueDays, scheduleText } from './check-schedule'
import { facilityExpiryState, stockOf } from './facility-records'

/**
 * Weekday and month day are null, so rows that give only a schedule test the fallbacks. The
 * creation time is early enough to hide none of the days in the table.
 */
const task = { every: '', weekday: null, month_day: null, created_at: '2027-01-01T00:00:00.000Z' }

test.each<[string, Partial<typeof task> | object, string, string, string[]]>([
  ['Setiap hari', { every: 'DAILY' }, '2027-02-28', '2027-03-01', ['2027-02-28', '2027-03-01']],
  [
    'Setiap Minggu',
    { every: 'WEEKLY', weekday: 7 },
    '2027-03-01',
    '2027-03-14',
    ['2027-03-07', '2027-03-14'],
  ],
  [
    'Setiap tanggal 15',
    { every: 'MONTHLY', month_day: 15 },
    '2027-02-16',
    '2027-03-31',
    ['2027-03-15'],
  ],
  // Short months, and a leap year.
  [
    'Setiap tanggal 31',
    { every: 'MONTHLY', month_day: 31 },
    '2028-02-01',
    '2028-04-30',
    ['2028-02-29', '2028-03-31', '2028-04-30'],
  ],
  ['Setiap 1 Jan', { every: 'YEARLY' }, '2027-12-01', '2028-02-01', ['2028-01-01']],
  [
    'Setiap 29 Feb',
    { every: 'YEARLY', month_day: 229 },
    '2027-01-15',
    '2028-12-31',
    ['2027-02-28', '2028-02-29'],
  ],
  // Other devices may store what nobody can choose here.
  ['Setiap Senin', { every: 'WEEKLY' }, '2027-03-01', '2027-03-31', []],
  ['Setiap 1 Des', { every: 'YEARLY', month_day: 1301 }, '2027-01-01', '2028-12-31', []],
])('%s', (text, schedule, from, to, due) => {
  // Days and wording fall back differently on odd rows. Without a weekday no day matches, yet the
  // text says Senin; 1301 means month 13, which never comes, yet the text stops at Des.
  expect(checkDueDays({ ...task, ...schedule }, calendarDays(from, to), 'WIB')).toEqual(due)
  expect(scheduleText({ ...task, ...schedule })).toBe(text)
})

test('a check begins on the day that the house has when somebody asks for it', () => {
  // 17:30 UTC is 00:30 of the next day in WIB, so the check starts on 4 January.
  const asked = { ...task, every: 'DAILY', created_at: '2027-01-03T17:30:00.000Z' }
  const days = calendarDays('2027-01-03', '2027-01-04')
  expect(checkDueDays(asked, days, 'WIB')).toEqual(['2027-01-04'])
  // The last millisecond of 3 January in WIB, so that day still counts.
  expect(checkDueDays({ ...asked, created_at: '2027-01-03T16:59:59.999Z' }, days, 'WIB')).toEqual([
    '2027-01-03',
    '2027-01-04',
  ])
})

// Thirty days ahead is still SOON and 31 is OK; the last day itself counts as SOON with 0 left.
// Text that is no date is treated like no date at all.
test.each([
  [null, 'NONE', 0],
  ['kapan-kapan', 'NONE', 0],
  ['2027-03-04', 'EXPIRED', -1],
  ['2027-03-05', 'SOON', 0],
  ['2027-04-04', 'SOON', 30],
  ['2027-04-05', 'OK', 31],
])('on 5 March what lasts until %s is %s', (expiresOn, state, daysLeft) => {
  expect(facilityExpiryState(expiresOn, '2027-03-05')).toEqual({ state, daysLeft })
})

// Stock is repaired field by field: 2.7 becomes 2, "?" falls back to 1 in use, and empty is kept.
// WIFI has no stock even when its row holds some.
test.each([
  ['GAS', null, { inUse: 1, spare: 2 }],
  ['GALON', '{"spare":0}', { inUse: 1, spare: 0 }],
  ['GAS', '{"spare":2.7,"inUse":"?","empty":4}', { inUse: 1, spare: 2, empty: 4 }],
  ['WIFI', '{"spare":1}', undefined],
])('%s with the stock %s', (kind, stock_json, stock) => {
  expect(stockOf({ kind, stock_json })).toEqual(stock)
})
