/*
 * Checks what a lease bundle contains and in which order, and how document numbers are drawn, with
 * a fresh store for each test. Rows are inserted out of order on purpose, so that the expected
 * lists show the sorting of the bundle and not the order of writing.
 */
import { beforeEach, expect, test } from 'vitest'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { createCustomer } from '../../backoffice/customers/customers'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { updateSyncSettings } from '../../store/sync-settings'
import { nextKosDocumentNumber } from '../leases/kos-document-numbers'
import { holderName, loadLeaseBundle } from '../leases/lease-bundle'
import { insertLeaseOccupant } from '../leases/lease-occupants'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
})

test('a lease comes with its room, its people and its vehicles', () => {
  const { db } = app
  const unitId = addRoom(app, { code: 'A1' })
  const friend = createCustomer(app.app.store(), { name: 'Budi', phone: '0812-3456-7890' })
  const { leaseId } = addBilledLease(app, unitId, { start_on: '2026-01-05' })
  // Written first, and still after the holder.
  const early = { created_at: '2025-01-01T00:00:00.000Z', updated_at: '2025-01-01T00:00:00.000Z' }
  insertRow(db, 'kos_lease_occupants', {
    ...early,
    id: 'friend',
    lease_id: leaseId,
    customer_id: friend,
    role: 'TAMBAHAN',
    to_on: '2026-02-01',
  })
  // No customer has this id. The occupant must still appear, with an empty name and no phone, and
  // not drop out of the bundle.
  const unknown = { leaseId, customerId: 'not here yet', fromOn: '2026-01-05' }
  insertLeaseOccupant(db, { ...unknown, role: 'TAMBAHAN' })
  // Expected by from_on and then by plate: B 1 and B 9 both start on 5 January, and B 2 follows in
  // February.
  for (const [plate, from_on] of [
    ['B 2', '2026-02-01'],
    ['B 9', '2026-01-05'],
    ['B 1', '2026-01-05'],
  ]) {
    insertRow(db, 'kos_lease_vehicles', { ...newRow(), lease_id: leaseId, plate, from_on })
  }

  const bundle = loadLeaseBundle(app.app.store(), leaseId)
  expect(bundle).toMatchObject({ lease: { id: leaseId }, unit: { code: 'A1' } })
  expect(bundle.occupants.map(({ name, phone }) => [name, phone])).toEqual([
    ['Sari Wijaya', null],
    ['Budi', '0812-3456-7890'],
    ['', null],
  ])
  expect(holderName(bundle)).toBe('Sari Wijaya')
  expect(bundle.vehicles.map(({ plate }) => plate)).toEqual(['B 1', 'B 9', 'B 2'])
  const codes = bundle.occupants.map(({ track_code }) => track_code)
  expect(codes[0]).toMatch(/^[\w-]{16}$/)
  expect(new Set(codes).size).toBe(3)

  // The number of Budi that was readable above comes back as null for a PETUGAS.
  signInAs(app, addStaff(app, 'PETUGAS'))
  const { occupants } = loadLeaseBundle(app.app.store(), leaseId)
  expect(occupants.map(({ phone }) => phone)).toEqual([null, null, null])
  expect(() => loadLeaseBundle(app.app.store(), 'gone')).toThrow('Kontrak tidak ditemukan')
})

test('every phone numbers its own leases and guest stays', () => {
  const { db } = app
  const next = (prefix: 'KS' | 'T') => db.transaction(() => nextKosDocumentNumber(db, prefix))
  // Each prefix has a counter of its own: the T drawn in between doesn't move KS on.
  expect([next('KS'), next('T'), next('KS')]).toEqual(['KS0001', 'T-0001', 'KS0002'])
  // Four digits are the least width and not a limit: after 9999 the number grows to KS10000.
  db.execute("UPDATE counters SET value = 9999 WHERE key = 'kos:KS'")
  expect(next('KS')).toBe('KS10000')
  updateSyncSettings(db, { enabled: true, deviceCode: 'A1' })
  // With a device code both series begin at 0001 again, although KS had reached 10000.
  expect([next('KS'), next('T')]).toEqual(['KS-A1-0001', 'T-A1-0001'])
  // The phone joined again, and its counter starts anew.
  addBilledLease(app, addRoom(app), { number: 'KS-A1-0002', start_on: '2026-01-05' })
  // The counter stands at 1 and would give 0002 next, but a lease already has that number, so it
  // is skipped.
  expect(next('KS')).toBe('KS-A1-0003')
})
