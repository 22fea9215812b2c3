/*
 * Tests the upgrade steps that run on the roles at each start of the app. A store is set back to
 * an older state by SQL, restarted and compared, which shows that rights are added once, that
 * rights taken away stay away, and that a failed or postponed step gets another chance at a later
 * start.
 */
import { expect, test } from 'vitest'
import { emptyApp, newStore, restart, type TestApp, testStore } from '../../../test/store'
import type { Row } from '../../db/schema/tables'

/**
 * Without these flags the next start takes the steps for not yet done.
 */
const flags = "DELETE FROM mobile_meta WHERE key LIKE 'upgrade_%'"

/** As a store was made before the newest rights. */
const olderStore = `${flags};
  UPDATE roles SET name = 'Kasir' WHERE system_role = 'CASHIER';
  UPDATE roles SET updated_at = '2020', permissions_json = '["customers.view"]'`

/**
 * Maps each system role to its name followed by its rights, in stored order, so added rights show
 * up at the end.
 */
const rolesOf = ({ db }: TestApp) =>
  Object.fromEntries(
    db
      .select<Row<'roles'>>('SELECT * FROM roles')
      .map((role) => [role.system_role, [role.name, ...JSON.parse(role.permissions_json)]]),
  )

test('the roles of an older store get what this version expects, once', async () => {
  const store = await testStore()
  // The two removed roles must come back from the catalog, while the others keep their one old
  // right and get the new ones added.
  store.db.execute(`${olderStore};
    DELETE FROM roles WHERE system_role IN ('MANAGER', 'PETUGAS')`)
  const upgraded = await restart(store)
  const { db } = upgraded
  const roles = rolesOf(upgraded)
  // SUPERVISOR shows the order of the steps: contact, commissions, then sensitive. GUDANG is left
  // out of all of them, so it is the one row that still has its updated_at of 2020.
  expect(roles).toMatchObject({
    ADMIN: ['Admin', 'customers.view', 'customers.contact', 'customers.sensitive'],
    SUPERVISOR: [
      'Supervisor',
      'customers.view',
      'customers.contact',
      'commissions.manage',
      'customers.sensitive',
    ],
    CASHIER: [
      'Pengelola',
      'customers.view',
      'customers.contact',
      'services.manage',
      'reports.view',
    ],
    GUDANG: ['Gudang', 'customers.view'],
    PETUGAS: ['Petugas', 'services.operate'],
  })
  expect(roles.MANAGER).toContain('users.manage')
  // Newer than what other phones hold, so that it wins there.
  expect(db.select("SELECT 1 FROM roles WHERE updated_at = '2020'")).toHaveLength(1)
  // Stands for an owner who takes every right away; the next start must not bring them back.
  db.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role <> 'OWNER'")
  const taken = rolesOf(upgraded)
  const again = await restart(upgraded)
  expect(rolesOf(again)).toEqual(taken)
  // A phone that joins this store has its first start with these roles behind it.
  again.db.execute(`${flags} AND key <> 'upgrade_contact_permission'`)
  // Nothing is given again: the owner's role already holds customers.sensitive, the cashier's role
  // already has its new name, and the manager and PETUGAS roles exist.
  expect(rolesOf(await restart(again))).toEqual(taken)
})

test('rights that the owner takes on the first day stay taken', async () => {
  const first = await emptyApp()
  await first.core.signIn.createStore(newStore, 'LENGKAP')
  expect(rolesOf(first).CASHIER).toEqual(expect.arrayContaining(['Pengelola', 'reports.view']))
  const { core, db } = first
  // The owner's role keeps its rights, from which the steps can tell that a store is up to date.
  for (const { id, isOwner } of core.staff.roles()) {
    if (!isOwner) core.staff.saveRole({ id, position: 'STAFF', permissions: [] })
  }
  const before = db.select('SELECT * FROM roles')
  const { db: next } = await restart(first)
  expect(next.select('SELECT * FROM roles')).toEqual(before)
})

test('a step that fails is logged, tried again at the next start, and never stops the app', async () => {
  const store = await testStore()
  // The trigger aborts any update of the cashier's role, which fails each step that has to change
  // it.
  store.db.execute(`${olderStore};
    CREATE TRIGGER broken BEFORE UPDATE ON roles WHEN OLD.system_role = 'CASHIER'
    BEGIN SELECT RAISE(ABORT, 'broken role'); END`)
  const failed = await restart(store)
  expect(failed.app.errorLog.recentSnapshot().map(({ message }) => message)).toContainEqual(
    expect.stringContaining('broken role'),
  )
  // The flag is written only after a step's work is done, so the abort leaves it unset.
  expect(failed.db.readMeta('upgrade_kos_pengelola')).toBeUndefined()
  failed.db.execute('DROP TRIGGER broken')
  const mended = await restart(failed)
  expect(mended.db.readMeta('upgrade_kos_pengelola')).toBe('1')
  expect(rolesOf(mended).CASHIER).toContain('Pengelola')
})

test('a role whose rights cannot be read is left alone until they can', async () => {
  const store = await testStore()
  // The last string is never closed, so this can't be parsed as JSON.
  const damaged = '["customers.view", "damaged'
  store.db.execute(olderStore)
  store.db.execute("UPDATE roles SET permissions_json = ? WHERE system_role = 'ADMIN'", [damaged])
  const waiting = await restart(store)
  const admin = "FROM roles WHERE system_role = 'ADMIN'"
  expect(waiting.db.selectOne(`SELECT permissions_json AS json ${admin}`)).toEqual({
    json: damaged,
  })
  // The lengths must match too, so the damage is listed once although several steps come across
  // it.
  expect(waiting.app.errorLog.recentSnapshot()).toMatchObject([
    { message: 'Error: Damaged JSON in roles.permissions_json' },
  ])
  waiting.db.execute(
    `UPDATE roles SET permissions_json = '["customers.view"]' WHERE system_role = 'ADMIN'`,
  )
  // SUPERVISOR was readable all along but had to wait as well: one unreadable role holds back the
  // whole step, so both get the right only now.
  const { ADMIN, SUPERVISOR } = rolesOf(await restart(waiting))
  expect(ADMIN).toEqual(['Admin', 'customers.view', 'customers.contact', 'customers.sensitive'])
  expect(SUPERVISOR).toContain('customers.sensitive')
})
