/*
 * Checks the tables about daily running: faults, parcels, facility checks, guests, prospects,
 * other fees and feedback. Most rows are inserted straight into the tables with chosen moments, so
 * that each case sits just inside or outside a month on the house clock. The clock starts on 10
 * April, and the tests mostly look back at March. The expected rows also show what is left out:
 * cancelled stays, days that are not over, and times that were never recorded.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addLease, addRoom } from '../../../test/rooms'
import { addLocation, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { kosReport } from './kos-report'
import { durationText } from './report-table'

let app: TestApp

// The tests count from 10 April, for days that are over as well as for days still to come.
beforeEach(async () => {
  now('2026-04-10T03:00:00Z')
  app = await testStore()
})
afterEach(() => setAppClock(undefined))

const now = (moment: string) => setAppClock(() => new Date(moment))
/**
 * Keyed by title, so a test does not depend on the order of the tables.
 */
const tablesOf = (month: string) =>
  Object.fromEntries(
    kosReport(app.app.store(), month).tables.map(({ title, rows, note }) => [
      title,
      { rows, note },
    ]),
  )

// From one day on the minutes are dropped: 26 × 60 + 5 is a day, two hours and five minutes.
test.each([
  [null, '-'],
  [59, '59 menit'],
  [90, '1 jam 30 menit'],
  [26 * 60 + 5, '1 hari 2 jam'],
])('%s minutes read %s', (minutes, text) => expect(durationText(minutes)).toBe(text))

test('faults count from the report to the work and to the word of the tenant', () => {
  const [a10, a2] = [addRoom(app, { code: 'A10' }), addRoom(app, { code: 'A2' })]
  // The logs map a moment to the status it brought. The ticket itself stays at DITERIMA, so the
  // times expected below can come only from the logs.
  const ticket = (
    unit_id: string | null,
    category: string,
    created_at: string,
    logs: Record<string, string> = {},
  ) => {
    const row = { ...newRow(), created_at }
    insertRow(app.db, 'kos_tickets', {
      ...row,
      number: row.id,
      unit_id,
      category,
      urgency: 'BIASA',
      status: 'DITERIMA',
      source: 'PETUGAS',
    })
    for (const [at, to_status] of Object.entries(logs)) {
      insertRow(app.db, 'kos_ticket_logs', { ...newRow(), ticket_id: row.id, at, to_status })
    }
  }
  // Midnight of 1 March in the house. Work starts after 90 minutes and is done after 26 hours and
  // 5 minutes; the second round, after DIBUKA_LAGI, changes neither time.
  ticket(a10, 'AC', '2026-02-28T17:00:00.000Z', {
    '2026-02-28T18:30:00.000Z': 'DIKERJAKAN',
    '2026-03-01T19:05:00.000Z': 'BERES',
    '2026-03-02T17:00:00.000Z': 'DIBUKA_LAGI',
    '2026-03-03T17:00:00.000Z': 'DIKERJAKAN',
    '2026-03-04T17:00:00.000Z': 'BERES',
  })
  ticket(a10, 'AC', '2026-03-31T16:59:59.000Z')
  ticket(a2, 'AC', '2026-03-10T03:00:00.000Z')
  ticket(a2, 'AIR', '2026-03-10T03:00:00.000Z')
  // Without a room it counts for its category, but for no room.
  ticket(null, 'AIR', '2026-03-10T03:00:00.000Z')
  // Already 1 April in the house, so it is in neither table.
  ticket(a2, 'AIR', '2026-03-31T17:00:00.000Z')
  const tables = tablesOf('2026-03')
  // One of three AC tickets was opened again, which makes 33%. Both times come from the only
  // ticket with logs; the others do not pull the average down.
  expect(tables['Gangguan per jenis']!.rows).toEqual([
    ['AC & kipas', '3', '1 jam 30 menit', '1 hari 2 jam', '33%'],
    [expect.any(String), '2', '-', '-', '0%'],
  ])
  // Two each: on a tie the codes go in natural order, A2 before A10.
  expect(tables['Kamar paling sering lapor gangguan']!.rows).toEqual([
    ['A2', '2'],
    ['A10', '2'],
  ])
})

test('parcels count on the day they came, with what became of them', () => {
  const parcel = (kind: string, status: string, picked_at: string | null = null) => {
    const row = { ...newRow(), created_at: '2026-03-10T03:00:00.000Z' }
    insertRow(app.db, 'kos_packages', { ...row, number: row.id, kind, status, picked_at })
    return row.id
  }
  const lost = parcel('BARANG', 'HILANG')
  // This wait of 60.5 minutes and the next of 121 average 90.75, shown as 1 hour 31 minutes.
  parcel('BARANG', 'DIAMBIL', '2026-03-10T04:00:30.000Z')
  parcel('BARANG', 'DIAMBIL', '2026-03-10T05:01:00.000Z')
  // Picked up at an unknown moment: it counts as DIAMBIL but stays out of the average.
  parcel('BARANG', 'DIAMBIL')
  // It has a picked_at, yet it was thrown away, so it gives no waiting time.
  parcel('MAKANAN', 'DIBUANG', '2026-03-11T03:00:00.000Z')
  // Two claims on one parcel still make one claimed parcel, and MASUK is no claim.
  for (const event of ['KLAIM', 'KLAIM', 'MASUK']) {
    const at = '2026-03-12T03:00:00.000Z'
    insertRow(app.db, 'kos_package_logs', { ...newRow(), package_id: lost, event, at })
  }
  const { rows, note } = tablesOf('2026-03')['Paket masuk']!
  expect(rows).toHaveLength(2)
  expect(rows).toContainEqual(['Barang', '4', '3', '0', '1', '1 jam 31 menit'])
  expect(rows).toContainEqual(['Makanan', '1', '0', '1', '0', '-'])
  expect(note).toBe('1 paket pernah diklaim penghuni.')
  expect(tablesOf('2026-04')['Paket masuk']).toEqual({ rows: [], note: undefined })
})

test('checks are missed only when their day is over; gas is paid for once', () => {
  // The facility is added on 30 March, so March has two days to check, the 30th and the 31st.
  now('2026-03-30T03:00:00Z')
  const building = resolveCurrentLocationId(app.db)
  const { core } = app
  const [gasId] = core.facilities.add(['GAS'], building) as [string]
  const taskId = core.facilities.page(gasId).tasks[0]!.id
  const checked = { ...newRow(), facility_id: gasId, task_id: taskId, status: 'NORMAL' }
  const at = '2026-04-02T03:00:00.000Z'
  insertRow(app.db, 'kos_facility_checks', { ...checked, due_on: '2026-04-02', at })
  core.cash.openShift(500_000)
  now('2026-04-10T03:00:00Z')
  // priceIdr is for the whole purchase: a quantity of 2 still makes 44,000, not 88,000.
  core.facilities.record(gasId, { event: 'BUY', quantity: 2, priceIdr: 44_000 })
  const name = expect.stringMatching(/^Gas LPG dapur bersama \(.+\)$/)
  expect(tablesOf('2026-03')['Cek fasilitas']!.rows).toEqual([[name, '2', '0', '2']])
  const april = tablesOf('2026-04')
  // Nine checks were due from 1 to 9 April and one was done. The 10th is today, so it does not
  // count yet.
  expect(april['Cek fasilitas']!.rows).toEqual([[name, '9', '1', '8']])
  expect(april['Gas dibeli']!.rows).toEqual([['Apr 2026', 44_000]])
  expect(tablesOf('2026-05')['Cek fasilitas']!.rows).toEqual([[name, '0', '0', '0']])
})

test('guests, fees and sources of tenants; rooms of two buildings never mix', () => {
  const location_id = addLocation(app, { name: 'Gedung Utara' })
  // The same code in two buildings: grouped by code alone, their guests would end up in one row.
  const rooms = [addRoom(app, { code: 'A1' }), addRoom(app, { code: 'A1', location_id })]
  const guest = (unit_id: string, changes: Partial<NewRow<'kos_guest_stays'>> = {}) => {
    const row = newRow()
    insertRow(app.db, 'kos_guest_stays', {
      ...row,
      number: row.id,
      unit_id,
      guest_name: 'Adi',
      from_on: '2026-03-31',
      to_on: '2026-04-02',
      nights: 2,
      amount_idr: 50_000,
      pay_mode: 'LANGSUNG',
      reported_via: 'PETUGAS',
      status: 'SELESAI',
      ...changes,
    })
  }
  guest(rooms[0]!)
  guest(rooms[0]!)
  guest(rooms[1]!)
  guest(rooms[1]!, { status: 'BATAL' })
  guest(rooms[1]!, { from_on: '2026-04-01' })
  for (const [source, status] of [
    ['SPANDUK', 'MASUK'],
    ['SPANDUK', 'BARU'],
    [null, 'BARU'],
  ] as const) {
    insertRow(app.db, 'kos_prospects', { ...newRow(), name: 'Rina', source, status })
  }
  const invoice = newRow()
  insertRow(app.db, 'bill_invoices', {
    ...invoice,
    number: 'T1',
    app: 'KOS',
    status: 'ISSUED',
    schedule_id: 's',
    customer_id: 'c',
    period: '2026-03',
    period_from: '2026-03-05',
    period_to: '2026-04-04',
    due_on: '2026-03-05',
    subtotal_idr: 70_000,
  })
  for (const [code, amount_idr] of [
    ['FEE:tamu_menginap', 50_000],
    ['FEE:parkir', 20_000],
  ] as const) {
    const line = { code, kind: 'FEE', label: 'Parkir lama', amount_idr, source: 'AUTO' }
    insertRow(app.db, 'bill_invoice_lines', { ...newRow(), invoice_id: invoice.id, ...line })
  }
  const tables = tablesOf('2026-03')
  // A stay belongs whole to the month in which it starts: from 31 March it brings both its nights.
  // The one with BATAL and the one from 1 April are left out.
  expect(tables['Tamu menginap']!.rows).toEqual([
    ['A1', 2, 4, 100_000],
    ['A1', 1, 2, 50_000],
  ])
  // After the source come all its prospects, then those with MASUK.
  expect(tables['Calon penghuni per sumber']!.rows).toEqual([
    ['Spanduk', 2, 1],
    ['Tidak diketahui', 1, 0],
  ])
  // Both lines carry the label Parkir lama. FEE:tamu_menginap is shown under its own name, while
  // FEE:parkir shows the label of its line.
  expect(tables['Biaya lain ditagih']!.rows).toEqual([
    ['Tamu menginap', 50_000],
    ['Parkir lama', 20_000],
  ])
})

test('what tenants say counts for their building, and suggestions name no room', () => {
  const unitId = addRoom(app, { code: 'A1' })
  const lease_id = addLease(app, unitId, { start_on: '2026-01-01', end_on: '2026-05-10' })
  const say = (kind: string, answers: object, at = '2026-03-31T16:59:00.000Z') =>
    insertRow(app.db, 'kos_feedback', {
      ...newRow(),
      kind,
      at,
      lease_id,
      unit_id: unitId,
      answers_json: JSON.stringify(answers),
    })
  say('SURVEI', { comfort: 4, stay: 'MUNGKIN', note: 'Wifi lambat' })
  // One minute before midnight of 28 February in the house, so outside March.
  say('SURVEI', { comfort: 3, stay: 'YA' }, '2026-02-28T16:59:00.000Z')
  say('SARAN', { note: 'Tambah jemuran', locationId: 'elsewhere' })
  const tables = tablesOf('2026-03')
  expect(tables['Kepuasan penghuni']!.rows).toHaveLength(2)
  expect(tables['Kepuasan penghuni']!.rows).toContainEqual([
    ...[expect.any(String), '- (0)', '4,0 (1)', '0', '1', '0'],
  ])
  // The note of a survey shows its room. The suggestion does not, although its row holds the
  // unit_id as well.
  expect(tables['Saran penghuni']!.rows.sort()).toEqual([
    ['A1', 'Wifi lambat'],
    ['Tanpa nama', 'Tambah jemuran'],
  ])
  // From 10 April to the end of the lease on 10 May is 30 days.
  expect(tables['Kamar berisiko pindah']!.rows).toEqual([['A1', '30 hari lagi']])
})
