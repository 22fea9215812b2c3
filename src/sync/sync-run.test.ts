/*
 * Runs whole syncs of one to three phones on a shared test cloud and checks what ends up in their
 * databases, in the cloud's log and in `syncStatus`. A local change is pending until a push has
 * carried it to the cloud, and a pull brings in what other phones wrote. `sync` takes its phones
 * in turn, so the order of its arguments decides who hears of whom, and a phone named twice runs
 * twice. Failures are set up before the run that is to meet them.
 */
import { expect, test, vi } from 'vitest'
import { repeatRandomValues } from '../../test/money/random-values'
import { addRoom } from '../../test/rooms'
import { sharedStore, sync } from '../../test/shared-store'
import { restart, type TestApp } from '../../test/store'
import { setAppClock } from '../db/clock'
import { newRow } from '../db/ids'
import { changeRow, deleteByIds, findRow } from '../db/rows'
import { changeSetting, readSettingObject } from '../store/settings'
import { updateSyncSettings } from '../store/sync-settings'
import { switchSyncOff } from './membership/switch-sync'
import { onNews } from './news-listeners'
import { pendingRowCount } from './outbox'
import { pullChanges } from './pull-changes'
import { pushChanges } from './push-changes'
import { sendRefusedRows } from './refused-rows'
import { isSyncDue, runSync } from './sync-run'
import { syncStatus } from './sync-status'

const PUSH = 'POST /api/v1/sync/push'
const REGISTER = 'POST /api/v1/sync/register'

const rename = ({ db }: TestApp, id: string, code: string) =>
  changeRow(db, 'kos_units', findRow(db, 'kos_units', id)!, { code })
const codeOf = ({ db }: TestApp, id: string) => findRow(db, 'kos_units', id)?.code

// None of these answers tells the phone that its row arrived. In the last case the cloud did take
// it and just the answer was lost, so sending again must leave one room in the log.
test.each([
  ['nothing readable', { answer: { text: '<html>' } }],
  ['nothing', { answer: { text: '' } }],
  ['a list', { answer: { json: [] } }],
  ['a failure', { answer: { status: 500 } }],
  ['too late', { breaks: 'after' as const }],
])(
  'a push that is answered with %s is sent again, and does no harm twice',
  async (_what, fault) => {
    const { cloud, first } = await sharedStore()
    const roomId = addRoom(first)
    cloud.fail(PUSH, fault)
    await sync(first)
    // `lastError: {}` matches an error object whatever it holds, but not null.
    expect(syncStatus(first.db)).toMatchObject({ pending: 1, settings: { lastError: {} } })
    await sync(first)
    expect(syncStatus(first.db)).toMatchObject({ pending: 0, settings: { lastError: null } })
    expect(cloud.sync.log().rows('kos_units')).toMatchObject([{ id: roomId }])
  },
)

test('a row goes as it is now, however often it changed, and once more when it changes meanwhile', async () => {
  const { cloud, first } = await sharedStore()
  const roomId = addRoom(first, { code: 'A1' })
  rename(first, roomId, 'A2')
  const running = runSync(first.app)
  // Waits until the push is on its way: the room was written twice but goes as one change. The
  // next rename then falls between sending and answer. If that answer cleared the row regardless,
  // A3 would never go.
  await vi.waitFor(() => expect(cloud.receivedBy(PUSH).at(-1)?.body.changes).toHaveLength(1))
  rename(first, roomId, 'A3')
  await running
  await sync(first)
  expect(cloud.sync.log().row('kos_units', roomId)?.data).toMatchObject({ code: 'A3' })
  expect(pendingRowCount(first.db)).toBe(0)
})

test('a run during which sync is switched off leaves no error behind', async () => {
  const { cloud, first } = await sharedStore()
  cloud.fail('*', { breaks: 'before' }, { times: 9 })
  const running = runSync(first.app)
  // The run is under way and will fail. Its error must not be stored after the switch, since no
  // later run would clear it.
  switchSyncOff(first.app.store())
  await running
  expect(syncStatus(first.db).settings).toMatchObject({ enabled: false, lastError: null })
})

test('rows that the cloud refuses stay in sight until they are sent again', async () => {
  const { cloud, first } = await sharedStore()
  const end = cloud.sync.refuse({ table: 'kos_units', reason: 'QUOTA', isVague: true })
  const rows = [addRoom(first, { code: 'A1' }), addRoom(first, { code: 'A2' })].sort()
  await sync(first)
  const refused = () => syncStatus(first.db).refused
  expect(
    refused()
      .map(({ rowId }) => rowId)
      .sort(),
  ).toEqual(rows)
  expect(refused()[0]).toMatchObject({ table: 'kos_units', reason: 'QUOTA' })
  end()
  // It gets just the database and sends nothing itself: the rows become pending again and the next
  // run carries them.
  sendRefusedRows(first.db)
  await sync(first)
  expect(refused()).toEqual([])
  expect(cloud.sync.log().rows('kos_units')).toHaveLength(2)
})

test('a row for which the cloud refuses all that is sent with it holds up no other', async () => {
  const { cloud, first } = await sharedStore()
  const rooms = Array.from({ length: 40 }, (_, at) => addRoom(first, { code: `A${at}` }))
  const [large, odd] = [rooms[7]!, rooms[30]!]
  const json = { code: 'BAD_ROW', message: 'Baris tidak dikenal' }
  // `about` limits a failure to pushes that hold the id of that room. What is sent along with it
  // fails too, so smaller parts must follow until the room stands alone; 99 leaves enough room for
  // these tries.
  const ends = [
    cloud.fail(
      PUSH,
      { answer: { status: 413, text: '' } },
      { times: 99, about: `"id":"${large}"` },
    ),
    cloud.fail(PUSH, { answer: { status: 400, json } }, { times: 99, about: `"id":"${odd}"` }),
  ]
  await sync(first, first)
  const status = () => syncStatus(first.db)
  // Refused rows are no longer pending, and the run does not count as failed. The reason is the
  // cloud's message or, for the empty 413 answer, a text with the status.
  expect(status()).toMatchObject({
    pending: 0,
    settings: { lastError: null },
    refused: [
      { rowId: large, reason: expect.stringContaining('413') },
      { rowId: odd, reason: 'Baris tidak dikenal' },
    ],
  })
  expect(cloud.sync.log().rows('kos_units')).toHaveLength(38)

  for (const end of ends) end()
  sendRefusedRows(first.db)
  await sync(first)
  expect(status().refused).toEqual([])
  expect(cloud.sync.log().rows('kos_units')).toHaveLength(40)
})

test('what is too large at once goes in smaller parts, also the next time', async () => {
  const { cloud, first } = await sharedStore()
  const mostAtOnce = 30
  // Refuses pushes of more than 30 rows and counts them. 100 rooms thus need at least four pushes.
  const isTooLarge = cloud.sync.takeAtMost(mostAtOnce)
  for (let round = 0; round < 2; round++) {
    for (let at = 0; at < 100; at++) addRoom(first, { code: `${round}-${at}` })
    await sync(first)
    expect(syncStatus(first.db)).toMatchObject({ pending: 0, refused: [] })
    // The first round may run into the limit to find it. A count above 0 after the second would
    // mean that the phone had forgotten the size that worked.
    if (round === 0) isTooLarge.count = 0
  }
  expect(isTooLarge.count).toBe(0)
})

test('while the cloud takes nothing at all, no row is blamed for it and others are heard of', async () => {
  const { cloud, first } = await sharedStore()
  addRoom(first)
  const vendor = { ...newRow(), name: 'Tukang' }
  cloud.sync.write('kos_vendors', vendor)
  // No push gets through here, so the refusal says nothing about this row. It stays pending and
  // the error belongs to the run, unlike above, where the other rooms went. The pull still takes
  // place and brings the vendor.
  const end = cloud.fail(PUSH, { answer: { status: 400, json: {} } }, { times: 99 })
  await sync(first)
  expect(syncStatus(first.db)).toMatchObject({
    pending: 1,
    refused: [],
    settings: { lastError: {} },
  })
  expect(findRow(first.db, 'kos_vendors', vendor.id)).toMatchObject({ name: 'Tukang' })
  end()
  await sync(first)
  expect(syncStatus(first.db)).toMatchObject({ pending: 0, settings: { lastError: null } })
})

test('what is deleted for good goes, although a phone with a fast clock wrote it last', async () => {
  const { cloud, first } = await sharedStore()
  // An hour ahead, so the deletion below is older than the time the row claims. By times alone the
  // row would win, and the second run could bring it back.
  const roomId = addRoom(first, { updated_at: new Date(Date.now() + 3_600_000).toISOString() })
  await sync(first)
  deleteByIds(first.db, 'kos_units', [roomId])
  await sync(first, first)
  expect(cloud.sync.log().row('kos_units', roomId)).toMatchObject({ op: 'DELETE' })
  expect([codeOf(first, roomId), pendingRowCount(first.db)]).toEqual([undefined, 0])
})

test('a phone that the cloud has forgotten registers once and goes on', async () => {
  const { cloud, first } = await sharedStore()
  addRoom(first)
  // The cloud now answers with `DEVICE_NOT_REGISTERED`. `withRegistration` registers the phone and
  // repeats the call within the same run, so no error remains.
  cloud.sync.forgetDevices()
  const before = cloud.receivedBy(REGISTER).length
  await sync(first)
  expect(cloud.receivedBy(REGISTER)).toHaveLength(before + 1)
  expect(syncStatus(first.db)).toMatchObject({ pending: 0, settings: { lastError: null } })
  // `isRegistrationOld` compares app version and building with those stored at the last
  // registration. The first run registers and stores the new building, so the second has no reason
  // to.
  updateSyncSettings(first.db, { locationId: 'lain' })
  await sync(first, first)
  expect(cloud.receivedBy(REGISTER).slice(before + 1)).toMatchObject([
    { body: { locationId: 'lain' } },
  ])
})

test('a pull without a readable answer has failed: nothing is skipped, and what waits goes all the same', async () => {
  const { cloud, first, join } = await sharedStore()
  const second = await join()
  const roomId = addRoom(first, { code: 'A1' })
  await sync(first)
  // The cursor is readable, the changes are not. If the cursor were kept all the same, later pulls
  // would start behind room A1 and this phone would never get it.
  const damagedPage = { changes: 'x', nextCursor: 1_000_000 }
  for (const answer of [{ text: '' }, { json: [] }, { json: damagedPage }]) {
    cloud.fail('GET /api/v1/sync/pull', { answer })
    const ownId = addRoom(second)
    await sync(second)
    expect(syncStatus(second.db).settings.lastError).toMatchObject({ code: 'SYNC_ANSWER' })
    expect(cloud.sync.log().row('kos_units', ownId)).toBeDefined()
  }
  await sync(second)
  expect(codeOf(second, roomId)).toBe('A1')
})

test('while a run is on its way nobody starts another, and without sync nobody is called', async () => {
  const { cloud, first } = await sharedStore()
  const before = cloud.received.length
  // With nothing to push a run makes one request. Two at once also add just one, so the second
  // never called the cloud.
  await Promise.all([runSync(first.app), runSync(first.app)])
  expect(cloud.received).toHaveLength(before + 1)
  updateSyncSettings(first.db, { enabled: false })
  await sync(first)
  expect(cloud.received).toHaveLength(before + 1)
})

test('the next run comes soon while rows move or something is urgent, else later', async () => {
  const { first } = await sharedStore()
  let now = 1_000_000
  const watch = vi.spyOn(performance, 'now').mockImplementation(() => now)
  // Moves the clock on by seconds until a run is due, then sets it back, so that the urgent and
  // the ordinary pause are both measured from the end of the same run. A result of 4 means not yet
  // at 3 seconds, but at 4.
  const pause = (isUrgent = false) => {
    const ended = now
    while (!isSyncDue(first.db, isUrgent)) now += 1000
    const seconds = Math.round((now - ended) / 1000)
    now = ended
    return seconds
  }
  await sync(first)
  const pauses = [pause(true), pause()]
  // Six quiet runs stretch the ordinary pause from 9 to 29 seconds, while the urgent one stays at
  // 4. The room sent afterwards brings back the 9.
  for (let run = 0; run < 6; run++) await sync(first)
  pauses.push(pause(true), pause())
  addRoom(first)
  await sync(first)
  pauses.push(pause())
  watch.mockRestore()
  expect(pauses).toEqual([4, 9, 4, 29, 9])
})

test('without news nothing is written', async () => {
  const { first } = await sharedStore()
  const before = first.db.writtenRows()
  await sync(first)
  expect(first.db.writtenRows()).toBe(before)
})

test('what came before a run failed is followed up, also after the app was closed', async () => {
  const { cloud, first, join } = await sharedStore()
  // Counting down from infinity changes nothing, so joining is not disturbed. Later this is the
  // number of pulls that get through before the line breaks.
  let pagesLeft = Number.POSITIVE_INFINITY
  const second = await join({
    async network(url, request) {
      if (url.includes('/pull') && --pagesLeft < 0) throw new TypeError('The line broke')
      return cloud.network(url, request)
    },
  })
  for (let index = 0; index < 510; index++) addRoom(first, { code: `K${index}` })
  await sync(first)

  pagesLeft = 1
  // This promise never settles, as if the app were closed during the follow-up. The run must not
  // wait for it, nor may the news count as dealt with.
  const heard = vi.fn(() => new Promise(() => {}))
  onNews(second.db, heard)
  await runSync(second.app)
  await vi.waitFor(() => expect(heard).toHaveBeenCalled())
  const rooms = ({ db }: TestApp) => db.selectOne('SELECT count(*) AS n FROM kos_units')?.n
  // The 510 rooms do not fit into the one page that arrives. The precision of -1 accepts a count
  // less than 5 away from 500.
  expect([rooms(second), syncStatus(second.db).settings.lastError?.code]).toEqual([
    expect.closeTo(500, -1),
    'SYNC_UNREACHABLE',
  ])

  const again = await restart(second)
  const heardAgain = vi.fn()
  onNews(again.db, heardAgain)
  // `pagesLeft` is below 0 by now, so this run gets no page. What the listener hears must have
  // been stored before the restart.
  await sync(again)
  expect(heardAgain.mock.lastCall?.[0].tables).toContain('kos_units')
  pagesLeft = 9
  await sync(again)
  expect(rooms(again)).toBe(510)
})

test('two phones that changed different settings of the kos keep both', async () => {
  const { first, join } = await sharedStore()
  changeSetting(first.db, 'kos', { wifi: 'lama' })
  await sync(first, first)
  const second = await join()
  // Each phone changes a field that the other leaves alone. If the later object simply replaced
  // the earlier one, one of the changes would be lost.
  changeSetting(first.db, 'kos', { wifi: 'baru' })
  changeSetting(second.db, 'kos', { houseRules: 'tenang' })
  await sync(first, second, first, second)
  const expected = { wifi: 'baru', houseRules: 'tenang' }
  for (const { db } of [first, second]) expect(readSettingObject(db, 'kos')).toMatchObject(expected)
})

test.each(['first', 'second'])(
  'two phones that send different settings of the kos before they hear of each other keep both, the %s being earlier',
  async (earlier) => {
    const { cloud, first, join } = await sharedStore()
    changeSetting(first.db, 'kos', { wifi: 'lama' })
    await sync(first, first)
    const second = await join()
    let now = Date.now()
    setAppClock(() => new Date(now))
    const changes = [
      () => changeSetting(first.db, 'kos', { wifi: 'baru' }),
      () => changeSetting(second.db, 'kos', { houseRules: 'tenang' }),
    ]
    for (const change of earlier === 'first' ? changes : changes.reverse()) {
      change()
      now += 5000
    }
    // Called one by one, so that the second phone pushes before it has heard of `baru`: its object
    // still says `lama`, which must not undo the first phone's change.
    await pushChanges(first.app)
    await pullChanges(first.app)
    await pushChanges(second.app)
    await sync(first, second, first, second)
    const expected = { wifi: 'baru', houseRules: 'tenang' }
    for (const { db } of [first, second]) {
      expect(readSettingObject(db, 'kos')).toMatchObject(expected)
    }

    // Who knows of a change may take it back.
    now += 5000
    // The same value had to lose before, when the second phone did not know of `baru`. Now it
    // does, so `lama` is a real change and must win.
    changeSetting(second.db, 'kos', { wifi: 'lama' })
    await sync(second, first, second)
    expect(readSettingObject(first.db, 'kos')).toMatchObject({ ...expected, wifi: 'lama' })
    // Four more runs without a push show that the phones have settled and do not keep answering
    // each other's merges.
    const pushes = cloud.receivedBy(PUSH).length
    await sync(first, second, first, second)
    expect(cloud.receivedBy(PUSH)).toHaveLength(pushes)
  },
)

test('two changes of what a phone with a fast clock wrote leave all phones alike', async () => {
  repeatRandomValues(1)
  const { first, join } = await sharedStore()
  const roomId = addRoom(first, { updated_at: new Date(Date.now() + 3_600_000).toISOString() })
  await sync(first)
  const [second, third] = [await join(), await join({ code: 'H3' })]
  // Both renames are made while the row's stored time lies an hour ahead. Which one wins is left
  // open; the phones just have to agree. The third syncs between the two, so it may hold the first
  // name and must still accept the final one.
  rename(first, roomId, 'A1')
  rename(second, roomId, 'A2')
  await sync(first, third, second, third, first)
  const codes = [first, second, third].map((phone) => codeOf(phone, roomId))
  expect(new Set(codes).size).toBe(1)
})

test('the later of two changes stands on all phones, whoever synced first', async () => {
  const { first, join } = await sharedStore()
  const roomId = addRoom(first, { code: 'A1' })
  await sync(first)
  const second = await join()
  rename(second, roomId, 'lebih dulu')
  // Keeps the two renames from falling into the same millisecond, so that one is clearly later.
  await new Promise((resolve) => setTimeout(resolve, 2))
  rename(first, roomId, 'terakhir')
  // The later name reaches the cloud first and the older one comes after it, so the order of
  // arrival must not decide. The pending counts show that the second phone gives up its own
  // change, too.
  await sync(first, second, first, second)
  expect([codeOf(first, roomId), codeOf(second, roomId)]).toEqual(['terakhir', 'terakhir'])
  expect([pendingRowCount(first.db), pendingRowCount(second.db)]).toEqual([0, 0])
})
