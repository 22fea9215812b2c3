/*
 * Runs the contacts push against a store joined to a simulated cloud and checks who is sent, in
 * which order, and where the next run starts. Each test changes people in the local database,
 * calls the push helper at a chosen time and compares what the cloud recorded since the previous
 * call. The cursors saved between runs carry the state, so times must be read in order: a row is
 * found when its change lies after the saved cursor.
 */
import { beforeEach, expect, test } from 'vitest'
import { connectedStore } from '../../../test/cloud/connected-phones'
import { addStaff, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import type { Contact } from './contact'
import { pushContacts } from './push-contacts'
import { readContactsPushState } from './push-state'

const CONTACTS = 'POST /api/v1/devices/contacts'

let shop: Awaited<ReturnType<typeof connectedStore>>
let told = 0

beforeEach(async () => {
  shop = await connectedStore()
  told = 0
  // The owner and the walk-in customer are as old as the file.
  await push('2030-01-01T00:00:00.000Z')
})

/** Runs once at that time; gives who was told since the last one. */
async function push(time: string): Promise<Contact[]> {
  setAppClock(() => new Date(time))
  await pushContacts(shop.app)
  const { contacts } = shop.cloud.reports
  // The cloud keeps one growing list over all runs, so told marks where the part of this run
  // begins.
  const fresh = contacts.slice(told) as Contact[]
  told = contacts.length
  return fresh
}

const idsOf = (contacts: Contact[]) => contacts.map(({ localId }) => localId)
const state = () => readContactsPushState(shop.db)

const customer = (id: string, updated_at: string, row: Partial<NewRow<'customers'>> = {}) =>
  insertRow(shop.db, 'customers', { id, name: id, created_at: updated_at, updated_at, ...row })

/** Changed one after the other in the same minute. */
const customers = (count: number) =>
  Array.from({ length: count }, (_, index) => {
    // Padded so that ids sort as text the way they count: c0002 comes before c0010.
    const id = `c${String(index).padStart(4, '0')}`
    // From the 1001st customer on the milliseconds repeat, and the id decides between rows of the
    // same time.
    customer(id, `2030-01-02T00:00:00.${String(index % 1000).padStart(3, '0')}Z`)
    return id
  })

const pageSizes = () =>
  shop.cloud.receivedBy(CONTACTS).map(({ body }) => (body.contacts as unknown[]).length)

test('everybody who changed is told once, staff first, in pages', async () => {
  for (let index = 0; index < 150; index++) addStaff(shop, 'CASHIER', { name: `Staf ${index}` })
  const ids = customers(300)
  // The run before each test has made requests too; they are cut off below.
  const before = pageSizes().length
  const sent = await push('2030-01-03T00:00:00.000Z')
  // 450 people: the first page has 150 staff and 50 customers, then 200 customers, then the last
  // 50.
  expect(pageSizes().slice(before)).toEqual([200, 200, 50])
  expect(sent.slice(0, 150).every(({ kind }) => kind === 'STAFF')).toBe(true)
  expect(idsOf(sent.slice(150))).toEqual(ids)
  expect(await push('2030-01-03T01:00:00.000Z')).toEqual([])

  shop.db.execute("UPDATE customers SET deleted_at = '-', updated_at = ? WHERE id = 'c0007'", [
    '2030-01-03T02:00:00.000Z',
  ])
  // Deleting moved updated_at past the saved cursor, so the row is found again.
  const deleted = await push('2030-01-03T03:00:00.000Z')
  expect(deleted).toMatchObject([{ localId: 'c0007', deleted: true }])
})

test('a row from a phone whose clock is ahead holds back no later one', async () => {
  customer('ahead', '2031-06-01T00:00:00.000Z')
  customer('first', '2030-01-02T00:00:00.000Z')
  expect(idsOf(await push('2030-01-03T00:00:00.000Z'))).toEqual(['first', 'ahead'])
  customer('later', '2030-01-03T10:00:00.000Z')
  // Within a run the position passes the row from 2031, but the saved cursor stops at the last row
  // older than the run. So the later customer is still found, and the row ahead is sent again.
  expect(idsOf(await push('2030-01-04T00:00:00.000Z'))).toEqual(['later', 'ahead'])
  // Now its time has passed: it goes out once more, and the cursor is saved behind it.
  expect(idsOf(await push('2031-06-02T00:00:00.000Z'))).toEqual(['ahead'])
  expect(await push('2031-06-03T00:00:00.000Z')).toEqual([])
})

test('without an answer the next run begins where this one did', async () => {
  customers(250)
  shop.cloud.fail(CONTACTS, { breaks: 'before' }, { about: 'c0249' })
  expect(await push('2030-01-03T00:00:00.000Z')).toHaveLength(200)
  // Only the second page holds c0249. The first was saved before it failed, so the cursor stands
  // at c0199 and 50 are left.
  expect(state()).toMatchObject({ lastError: 'SERVER_UNREACHABLE', customers: { id: 'c0199' } })
  expect(await push('2030-01-03T01:00:00.000Z')).toHaveLength(50)
  expect(state()).toMatchObject({ lastError: null, lastOkAt: '2030-01-03T01:00:00.000Z' })
})

test('a contact that the cloud names is left out, and no number of them stops the rest', async () => {
  const ids = customers(60)
  const isOdd = (id: string) => Number(id.slice(1)) % 2 === 1
  shop.cloud.reports.isWrongContact = isOdd
  const { skipped } = state()
  const sent: string[] = []
  for (let hour = 0; hour < 3; hour++) {
    sent.push(...idsOf(await push(`2030-01-03T0${hour}:00:00.000Z`)))
  }
  // Each refusal costs one of twenty requests. If the cloud names the first wrong one each time,
  // run one drops 19 and sends 19, run two drops 11 and sends 11, and run three finds nobody.
  expect(sent).toEqual(ids.filter((id) => !isOdd(id)))
  expect(state()).toMatchObject({ skipped: skipped + 30, failures: 0, lastError: null })
})

test('a page that is refused without a reason is given up at the third time', async () => {
  const ids = customers(201)
  const { skipped } = state()
  const refused = { status: 400, text: '' }
  // It would fail more often than three times, but only for pages with c0100; the page after it
  // gets through.
  const end = shop.cloud.fail(CONTACTS, { answer: refused }, { times: 9, about: 'c0100' })
  for (const failures of [1, 2]) {
    expect(await push(`2030-01-03T0${failures}:00:00.000Z`)).toEqual([])
    expect(state()).toMatchObject({ failures, lastError: 'HTTP_400', skipped })
  }
  expect(idsOf(await push('2030-01-03T03:00:00.000Z'))).toEqual(ids.slice(200))
  // The third refusal in a row gives up the whole page: its 200 count as skipped, and the count of
  // failures starts anew.
  expect(state()).toMatchObject({ failures: 0, lastError: null, skipped: skipped + 200 })
  end()
})

test('a run ends after twenty requests, and the next one goes on', async () => {
  customers(20 * 200 + 1)
  expect(await push('2030-01-03T00:00:00.000Z')).toHaveLength(4000)
  expect(await push('2030-01-03T01:00:00.000Z')).toHaveLength(1)
})

test('a phone without an account tells nobody', async () => {
  const { app, db } = await testStore()
  await pushContacts(app)
  expect(db.readMeta('contacts_push')).toBeUndefined()
})
