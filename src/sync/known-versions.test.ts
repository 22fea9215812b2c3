/*
 * Checks how long a phone remembers the earlier versions of rows it changed, and that this memory
 * settles changes which cross between phones. The tests move a shared clock by hand instead of
 * waiting, and read sync_before through noted. Since versions are forgotten during a sync, moving
 * the clock alone removes nothing.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRoom } from '../../test/rooms'
import { sharedStore, sync } from '../../test/shared-store'
import { restart, type TestApp } from '../../test/store'
import { setAppClock } from '../db/clock'
import { newRow } from '../db/ids'
import { changeRow, findRow, insertRow } from '../db/rows'
import { eraseTenant } from '../kos/tenants/erase-tenant'
import { saveTenant } from '../kos/tenants/save-tenant'
import { HOUR, MINUTE } from '../store/periodic-work'
import { switchSyncOff, switchSyncOn } from './membership/switch-sync'

let now = 0

beforeEach(() => {
  now = Date.parse('2027-01-04T11:00:00Z')
  // Reads now at each call, so a test that adds to now moves the time for all its phones at once.
  setAppClock(() => new Date(now))
})

const noted = ({ db }: TestApp) => db.select('SELECT table_name, row_json FROM sync_before')

test.each([0, -5 * MINUTE])(
  'what another phone took back in the evening does not return in the morning (its clock %i ms ahead)',
  async (aheadMs) => {
    const { first, join } = await sharedStore()
    const id = addRoom(first)
    await sync(first)
    const second = await join()
    first.core.rooms.setStatus(id, 'PERBAIKAN')
    await sync(first)

    // With -5 minutes the clock goes back to 10:57, so the second phone takes back at 10:57 what
    // the first one did at 11:00.
    now += 2 * MINUTE + aheadMs
    await sync(second)
    second.core.rooms.setStatus(id, null)
    await sync(second)
    now += 12 * HOUR
    await sync(first, second)
    const statuses = [first, second].map(({ db }) => findRow(db, 'kos_units', id)?.status)
    expect(statuses).toEqual(['KOSONG', 'KOSONG'])
  },
)

test('two phones that had not heard of each other for long come to an end with it', async () => {
  const { cloud, first, join } = await sharedStore()
  const id = newRow().id
  insertRow(first.db, 'kos_vendors', { ...newRow(), id, name: 'Budi' })
  await sync(first)
  const second = await join()
  const nameOn = ({ db }: TestApp) => findRow(db, 'kos_vendors', id)!.name
  const rename = ({ db }: TestApp, name: string) =>
    changeRow(db, 'kos_vendors', findRow(db, 'kos_vendors', id)!, { name })
  rename(first, 'Agus')
  await sync(first, first)
  // The first phone has forgotten by now what the second one still goes by.
  now += 2 * HOUR
  await sync(first)
  rename(second, 'Agus')
  // The first phone's rename back to Budi is thus later than the second one's to Agus.
  now += MINUTE
  rename(first, 'Budi')
  now += 5 * MINUTE
  await sync(first, second, first, second, first)
  expect(nameOn(first)).toBe(nameOn(second))
  // One more round must add nothing to the cloud's log; otherwise the phones would go on answering
  // each other.
  const { cursor } = cloud.sync.log()
  await sync(second, first)
  expect(cloud.sync.log().cursor).toBe(cursor)
})

test('versions are forgotten an hour after they went, and only then', async () => {
  const { first } = await sharedStore()
  const id = addRoom(first)
  await sync(first, first)
  expect(noted(first)).toEqual([])
  first.core.rooms.setStatus(id, 'PERBAIKAN')
  // The next change is made with sync off, so it can't be sent until sync is on again.
  switchSyncOff(first.app.store())
  first.core.rooms.setStatus(id, null)
  now += 24 * HOUR
  await switchSyncOn(first.app.store(), 'H1')
  await sync(first, first)
  // A day has passed, far more than the hour, yet they are still noted, as the change had been
  // waiting to go.
  expect(noted(first)).toHaveLength(2)
  now += 2 * HOUR
  await sync(first)
  expect(noted(first)).toEqual([])
})

test('who is erased is in no version any more, and a copy that is put back has none', async () => {
  const { first } = await sharedStore()
  const typed = { name: 'Sari Wijaya', phone: '0812-3456-7890' }
  const id = saveTenant(first.app.store(), { ...typed, nickname: 'Ayi' })
  await sync(first)
  saveTenant(first.app.store(), { ...typed, nickname: 'Putri' }, id)
  await sync(first)
  expect(JSON.stringify(noted(first))).toMatch(/Ayi.*Putri/)
  await eraseTenant(first.app.store(), id, 'Diminta')
  // The clock hasn't moved, so it is the erasing that removed them, not their age.
  expect(noted(first)).toEqual([])

  first.core.rooms.setStatus(addRoom(first), 'PERBAIKAN')
  // Shows that there is a version to lose before the copy is made and put back.
  expect(noted(first)).toHaveLength(1)
  await first.core.backups.restore(await first.core.backups.make())
  expect(noted(await restart(first))).toEqual([])
})
