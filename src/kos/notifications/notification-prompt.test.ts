/*
 * Moves the app clock by hand to follow the offer on the home view from a store without sync,
 * through a snooze, to its return.
 */
import { afterEach, expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateSyncSettings } from '../../store/sync-settings'

afterEach(() => setAppClock(undefined))

test('notifications are offered once there are any, and a month after a "Nanti"', async () => {
  const { core, db } = await testStore()
  const isOffered = () => core.kosHome.view().offersNotifications
  setAppClock(() => new Date('2030-01-01T00:00:00.000Z'))
  expect(isOffered()).toBe(false)
  updateSyncSettings(db, { enabled: true })
  expect(isOffered()).toBe(true)
  core.kosHome.snoozeNotificationPrompt()
  // 29 days after the snooze of 1 January, one short of the 30 it lasts.
  setAppClock(() => new Date('2030-01-30T00:00:00.000Z'))
  expect(isOffered()).toBe(false)
  // Exactly 30 days: the boundary itself already counts as passed.
  setAppClock(() => new Date('2030-01-31T00:00:00.000Z'))
  expect(isOffered()).toBe(true)
})
