/*
 * Checks the monthly report against a slow count of its own over a simulated house. The test lets
 * the house live for 400 days, reads the leases, bills and rooms straight from the tables, and
 * works out occupancy and billing for three months to compare with the report's rows.
 */
import { afterEach, expect, test } from 'vitest'
import { HouseYears } from '../../../test/house-years'
import { testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import type { Row } from '../../db/schema/tables'
import { calendarDays } from '../facilities/check-schedule'
import { kosReport } from './kos-report'

// The app clock is shared by the whole module, so a clock left set would reach later tests.
afterEach(() => setAppClock(undefined))

test('a year of a house is as full and as much billed as counting day by day says', async () => {
  const store = await testStore()
  const house = new HouseYears(store, 12, '2024-01-03', 5)
  for (let day = 0; day < 400; day++) house.liveOneDay()
  const { app, db } = store
  // The last day is the move-out, else the agreed end. An open lease gets '9999', which sorts
  // after any day written as year-month-day.
  const leases = db
    .select<Row<'kos_leases'>>('SELECT * FROM kos_leases')
    .map((lease) => ({ ...lease, last: lease.move_out_on ?? lease.end_on ?? '9999' }))
  // Names the statuses that count, where the report names those that do not, so that the two check
  // each other.
  const bills = db
    .select<Row<'bill_invoices'>>('SELECT * FROM bill_invoices WHERE deleted_at IS NULL')
    .filter(({ status }) => ['ISSUED', 'PART', 'PAID'].includes(status))
  const rooms = db.select<{ id: string }>('SELECT id FROM kos_units')
  let billedInAll = 0
  for (const month of ['2024-02', '2024-07', '2024-12']) {
    const { from, to, tables } = kosReport(app.store(), month)
    const rowsOf = (title: string) => tables.find((table) => table.title === title)!.rows
    const days = calendarDays(from, to)
    // Counts pairs of room and day. A day with two leases on one room counts once, and the last
    // day counts as occupied.
    const nights = rooms.flatMap(({ id }) =>
      days.filter(({ day }) =>
        leases.some(
          ({ unit_id, start_on, last }) => unit_id === id && start_on! <= day && day <= last,
        ),
      ),
    ).length
    // With 12 rooms, February 2024 has 29 × 12 = 348 nights; 300 of them taken would be 86%.
    const percent = Math.round((nights * 100) / (days.length * rooms.length))
    expect(rowsOf('Keterisian')[1]![1]).toBe(`${percent}%`)
    const billed = bills
      .filter(({ period_from }) => from <= period_from && period_from <= to)
      .reduce((sum, { subtotal_idr }) => sum + subtotal_idr, 0)
    expect(rowsOf('Ditagih dan diterima')[0]![1]).toBe(billed)
    billedInAll += billed
  }
  // Without this, the comparisons above would also pass if nothing had been billed at all.
  expect(billedInAll).toBeGreaterThan(10_000_000)
}, 60_000)
