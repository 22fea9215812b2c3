/*
 * Checks due times, lateness and closing by itself with fixed targets and an explicit `now`, so
 * that no clock or database is involved. Cases that need another state spread their changes over a
 * copy of the shared ticket.
 */
import { expect, test } from 'vitest'
import { type ResponseTargets, ticketDueAt, ticketSla } from './response-target'

const targets: ResponseTargets = new Map([
  ['BIASA', 4320],
  ['PENTING', 1440],
  ['DARURAT', 60],
])

const ticket: Parameters<typeof ticketSla>[0] = {
  id: 't1',
  status: 'DITERIMA',
  urgency: 'DARURAT',
  assignee_user_id: null,
  created_at: '2025-01-01T10:00:00.000Z',
  updated_at: '2025-01-02T10:00:00.000Z',
  status_since: null,
}

// 60 minutes after ten is 11:00. The ticket is late from that very millisecond, while lateMinutes
// rounds down: 59:59.999 past it is still 59.
test.each([
  ['10:59:59.999', false, 0],
  ['11:00:00.000', true, 0],
  ['11:59:59.999', true, 59],
])('an emergency reported at ten is late at %s: %s', (time, late, lateMinutes) => {
  const state = ticketSla(ticket, targets, `2025-01-01T${time}Z`)
  expect(state).toMatchObject({ dueAt: '2025-01-01T11:00:00.000Z', late, lateMinutes })
  // The key holds the start of the wait and not the current time, so it stays the same however
  // late the ticket gets.
  expect(state.escalationKey).toBe(late ? `kos-due|t1|DARURAT|${ticket.created_at}` : null)
  expect(state.notify).toEqual(late ? ['GUARDS', 'OWNER'] : [])
})

test('only who waits can be late, and whoever has the ticket hears of it', () => {
  const later = '2025-02-01T00:00:00.000Z'
  const stateOf = (changes: Partial<typeof ticket>) =>
    ticketSla({ ...ticket, ...changes }, targets, later)
  expect(stateOf({ status: 'DIKERJAKAN' })).toMatchObject({
    waiting: false,
    dueAt: null,
    late: false,
  })
  expect(stateOf({ assignee_user_id: 'u1' }).notify).toEqual(['ASSIGNEE', 'OWNER'])
  // A time that no phone can read must not take the list down.
  expect(stateOf({ created_at: 'kemarin' })).toMatchObject({ dueAt: null, late: false })
  // An urgency without a target takes that of BIASA: 4320 minutes are three days.
  expect(ticketDueAt(ticket.created_at, 'X', targets)).toBe('2025-01-04T10:00:00.000Z')
})

// Three days count from status_since or, without it, from updated_at, which is a day later here.
test.each([
  ['2025-01-01T10:00:00.000Z', '2025-01-04T10:00:00.000Z'],
  [null, '2025-01-05T10:00:00.000Z'], // its history has not arrived yet
])('a ticket finished at %s closes by itself at %s', (status_since, closeAt) => {
  const finished = { ...ticket, status: 'SELESAI' as const, status_since }
  expect(ticketSla(finished, targets, closeAt)).toMatchObject({ closeAt, autoClose: true })
  expect(ticketSla(finished, targets, '2025-01-04T09:59:59.999Z').autoClose).toBe(false)
})
