/*
 * Checks order, filter and search of the tenant list on four fixed people, without a store or a
 * clock.
 */
import { expect, test } from 'vitest'
import { findTenants, gatePresenceList, type PostTenant } from './presence-list'

const people: PostTenant[] = [
  ['Sari', '9', 1, false, null],
  ['Siti', '10', 1, true, '2027-03-05T01:00:00.000Z'],
  ['Budi', 'A-12', 2, true, '2027-03-05T02:00:00.000Z'],
  ['Maya', '120', 2, false, '2027-03-05T01:00:00.000Z'],
].map(([name, unitCode, floor, isOut, since]) => ({
  occupantId: name,
  name,
  unitCode,
  floor,
  isOut,
  since,
  presenceText: '',
})) as PostTenant[]

const names = (list: PostTenant[]) => list.map(({ name }) => name).join(' ')

// RECENT puts Budi's 02:00 first, leaves Siti before Maya, who share 01:00, and ends with Sari,
// who has no time.
test.each([
  [{}, 'Sari Siti Budi Maya'],
  [{ order: 'RECENT' }, 'Budi Siti Maya Sari'],
  [{ state: 'DI_LUAR' }, 'Siti Budi'],
  [{ state: 'DI_DALAM', floor: 2 }, 'Maya'],
] as const)('the filter %o shows %s', (filter, shown) => {
  expect(names(gatePresenceList(people, filter))).toBe(shown)
})

// Blanks and capitals do not matter, and "12" finds A-12 by the digits after the dash.
test.each([
  ['s', 'Sari Siti'],
  [' SI ', 'Siti'],
  ['12', 'Budi Maya'],
  ['a-1', 'Budi'],
  ['x', ''],
])('"%s" finds %s', (typed, found) => {
  expect(names(findTenants(people, typed))).toBe(found)
})
