/*
 * Runs registerPushToken against a simulated cloud and phone, and checks both the requests the
 * cloud received and the push_token_sent note in the local database. phoneWithMessages builds a
 * connected store with sync on; the tests then change the user, the token or the sync switch and
 * register again. The order of the calls matters: whether a request goes out depends on the
 * signature that earlier calls left in the note.
 */
import { expect, test } from 'vitest'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { testPush } from '../../../test/push'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { loadSyncSettings } from '../../store/sync-settings'
import { switchSyncOff, switchSyncOn } from '../membership/switch-sync'
import { registerPushToken } from './register-push-token'

const CALL = 'POST /api/v1/sync/push-token'

async function phoneWithMessages() {
  const { cloud, connect } = await cloudOfOwner()
  const { phone, push } = testPush()
  const store = await testStore({ network: cloud.network, push })
  await connect(store)
  await switchSyncOn(store.app.store(), 'H1')
  const register = () => registerPushToken(store.app)
  const bodies = () => cloud.receivedBy(CALL).map(({ body }) => body)
  return { ...store, cloud, phone, register, bodies }
}

test('the cloud hears who uses the phone, and again only when that changes', async () => {
  const store = await phoneWithMessages()
  const { db, cloud, phone, register, bodies, ownerId } = store
  const { deviceId } = loadSyncSettings(db)
  const owner = { token: 'token-1', cashier: true, userId: ownerId, roles: ['OWNER'] }
  // The second call gets the promise of the first, which is still running, and the third finds the
  // signature unchanged: three calls, one request.
  await Promise.all([register(), register()])
  await register()
  expect(bodies()).toEqual([owner])
  expect(db.readMeta('push_token_sent')).toBe(`${deviceId}|token-1|1|${ownerId}|OWNER`)

  const guardId = addStaff(store, 'PETUGAS')
  signInAs(store, guardId)
  // A web page does not count as an answer, so the first call fails silently and leaves the old
  // signature in place. The second therefore sends again and gets through.
  cloud.fail(CALL, { answer: { text: '<html>Masuk ke WiFi</html>' } })
  await register()
  await register()
  expect(cloud.phoneMessages.registrations.get(String(deviceId))).toEqual({
    token: 'token-1',
    cashier: false,
    userId: guardId,
    roles: ['PETUGAS'],
  })
  // A new token alone changes the signature, so the phone registers again although the user is the
  // same.
  phone.token = 'token-2'
  // The cloud has forgotten the phone, and its token has run out.
  cloud.sync.forgetDevices()
  cloud.accounts.expireTokens()
  await register()
  expect([...cloud.phoneMessages.registrations.values()]).toMatchObject([{ token: 'token-2' }])
})

test('without sync no messages are asked for', async () => {
  const { app, db, phone, register, bodies } = await phoneWithMessages()
  // Without a token register returns before it sends or notes anything, so the next call with a
  // token starts from an empty note.
  phone.token = undefined
  await register()
  expect(bodies()).toEqual([])
  phone.token = 'token-1'
  await register()
  switchSyncOff(app.store())
  await register()
  await register()
  // The slice drops the registration with token-1. Of the two calls with sync off, the first sends
  // the empty token and clears the note; the second finds nothing noted and stays quiet.
  expect(bodies().slice(1)).toEqual([{ token: '' }])
  expect(db.readMeta('push_token_sent')).toBe('')
})
