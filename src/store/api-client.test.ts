/*
 * Runs the cloud client of a connected phone against a cloud kept in the test, where a fault can
 * be set for a route before the call that should meet it. The tests cover how answers and refusals
 * are read, what counts as no answer, how bytes travel, how an expired token is renewed, and how
 * the token is stored. Most start from connectedPhone, so the phone already holds a token of its
 * own.
 */
import { expect, test } from 'vitest'
import { cloudOfOwner } from '../../test/cloud/owner'
import type { Fault } from '../../test/cloud/stand-in'
import { restart, testStore } from '../../test/store'
import { HttpTransport } from '../platform/http-transport'

const REPORT = 'POST /api/v1/devices/report'

async function connectedPhone() {
  const { cloud, connect } = await cloudOfOwner()
  const store = await testStore({ network: cloud.network })
  await connect(store)
  // Calls as the phone and without needsAnswer, so an expired token is renewed on the way and an
  // unreadable answer is accepted.
  const report = (body = {}) => store.app.cloud.callJson('POST', '/api/v1/devices/report', { body })
  return { cloud, store, report }
}

// A list is wrapped in a field because callJson promises an object. An accepted answer that is
// empty, null or a web page reads as no fields.
test.each<[Fault['answer'], object]>([
  [{ json: { skewMinutes: 7 } }, { skewMinutes: 7 }],
  [{ json: [{ deviceCode: 'H1' }] }, { list: [{ deviceCode: 'H1' }] }],
  [{ text: '' }, {}],
  [{ json: null }, {}],
  [{ text: '<html>' }, {}],
])('an accepted answer %j reads as %j', async (answer, fields) => {
  const { cloud, report } = await connectedPhone()
  cloud.fail(REPORT, { answer })
  expect(await report()).toEqual(fields)
})

// An empty code or message in the refusal counts as missing and is replaced by one made from the
// status. The other fields of the answer end up in body.
test.each<[Fault['answer'], object]>([
  [
    { status: 409, json: { code: 'DEVICE_CODE_TAKEN', message: 'Kode dipakai', of: 'H1' } },
    { code: 'DEVICE_CODE_TAKEN', message: 'Kode dipakai', status: 409, body: { of: 'H1' } },
  ],
  [
    { status: 500, json: { code: '', message: '' } },
    { code: 'HTTP_500', message: 'Server menolak permintaan (HTTP 500).' },
  ],
  [
    { status: 503, text: '<html>' },
    { code: 'HTTP_503', body: {} },
  ],
])('a refusal %j is an error with its code', async (answer, error) => {
  const { cloud, report } = await connectedPhone()
  cloud.fail(REPORT, { answer })
  await expect(report()).rejects.toMatchObject(error)
})

test('where an answer is needed, a page of the network in between is no success', async () => {
  const { cloud, store } = await connectedPhone()
  // With true both texts fail, as neither holds JSON fields. With "any" the empty one passes as {}
  // and the web page is still refused. The fault is set again before the second call because the
  // first has used it up.
  for (const text of ['', '<html>Masuk ke WiFi</html>']) {
    cloud.fail(REPORT, { answer: { text } })
    const call = store.app.cloud.callJson('POST', '/api/v1/devices/report', { needsAnswer: true })
    await expect(call).rejects.toMatchObject({ code: 'ANSWER_UNREADABLE' })
    cloud.fail(REPORT, { answer: { text } })
    const any = store.app.cloud.callJson('POST', '/api/v1/devices/report', { needsAnswer: 'any' })
    if (text) await expect(any).rejects.toMatchObject({ code: 'ANSWER_UNREADABLE' })
    else expect(await any).toEqual({})
  }
})

test('silence and a broken line are one error, and nothing of the call is in it', async () => {
  const { cloud, store, report } = await connectedPhone()
  cloud.fail(REPORT, { breaks: 'after' })
  // The undefined details keep the request, and with it the token, out of what may be logged.
  await expect(report()).rejects.toMatchObject({ code: 'SERVER_UNREACHABLE', details: undefined })
  cloud.fail(REPORT, { waitMs: 200 })
  // The answer would come after 200 ms, but the call gives up after 20.
  const late = store.app.cloud.callJson('POST', '/api/v1/devices/report', { timeoutMs: 20 })
  await expect(late).rejects.toMatchObject({ code: 'SERVER_UNREACHABLE' })
})

test('the address ends without slashes, and a call says what it carries', async () => {
  const asked: [string, RequestInit][] = []
  // Records what the transport hands to the network and answers with an empty success.
  const network = async (url: string, request: RequestInit) => {
    asked.push([url, request])
    return new Response()
  }
  const transport = new HttpTransport(network, 'https://cloud.example//')
  await transport.request('PUT', '/foto/1', { bytes: new Uint8Array(3), contentType: 'image/png' })
  expect(asked[0]).toMatchObject([
    'https://cloud.example/foto/1',
    { headers: { 'content-type': 'image/png', accept: 'application/json' } },
  ])
  // No token was given, so the header must be absent altogether, not sent with an empty value.
  expect(asked[0]?.[1].headers).not.toHaveProperty('authorization')
})

test('pictures go out and come back as they are, also after a renewal', async () => {
  const { cloud, store } = await connectedPhone()
  const kept = new Map<string, Uint8Array>()
  cloud.add({
    'PUT /api/v1/pictures/:id': (call) => {
      cloud.accounts.deviceOf(call)
      kept.set(call.params.id!, call.bytes)
      return { type: call.headers.get('content-type') }
    },
    'GET /api/v1/pictures/:id': ({ params }) => new Response(kept.get(params.id!)?.slice()),
  })
  cloud.accounts.expireTokens()
  // The byte 0x89 is not valid UTF-8 at the start of a text, so a detour through a string would
  // change the picture.
  const photo = { bytes: Uint8Array.of(0x89, 0x50, 0), contentType: 'image/png' }
  // The PUT first meets the expired token; after the renewal the client sends the same request
  // again, and the bytes must still be there.
  const sent = await store.app.cloud.sendBytes('PUT', '/api/v1/pictures/1', photo)
  expect(sent).toEqual({ type: 'image/png' })
  // The answer to the GET names no type, so the client falls back to image/jpeg although a PNG was
  // sent.
  expect(await store.app.cloud.getBytes('/api/v1/pictures/1')).toEqual({
    bytes: photo.bytes,
    type: 'image/jpeg',
  })
})

test('an expired token is renewed once for all who meet it', async () => {
  const { cloud, report } = await connectedPhone()
  cloud.accounts.expireTokens()
  // Counted before the calls, so that earlier token requests don't matter.
  const asked = cloud.receivedBy('POST /api/v1/devices/token').length
  // All three set out with the expired token. Those that meet it during the renewal wait for the
  // same promise, and one that comes later finds the new token already in place.
  await Promise.all([1, 2, 3].map((number) => report({ number })))
  expect(cloud.reports.devices).toHaveLength(3)
  expect(cloud.receivedBy('POST /api/v1/devices/token')).toHaveLength(asked + 1)
})

test('a renewal that fails loses nothing: the next call renews', async () => {
  const { cloud, store, report } = await connectedPhone()
  const TOKEN = 'POST /api/v1/devices/token'
  cloud.accounts.expireTokens()
  // A broken line is no refusal by the cloud: the error goes through to the caller, and the token
  // is not marked as refused.
  cloud.fail(TOKEN, { breaks: 'before' })
  await expect(report()).rejects.toMatchObject({ code: 'SERVER_UNREACHABLE' })
  cloud.fail(TOKEN, { answer: { status: 401, json: { code: 'UNAUTHENTICATED' } } })
  // The caller sees the refusal of its own call, TOKEN_EXPIRED, and not the UNAUTHENTICATED that
  // the renewal got.
  await expect(report()).rejects.toMatchObject({ code: 'TOKEN_EXPIRED', status: 401 })
  // The old token is still stored; the refused renewal alone makes this true.
  expect(await store.app.cloud.needsToken()).toBe(true)
  // The kept token is offered for renewal once more, and success clears the mark.
  await report()
  expect(await store.app.cloud.needsToken()).toBe(false)
})

test('the token outlives the app, and stands nowhere in the clear', async () => {
  const { store } = await connectedPhone()
  const token = (await store.app.cloud.apiToken())!
  const stored = store.db.select<{ value: string }>(
    'SELECT value FROM mobile_meta UNION SELECT value_json FROM settings',
  )
  expect(JSON.stringify(stored)).not.toContain(token)
  // Plain base64 would hide the token from the check above without protecting it.
  expect(JSON.stringify(stored)).not.toContain(btoa(token))
  // The new app has nothing in memory, so it must unseal the token from the database.
  const again = await restart(store)
  expect(await again.app.cloud.apiToken()).toBe(token)
})

test('keys that are out of reach for a moment do not cost the phone its token', async () => {
  const { store } = await connectedPhone()
  const token = await store.app.cloud.apiToken()
  const { keystore } = store.app.phone
  const { unwrap } = keystore
  // Replaced before the restart, so that the new app's first reading of the token fails.
  keystore.unwrap = () => Promise.reject(new Error('busy'))
  const again = await restart(store)
  expect(await again.app.cloud.apiToken()).toBeUndefined()
  keystore.unwrap = unwrap
  // The same app reads again and succeeds: the failed attempt neither deleted the sealed token nor
  // was remembered as its absence.
  expect(await again.app.cloud.apiToken()).toBe(token)
})
