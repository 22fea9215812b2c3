/*
 * Checks that settings changed on different phones are merged field by field, even when a push
 * fails or its answer is lost. Each test changes the 'kos' settings on two phones, syncs them in a
 * set order and expects both to hold the fields of both.
 */
import { expect, test } from 'vitest'
import { cloudOfOwner } from '../../test/cloud/owner'
import { addRoom } from '../../test/rooms'
import { sharedStore, sync } from '../../test/shared-store'
import { emptyApp, type TestApp, testStore } from '../../test/store'
import { changeSetting, readSettingObject } from '../store/settings'
import { joinStore } from './membership/join-store'
import { switchSyncOn } from './membership/switch-sync'

const PUSH = 'POST /api/v1/sync/push'

const change = ({ db }: TestApp, changes: object) => changeSetting(db, 'kos', { ...changes })
const settingsOf = ({ db }: TestApp) => readSettingObject(db, 'kos')
const payInfo = { bank: 'BCA', account: '123' }

test('a phone that joins while the first one still sends has its house rules, and keeps them', async () => {
  const { cloud, connect } = await cloudOfOwner()
  const first = await testStore({ network: cloud.network })
  const second = await emptyApp({ network: cloud.network })
  for (const phone of [first, second]) await connect(phone)
  change(first, { payInfo, graceDays: 5 })
  const rooms = Array.from({ length: 600 }, (_, at) => addRoom(first, { code: `K${at}` }))
  await switchSyncOn(first.app.store(), 'H1')
  // Pushes about the last room fail until mend is called, so the first phone is still unfinished
  // when the second one joins.
  const mend = cloud.fail(PUSH, { breaks: 'before' }, { times: 99, about: rooms.at(-1)! })
  await sync(first)

  await joinStore(second.app, 'H2')
  expect(settingsOf(second)).toMatchObject({ payInfo })
  change(second, { fixedDay: 7 })
  await sync(second)
  mend()
  await sync(first, second, first)
  const expected = { payInfo, graceDays: 5, fixedDay: 7 }
  for (const phone of [first, second]) expect(settingsOf(phone)).toMatchObject(expected)
})

test.each([
  ['', {}],
  [', though the answer to the mistake was lost', { breaks: 'after' as const }],
])('a corrected account stands when another phone changes the late fee%s', async (_, fault) => {
  const { cloud, first, join } = await sharedStore()
  change(first, { payInfo: { bank: 'BCA', account: '' } })
  await sync(first, first)
  const second = await join()
  change(first, { payInfo: { bank: 'BCA', account: '132' } })
  cloud.fail(PUSH, fault)
  await sync(first)
  await sync(second)
  // Corrects 132 to 123 while the second phone still holds 132.
  change(first, { payInfo })
  // Makes the second phone's change the later one. If the later settings won as a whole, its old
  // account 132 would come back with the late fee.
  await new Promise((resolve) => setTimeout(resolve, 5))
  change(second, { graceDays: 5 })
  await sync(second, first, second, first)
  for (const phone of [first, second]) {
    expect(settingsOf(phone)).toMatchObject({ payInfo, graceDays: 5 })
  }
})
