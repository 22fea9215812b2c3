/*
 * Checks which rules a room goes by for electricity and water, and under which month a monthly
 * reading is kept. The first test moves the day asked about across a booking, a running lease and
 * a change of terms. The second issues bills step by step, so its calls depend on each other's
 * order: what one issues stays issued for the next.
 */
import { beforeEach, expect, test } from 'vitest'
import { addRunningLease, byMeter } from '../../../test/billed-leases'
import { monthlyTerms } from '../../../test/billing'
import { addLease, addRoom } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { addScheduleTerms } from '../../billing/terms/schedules'
import { setAppClock } from '../../db/clock'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { unitFirstUnissuedPeriod, unitMeterRules } from './unit-meter-rules'

let store: TestApp
let unitId: string

beforeEach(async () => {
  store = await testStore()
  unitId = addRoom(store, { electricity_json: '{"mode":"TOKEN"}', water_json: '' })
})

test('a room follows what its tenant agreed, and its own rules until somebody lives there', () => {
  const rules = (day: string) => unitMeterRules(store.db, unitId, day)
  const own = { electricity: { mode: 'TOKEN' }, water: { mode: 'TERMASUK' }, leaseId: null }
  expect(rules('2025-03-20')).toMatchObject({ ...own, firstUnissuedPeriod: '2025-03' })
  // billedLeases leaves out leases that are DIPESAN, so a booking changes nothing even after its
  // start day.
  addLease(store, unitId, { status: 'DIPESAN', start_on: '2025-01-01' })
  expect(rules('2025-03-20')).toMatchObject(own)
  // These water terms name no mode; the TERMASUK expected below is what unitsMeterRules fills in
  // where none is stored.
  const terms = monthlyTerms({ ...byMeter, water: { amount_idr: 5 } })
  const lease = addRunningLease(store.app, unitId, { start_on: '2025-01-15', terms })
  const water = { mode: 'METERAN' }
  const { schedule_id } = lease
  addScheduleTerms(store.app.store(), schedule_id, '2025-03-01', (old) => ({ ...old, water }), null)
  const agreed = { ...byMeter, water: { mode: 'TERMASUK', amount_idr: 5 }, leaseId: lease.id }
  // Before the first day of the lease its terms already count, not the room's own.
  expect(rules('2025-01-01')).toMatchObject(agreed)
  expect(rules('2025-02-28')).toMatchObject(agreed)
  expect(rules('2025-03-01')).toMatchObject({ ...agreed, water })
})

test('a monthly reading is kept for the next bill that can change, also of a lease that renews', () => {
  // Drafts what is due by that day and marks every bill as issued, so the answer is the month
  // after.
  const issueUntil = (day: string) => {
    setAppClock(() => new Date(`${day}T03:00:00.000Z`))
    refreshAllKosInvoices(store.app.store(), (error) => {
      throw error
    })
    store.db.execute("UPDATE bill_invoices SET status = 'ISSUED'")
    return unitFirstUnissuedPeriod(store.db, unitId, day)
  }
  const dates = { start_on: '2025-01-15', end_on: '2025-04-14' }
  const first = addRunningLease(store.app, unitId, dates)
  expect(unitFirstUnissuedPeriod(store.db, unitId, '2025-01-15')).toBe('2025-02')
  expect(issueUntil('2025-02-12')).toBe('2025-03')
  // All bills are out: a value under the last month would take the place of the one it billed.
  expect(issueUntil('2025-03-14')).toBe('2025-04')
  const { customer_id } = first
  const renewal = { start_on: '2025-04-15', prev_lease_id: first.id, customer_id }
  addRunningLease(store.app, unitId, renewal)
  // The renewal's own first month, April, takes the reading, as the lease before ended with the
  // bill of March.
  expect(issueUntil('2025-03-20')).toBe('2025-04')
  expect(issueUntil('2025-04-14')).toBe('2025-05')
  expect(issueUntil('2025-04-20')).toBe('2025-05')
})
