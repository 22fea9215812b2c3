import { expect, test } from 'vitest'
import { testStore } from '../../test/store'
import type { Row } from '../db/schema/tables'
import { maskPhone, writeAudit } from './audit'
import { currentLocationId } from './locations'
import { updateSyncSettings } from './sync-settings'

test('an audit row says who, where and on which phone, with contacts masked', async () => {
  const { app, db, ownerId } = await testStore()
  const after = { name: 'Sari', phone: '0812-3456-7890', email: 'sari@kos.id' }
  updateSyncSettings(db, { enabled: true, deviceCode: 'H1', locationId: currentLocationId(db) })
  db.transaction(() => {
    writeAudit(app.store(), 'UPDATE', 'users', 'u1', after, { id: 'a1', before: {} })
    writeAudit({ db }, 'UPDATE', 'locations', 'l1', after, { id: 'a2', note: 'sendiri' })
    writeAudit({ db }, 'AGAIN', 'locations', 'l1', undefined, { id: 'a2' })
  })
  const read = (id: string) =>
    db.selectOne<Row<'audit_logs'>>('SELECT * FROM audit_logs WHERE id = ?', [id])
  expect(read('a1')).toMatchObject({
    user_id: ownerId,
    location_id: currentLocationId(db),
    device_code: 'H1',
    before_json: '{}',
    after_json: '{"name":"Sari","phone":"0812•••••••890","email":"•••"}',
  })
  expect(read('a2')).toMatchObject({
    action: 'UPDATE',
    user_id: null,
    before_json: null,
    after_json: JSON.stringify(after),
    note: 'sendiri',
  })
})

test('an audit row outside of a transaction is a mistake', async () => {
  const { app } = await testStore()
  expect(() => writeAudit(app.store(), 'UPDATE', 'users', 'u1')).toThrow('outside of a transaction')
})

test.each([
  ['1234567', '•••••••'],
  [' 12345678 ', '1234•678'],
])('the phone "%s" is kept as "%s"', (phone, masked) => expect(maskPhone(phone)).toBe(masked))
