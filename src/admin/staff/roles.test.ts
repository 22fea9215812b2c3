/*
 * Exercises saving and reading roles through the store's staff service, then the label function on
 * its own with a table of cases. Each store test builds a store with testStore and works through
 * it in order, so later expectations rest on the rows, timestamps and signed-in person that
 * earlier calls left behind. Results are read back with plain SQL or from the activity log, not
 * only from what the service returns.
 */
import { expect, test } from 'vitest'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import type { Row } from '../../db/schema/tables'
import { kosRoleLabel } from './role-names'

const roleOf = ({ db }: TestApp, systemRole: string) =>
  db.selectOne<Row<'roles'>>('SELECT * FROM roles WHERE system_role = ?', [systemRole])!

/**
 * Sorted by id, and the first test takes the rows as first and second, so it counts on ids sorting
 * in the order in which the roles were made.
 */
const madeRoles = ({ db }: TestApp) =>
  db.select<Row<'roles'>>('SELECT * FROM roles WHERE system_role IS NULL ORDER BY id')

const lastAudit = (store: TestApp) => activityLog(store).at(-1)

test('a role is named after its position, and a moved one tells its people', async () => {
  const store = await testStore()
  const save = store.core.staff.saveRole
  const permissions = ['services.operate', 'catalog.view']
  save({ position: 'COURIER', permissions })
  // The name 'Kurir' is taken by now, so the same position gets a number.
  save({ position: 'COURIER', permissions: [] })
  const [first, second] = madeRoles(store)
  expect([first, second].map((role) => role?.name)).toEqual(['Kurir', 'Kurir (2)'])
  // The rights were passed the other way round; the stored list follows the catalogue, whatever
  // order the caller used.
  expect(first?.permissions_json).toBe('["catalog.view","services.operate"]')

  // This person holds the second role at one location only, with CASHIER as the main role. The
  // cashier added next doesn't hold it at all and must stay untouched throughout.
  const there = addStaff(store, 'CASHIER', {
    location_roles_json: JSON.stringify({ somewhere: second?.id }),
  })
  addStaff(store, 'CASHIER')
  // Puts everybody on the same old mark, so that the queries below list just the people whose row
  // was touched since.
  store.db.execute("UPDATE users SET updated_at = ''")
  // Only the rights change here: the audit entry has no note and no holder is touched.
  save({ id: second?.id, position: 'COURIER', permissions: ['catalog.view'] })
  expect(lastAudit(store)).toMatchObject({ before: [], note: null })
  expect(store.db.select("SELECT id FROM users WHERE updated_at > ''")).toEqual([])
  save({ id: second?.id, position: 'STAFF', permissions: ['catalog.view'] })
  expect(lastAudit(store)).toMatchObject({ action: 'UPDATE', note: 'Kurir (2) → Staf' })
  expect(store.db.select("SELECT id FROM users WHERE updated_at > ''")).toEqual([{ id: there }])
  const ahead = '2999-01-01T00:00:00.000Z' // written by a phone whose clock was wrong
  // The next move must write a time beyond even this one; the present time would sort before it
  // and the change would go unnoticed.
  store.db.execute('UPDATE users SET updated_at = ?', [ahead])
  save({ id: second?.id, position: 'COURIER', permissions: ['catalog.view'] })
  expect(store.db.select('SELECT id FROM users WHERE updated_at > ?', [ahead])).toEqual([
    { id: there },
  ])
})

test('a built-in role keeps its name and position, and the owner’s can’t be changed', async () => {
  const store = await testStore()
  const { id } = roleOf(store, 'CASHIER')
  // The position asked for is ignored for a built-in role, while the rights are saved.
  store.core.staff.saveRole({ id, position: 'STAFF', permissions: ['catalog.view'] })
  expect(roleOf(store, 'CASHIER')).toMatchObject({
    name: 'Pengelola',
    position: 'CASHIER',
    permissions_json: '["catalog.view"]',
  })
  const owner = roleOf(store, 'OWNER')
  expect(() =>
    store.core.staff.saveRole({ id: owner.id, position: 'ADMIN', permissions: [] }),
  ).toThrow('Role Pemilik selalu memiliki semua akses')
  // Empties the stored list behind the service's back: the owner's form must still show every
  // right, so it can't rest on this column.
  store.db.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'OWNER'")
  expect(store.core.staff.roles()[0]).toMatchObject({
    label: 'Pemilik',
    summary: 'Semua hak, semua outlet',
  })
  expect(store.core.staff.roleForm(owner.id).permissions).toHaveLength(43)
})

test('who is not the owner gives only the rights they hold', async () => {
  const store = await testStore()
  signInAs(store, addStaff(store, 'MANAGER'))
  const { saveRole, roleForm } = store.core.staff
  // Returns a function, since toThrow has to make the call itself; the extra () on the next line
  // runs it at once.
  const save = (id: string | undefined, permissions: string[]) => () =>
    saveRole({ id, position: 'STAFF', permissions })
  save(undefined, ['users.manage'])()
  expect(save(undefined, ['settings.manage'])).toThrow(
    'Anda hanya bisa memberi hak yang Anda miliki sendiri',
  )
  // Even taking rights away is refused when the role holds more than the manager does.
  expect(save(roleOf(store, 'ADMIN').id, [])).toThrow(
    'Anda tidak bisa mengubah peran yang haknya lebih tinggi dari Anda',
  )
  expect(save(undefined, ['rooms.fly'])).toThrow('Hak akses tidak dikenal')
  expect(roleForm().choices.filter(({ mayGive }) => mayGive)).toHaveLength(30)
  signInAs(store, addStaff(store, 'CASHIER'))
  for (const call of [save(undefined, []), () => roleForm(), store.core.staff.roles]) {
    expect(call).toThrow('Anda tidak memiliki akses')
  }
  // Only the manager's first save left a row; the refused ones added nothing.
  expect(madeRoles(store)).toHaveLength(1)
})

test.each([
  ['PETUGAS', 'Petugas', 'Penjaga / Satpam / Teknisi'],
  ['CASHIER', 'CASHIER', 'Pengelola'],
  ['CASHIER', 'Bu Ani', 'Bu Ani'], // named by the store
  ['ADMIN', 'Admin', 'Admin'],
  [null, 'Kasir', 'Kasir'],
])('the role %s named %s is shown as %s', (systemRole, name, label) =>
  expect(kosRoleLabel(systemRole, name)).toBe(label),
)
