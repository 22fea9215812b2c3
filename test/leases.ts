import { createBillSchedule } from '../src/billing/terms/schedules'
import type { TermsDocument } from '../src/billing/terms/terms'
import { findRow, updateRow } from '../src/db/rows'
import type { NewRow } from '../src/db/schema/tables'
import { KOS } from '../src/kos/billing/kos-billing-app'
import { insertLeaseOccupant } from '../src/kos/leases/lease-occupants'
import { type NewLeaseInput, plainLease } from '../src/kos/leases/new-lease'
import { monthlyTerms } from './billing'
import { addLease } from './rooms'
import type { TestApp } from './store'

/** Somebody new who moves in for a month at a time, with nothing beside the rent. */
export const newLease = (unitId: string, changes: Partial<NewLeaseInput> = {}): NewLeaseInput => ({
  ...plainLease,
  unitId,
  name: 'Sari Wijaya',
  phone: '081234567890',
  startOn: '2027-01-04',
  monthlyIdr: 1_000_000,
  ...changes,
})

/** A running lease with its holder and its bill schedule; no bill is made yet. */
export function addBilledLease(
  app: TestApp,
  unitId: string,
  lease: Partial<NewRow<'kos_leases'>> & { start_on: string },
  terms?: TermsDocument,
) {
  const { start_on: startOn, end_on: endOn = null } = lease
  const leaseId = addLease(app, unitId, lease)
  const { customer_id: customerId, number } = findRow(app.db, 'kos_leases', leaseId)!
  insertLeaseOccupant(app.db, { leaseId, customerId, role: 'PENANGGUNG', fromOn: startOn })
  const scheduleId = createBillSchedule(app.app.store(), {
    app: KOS,
    refType: 'kos_lease',
    refId: leaseId,
    customerId,
    locationId: null,
    numberBase: number,
    startOn,
    endOn,
    terms: monthlyTerms(terms),
  })
  updateRow(app.db, 'kos_leases', { schedule_id: scheduleId }, 'id = ?', [leaseId])
  return { leaseId, scheduleId, customerId }
}
