import { beforeEach, expect, test } from 'vitest'
import { newLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import type { Day } from '../../values/days'
import { inhabitedRooms } from '../announcements/audience'
import { listGateTenants } from '../gate/gate-tenants'
import { createLease } from '../leases/create-lease'
import { validateRenewal } from '../leases/renew-lease'
import { currentOccupants } from '../parcels/recipients'
import { listRoomBoard } from '../rooms/room-listing'
import { refreshUnitStatuses } from '../rooms/room-status'
import { listResidents } from '../tenants/residents'
import { listTenants } from '../tenants/tenant-search'
import { leasesOfTenancy, sameInTenancy } from './same-tenancy'

let app: TestApp
let unitId: string

beforeEach(async () => {
  atDay('2026-01-01')
  app = await testStore()
  unitId = addRoom(app, { code: 'A1' })
})

const atDay = (day: Day) => setAppClock(() => new Date(`${day}T03:00:00.000Z`))
const store = () => app.app.store()

const let1 = (name: string, startOn: Day, phone: string) =>
  createLease(store(), newLease(unitId, { name, phone, startOn, periodMonths: 1 })).leaseId

const settle = (leaseId: string, move_out_on: Day) =>
  updateRow(app.db, 'kos_leases', { status: 'SELESAI', move_out_on }, 'id = ?', [leaseId])

/** Whom each list names for the room. */
function namedOn(day: Day) {
  atDay(day)
  refreshUnitStatuses(app.db)
  const [room] = listRoomBoard(store())
  const occupants = new Map(currentOccupants(app.db).map(({ id, name }) => [id, name]))
  const lists = {
    parcels: [...occupants.values()],
    gate: listGateTenants(store()).map(({ displayName }) => displayName),
    rt: listResidents(store()).map(({ name }) => name),
    announcements: inhabitedRooms(app.db).flatMap((listed) =>
      listed.occupants.map((id) => occupants.get(id)),
    ),
  }
  const names = new Set(Object.values(lists).map((list) => list.toSorted().join()))
  expect([...names], JSON.stringify(lists)).toHaveLength(1)
  return { board: room?.lease?.tenantName, status: room?.unit.status, lives: [...names][0] }
}

test('whoever is past the last day has the room until somebody else moves in', () => {
  let1('Sari', '2026-01-01', '0811')
  const budi = let1('Budi', '2026-02-02', '0812')
  expect(namedOn('2026-01-31')).toEqual({ board: 'Sari', status: 'AKAN_KOSONG', lives: 'Sari' })
  expect(namedOn('2026-02-01').lives).toBe('Sari')
  expect(namedOn('2026-02-02')).toEqual({ board: 'Budi', status: 'AKAN_KOSONG', lives: 'Budi' })
  expect(listTenants(store()).map(({ name, roomCode }) => [name, roomCode])).toEqual([
    ['Budi', 'A1'],
    ['Sari', null],
  ])
  settle(budi, '2026-02-20')
  expect(namedOn('2026-02-21')).toEqual({ board: undefined, status: 'KOSONG', lives: '' })
})

test('a lease settled on its first day moves nobody out', () => {
  let1('Sari', '2026-01-01', '0811')
  settle(let1('Budi', '2026-02-02', '0812'), '2026-02-02')
  expect(namedOn('2026-02-10')).toMatchObject({ board: 'Sari', lives: 'Sari' })
})

test('leases that renew one another are one tenancy, with its people', () => {
  const first = let1('Sari', '2026-01-01', '0811')
  const renew = (id: string) => validateRenewal(store(), id, { months: 1, depositTopUpIdr: 0 })
  const second = renew(first).leaseId
  const third = renew(second).leaseId
  const budi = let1('Budi', '2026-04-01', '0812')
  for (const id of [first, second, third]) {
    expect(leasesOfTenancy(app.db, id)).toEqual([first, second, third])
  }
  expect(leasesOfTenancy(app.db, budi)).toEqual([budi])
  expect(namedOn('2026-02-01')).toMatchObject({ lives: 'Sari' })
  const [sari] = currentOccupants(app.db)
  const same = sameInTenancy(app.db, 'kos_lease_occupants', [sari!.id])
  expect(same.map(({ leaseId }) => leaseId)).toEqual([third, second, first])
})
