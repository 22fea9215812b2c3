/*
 * Checks how a sale is cancelled or refunded when two phones of one store might do it at once. One
 * phone sells and takes back, the other holds the claim or hears of the result, and both talk to a
 * test cloud that records requests and can be told to fail. The cases cover a claim held
 * elsewhere, no network, a connection that hangs, a failed action and sync being off.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { sell } from '../../../test/sales'
import { emptyApp, signInAs, type TestApp, testStore } from '../../../test/store'
import { newId } from '../../db/ids'
import { unreturnedLines } from '../../pos/returns/refund-plan'
import { newsFollowedUp } from '../news-listeners'
import { callSync } from '../sync-call'

const CLAIM = 'POST /api/v1/sync/claims'
const RELEASE = 'POST /api/v1/sync/claims/release'

let cloud: Awaited<ReturnType<typeof cloudOfOwner>>['cloud']
let phone: TestApp
let other: TestApp

// The first phone must have sent its store to the cloud before the other can join it. The other
// then signs in as the same owner, so both may cancel and refund.
beforeEach(async () => {
  const owner = await cloudOfOwner()
  cloud = owner.cloud
  const store = await testStore({ network: cloud.network })
  phone = store
  await owner.connect(phone)
  await phone.core.sync.switchOn('H1', false)
  await phone.core.sync.run()
  other = await emptyApp({ network: cloud.network })
  await owner.connect(other)
  await other.core.joining.join('H2')
  signInAs(other, store.ownerId)
})

// Lets both phones finish with the news they received before the next test replaces them.
afterEach(() => Promise.all([phone, other].map(({ db }) => newsFollowedUp(db))))

const cancel = ({ core }: TestApp, saleId: string, reason = 'Salah input') =>
  core.voids.cancelSale({ saleId, reason })

const giveBack = ({ core, db }: TestApp, saleId: string) =>
  core.returns.refund({
    saleId,
    lines: unreturnedLines(db, saleId, { restock: false }),
    method: 'CASH',
    reason: 'Salah catat',
    idempotencyKey: newId(),
  })

/**
 * A refund shows in `refunded_total` alone: an amount other than zero counts as true, while null
 * or 0 does not.
 */
const isTakenBack = ({ db }: TestApp, id: string) =>
  db.selectOne("SELECT 1 FROM sales WHERE id = ? AND (status = 'VOIDED' OR refunded_total)", [
    id,
  ]) !== undefined

const released = () => cloud.receivedBy(RELEASE).map(({ body }) => body.key)

test.each([
  ['cancelled', cancel],
  ['given back', giveBack],
])('a sale is not %s while another phone is at it, and not twice', async (_, takeBack) => {
  const { saleId } = sell(phone)
  const key = `sale:${saleId}`
  // Calls the cloud directly, so the claim is held without anything being done to the sale.
  const claim = (holderName?: string) =>
    callSync(other.app, 'POST', '/api/v1/sync/claims', {
      body: { key, ttlSeconds: 120, holderName },
    })
  await claim('Budi')
  await expect(takeBack(phone, saleId)).rejects.toMatchObject({
    code: 'CLAIMED_ELSEWHERE',
    message: 'Transaksi ini sedang diproses di perangkat H2 (Budi). Coba lagi beberapa detik lagi.',
  })
  // The same phone claims again without a name, so the message names just the device.
  await claim()
  await expect(takeBack(phone, saleId)).rejects.toThrow('di perangkat H2. Coba')
  expect(isTakenBack(phone, saleId)).toBe(false)

  await callSync(other.app, 'POST', '/api/v1/sync/claims/release', { body: { key } })
  expect(await takeBack(phone, saleId)).not.toHaveProperty('notice')
  expect(isTakenBack(phone, saleId)).toBe(true)
  expect(cloud.receivedBy(CLAIM).at(-1)?.body).toEqual({
    key,
    ttlSeconds: 120,
    holderName: 'Sari Dewi',
  })
  // One release comes from the other phone and one from the phone that took the sale back. The
  // latter is sent without being awaited, hence the polling.
  await expect.poll(released).toEqual([key, key])

  // It came to this phone only a moment ago, with what was done to it.
  await expect(takeBack(other, saleId)).rejects.toMatchObject({ code: 'INVALID' })
})

test('a phone without a network goes ahead, and says that the others do not know yet', async () => {
  const { saleId } = sell(phone)
  // Each request fails before it gets through until `reconnect` is called, so not even the claim
  // is answered.
  const reconnect = cloud.fail('*', { breaks: 'before' }, { times: 99 })
  expect(await cancel(phone, saleId)).toMatchObject({
    notice: expect.stringContaining('HP lain baru tahu'),
  })
  expect(isTakenBack(phone, saleId)).toBe(true)
  reconnect()
  await phone.core.sync.run()
  await other.core.sync.run()
  expect(isTakenBack(other, saleId)).toBe(true)
})

test('a line that goes dead after the claim holds up nobody for long', async () => {
  const { saleId } = sell(phone)
  // The claim itself is still answered; only the syncing before and after the action hangs.
  for (const call of ['POST /api/v1/sync/push', 'GET /api/v1/sync/pull']) {
    cloud.fail(call, { waitMs: 600_000 }, { times: 99 })
  }
  // Only `setTimeout` is faked. `setImmediate` stays real, so the loop below can let pending work
  // go on between its steps of 100 ms.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const cancelled = vi.fn()
  void cancel(phone, saleId).then(cancelled)
  let waited = 0
  for (; waited < 60_000 && cancelled.mock.calls.length === 0; waited += 100) {
    await new Promise((resolve) => setImmediate(resolve))
    await vi.advanceTimersByTimeAsync(100)
  }
  // Hearing the news and telling the others are each given up after 6 seconds, so about 12 seconds
  // pass, well short of the ten minutes the calls would take.
  expect(waited).toBeLessThan(20_000)
  expect(cancelled).toHaveBeenCalledWith(expect.objectContaining({ notice: expect.any(String) }))
  expect(isTakenBack(phone, saleId)).toBe(true)
})

test('what fails lets the others in at once; what they can not be told yet does not', async () => {
  const { saleId } = sell(phone)
  // The reason is refused after the claim was granted, so the claim is given back although nothing
  // was done.
  await expect(cancel(phone, saleId, 'ab')).rejects.toThrow('Alasan void')
  await expect.poll(released).toEqual([`sale:${saleId}`])
  cloud.fail('POST /api/v1/sync/push', { answer: { status: 500, json: {} } }, { times: 99 })
  expect(await cancel(phone, saleId)).toHaveProperty('notice')
  // Still the one release from before: as the push failed, the second claim is left to lapse and
  // keeps the others off a sale they have old data of.
  expect(released()).toHaveLength(1)
})

test('while sync is off nobody is asked', async () => {
  phone.core.sync.switchOff()
  // Counted before the sale, so neither selling nor cancelling may send a request.
  const before = cloud.received.length
  const { saleId } = sell(phone)
  expect(await cancel(phone, saleId)).not.toHaveProperty('notice')
  expect([isTakenBack(phone, saleId), cloud.received.length]).toEqual([true, before])
})
