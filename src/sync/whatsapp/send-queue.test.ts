import { afterEach, beforeEach, expect, test } from 'vitest'
import type { StandInCloud } from '../../../test/cloud/cloud'
import { connectedStore } from '../../../test/cloud/connected-phones'
import type { TestApp } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { insertRow } from '../../db/rows'
import type { NewRow, Row } from '../../db/schema/tables'
import { readSettingObject } from '../../store/settings'
import { sendWhatsAppQueue, sendWhatsAppQueueTick } from './send-queue'

const STATUS = 'GET /api/v1/devices/whatsapp'
const SEND = 'POST /api/v1/devices/whatsapp/send'
const start = Date.parse('2030-01-01T10:00:00.000Z')

let cloud: StandInCloud
let store: TestApp

/** Seconds after the first. */
const at = (seconds: number) => new Date(start + seconds * 1000)
const setClock = (seconds: number) => setAppClock(() => at(seconds))
const tick = () => sendWhatsAppQueueTick(store.app)
const checks = () => cloud.receivedBy(STATUS).length
const stored = () =>
  store.db.select<Row<'outgoing_messages'>>('SELECT * FROM outgoing_messages ORDER BY created_at')

function queue(id: string, message: Partial<NewRow<'outgoing_messages'>> = {}) {
  const created_at = at(0).toISOString()
  insertRow(store.db, 'outgoing_messages', {
    id,
    channel: 'WHATSAPP_CLOUD',
    to: '0812-3456-7890',
    body: 'Halo',
    created_at,
    updated_at: created_at,
    ...message,
  })
}

beforeEach(async () => {
  const connected = await connectedStore()
  store = connected
  cloud = connected.cloud
  setClock(0)
})
// The clock is shared by the whole module, so a fixed one left behind would reach into the next
// test.
afterEach(() => setAppClock(undefined))

test('twenty at a time leave, the oldest first', async () => {
  // Nothing has asked about the relay yet, so no setting says that it is on.
  expect(await sendWhatsAppQueue(store.app)).toMatchObject({ status: 'DISABLED' })
  for (let index = 10; index < 40; index++) {
    queue(`m:${index}`, { created_at: `2029-12-31T10:00:${index}.000Z` })
  }
  // Another channel: the row stays PENDING and comes last, being the youngest.
  queue('by hand', { channel: 'WHATSAPP' })
  await tick()
  expect(cloud.relay.sent).toHaveLength(20)
  expect(cloud.relay.sent[0]).toEqual({ id: 'm10', to: '6281234567890', body: 'Halo' })
  await tick()
  expect(cloud.relay.sent.map(({ id }) => id)).toEqual(
    Array.from({ length: 30 }, (_, index) => `m${index + 10}`),
  )
  const sent = { status: 'SENT', error: null, sent_at: at(0).toISOString() }
  expect(stored().map(({ status }) => status)).toEqual([...Array(30).fill('SENT'), 'PENDING'])
  expect(stored()[0]).toMatchObject(sent)
})

test('what fails waits longer each time, and is given up at the fifth', async () => {
  cloud.relay.resultOf = ({ id }) =>
    id === 'wrong' ? { status: 'INVALID_NUMBER', error: 'Nomor salah' } : undefined
  queue('slow')
  // The later date puts it second in `stored()`.
  queue('wrong', { created_at: '2030-01-02' })
  await tick()
  expect(stored()).toMatchObject([
    { status: 'PENDING', error: '#1 gagal' },
    { status: 'FAILED', error: '#1 Nomor salah' },
  ])
  let seconds = 0
  // With these pauses the retries fall at 30, 150, 750 and 2550 seconds. One second earlier the
  // count must still be the old one.
  for (const [attempts, pause] of [30, 120, 600, 1800].entries()) {
    setClock(seconds + pause - 1)
    await tick()
    expect(stored()[0]?.error).toMatch(`#${attempts + 1} `)
    seconds += pause
    setClock(seconds)
    // A line that breaks counts, too.
    if (attempts === 3) cloud.fail(SEND, { breaks: 'before' })
    await tick()
    expect(stored()[0]?.error).toMatch(`#${attempts + 2} `)
  }
  expect(stored()[0]).toMatchObject({ status: 'FAILED', error: expect.stringMatching('#5 ') })
})

test('a failed check of the relay is tried again after a minute, a good one holds six hours', async () => {
  cloud.fail(STATUS, { breaks: 'before' })
  await tick()
  setClock(45)
  await tick()
  // The line broke before the cloud got the request, and at 45 seconds the minute is not over.
  expect(checks()).toBe(0)
  expect(readSettingObject(store.db, 'whatsapp.relay')).toEqual({})
  setClock(60)
  await tick()
  // The good check was made at second 60, so it holds until 21660; this is 21600.
  setClock(6 * 3600)
  await tick()
  expect(checks()).toBe(1)

  cloud.relay.status = { enabled: false, available: true }
  queue('late')
  setClock(6 * 3600 + 15)
  await tick()
  // The refusal by the cloud switches the setting off but costs the message no attempt: its error
  // stays null.
  expect(stored()).toMatchObject([{ status: 'PENDING', error: null }])
  await tick()
  // The second tick found the setting off and sent no request.
  expect(cloud.receivedBy(SEND)).toHaveLength(1)
  cloud.relay.status = { enabled: true, available: true }
  // Exactly six hours after the good check the relay is asked again, and the waiting message
  // leaves.
  setClock(6 * 3600 + 60)
  await tick()
  expect(stored()).toMatchObject([{ status: 'SENT' }])
})

test('an expired token is renewed for it', async () => {
  queue('one')
  await tick()
  queue('two')
  cloud.accounts.expireTokens()
  await tick()
  expect(cloud.relay.sent.map(({ id }) => id)).toEqual(['one', 'two'])
})
