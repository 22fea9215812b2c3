/*
 * Puts running leases and meter readings straight into a test's database. For a lease the ids are
 * drawn first, because the bill schedule names a lease that is not stored yet and the lease row in
 * turn stores the schedule's id. The customer comes before both and the occupant after them. The
 * import without names runs that module for its effects alone.
 */
import { createBillSchedule } from '../src/billing/terms/schedules'
import type { TermsDocument } from '../src/billing/terms/terms'
import { newRow } from '../src/db/ids'
import { insertRow } from '../src/db/rows'
import type { NewRow, Row } from '../src/db/schema/tables'
import { insertLeaseOccupant } from '../src/kos/leases/lease-occupants'
import type { AppContext } from '../src/store/app-context'
import { type Day, daysBetween } from '../src/values/days'
import '../src/kos/billing/kos-billing-app'
import { monthlyTerms } from './billing'

/**
 * Has the shape of changes for `monthlyTerms`, where it adds an electricity part beside the rent,
 * the due day and the late fees.
 */
export const byMeter = {
  electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 10_000 },
}

/** A running lease with its tenant, its terms and nobody else in the room. */
export function addRunningLease(
  app: Pick<AppContext, 'db' | 'store'>,
  unit_id: string,
  {
    start_on,
    terms = monthlyTerms(),
    ...given
  }: Partial<NewRow<'kos_leases'>> & { start_on: Day; terms?: TermsDocument },
): Row<'kos_leases'> & { schedule_id: string } {
  const { db } = app
  const [row, tenant] = [newRow(), newRow()]
  // Without a given customer the fresh id is taken, and the comparison below then inserts Sari; a
  // given customer is not inserted here.
  const customer_id = given.customer_id ?? tenant.id
  if (customer_id === tenant.id) insertRow(db, 'customers', { ...tenant, name: 'Sari Wijaya' })
  // A room that is not found, or that has no location, leaves the schedule without one.
  const room = db.selectOne<{ location_id: string | null }>(
    'SELECT location_id FROM kos_units WHERE id = ?',
    [unit_id],
  )
  // The number comes from the days since 2020-01-01, so two leases from the same day share it
  // unless the caller passes one; `given` comes last and wins.
  const lease = { number: `KS${daysBetween('2020-01-01', start_on)}`, status: 'AKTIF', ...given }
  const schedule_id = createBillSchedule(app.store(), {
    app: 'KOS',
    refType: 'kos_lease',
    refId: row.id,
    customerId: customer_id,
    locationId: room?.location_id ?? null,
    numberBase: lease.number,
    startOn: start_on,
    endOn: given.end_on ?? null,
    terms,
  })
  // `schedule_id` stands after the given values, so the schedule made above is the one that is
  // stored.
  insertRow(db, 'kos_leases', { ...row, ...lease, unit_id, customer_id, start_on, schedule_id })
  const occupant = { leaseId: row.id, customerId: customer_id, fromOn: start_on }
  insertLeaseOccupant(db, { ...occupant, role: 'PENANGGUNG' })
  return db.selectOne<Row<'kos_leases'> & { schedule_id: string }>(
    'SELECT * FROM kos_leases WHERE id = ?',
    [row.id],
  )!
}

/**
 * Stores a reading and returns its id. What `reading` holds is spread last and overrides the
 * values derived here, the context included.
 */
export function addReading(
  { db }: Pick<AppContext, 'db'>,
  unit_id: string,
  taken_on: Day,
  kwh: number,
  reading: Partial<NewRow<'kos_meter_readings'>> = {},
): string {
  const row = newRow()
  // 03:00 UTC is 10:00 in western Indonesia, so the moment falls on `taken_on` there as well.
  const at = `${taken_on}T03:00:00.000Z`
  // A month makes it a monthly one.
  const context = reading.period ? 'BULANAN' : 'MASUK'
  // Thousandths of a kWh: 12.5 becomes 12500.
  const value = { meter: 'LISTRIK', context, value_milli: kwh * 1000 }
  insertRow(db, 'kos_meter_readings', { ...row, unit_id, taken_on, at, ...value, ...reading })
  return row.id
}
