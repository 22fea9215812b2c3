import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import type { NewRow } from '../src/db/schema/tables'
import { insertLeaseOccupant } from '../src/kos/leases/lease-occupants'
import type { JsonObject } from '../src/values/json'
import { addLease } from './rooms'
import type { TestApp } from './store'

const monthlyTerms = {
  rent: { monthly_idr: 1_000_000, period_months: 1, period_price_idr: 1_000_000 },
  due: { rule: 'FOLLOW_START', day: 1, draft_days_before: 5 },
}

/** A running lease with its holder, its bill schedule and its first terms; no bill is made yet. */
export function addBilledLease(
  app: TestApp,
  unitId: string,
  lease: Partial<NewRow<'kos_leases'>> & { start_on: string },
  terms: JsonObject = {},
) {
  const { db } = app
  const schedule = newRow()
  const { start_on, end_on = null } = lease
  const leaseId = addLease(app, unitId, { schedule_id: schedule.id, ...lease })
  const { customer_id } = db.selectOne<{ customer_id: string }>(
    'SELECT customer_id FROM kos_leases WHERE id = ?',
    [leaseId],
  )!
  insertLeaseOccupant(db, {
    leaseId,
    customerId: customer_id,
    role: 'PENANGGUNG',
    fromOn: start_on,
  })
  insertRow(db, 'bill_schedules', {
    ...schedule,
    app: 'KOS',
    ref_type: 'kos_lease',
    ref_id: leaseId,
    customer_id,
    start_on,
    end_on,
  })
  const { id, created_at, updated_at } = newRow()
  insertRow(db, 'bill_schedule_terms', {
    id,
    created_at,
    updated_at,
    at: created_at,
    schedule_id: schedule.id,
    effective_on: start_on,
    terms_json: JSON.stringify({ ...monthlyTerms, ...terms }),
  })
  return { leaseId, scheduleId: schedule.id, customerId: customer_id }
}
