/*
 * Fills five rooms on two floors and checks who is listed as living there today. The leases and
 * places differ in status, dates and role, so that each decides whether and where somebody
 * appears. The same store is then changed step by step, from a merged customer to identity cards
 * to a role with few permissions, and the later expectations rest on the four residents found
 * first.
 */
import { expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, testStore } from '../../../test/store'
import { updateRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import { resolveCurrentLocationId } from '../../store/locations'
import { addDays, type Day } from '../../values/days'
import { saveIdentityDoc } from '../identity/identity-docs'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { listTenantsForRt } from './residents'
import { saveTenant } from './save-tenant'

test('who lives here today, room by room, the holder of the contract first', async () => {
  const app = await testStore()
  const store = app.app.store()
  const today = businessToday(app.db)
  let phones = 0
  const person = (name: string) =>
    saveTenant(store, { name, phone: `08120000${1000 + phones++}`, originCity: `Asal ${name}` })
  const rent = (code: string, floor: number, customer_id: string, status = 'AKTIF') => {
    const start_on = addDays(today, -30)
    return addLease(app, addRoom(app, { code, floor }), { customer_id, status, start_on })
  }
  const live = (
    leaseId: string,
    customerId: string,
    days: { from?: Day; to?: Day; role?: 'TAMBAHAN' } = {},
  ) => {
    const fromOn = days.from ?? addDays(today, -30)
    const occupant = { leaseId, customerId, role: days.role ?? ('PENANGGUNG' as const), fromOn }
    const id = insertLeaseOccupant(app.db, occupant)
    if (days.to) updateRow(app.db, 'kos_lease_occupants', { to_on: days.to }, 'id = ?', [id])
  }
  const [ani, budi, citra, dewi, eka] = ['Ani', 'Budi', 'Citra', 'Dewi', 'Eka'].map(person) as [
    ...[string, string, string, string, string],
  ]
  // Room A1 comes last because the floor counts before the code. Within floor 1, A2 comes before
  // A10, which plain text order would turn round.
  const upstairs = rent('A1', 2, eka)
  live(upstairs, eka)
  const ten = rent('A10', 1, budi, 'AKAN_KELUAR')
  // Ani is added before Budi but listed after him, as the PENANGGUNG of a room comes first. Her
  // last day is today, which still counts; Dewi's first day in A2 is tomorrow, which doesn't yet.
  live(ten, ani, { role: 'TAMBAHAN', to: today })
  live(ten, budi)
  const two = rent('A2', 1, citra)
  live(two, citra)
  live(two, dewi, { role: 'TAMBAHAN', from: addDays(today, 1) })
  live(rent('A3', 1, dewi, 'DIPESAN'), dewi)
  live(rent('A4', 1, citra), citra) // rents two rooms
  // Entered twice; the profile stayed with the old record.
  const again = saveTenant(store, { name: 'Eka Putri', phone: '081599998888' })
  // saveTenant gave the new record a profile too. With that gone, the city can only come from the
  // profile of the merged record, while name and phone come from the new one.
  app.db.execute('DELETE FROM kos_tenant_profiles WHERE customer_id = ?', [again])
  updateRow(app.db, 'customers', { merged_into: again }, 'id = ?', [eka])

  const residents = await listTenantsForRt(store)
  expect(residents.map(({ roomCode, name }) => `${roomCode} ${name}`)).toEqual([
    'A2 Citra',
    'A10 Budi',
    'A10 Ani',
    'A1 Eka Putri',
  ])
  expect(residents[3]).toEqual({
    customerId: again,
    locationId: resolveCurrentLocationId(app.db),
    name: 'Eka Putri',
    nik: null,
    originCity: 'Asal Eka',
    phone: '081599998888',
    reportedAt: null,
    movedInOn: addDays(today, -30),
    roomCode: 'A1',
  })

  // A card that can't be opened on this phone leaves out its number only.
  await saveIdentityDoc(store, ani, { nik: '3171000000000001' })
  await saveIdentityDoc(store, budi, { nik: '3171000000000002' })
  updateRow(app.db, 'kos_identity_docs', { nik_enc: 'AAAA' }, 'customer_id = ?', [budi])
  // In the order of the list: Citra has no card, Budi's can't be opened, Ani's can, and Eka has
  // none. Only the one that was opened is logged as KTP_VIEW.
  const numbers = (await listTenantsForRt(store, true)).map(({ nik }) => nik)
  expect(numbers).toEqual([null, null, '3171000000000001', null])
  expect(activityLog(app, { action: 'KTP_VIEW' })).toMatchObject([{ entity_id: ani }])

  const role = app.db.selectOne<{ id: string }>(
    "SELECT id FROM roles WHERE system_role = 'CASHIER'",
  )!
  const permissions_json = JSON.stringify(['customers.view'])
  updateRow(app.db, 'roles', { permissions_json }, 'id = ?', [role.id])
  signInAs(app, addStaff(app, 'CASHIER'))
  const cashier = app.app.store()
  expect((await listTenantsForRt(cashier)).map(({ phone }) => phone)).toEqual(Array(4).fill(null))
  // Lacking customers.contact only blanks the phones, but lacking customers.sensitive refuses the
  // whole call before a number is opened.
  await expect(listTenantsForRt(cashier, true)).rejects.toThrow('Anda tidak memiliki akses')
})
