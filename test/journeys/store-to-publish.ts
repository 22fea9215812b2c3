/*
 * Fills a store with two services, takes every item out of the archive, and adds a cashier whose
 * id is noted beside the location's pending point.
 */
import { resolveCurrentLocationId } from '../../src/store/locations'
import { addService } from '../sales'
import { addStaff, type TestApp } from '../store'

/** It offers two services, and a guard has sent from where it stands. */
export function storeToPublish(store: TestApp) {
  addService(store, 'Cuci motor', 15_000)
  addService(store, 'Galon', 20_000)
  store.db.execute('UPDATE items SET archived = 0')
  const guard = addStaff(store, 'CASHIER', { name: 'Budi' })
  // The point is in millionths of a degree: -6914744 is -6.914744.
  store.db.execute(
    `UPDATE locations SET pending_point_lat_e6 = -6914744, pending_point_lng_e6 = 107709810,
       pending_point_accuracy_m = 12, pending_point_by = ?, pending_point_at = ? WHERE id = ?`,
    [guard, '2026-03-05T01:07:00.000Z', resolveCurrentLocationId(store.db)],
  )
}
