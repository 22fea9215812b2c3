/*
 * Writes audit rows through a signed-in store and through a bare database, then reads them back
 * with SQL to check actor, place, phone code and masking. The place is checked again after a
 * rollback, because a place remembered from an undone move would mislabel later rows.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../test/store'
import { newRow } from '../db/ids'
import { insertRow } from '../db/rows'
import type { Row } from '../db/schema/tables'
import { maskPhone, writeAudit } from './audit'
import { currentLocationId } from './locations'
import { writeSetting } from './settings'
import { updateSyncSettings } from './sync-settings'

test('an audit row says who, where and on which phone, with contacts masked', async () => {
  const { app, db, ownerId } = await testStore()
  const after = { name: 'Sari', phone: '0812-3456-7890', email: 'sari@kos.id' }
  updateSyncSettings(db, { enabled: true, deviceCode: 'H1', locationId: currentLocationId(db) })
  db.transaction(() => {
    // Rows about users have their contacts masked: the 14 characters of this phone keep the first
    // four and last three, with seven dots between.
    writeAudit(app.store(), 'UPDATE', 'users', 'u1', after, { id: 'a1', before: {} })
    // Without a session user_id stays null, and contacts of a location are kept readable.
    writeAudit({ db }, 'UPDATE', 'locations', 'l1', after, { id: 'a2', note: 'sendiri' })
    // The id a2 is taken already, so this insert is ignored and the row keeps the action UPDATE.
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

// Below eight characters nothing stays readable; at eight after trimming, exactly one is hidden.
test.each([
  ['1234567', '•••••••'],
  [' 12345678 ', '1234•678'],
])('the phone "%s" is kept as "%s"', (phone, masked) => expect(maskPhone(phone)).toBe(masked))

test('where something was done follows the phone, also when its move is undone', async () => {
  const { app, db } = await testStore()
  const place = () => {
    db.transaction(() => writeAudit(app.store(), 'TEST', 'system', null))
    return db.selectOne<{ location_id: string }>(
      "SELECT location_id FROM audit_logs WHERE action = 'TEST' ORDER BY id DESC LIMIT 1",
    )!.location_id
  }
  const home = place()
  const branch = newRow()
  const undone = () =>
    db.transaction(() => {
      insertRow(db, 'locations', { ...branch, name: 'Cabang' })
      writeSetting(db, 'device.location', { locationId: branch.id })
      // The place was already looked up for the row before the move, so an unchanged answer here
      // would be a stale one.
      expect(place()).toBe(branch.id)
      throw new Error('undone')
    })
  expect(undone).toThrow('undone')
  expect(place()).toBe(home)
})
