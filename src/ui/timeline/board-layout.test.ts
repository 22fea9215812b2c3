/*
 * Checks the board's arithmetic without drawing anything: which stays are shown and in which lane,
 * how large days and rows become, where a block lies, and how periods are written.
 */
import { expect, test } from 'vitest'
import { boardSizes, packStayLanes, placeStay, rowHeight, staysBetween } from './board-layout'
import { dateRangeLabel, stayDateRangeText } from './day-ranges'

const firstDay = '2026-03-02'
/**
 * The id repeats the dates, so the expected lanes below can be read as periods.
 */
const stay = (from: string, to: string, id = `${from}/${to}`) => ({
  id,
  rowId: '101',
  from: `2026-03-${from}`,
  to: `2026-03-${to}`,
  label: 'Sari Dewi',
  status: 'CHECKED_IN',
})

test('stays that share a day take lanes of their own, whatever order they come in', () => {
  const stays = [
    stay('06', '07'),
    stay('04', '05'),
    stay('01', '04'),
    stay('05', '05'),
    stay('09', '12'), // after the last day
    stay('01', '01'), // before the first day
  ]
  // The week runs from 2 to 8 March. 04/05 begins on the day 01/04 ends, so it needs a second
  // lane; 05/05 begins a day after that end and fits in the first again.
  const lanes = packStayLanes(staysBetween(stays, firstDay, 7))
  expect(lanes.map((lane) => lane.map(({ id }) => id))).toEqual([
    ['01/04', '05/05', '06/07'],
    ['04/05'],
  ])
})

test('a narrow phone keeps days wide enough to tap, large letters make the rows higher', () => {
  // (360 - 112) / 7 is about 35, which is raised to the minimum of 56.
  const phone = boardSizes(360, 7, 1)
  expect(phone).toMatchObject({ labelWidth: 112, dayWidth: 56, laneHeight: 48 })
  expect(boardSizes(1008, 14, 1)).toMatchObject({ labelWidth: 168, dayWidth: 60 })
  // 14 * 5 * 1.45 + 16 = 117.5, held at the maximum of 96.
  expect(boardSizes(360, 7, 5).laneHeight).toBe(96)
  // No lanes count as one: 48 + 8 = 56. Two give 2 * 48 + 8 = 104.
  const heights = [0, 1, 2].map((lanes) => rowHeight(lanes, { id: '1', code: '101' }, phone))
  expect(heights).toEqual([56, 56, 104])
  // Here the text decides: 50 for the code and 18 for the type exceed the 56 of one lane.
  expect(rowHeight(1, { id: '1', code: '101', typeName: 'Standar' }, phone)).toBe(68)
})

// Days are 56 wide with 2 pixels free on either side. From the 3rd to the 4th starts at 1 * 56 + 2
// = 58 and measures 2 * 56 - 4 = 108.
test.each([
  ['03', '04', { left: 58, width: 108, startsEarlier: false, endsLater: false }],
  ['01', '04', { left: 2, width: 164, startsEarlier: true, endsLater: false }],
  ['01', '02', { left: 2, width: 52, startsEarlier: true, endsLater: false }],
  ['08', '20', { left: 338, width: 52, startsEarlier: false, endsLater: true }],
])('a stay from %s to %s March lies in the week of the 2nd', (from, to, place) => {
  expect(placeStay(stay(from, to), 1, firstDay, 7, boardSizes(360, 7, 1))).toEqual({
    top: 52,
    height: 44,
    ...place,
  })
})

// The long form names the first year only where the two differ.
test.each([
  ['2025-03-03', '2025-03-03', '3 Mar', '3 Mar 2025'],
  ['2025-03-03', '2025-03-09', '3–9 Mar', '3–9 Mar 2025'],
  ['2025-03-30', '2025-04-05', '30 Mar–5 Apr', '30 Mar–5 Apr 2025'],
  ['2025-12-29', '2026-01-04', '29 Des–4 Jan', '29 Des 2025–4 Jan 2026'],
])('the days from %s to %s read %s', (from, to, short, long) => {
  expect([stayDateRangeText(from, to), dateRangeLabel(from, to)]).toEqual([short, long])
})
