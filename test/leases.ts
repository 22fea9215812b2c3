import type { TermsDocument } from '../src/billing/terms/terms'
import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import type { NewRow } from '../src/db/schema/tables'
import { type NewLeaseInput, plainLease } from '../src/kos/leases/new-lease'
import { addRunningLease } from './billed-leases'
import { monthlyTerms } from './billing'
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

/** A running lease as the house's first one; no bill is made yet. */
export function addBilledLease(
  { app, db }: TestApp,
  unitId: string,
  lease: Partial<NewRow<'kos_leases'>> & { start_on: string },
  terms?: TermsDocument,
) {
  const running = { number: 'KS0001', ...lease, terms: monthlyTerms(terms) }
  const { id, schedule_id, customer_id } = addRunningLease(app, unitId, running)
  if (!lease.customer_id) insertRow(db, 'kos_tenant_profiles', { ...newRow(), customer_id })
  return { leaseId: id, scheduleId: schedule_id, customerId: customer_id }
}
