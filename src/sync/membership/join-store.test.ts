/*
 * Lets two phones share one test cloud and checks what a join leaves on the second one, whether it
 * succeeds, fails or is cut short. Each test starts with a phone that has a store and one that is
 * empty, both connected to the same owner. Most tests first fill the cloud through shareStore,
 * which has to switch sync on before it runs it. The tests reassign the shared phone variable
 * where they need a fresh or restarted one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cloudOfOwner } from '../../../test/cloud/owner'
import { addRoom } from '../../../test/rooms'
import { sell } from '../../../test/sales'
import {
  activityLog,
  emptyApp,
  restart,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { firstScreen, isStoreSetUp } from '../../store/first-screen'
import { readSetting } from '../../store/settings'
import { setSyncFlag, syncFlag } from '../../store/sync-flag'
import { loadSyncSettings } from '../../store/sync-settings'
import { runSync } from '../sync-run'
import { joinProgress, joinStore } from './join-store'
import { switchSyncOn } from './switch-sync'

const PULL = 'GET /api/v1/sync/pull'

let owner: Awaited<ReturnType<typeof cloudOfOwner>>
let first: TestApp & { ownerId: string }
let phone: TestApp

beforeEach(async () => {
  owner = await cloudOfOwner()
  const { network } = owner.cloud
  first = await testStore({ network })
  phone = await emptyApp({ network })
  await owner.connect(first)
  await owner.connect(phone)
})
afterEach(() => void vi.restoreAllMocks())

/** A store of several pages of rows in the cloud. */
async function shareStore() {
  // Progress is expected at 500 and 1000 rows, so 1100 rooms need at least a third page. The
  // store's other rows come on top, which is why more than 1100 are received.
  for (let count = 0; count < 1100; count++) addRoom(first, { code: `K${count}` })
  await switchSyncOn(first.app.store(), 'H1')
  await runSync(first.app)
}

const roomsOf = ({ db }: TestApp) =>
  db.selectOne<{ count: number }>('SELECT count(*) AS count FROM kos_units')!.count

const isEmpty = ({ app, db }: TestApp) =>
  firstScreen(app) === 'welcome' && roomsOf(phone) === 0 && !syncFlag(db, 'joining')

test('a second phone gets the whole store, shows how far it is, and shares it from then on', async () => {
  await shareStore()
  const seen: unknown[] = []
  // joinStore stores its progress before it touches the database, so a listener that reads it on
  // each change sees the new count.
  phone.db.onChange(() => seen.push(joinProgress(phone.app)?.received))
  // The phone's own device setting has to outlive the wipe that a join begins with.
  const device = readSetting(phone.db, 'device')
  const joined = await joinStore(phone.app, ' h2 ')
  expect(joined.name).toBe('Kos Melati')
  expect(joined.received).toBeGreaterThan(1100)
  expect(seen).toEqual(expect.arrayContaining([500, 1000, joined.received]))
  expect(joinProgress(phone.app)).toBeUndefined()
  expect(firstScreen(phone.app)).toBe('sign-in')
  expect(readSetting(phone.db, 'device')).toEqual(device)
  expect(activityLog(phone, { action: 'JOIN_STORE' })).toMatchObject([
    { user_id: null, device_code: 'H2', after: { deviceCode: 'H2', received: joined.received } },
  ])

  // The joined phone has to run first: its new room must be in the cloud before the first phone
  // asks. Then 1100 shared rooms and one new one make 1101.
  signInAs(phone, first.ownerId)
  addRoom(phone, { code: 'NEW' })
  await runSync(phone.app)
  await runSync(first.app)
  expect(roomsOf(first)).toBe(1101)
})

test('a page that fails is asked for again, and only when that is no use is the phone emptied', async () => {
  await shareStore()
  // The real timer is kept before the spy replaces it, or the replacement would call itself. It
  // passes on no delay, so the pauses of 1 to 30 seconds between tries cost the test nothing.
  const { setTimeout: later } = globalThis
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((run: () => void) =>
    later(run)) as typeof setTimeout)
  // Two failures stay below the four pauses that pullAll allows in a row, so the join still ends
  // well and no room is lost or doubled.
  const heal = owner.cloud.fail(PULL, { breaks: 'after' }, { times: 2, about: 'cursor=' })
  await joinStore(phone.app, 'H2')
  heal()
  expect(roomsOf(phone)).toBe(1100)

  // The phone that has just joined has a store and would be refused with ALREADY_SETUP, so the
  // failing joins need an empty one.
  phone = await emptyApp({ network: owner.cloud.network })
  await owner.connect(phone)
  const pageWithoutPlace = { changes: [{ table: 'kos_units' }], hasMore: true }
  for (const answer of [{ text: '<html>' }, { json: pageWithoutPlace }]) {
    // A hundred bad answers outlast the four pauses: the fifth failure in a row finds no pause
    // left and ends the join, which then wipes the phone.
    const end = owner.cloud.fail(PULL, { answer }, { times: 100 })
    await expect(joinStore(phone.app, 'H3')).rejects.toMatchObject({ code: 'SYNC_ANSWER' })
    expect(isEmpty(phone)).toBe(true)
    end()
  }
})

test('a join that the phone did not survive begins anew', async () => {
  await shareStore()
  // The flag and a leftover row imitate a join whose app was killed. The row isn't in the cloud,
  // so it can vanish only through the wipe at the start of the next join.
  setSyncFlag(phone.db, 'joining', true)
  insertRow(phone.db, 'customers', { ...newRow(), name: 'Dari unduhan lama' })
  phone = await restart(phone)
  expect(isStoreSetUp(phone.db)).toBe(false)
  await joinStore(phone.app, 'H2')
  expect(roomsOf(phone)).toBe(1100)
  expect(phone.db.select('SELECT id FROM customers')).toEqual([])
})

test('nobody joins with a store on the phone, without a store in the cloud, or with a code that is taken', async () => {
  const refusedAs = (code: string) => expect.objectContaining({ code })
  await expect(joinStore(first.app, 'H2')).rejects.toEqual(refusedAs('ALREADY_SETUP'))
  await expect(joinStore(phone.app, 'H-2')).rejects.toEqual(refusedAs('VALIDATION'))
  // This has to come before the first phone switches sync on. The code is valid and registration
  // succeeds, but no business profile arrives, so the last step of the join refuses.
  await expect(joinStore(phone.app, 'H2')).rejects.toEqual(refusedAs('NO_STORE_DATA'))
  await switchSyncOn(first.app.store(), 'H1')
  await expect(joinStore(phone.app, 'H1')).rejects.toEqual(refusedAs('DEVICE_CODE_TAKEN'))
  expect([isEmpty(phone), loadSyncSettings(phone.db).enabled]).toEqual([true, false])
})

test('a phone that joins again under its old code goes on from its old numbers', async () => {
  await shareStore()
  await joinStore(phone.app, 'H2')
  signInAs(phone, first.ownerId)
  const { number } = sell(phone)
  expect(number).toMatch(/^INV-H2-.*-0001$/)
  // The sale has to reach the cloud before the phone is wiped, since the join brings back from
  // there the number to go on from: 0001 is followed by 0002.
  await runSync(phone.app)

  setSyncFlag(phone.db, 'joining', true) // as after a reset of its data
  await joinStore(phone.app, 'H2')
  signInAs(phone, first.ownerId)
  expect(sell(phone).number).toBe(number.replace(/1$/, '2'))
})
