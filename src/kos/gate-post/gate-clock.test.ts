/*
 * Tests how a guard post checks its clock with the cloud: when it asks, what it stores and which
 * warning follows. Two clocks are kept apart: the faked timers are the true time, moved by pass,
 * while aheadMinutes shifts only what the app sees. A call of check makes one look and tells
 * whether a request went out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectedStore, storeWithCloud } from '../../../test/cloud/connected-phones'
import { setAppClock } from '../../db/clock'
import { checkGateClock } from './gate-clock'
import { gateClockWarningText } from './gate-warnings'

let store: Awaited<ReturnType<typeof connectedStore>>
/** By so much the phone's clock is ahead of the true time. */
let aheadMinutes = 0

// The real time goes on with the timers, so that only `aheadMinutes` sets the phone's clock.
const pass = (minutes: number, seconds = 0) =>
  vi.advanceTimersByTime((minutes * 60 + seconds) * 1000)

// Date and performance are faked together because a clock that was set is noticed by the
// difference between them; moving one alone would look like such a change.
beforeEach(async () => {
  store = await connectedStore()
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  aheadMinutes = 0
  setAppClock(() => new Date(Date.now() + aheadMinutes * 60_000))
  store.core.gate.setPost({ post: true })
})
afterEach(() => {
  vi.useRealTimers()
  setAppClock(undefined)
})

const asked = () => store.cloud.receivedBy('POST /api/v1/kos/gate/clock')
const stored = () => JSON.parse(store.db.readMeta('kos_gate_clock') ?? 'null')
async function check() {
  const before = asked().length
  await checkGateClock(store.app)
  return asked().length > before
}

test('a guard post asks every ten minutes whether its clock is right, and warns of a wrong one', async () => {
  aheadMinutes = 7
  expect(await check()).toBe(true)
  expect(asked()[0]?.body).toMatchObject({ deviceCode: null, locationId: expect.any(String) })
  expect(gateClockWarningText(store.db)).toMatch(/^Jam HP ini salah 7 menit\./)
  // At 9:59 the last answer is still fresh; one second more makes it ten minutes old, which is
  // due.
  pass(9, 59)
  expect(await check()).toBe(false)
  pass(0, 1)
  expect(await check()).toBe(true)
})

// The waits are all shorter than ten minutes, so the new request comes from the moved clock and
// not from the age of the last check.
test.each([
  [60, 3], // the last check lies ahead of the clock that was put right
  [7, 9],
  [-7, 1],
])(
  'a clock %i minutes ahead is believed as soon as it is put right, %i minutes later',
  async (ahead, later) => {
    aheadMinutes = ahead
    await check()
    pass(later)
    aheadMinutes = 0
    expect(await check()).toBe(true)
    expect(gateClockWarningText(store.db)).toBeUndefined()
  },
)

test('without a network it counts what the clock was moved by', async () => {
  const warning = () => gateClockWarningText(store.db)?.match(/\d+ menit/)?.[0]
  aheadMinutes = 60
  await check()
  store.cloud.fail('POST /api/v1/kos/gate/clock', { breaks: 'before' }, { times: 99 })
  pass(20)
  await check()
  expect(warning()).toBe('60 menit')
  // Set back by 40 minutes: of the 60 stored, 20 are left.
  aheadMinutes = 20
  await check()
  expect(warning()).toBe('20 menit')
  aheadMinutes = 0
  await check()
  expect(warning()).toBeUndefined()
  // A phone that slept seems to be set forward as well, and isn't wrong for that.
  aheadMinutes = 45
  await check()
  expect(warning()).toBeUndefined()
  // From 45 to 30 is a step back of 15, counted against a skew of 0, so 15 are left. The step
  // forward to 45 then mends it: 15 - 15 is 0.
  aheadMinutes = 30
  await check()
  expect(warning()).toBe('15 menit')
  aheadMinutes = 45
  await check()
  expect(warning()).toBeUndefined()
})

test('a clock that was set back while the app was closed counts as put right', async () => {
  aheadMinutes = 60
  await check()
  const stored = store.db.readMeta('kos_gate_clock') as string
  // The last clock setting is held in memory per database, so the new store knows of no move. The
  // stored check is carried over and lies 60 minutes ahead, which shows that the clock was set
  // back.
  store = await connectedStore()
  store.core.gate.setPost({ post: true })
  store.db.writeMeta('kos_gate_clock', stored)
  store.cloud.fail('POST /api/v1/kos/gate/clock', { breaks: 'before' })
  aheadMinutes = 0
  await check()
  expect(gateClockWarningText(store.db)).toBeUndefined()
})

// None of these holds a usable time of the last check, so its age is NaN and counts as due.
test.each(['damaged', '[]', '{"skew":9}', '{"skew":9,"at":"yesterday"}'])(
  'after %s was stored it asks anew',
  async (text) => {
    store.db.writeMeta('kos_gate_clock', text)
    expect(await check()).toBe(true)
    expect(stored()).toMatchObject({ skew: 0 })
  },
)

// An answer without skewMinutes counts as 0 and a fraction is cut off; where undefined is
// expected, nothing was stored.
test.each([
  [{ json: {} }, 0],
  [{ json: { skewMinutes: 7.9 } }, 7],
  [{ json: { skewMinutes: 'much' } }, undefined],
  [{ status: 500, json: {} }, undefined],
  [{ text: '<html>Masuk ke WiFi</html>' }, undefined],
])('the answer %j is taken as %s', async (answer, skew) => {
  store.cloud.fail('POST /api/v1/kos/gate/clock', { answer })
  await check()
  expect(stored()?.skew).toBe(skew)
  // Without an answer it asks again at once.
  expect(await check()).toBe(skew === undefined)
})

test('only a guard post that is connected asks', async () => {
  store.core.gate.setPost({ post: false })
  expect(await check()).toBe(false)
  store = { ...(await storeWithCloud()) }
  store.core.gate.setPost({ post: true })
  expect(await check()).toBe(false)
})
