/*
 * Inserts rooms, room types and leases straight into the tables, without the app's own steps. Each
 * helper spreads the caller's fields last, so they win over the defaults.
 */
import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import type { NewRow } from '../src/db/schema/tables'
import { resolveCurrentLocationId } from '../src/store/locations'
import type { TestApp } from './store'

export function addRoomType({ db }: TestApp, type: Partial<NewRow<'kos_unit_types'>> = {}) {
  const row = newRow()
  insertRow(db, 'kos_unit_types', { ...row, name: 'Standar', ...type })
  return row.id
}

export function addRoom({ db }: TestApp, room: Partial<NewRow<'kos_units'>> = {}) {
  const row = newRow()
  // The room lands in the current location unless the caller names another.
  const location_id = resolveCurrentLocationId(db)
  insertRow(db, 'kos_units', { ...row, location_id, code: '101', ...room })
  return row.id
}

/** A lease as it stands in the table, with its tenant; the status of the room stays as it is. */
export function addLease(
  { db }: TestApp,
  unit_id: string,
  lease: Partial<NewRow<'kos_leases'>> = {},
  { name = 'Sari Wijaya', nickname }: { name?: string; nickname?: string } = {},
) {
  // Three rows with ids of their own; the profile and the lease both point to the tenant's. A
  // nickname left out is not written at all, rather than as undefined.
  const [tenant, profile, row] = [newRow(), newRow(), newRow()]
  insertRow(db, 'customers', { ...tenant, name })
  insertRow(db, 'kos_tenant_profiles', {
    ...profile,
    customer_id: tenant.id,
    ...(nickname !== undefined && { nickname }),
  })
  insertRow(db, 'kos_leases', {
    ...row,
    number: 'KS0001',
    unit_id,
    customer_id: tenant.id,
    status: 'AKTIF',
    ...lease,
  })
  return row.id
}
