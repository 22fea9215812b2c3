/*
 * Tests staff accounts through `store.core.staff`, from the form to the stored row and the audit
 * log. Every test starts with its own store, which has one owner and one location. `add` creates a
 * valid person and `change` saves the form as it opened, so a test states only what differs. The
 * later tests sign in as a manager to check the limits on whom they may change and what they may
 * give.
 */
import { expect, test } from 'vitest'
import {
  activityLog,
  addLocation,
  addStaff,
  signInAs,
  type TestApp,
  testStore,
} from '../../../test/store'
import type { Row } from '../../db/schema/tables'
import type { NewStaff, StaffChanges } from './staff-accounts'

/**
 * Finds deleted roles as well, which the test that picks a deleted role again depends on.
 */
const roleId = ({ db }: TestApp, systemRole: string) =>
  db.selectOne<{ id: string }>('SELECT id FROM roles WHERE system_role = ?', [systemRole])!.id

/**
 * Looks up by name, so names must differ within a test, and a renamed person is found only under
 * the new name.
 */
const user = ({ db }: TestApp, name: string) =>
  db.selectOne<Row<'users'>>('SELECT * FROM users WHERE name = ?', [name])!

const lastAudit = (store: TestApp) => activityLog(store).at(-1)!

/**
 * The spaces and the capital in the defaults make every creation go through trimming and
 * lower-casing too: the row reads `Budi` and `budi`.
 */
const add = (store: TestApp, staff: Partial<NewStaff> = {}, systemRole = 'PETUGAS') =>
  store.core.staff.create({
    name: ' Budi ',
    username: ' Budi ',
    phone: '',
    pin: '4321',
    roleId: roleId(store, systemRole),
    courier: false,
    withoutPhone: false,
    ...staff,
  })

/** Saves the form of a person as it opened, with these changes. */
const change = (store: TestApp, id: string, changes: Partial<StaffChanges> = {}) => {
  // Locations are sent only when the form asks for them. Otherwise they stay undefined and the
  // update leaves the stored ones alone. `changes` comes last, so it overrides what the form gave.
  const { values, asksLocations } = store.core.staff.form(id)
  const locationIds = {
    ALL: null,
    SELECTED: values.chosenIds,
    SINGLE: [values.singleId],
  }[values.access]
  return store.core.staff.update({
    ...values,
    id,
    pin: '',
    ...(asksLocations && { locationIds }),
    ...changes,
  })
}

test('a new person signs in with their own PIN, where they were added', async () => {
  const store = await testStore()
  // A fresh store has a single location, which is therefore the default for a PETUGAS.
  const { id: here } = store.db.selectOne<{ id: string }>('SELECT id FROM locations')!
  await add(store, { phone: '0812-3456-7890' })
  const budi = user(store, 'Budi')
  expect(budi).toMatchObject({
    username: 'budi',
    active: 1,
    location_ids_json: JSON.stringify([here]),
  })
  const audit = lastAudit(store)
  expect(audit).toMatchObject({ action: 'CREATE', entity: 'users', entity_id: budi.id })
  // The log masks the middle of the number, and the PIN hash must not turn up anywhere in the
  // entry.
  expect(audit.after).toMatchObject({ phone: '0812•••••••890' })
  expect(JSON.stringify(audit.after)).not.toContain(budi.pin_hash)
  // Signing in shows that the stored hash belongs to the PIN as typed.
  await store.core.signIn.signIn(budi.id, '4321')
  expect(store.app.session?.systemRole).toBe('PETUGAS')
})

test('an admin works at every location; a guard without a phone gets a PIN that nobody knows', async () => {
  const store = await testStore()
  await add(store, { name: 'Ani', username: 'ani' }, 'ADMIN')
  // NULL stands for every location.
  expect(user(store, 'Ani').location_ids_json).toBeNull()
  await add(store, { pin: '', withoutPhone: true })
  expect(user(store, 'Budi').pin_hash).toMatch(/^\$2b\$10\$/)
  // For a CASHIER the flag has no effect, so the empty PIN reaches the format check and fails.
  await expect(
    add(store, { username: 'eka', pin: '', withoutPhone: true }, 'CASHIER'),
  ).rejects.toThrow('PIN harus 4–8 digit angka')
})

// Each row spoils one field of an otherwise valid person, and the expected message doubles as the
// title of the test.
test.each<[string, Partial<NewStaff>]>([
  ['Nama wajib diisi', { name: ' ' }],
  ['Username 3–32 karakter (huruf kecil, angka, . _ -)', { username: 'bu di' }],
  ['Username sudah dipakai', { username: 'SARI' }],
  ['No. HP sudah dipakai staf "Sari Dewi"', { phone: '+62 812 3456 7890' }],
  ['No. HP tidak valid (contoh: 0812-3456-7890)', { phone: '123' }],
  ['Pilih peran', { roleId: '' }],
  ['Role tidak ditemukan', { roleId: 'x' }],
  ['Centang minimal satu outlet', { locationIds: [] }],
  ['Cabang tidak ditemukan', { locationIds: ['x'] }],
])('%s', async (message, staff) => {
  const store = await testStore()
  // The store holds only Sari Dewi at this point, so she alone gets the number. The phone row
  // writes the same number in another way.
  store.db.execute("UPDATE users SET phone = '0812-3456-7890'")
  await expect(add(store, staff)).rejects.toThrow(message)
  // Still only the owner: a refused creation leaves no row behind.
  expect(store.db.select('SELECT id FROM users')).toHaveLength(1)
})

test('a change writes what differs, and a new PIN has its own word in the log', async () => {
  const store = await testStore()
  const id = addStaff(store, 'CASHIER', { name: 'Budi', phone: '0812-3456-7890' })
  const before = user(store, 'Budi')
  await change(store, id)
  // Compares the whole row, so a save without differences may not touch any column.
  expect(user(store, 'Budi')).toEqual(before)
  await change(store, id, { phone: '' })
  expect(lastAudit(store)).toMatchObject({ action: 'UPDATE', entity_id: id })
  expect(lastAudit(store).before).toMatchObject({ phone: '0812•••••••890' })
  // Emptying the field stores null, and the empty PIN of `change` keeps the old hash.
  expect(user(store, 'Budi')).toMatchObject({ phone: null, pin_hash: before.pin_hash })
  await change(store, id, { pin: '4321' })
  expect(lastAudit(store)).toMatchObject({ action: 'UPDATE_RESET_PIN' })
  // The phone is logged only by the update that changes it.
  expect(lastAudit(store).after).not.toHaveProperty('phone')
  await store.core.signIn.signIn(id, '4321')
})

test('one active owner remains, and nobody locks themselves out', async () => {
  const { ownerId, ...store } = await testStore()
  await expect(change(store, ownerId, { active: false })).rejects.toThrow(
    'Tidak bisa menonaktifkan akun sendiri',
  )
  const admin = { roleId: roleId(store, 'ADMIN') }
  // An owner may give any role, so it is the rule of the last owner that stops this, not the grant
  // check.
  await expect(change(store, ownerId, admin)).rejects.toThrow(
    'Harus ada minimal satu Pemilik yang aktif',
  )
  // An inactive owner doesn't count as the one who remains; only the second, active one lets the
  // change through.
  addStaff(store, 'OWNER', { name: 'Retired', active: false })
  await expect(change(store, ownerId, admin)).rejects.toThrow('Harus ada')
  addStaff(store, 'OWNER', { name: 'Second' })
  await change(store, ownerId, admin)
  expect(store.app.session?.systemRole).toBe('ADMIN') // at once, without a new sign-in
})

test('who comes back must not share a phone number with somebody active', async () => {
  const store = await testStore()
  const id = addStaff(store, 'PETUGAS', { name: 'Budi', phone: '0812-3456-7890', active: false })
  // Eka can take the number because Budi is inactive. From then on it is Budi's return that fails,
  // until his own number is cleared.
  await add(store, { name: 'Eka', username: 'eka', phone: '+6281234567890' })
  await expect(change(store, id, { active: true })).rejects.toThrow(
    'No. HP sudah dipakai staf "Eka"',
  )
  await change(store, id, { active: true, phone: '' })
})

test('a person whose role was deleted is listed and edited, and keeps it until it is changed', async () => {
  const store = await testStore()
  // Two different cases: the role of Budi is in the table but marked as deleted, while that of Eka
  // has no row at all.
  const deleted = addStaff(store, 'ADMIN', { name: 'Budi' })
  const lost = addStaff(store, 'CASHIER', { name: 'Eka', role_id: 'never-arrived' })
  store.db.execute("UPDATE roles SET deleted_at = '2026' WHERE system_role = 'ADMIN'")
  // People come sorted by name: Budi, Eka, then Sari Dewi. The deleted role still gives its label,
  // the one without a row doesn't.
  expect(store.core.staff.list().staff.map(({ summary }) => summary.split(' · ')[0])).toEqual([
    'Admin',
    'Tanpa peran',
    'Pemilik',
  ])
  expect(store.core.staff.form(deleted).roles.map(({ code }) => code)).toContain('ADMIN')
  expect(store.core.staff.form(lost).roles.map(({ code }) => code)).not.toContain('ADMIN')
  // The form sends back the same role id, so it isn't looked up as a new choice and both saves
  // succeed.
  for (const id of [deleted, lost]) await change(store, id, { active: false })
  expect(store.db.select('SELECT id FROM users WHERE active = 0')).toHaveLength(2)
  // Choosing a deleted role anew is refused, unlike keeping it.
  await expect(change(store, lost, { roleId: roleId(store, 'ADMIN') })).rejects.toThrow(
    'Role tidak ditemukan',
  )
  // The role still gives its rights, so it still protects from who has fewer.
  signInAs(store, addStaff(store, 'MANAGER'))
  await expect(change(store, deleted, { pin: '9999' })).rejects.toThrow('haknya lebih tinggi')
})

test('the form shows the location that a person has, also a closed one, and saves what it shows', async () => {
  const store = await testStore()
  // Closed and deleted differ: a closed location stays in the choices of whoever works there, a
  // deleted one disappears for them too.
  const closed = addLocation(store, { name: 'Cimahi', code: 'CMH', active: false })
  const gone = addLocation(store, { name: 'Gone', deleted_at: '2026' })
  const json = JSON.stringify([closed])
  const id = addStaff(store, 'PETUGAS', { name: 'Budi', location_ids_json: json })
  const { values, locations } = store.core.staff.form(id)
  expect(values).toMatchObject({ access: 'SINGLE', singleId: closed })
  expect(locations.at(-1)).toMatchObject({ id: closed, label: 'Cimahi (CMH) · nonaktif' })
  await change(store, id, { name: 'Budi S' })
  // Saving the form as shown must write back the closed location and not replace it with an open
  // one.
  expect(user(store, 'Budi S').location_ids_json).toBe(json)
  // A new person is offered only the original location, since Cimahi is closed.
  expect(store.core.staff.form().locations).toHaveLength(1)

  store.db.execute('UPDATE users SET location_ids_json = ? WHERE id = ?', [
    JSON.stringify([gone]),
    id,
  ])
  // Nothing is chosen for them: the form asks, also when only one location is left.
  store.db.execute("UPDATE locations SET deleted_at = '2026' WHERE id = ?", [closed])
  // One location is left, so the count alone wouldn't make the form ask. It asks because none of
  // the one stored id is still on offer: 0 < 1.
  expect(store.core.staff.form(id)).toMatchObject({
    asksLocations: true,
    values: { access: 'SINGLE', singleId: '' },
  })
})

test('a manager of one location stays within it and below the owner', async () => {
  const { ownerId, ...store } = await testStore()
  const mine = addLocation(store, { name: 'Cimahi' })
  const other = addLocation(store, { name: 'Garut' })
  const at = (...ids: string[]) => ({ location_ids_json: JSON.stringify(ids) })
  // Works partly outside the reach of the manager. Every location of a person has to be within it,
  // so one in common is not enough.
  const both = addStaff(store, 'CASHIER', { name: 'Both', ...at(mine, other) })
  addStaff(store, 'CASHIER', { name: 'Everywhere' })
  const guard = addStaff(store, 'PETUGAS', { name: 'Guard', ...at(mine) })
  const admin = addStaff(store, 'ADMIN', { name: 'Admin', ...at(mine) })
  const manager = addStaff(store, 'MANAGER', { name: 'Manager', ...at(mine) })
  // From here on every call is made as this manager.
  signInAs(store, manager)

  // Both, Everywhere and the owner are missing, as each of them also works outside Cimahi.
  expect(store.core.staff.list().staff.map(({ name }) => name)).toEqual([
    'Admin',
    'Guard',
    'Manager',
  ])
  const form = store.core.staff.form()
  expect(form).toMatchObject({ reachesAll: false, values: { access: 'SINGLE', singleId: mine } })
  // OWNER is held back by its own rule, ADMIN because it has rights that a manager lacks.
  expect(form.roles.map(({ code }) => code)).toEqual([
    'SUPERVISOR',
    'MANAGER',
    'CASHIER',
    'PETUGAS',
  ])

  // Calls the update directly, because the form can't be opened for people beyond the reach of the
  // manager. Success and failure both become a string, so that the exact message can be compared.
  const tryChange = (id: string, changes: Partial<StaffChanges> = {}) =>
    store.core.staff
      .update({
        id,
        name: 'New',
        phone: '',
        pin: '9999',
        roleId: roleId(store, 'PETUGAS'),
        courier: false,
        active: true,
        locationIds: [mine],
        ...changes,
      })
      .then(
        () => 'saved',
        (error) => error.message,
      )
  // The owner is outside the reach as well, but the rule about owners is checked first and gives
  // the message.
  expect(await tryChange(ownerId)).toBe('Akun Pemilik hanya bisa diubah oleh Pemilik')
  // The admin works only in Cimahi, so it is the rights that decide here, not the location.
  expect(await tryChange(admin)).toBe(
    'Anda tidak bisa mengubah akun yang haknya lebih tinggi dari Anda',
  )
  expect(await tryChange(both)).toBe('Akun ini bekerja di outlet di luar akses Anda')
  expect(await tryChange(guard, { roleId: roleId(store, 'OWNER') })).toBe(
    'Hanya Pemilik yang bisa memberi peran Pemilik',
  )
  expect(await tryChange(guard, { roleId: roleId(store, 'ADMIN') })).toBe(
    'Peran itu punya hak yang tidak Anda miliki',
  )
  const outside = 'Anda hanya bisa memberi akses ke outlet yang menjadi tanggung jawab Anda'
  // null asks for every location, which goes beyond a reach of one.
  expect(await tryChange(guard, { locationIds: null })).toBe(outside)
  expect(await tryChange(guard, { locationIds: [mine, other] })).toBe(outside)
  expect(await tryChange(guard)).toBe('saved')
  // Creation passes the same grant check, with no present access to judge.
  await expect(add(store, { locationIds: null })).rejects.toThrow(outside)
  await add(store, { locationIds: [mine] })
})

test('a stronger role at another location protects an account everywhere', async () => {
  const store = await testStore()
  const here = store.db.selectOne<{ id: string }>('SELECT id FROM locations')!.id
  const there = addLocation(store, { name: 'Garut' })
  // All of these are PETUGAS by their main role; only the role at Garut differs.
  const guard = (name: string, elsewhere: string) =>
    addStaff(store, 'PETUGAS', {
      name,
      location_roles_json: JSON.stringify({ [there]: elsewhere }),
    })
  const cashier = guard('Cashier', roleId(store, 'CASHIER'))
  const admin = guard('Admin', roleId(store, 'ADMIN'))
  const owner = guard('Owner', roleId(store, 'OWNER'))
  const unknown = guard('Unknown', 'not-arrived')
  // Here the main role itself is missing, whereas Unknown lacks only the one at Garut. Both must
  // be refused.
  const lost = addStaff(store, 'PETUGAS', { name: 'Lost', role_id: 'not-arrived' })
  // This manager is an ADMIN at Garut, which must not help them here against the account of an
  // admin.
  const manager = addStaff(store, 'MANAGER', {
    name: 'Manager',
    location_roles_json: JSON.stringify({ [there]: roleId(store, 'ADMIN') }),
  })
  signInAs(store, manager)
  const newPin = { pin: '9999', locationIds: [here] }
  await change(store, cashier, newPin)
  await expect(change(store, admin, newPin)).rejects.toThrow('haknya lebih tinggi')
  await expect(change(store, owner, newPin)).rejects.toThrow('hanya bisa diubah oleh Pemilik')
  await expect(change(store, unknown, newPin)).rejects.toThrow('belum sampai di HP ini')
  await expect(change(store, lost, newPin)).rejects.toThrow('belum sampai di HP ini')
  // The form asks for locations, so the grant check does run. It passes because for their own
  // account only the main role counts; their ADMIN role at Garut would otherwise exceed their
  // rights here.
  await change(store, manager, { name: 'Manager B' }) // their own account

  // Deleting the roles changes neither outcome, as deleted roles still count with their rights.
  store.db.execute("UPDATE roles SET deleted_at = '2026' WHERE system_role IN ('ADMIN', 'CASHIER')")
  await change(store, cashier, newPin)
  await expect(change(store, admin, newPin)).rejects.toThrow('haknya lebih tinggi')

  signInAs(store, store.ownerId)
  // An owner passes the grant check at once, also for accounts whose roles are missing.
  for (const id of [admin, owner, unknown, lost]) await change(store, id, newPin)
})
