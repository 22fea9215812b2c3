/*
 * Checks that an erased tenant stays erased when a second phone edits them before hearing of it,
 * and that a new lease makes them known again. Both tests start with the same tenant on two phones
 * and let the changes meet through `sync`.
 */
import { expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { sharedStore, sync } from '../../../test/shared-store'
import type { TestApp } from '../../../test/store'
import { findRow } from '../../db/rows'
import { insertVehicle } from '../leases/insert-vehicle'
import { insertLeaseOccupant } from '../leases/lease-occupants'
import { eraseTenant } from './erase-tenant'
import { saveTenant } from './save-tenant'

async function tenantOnTwoPhones() {
  const { cloud, first, join } = await sharedStore()
  const typed = { name: 'Sari Wijaya', phone: '0812-3456-7890', nickname: 'Ayi' }
  const id = saveTenant(first.app.store(), typed)
  // Settled, because a running lease is one of the reasons against erasing a tenant.
  const leaseId = addLease(first, addRoom(first), { customer_id: id, status: 'SELESAI' })
  const role = 'PENANGGUNG'
  insertLeaseOccupant(first.db, { leaseId, customerId: id, role, fromOn: '2026-01-05' })
  // The tenant has to reach the cloud before the second phone joins, or it would start without
  // them.
  await sync(first, first)
  return { cloud, first, second: await join(), id, leaseId, typed }
}

const shown = ({ db }: TestApp, id: string) => {
  const { name, phone } = findRow(db, 'customers', id)!
  const { nickname } = db.selectOne<{ nickname: string }>(
    'SELECT nickname FROM kos_tenant_profiles WHERE customer_id = ?',
    [id],
  )!
  return [name, phone, nickname]
}

const erased = ['Penghuni dihapus', null, null]

test('who was erased stays so, whoever edited them before the phone heard of it', async () => {
  const { cloud, first, second, id, leaseId, typed } = await tenantOnTwoPhones()
  await eraseTenant(first.app.store(), id, 'Diminta')
  // The second phone has not synced since the erasure, so it still edits the tenant under the old
  // id.
  saveTenant(second.app.store(), { ...typed, name: 'Sari W. Putri', nickname: 'Putri' }, id)
  const vehicle = { plate: 'B 1234 SARI', kind: 'MOTOR', feeCode: null, note: null }
  insertVehicle(second.db, { leaseId, vehicle, from: '2026-01-05' })
  // One round is not enough: the late edit has to arrive, be erased again, and that erasure has to
  // travel back.
  for (let round = 0; round < 3; round++) await sync(second, first)
  expect([shown(first, id), shown(second, id)]).toEqual([erased, erased])
  for (const { db } of [first, second]) {
    expect(db.select('SELECT plate FROM kos_lease_vehicles')).toEqual([{ plate: '-' }])
  }
  const { cursor } = cloud.sync.log()
  // Something else of them comes, of which nothing is personal.
  for (let round = 0; round < 2; round++) await sync(first, second)
  // An unmoved cursor shows that the phones have come to rest and do not keep sending each other
  // new erasures.
  expect(cloud.sync.log().cursor).toBe(cursor)
})

test('who signed a lease since is known again', async () => {
  const { first, second, id, typed } = await tenantOnTwoPhones()
  await eraseTenant(first.app.store(), id, 'Diminta')
  await sync(first, second)
  saveTenant(second.app.store(), typed, id)
  // This running lease is what keeps the name; typing it in again would not be enough.
  addLease(second, addRoom(second), { customer_id: id, status: 'AKTIF' })
  for (let round = 0; round < 3; round++) await sync(second, first)
  // The phone number is only checked to be there, not how it is written.
  expect([shown(first, id), shown(second, id)]).toEqual(
    Array(2).fill(['Sari Wijaya', expect.any(String), 'Ayi']),
  )
})
