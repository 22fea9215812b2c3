/*
 * Takes one phone through changes that raise and lower its alert level, and checks the level after
 * each. The steps build on each other, so their order matters.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow, updateRow } from '../../db/rows'
import { resolveCurrentLocationId } from '../../store/locations'
import { gateDeviceKey } from '../settings/gate-config'
import { kosHomeAlertLevel } from './alert-level'

test('emergencies concern every phone, open tasks of the guard only the one at the gate', async () => {
  const { db } = await testStore()
  const location_id = resolveCurrentLocationId(db)
  const task = { ...newRow(), request_id: 'r1', kind: 'HUBUNGI', status: 'BARU', location_id }
  insertRow(db, 'kos_guard_tasks', task)
  expect(kosHomeAlertLevel(db)).toBe('quiet')
  // The task is the same as before; only the phone's role changes, so the alert must come from its
  // being the post at that location.
  db.writeMeta(gateDeviceKey, JSON.stringify({ post: true, locationId: location_id }))
  expect(kosHomeAlertLevel(db)).toBe('alert')
  // Back to quiet first, so that the next alert can come from the announcement alone.
  updateRow(db, 'kos_guard_tasks', { status: 'SELESAI' }, 'id = ?', [task.id])
  expect(kosHomeAlertLevel(db)).toBe('quiet')
  const notice = { ...newRow(), level: 'DARURAT', title: 'Banjir', body: 'Air naik' }
  insertRow(db, 'kos_announcements', notice)
  expect(kosHomeAlertLevel(db)).toBe('alert')
})
