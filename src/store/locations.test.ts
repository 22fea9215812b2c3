/*
 * Checks against a real store database how the phone settles on its location, how locations are
 * sorted, and how a person's role and reach follow from stored JSON. Location and role are tested
 * together because a session picks its role by the phone's current location. Rows are changed
 * directly in the database between expectations, so the order of the steps matters.
 */
import { expect, test } from 'vitest'
import { addLocation, addStaff, emptyApp, testStore } from '../../test/store'
import { currentLocationId, listLocations, resolveCurrentLocationId } from './locations'
import { loadSession, userLocationScope } from './session'
import { writeSetting } from './settings'
import { updateSyncSettings } from './sync-settings'

test('the phone works where sync says, else where it was set, else at the main location', async () => {
  const store = await testStore()
  const { db } = store
  const main = currentLocationId(db)
  const closed = addLocation(store, { active: false })
  const other = addLocation(store)
  writeSetting(db, 'device.location', { locationId: other })
  expect(currentLocationId(db)).toBe(other)
  updateSyncSettings(db, { enabled: true, locationId: closed })
  // A synced location counts even when it is inactive, as the lookup goes by id alone.
  expect(currentLocationId(db)).toBe(closed)
  updateSyncSettings(db, { locationId: 'gone' })
  // With sync on, the phone's own setting is not consulted, so an unknown synced id leads to the
  // main location and not to `other`.
  expect(currentLocationId(db)).toBe(main)
  db.execute('DELETE FROM locations')
  expect(() => resolveCurrentLocationId(db)).toThrow('Lokasi toko belum diatur')
})

test('locations are listed with the main one first, then by name', async () => {
  const store = await emptyApp()
  for (const name of ['beta', 'Alpha', 'alpha2']) addLocation(store, { name })
  addLocation(store, { name: 'Zeta', is_default: true, code: 'ZET' })
  addLocation(store, { name: 'Aaa', active: false })
  addLocation(store, { name: 'Gudang', type: 'WAREHOUSE' })
  const titles = (options = {}) => listLocations(store.db, options).map(({ title }) => title)
  expect(titles({ activeOnly: true, storesOnly: true })).toEqual([
    'Zeta (ZET)',
    'Alpha',
    'alpha2',
    'beta',
  ])
  // Active is compared before the name, so the inactive Aaa comes last.
  expect(titles()).toEqual(['Zeta (ZET)', 'Alpha', 'alpha2', 'beta', 'Gudang', 'Aaa'])
})

test('a person may have another role here, but an owner stays owner with every right', async () => {
  const store = await testStore()
  const { db, ownerId } = store
  const here = currentLocationId(db) as string
  const cashier = loadSession(db, addStaff(store, 'CASHIER'))
  const roles = (roleId: string) => JSON.stringify({ [here]: roleId })
  const petugasHere = addStaff(store, 'CASHIER', { location_roles_json: roles('role-petugas') })
  expect(loadSession(db, petugasHere)).toMatchObject({ systemRole: 'PETUGAS' })
  db.execute("UPDATE roles SET deleted_at = '2026' WHERE id = 'role-petugas'")
  // A deleted role no longer replaces the person's own one, so the cashier role applies again.
  expect(loadSession(db, petugasHere)).toMatchObject({ roleName: cashier.roleName })

  db.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'OWNER'")
  db.execute('UPDATE users SET location_roles_json = ? WHERE id = ?', [
    roles('role-manager'),
    ownerId,
  ])
  // The owner's stored list was emptied above, so these rights can only come from the catalog; the
  // number changes with it.
  expect(loadSession(db, ownerId).permissions.size).toBe(43)
})

// Whatever yields no usable id, damaged JSON included, means unlimited. In the last row the empty
// text and the number are dropped, which leaves a.
test.each([
  [null, undefined],
  ['[]', undefined],
  ['{"a": 1}', undefined],
  ['damaged', undefined],
  ['["a", "", 3]', ['a']],
])('stored locations %s let a person work at %j', async (json, ids) => {
  const store = await testStore()
  const id = addStaff(store, 'CASHIER', { location_ids_json: json })
  expect(userLocationScope(store.db, id)).toEqual(ids)
  store.db.execute('DELETE FROM roles') // may arrive after the person
  expect(userLocationScope(store.db, id)).toEqual(ids)
})
