/*
 * Drives the scheduler with fake timers, so that hours pass at once and the number of runs can be
 * counted exactly. The helper adds the jobs and starts the work; the tests then move the clock,
 * switch between foreground and background, or stop it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HOUR, MINUTE, PeriodicWork } from './periodic-work'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Shared by the tests and not emptied between them: the count in the last one holds only while no
 * earlier job fails.
 */
const errors: unknown[] = []
const workWith = (...jobs: Parameters<PeriodicWork['add']>[0][]) => {
  const work = new PeriodicWork((error) => errors.push(error))
  for (const job of jobs) work.add(job)
  work.start()
  return work
}

test('jobs rest in the background, but for those that say otherwise, and catch up on return', async () => {
  const backup = vi.fn()
  const support = vi.fn()
  const work = workWith(
    { run: backup, firstAfter: 0, every: HOUR, onReturn: true, inBackground: true },
    { run: support, firstAfter: MINUTE, every: MINUTE },
  )
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  expect([backup, support].map((job) => job.mock.calls.length)).toEqual([1, 5])
  work.setForeground(false)
  await vi.advanceTimersByTimeAsync(HOUR)
  // At minute 65 the backup has run at 0 and 60, while the other job stays at its five runs from
  // minutes 1 to 5.
  expect([backup, support].map((job) => job.mock.calls.length)).toEqual([2, 5])
  work.setForeground(true)
  // The second call is no return, since the app is already in front.
  work.setForeground(true)
  expect([backup, support].map((job) => job.mock.calls.length)).toEqual([3, 5])
})

test('a job never runs beside itself, and stopping waits for it', async () => {
  let finish = () => {}
  const run = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  const job = { run, firstAfter: 0, every: MINUTE }
  const work = workWith(job)
  // The ticks at minutes 1, 2 and 3 find the first run unfinished and join it.
  vi.advanceTimersByTime(3 * MINUTE)
  const joined = work.run(job)
  expect(run).toHaveBeenCalledTimes(1)
  let stopped = false
  const stop = work.stop().then(() => (stopped = true))
  await Promise.resolve()
  expect(stopped).toBe(false)
  finish()
  await Promise.all([joined, stop])
  vi.advanceTimersByTime(HOUR)
  expect(run).toHaveBeenCalledTimes(1)
})

test('who comes back from the sample store finds each job once', async () => {
  const job = { run: vi.fn(), firstAfter: MINUTE }
  const work = workWith(job)
  await work.stop()
  // Stopping emptied the job list, so the job must be added again; had it been kept, it would run
  // twice.
  work.add(job)
  work.start()
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(job.run).toHaveBeenCalledTimes(1)
})

test('a failing job is reported and runs again', async () => {
  const run = vi.fn(() => {
    throw new Error('no network')
  })
  workWith({ run, firstAfter: 0, every: MINUTE })
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(run).toHaveBeenCalledTimes(2)
  expect(errors).toHaveLength(2)
})
