/*
 * Seeds the sample house under a fixed clock and checks what comes out: rooms, leases, bills,
 * meter readings, facilities and the monthly report. The expected lists follow the order of the
 * people and rooms in the seed, so a change there has to be carried over here.
 */
import { afterEach, expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { nowIso, setAppClock } from '../../db/clock'
import type { Row } from '../../db/schema/tables'
import { kosReport } from '../reports/kos-report'
import { seedSampleKos } from './sample-kos'

// Gives the real clock back, so that no fixed day leaks into the next test.
afterEach(() => setAppClock(undefined))

// Day of the run, then the start of billing and the start of the lease, each for the first and the
// last person. On the 1st no day of the month has passed, so both are billed from that same day.
test.each([
  ['2027-03-20', ['2027-03-08', '2027-03-20'], ['2026-07-08', '2027-02-20']],
  ['2027-03-01', ['2027-03-01', '2027-03-01'], ['2026-07-01', '2027-02-01']],
  // February has no 31st.
  ['2027-03-31', ['2027-03-19', '2027-03-31'], ['2026-07-19', '2027-03-31']],
])(
  'on %s ten people live in the sample house, and some have paid this month',
  async (day, billed, since) => {
    const app = await testStore()
    // Three o'clock UTC is already daytime on the same date in Indonesia.
    setAppClock(() => new Date(`${day}T03:00:00Z`))
    app.db.transaction(() => seedSampleKos(app.app.store()))
    const rooms = app.db.select<{ status: string }>('SELECT status FROM kos_units ORDER BY sort')
    // Gives the positions of the vacant rooms, counted from 0: the ones that no person in the seed
    // has.
    expect(rooms.flatMap(({ status }, room) => (status === 'KOSONG' ? room : []))).toEqual([
      3, 6, 10, 13,
    ])
    const leases = app.db.select<Row<'kos_leases'>>('SELECT * FROM kos_leases ORDER BY number')
    const bills = leases.map(
      ({ schedule_id }) =>
        app.db.selectOne<Row<'bill_invoices'>>(
          'SELECT * FROM bill_invoices WHERE schedule_id = ? ORDER BY period',
          [schedule_id],
        )!,
    )
    expect([leases[0]?.start_on, leases.at(-1)?.start_on]).toEqual(since)
    expect([bills[0]?.period_from, bills.at(-1)?.period_from]).toEqual(billed)
    // In the order of the people: 0, 2 and 5 paid in full, 6 paid a part, the rest nothing.
    expect(bills.map(({ status }) => status)).toEqual([
      ...['PAID', 'ISSUED', 'PAID', 'ISSUED', 'ISSUED'],
      ...['PAID', 'PART', 'ISSUED', 'ISSUED', 'ISSUED'],
    ])
    expect(bills.every(({ sent_at }) => sent_at)).toBe(true)
    expect(app.core.bills.reminders()).not.toEqual([])
    // Upstairs every meter was read at the start, and three for the next bills.
    const readings = app.db.select<{ context: string }>('SELECT context FROM kos_meter_readings')
    // Sorted by name, because the order of the rows doesn't matter here.
    expect(readings.map(({ context }) => context).sort()).toEqual([
      ...Array(3).fill('BULANAN'),
      ...Array(5).fill('MASUK'),
    ])
    const { rows: facilities, checks } = app.core.facilities.list()
    expect(facilities).toHaveLength(4)
    expect(checks.map(({ title }) => title)).toContain('Cek gas & bersih dapur')
  },
)

test('every part of the sample house has something to show, and some of it is old', async () => {
  const app = await testStore()
  setAppClock(() => new Date('2027-03-20T03:00:00Z'))
  app.db.transaction(() => seedSampleKos(app.app.store()))
  // The seed sets the clock back for some rows; afterwards it must show the fixed time again.
  expect(nowIso()).toBe('2027-03-20T03:00:00.000Z')
  const { tables } = kosReport(app.app.store(), '2027-03')
  // The exact list of tables that may be empty. A table that loses its sample rows fails here.
  expect(tables.filter(({ rows }) => rows.length === 0).map(({ title }) => title)).toEqual([
    ...['Kontrak akan habis 30 hari', 'Biaya lain ditagih', 'Kamar berisiko pindah'],
  ])
  const shown = app.core.reports.month('2027-03').tables.flatMap(({ rows }) => rows.flat())
  expect(shown).toContainEqual(expect.stringMatching(/^Rp\d/))
  // Nothing is counted in thousands here: it would be money whose column doesn't say so.
  expect(shown.filter((cell) => /^-?\d{4,}$/.test(cell))).toEqual([])
  // Nine days and four hours before the fixed clock, so the emergency really is an old one.
  expect(
    app.db.selectOne("SELECT created_at FROM kos_announcements WHERE level = 'DARURAT'"),
  ).toEqual({ created_at: '2027-03-10T23:00:00.000Z' })
})
