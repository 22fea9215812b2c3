/*
 * Sets up one tenant's room and an empty one, then takes in two parcels through the app's own
 * intake, so that they are recorded as real ones would be.
 */
import { updateRow } from '../../src/db/rows'
import { recordPackage } from '../../src/kos/parcels/intake'
import { addPackageLog } from '../../src/kos/parcels/parcel-records'
import { updateComfortSettings } from '../../src/kos/settings/comfort-settings'
import { businessToday } from '../../src/store/business-zone'
import { addDays } from '../../src/values/days'
import { addBilledLease } from '../leases'
import { addRoom } from '../rooms'
import type { TestApp } from '../store'

/**
 * Two parcels wait for one tenant. The first was paid for by the house, and its code, 4821, was told
 * to her.
 */
export function houseWithParcels(store: TestApp) {
  const service = store.app.store()
  const unitId = addRoom(store, { code: '101', status: 'TERISI' })
  addRoom(store, { code: '102' })
  addBilledLease(store, unitId, { start_on: addDays(businessToday(store.db), -10) })
  // Switched on before the loop, so that it already holds when the parcel with 50,000 to pay is
  // recorded.
  updateComfortSettings(service, { codAdvance: true })
  for (const codIdr of [50_000, 0]) {
    const id = recordPackage(service, {
      kind: 'BARANG',
      recipientName: 'Sari W.',
      unitId,
      customerId: null,
      courier: 'JNE',
      shelf: 'R2',
      awb: '',
      codIdr,
      codMode: 'LANGSUNG',
    })
    // Only the first round, with 50,000, gets this log entry; the second has 0.
    if (codIdr > 0) addPackageLog(service, id, 'PENGINGAT')
  }
  // Chosen by status and not by id, so it covers whatever is still MENUNGGU.
  updateRow(store.db, 'kos_packages', { pickup_code: '4821' }, 'status = ?', ['MENUNGGU'])
}
