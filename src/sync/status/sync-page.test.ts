/*
 * Reads the sync page through phone.core, as the screens do, and checks what it says to different
 * people and in different kinds of trouble. Each test starts with a new cloud and a new store on
 * its network. Within a test the steps build on one another: a fault is set up, a run meets it,
 * the page is read, and the fault is lifted before the next one.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { addRoom } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { updateSyncSettings } from '../../store/sync-settings'
import { newsFollowedUp } from '../news-listeners'

let owner: Awaited<ReturnType<typeof cloudOfOwner>>
let phone: TestApp & { ownerId: string }

beforeEach(async () => {
  owner = await cloudOfOwner()
  phone = await testStore({ network: owner.cloud.network })
})

afterEach(() => newsFollowedUp(phone.db))

test('who may switch sync on is led there, and the others learn who can', async () => {
  // Asks for the page anew each time, so the answer follows whoever is signed in by then.
  const hindrance = async () => (await phone.core.sync.page()).hindrance
  expect(await hindrance()).toBe('ACCOUNT')
  signInAs(phone, addStaff(phone, 'ADMIN'))
  // The admin has the right to switch sync on, but the owner account is still missing and only the
  // owner can connect it.
  expect(await hindrance()).toBe('OWNER')
  await owner.connect(phone)
  expect(await hindrance()).toBeUndefined()
  // The phone is connected by now, so what is left in the cashier's way is the missing right.
  signInAs(phone, addStaff(phone, 'CASHIER'))
  expect(await hindrance()).toBe('RIGHT')
  // The core itself refuses the call, not just the screen that hides the row.
  await expect(phone.core.sync.devices()).rejects.toMatchObject({ code: 'FORBIDDEN' })
})

test('what waits, what went wrong and what to do about it stand in one place', async () => {
  const { cloud } = owner
  const { core } = phone
  await owner.connect(phone)
  await core.sync.switchOn('H1', false)
  // switchOn does not wait for the run it starts, so the test awaits one of its own before it
  // reads the page.
  await core.sync.run()
  expect(await core.sync.page()).toMatchObject({
    isOn: true,
    isCutOff: false,
    deviceCode: 'H1',
    pending: 0,
    refused: [],
    error: undefined,
    unapplied: { count: 0 },
    lastPush: expect.stringMatching(/\d:\d\d$/),
  })
  expect(await core.sync.devices()).toEqual([
    { code: 'H1', name: 'SM-A155F', lastPull: expect.stringMatching(/\d:\d\d$/) },
  ])

  // From here calls fail until reconnect lifts the fault; 99 is just more than the steps in
  // between use up.
  const reconnect = cloud.fail('*', { breaks: 'before' }, { times: 99 })
  const roomId = addRoom(phone)
  // The run resolves although the line is down; the failure shows up as the page's error, and the
  // room stays pending.
  await core.sync.run()
  expect(await core.sync.page()).toMatchObject({
    pending: expect.any(Number),
    error: expect.stringContaining('akan dikirim saat online'),
  })
  // The devices are known to the cloud alone, so here the failure reaches the caller.
  await expect(core.sync.devices()).rejects.toMatchObject({ code: 'SERVER_UNREACHABLE' })
  reconnect()

  const accept = cloud.sync.refuse({ table: 'kos_units', reason: 'Kamar penuh' })
  const at = new Date().toISOString()
  // All 101 carry the same username under different ids. Each is expected to be skipped, and the
  // page sums them up by kind as '101 Staf'.
  for (let count = 1; count <= 101; count++) {
    cloud.sync.write('users', {
      id: `u${count}`,
      name: 'Sari',
      username: 'sari',
      pin_hash: '-',
      role_id: 'r',
      active: 1,
      created_at: at,
      updated_at: at,
    })
  }
  await core.sync.run()
  // A refused row no longer counts as pending, and neither refused nor skipped rows make the run
  // itself an error.
  expect(await core.sync.page()).toMatchObject({
    error: undefined,
    pending: 0,
    refused: [{ name: '1 Kamar & biaya', reason: 'Kamar penuh' }],
    unapplied: { count: 101, names: '101 Staf' },
  })
  // Has to come before sendRefused, or the room would be refused and listed once more.
  accept()
  await core.sync.sendRefused()
  expect((await core.sync.page()).refused).toEqual([])
  // An empty list alone would not prove that the room arrived, so the cloud's log is asked as
  // well.
  expect(cloud.sync.log().row('kos_units', roomId)).toBeDefined()

  cloud.accounts.expireTokens()
  // The token has run out and each request for a new one is answered with 401. Sync stays switched
  // on, but the page reports the phone as cut off.
  cloud.fail('POST /api/v1/devices/token', { answer: { status: 401, json: {} } }, { times: 99 })
  await core.sync.run()
  expect(await core.sync.page()).toMatchObject({ isOn: true, isCutOff: true })
})

test('what nobody foresaw is told as what can be done about it', async () => {
  const { core, db } = phone
  const at = new Date().toISOString()
  const message = 'SQLite3Error: SQLITE_IOERR: disk I/O error'
  // Written straight into the settings, as if a run had left it. For SYNC_ERROR the page puts a
  // general text in place of the technical message, while the OFFLINE message below is shown word
  // for word.
  updateSyncSettings(db, { lastError: { code: 'SYNC_ERROR', message, at } })
  expect((await core.sync.page()).error).toMatch(/^Sinkronisasi terhenti/)
  updateSyncSettings(db, { lastError: { code: 'OFFLINE', message: 'Tidak ada internet', at } })
  expect((await core.sync.page()).error).toBe('Tidak ada internet')
})
