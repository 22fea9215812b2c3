import { expect, test } from 'vitest'
import { restart, testStore } from '../../../test/store'
import { accessCatalog } from '../../catalog/access-catalog'

const flags = "DELETE FROM mobile_meta WHERE key LIKE 'upgrade_%'"

test('the roles of an older store get what this version expects, once', async () => {
  const store = await testStore()
  store.db.execute(`${flags};
    DELETE FROM roles WHERE system_role IN ('MANAGER', 'PETUGAS');
    UPDATE roles SET updated_at = '2020', permissions_json = '["customers.view"]' WHERE system_role <> 'OWNER'`)
  const upgraded = await restart(store)
  const { db } = upgraded
  const roles = Object.fromEntries(
    db
      .select<{ system_role: string; name: string; permissions_json: string }>(
        'SELECT * FROM roles',
      )
      .map((role) => [role.system_role, [role.name, ...JSON.parse(role.permissions_json)]]),
  )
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
  db.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'CASHIER'")
  const again = await restart(upgraded)
  expect(
    again.db.selectOne("SELECT permissions_json AS json FROM roles WHERE system_role = 'CASHIER'"),
  ).toEqual({ json: '[]' })
})

test('a step that fails is logged, tried again at the next start, and never stops the app', async () => {
  const store = await testStore()
  store.db.execute(`${flags};
    UPDATE roles SET name = 'Kasir' WHERE system_role = 'CASHIER';
    UPDATE roles SET permissions_json = '["damaged' WHERE system_role = 'ADMIN';
    CREATE TRIGGER broken BEFORE UPDATE ON roles WHEN OLD.system_role = 'CASHIER'
    BEGIN SELECT RAISE(ABORT, 'broken role'); END`)
  const failed = await restart(store)
  expect(failed.app.errorLog.recentSnapshot().map(({ message }) => message)).toEqual([
    expect.stringContaining('broken role'),
    'Error: Damaged JSON in roles.permissions_json',
  ])
  expect(failed.db.readMeta('upgrade_kos_pengelola')).toBeUndefined()
  failed.db.execute('DROP TRIGGER broken')
  const mended = await restart(failed)
  expect(mended.db.readMeta('upgrade_kos_pengelola')).toBe('1')
  expect(mended.db.selectOne("SELECT name FROM roles WHERE system_role = 'CASHIER'")).toEqual({
    name: accessCatalog.kosRolePresets.CASHIER.label,
  })
})
