/*
 * Drives the hour watcher with a fake clock and a bare event target in place of the document.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { onFullHour } from './full-hours'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a full hour is told once, and in the background only when the app is seen again', () => {
  vi.useFakeTimers({ now: new Date('2026-03-15T16:59:00Z') })
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  vi.stubGlobal('document', page)
  const heard = vi.fn()
  const stop = onFullHour(heard)
  const calls = (minutes: number) => {
    vi.advanceTimersByTime(minutes * 60_000)
    return heard.mock.calls.length
  }
  // From 16:59:00, 54 seconds bring nothing, 12 more pass 17:00 and bring one call, and 58 minutes
  // end at 17:58:06, within the same hour.
  expect([calls(0.9), calls(0.2), calls(58)]).toEqual([0, 1, 1])
  page.visibilityState = 'hidden'
  expect(calls(24 * 60)).toBe(1)
  page.visibilityState = 'visible'
  page.dispatchEvent(new Event('visibilitychange'))
  // No time passes here, so the second call comes from the event.
  expect(calls(0)).toBe(2)
  stop()
  expect(calls(24 * 60)).toBe(2)
})
