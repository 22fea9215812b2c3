/*
 * Checks when a device report is due and that saving one part of the telemetry setting leaves the
 * others alone.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { writeSetting } from '../../store/settings'
import { loadTelemetryState, saveTelemetryState, telemetryDue } from './telemetry-state'

// The pause is fifteen minutes: one millisecond less is too early, exactly fifteen is due. A time
// that cannot be read or lies ahead counts as due, and only a stored false switches reports off.
test.each([
  [undefined, true],
  [{ enabled: false }, false],
  [{ enabled: null, lastSentAt: 'kemarin' }, true],
  [{ lastSentAt: '2030-01-01T09:45:00.001Z' }, false],
  [{ lastSentAt: '2030-01-01T09:45:00.000Z' }, true],
  [{ lastSentAt: '2031-01-01T00:00:00.000Z' }, true], // the clock was set back
])('with %j stored, a report being due is %s', async (stored, due) => {
  const { db } = await testStore()
  setAppClock(() => new Date('2030-01-01T10:00:00.000Z'))
  if (stored) writeSetting(db, 'telemetry', stored)
  expect(telemetryDue(db)).toBe(due)
})

test('a failure keeps the time of the last report, a report keeps the switch', async () => {
  const { db } = await testStore()
  writeSetting(db, 'telemetry', { enabled: false, lastSentAt: '2030-01-01T10:00:00.000Z' })
  // Only the error is passed, so the other two values must come from what was stored.
  saveTelemetryState(db, { lastError: 'Server menolak' })
  expect(loadTelemetryState(db)).toEqual({
    enabled: false,
    lastSentAt: '2030-01-01T10:00:00.000Z',
    lastError: 'Server menolak',
  })
})
