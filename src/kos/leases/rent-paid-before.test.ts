/*
 * Checks leases whose rent for several months was paid before the app was in use: the months left
 * are billed for electricity, water and fees but not for rent, while the agreed price still stands
 * for the contract and the renewal. Each test fixes the clock, makes leases through the core or an
 * import, moves the clock on while invoices are refreshed, and compares the bills in the database
 * with sums worked out by hand. The clock and the store are shared by the helpers, so bills depend
 * on the day that was set last.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addReading } from '../../../test/billed-leases'
import { setMoment } from '../../../test/bills'
import { importSheet } from '../../../test/import-sheet'
import { newLease } from '../../../test/leases'
import { addRoom, addRoomType } from '../../../test/rooms'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import type { Day } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { contractValues } from '../contracts/contract-values'
import { seedFeeCatalogIfEmpty } from '../fees/fee-catalog'
import { loadKosLease } from '../tenancies/lease-records'
import { leaseTermRows } from './lease-term-rows'
import { renewalQuote } from './renewal-quote'

let app: TestApp
const electricity = { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 }

beforeEach(async () => {
  // 10 March begins a monthly period of a lease that started on 10 January. The period from 10
  // February ends on the 9th and is left out, so the first bill without rent runs from this very
  // day.
  setMoment('2026-03-10T03:00:00Z')
  app = await testStore()
})
// The clock is shared by the whole module; a day left set would carry over into whatever runs
// next.
afterEach(() => setAppClock(undefined))

/** 90 kWh a month, read when the bill is due. */
function liveUntilJuly(unitId: string, leaseId: string) {
  // The meter stands at 100 when billing begins, so this reading is only the base: the first use
  // that can be charged is 190 - 100 = 90 kWh, read in April.
  addReading(app.app, unitId, '2026-03-10', 100, { lease_id: leaseId })
  // Readings go 190, 280, 370, 460, one on the 10th of each month. The clock has to move before
  // the refresh, as the refresh bills up to the day it finds.
  for (const [index, month] of ['04', '05', '06', '07'].entries()) {
    const day: Day = `2026-${month}-10`
    setMoment(`${day}T03:00:00Z`)
    const reading = { period: `2026-${month}`, lease_id: leaseId }
    addReading(app.app, unitId, day, 190 + 90 * index, reading)
    // A bill that fails is thrown on, or the test would go on with a bill missing.
    refreshAllKosInvoices(app.app.store(), (error) => {
      throw error
    })
  }
}

/**
 * Goes through the schedule of the lease, so a renewed lease shows only its own bills. Deleted
 * invoices are left out, and the order by period lets tests compare whole lists.
 */
const billsOf = (leaseId: string) =>
  app.db.select<{ period_from: Day; period_to: Day; total: number }>(
    `SELECT i.period_from, i.period_to, i.subtotal_idr AS total FROM kos_leases l
       JOIN bill_invoices i ON i.schedule_id = l.schedule_id
     WHERE l.id = ? AND i.deleted_at IS NULL ORDER BY i.period`,
    [leaseId],
  )

/**
 * The rent is the first of the term rows.
 */
const rentOf = (leaseId: string) => leaseTermRows(app.db, loadKosLease(app.db, leaseId))[0]

test('a contract whose rent was paid before is billed for all else, and renewed at its price', () => {
  const unitId = addRoom(app, { code: 'A1' })
  const { location_id } = app.db.selectOne<{ location_id: string }>(
    'SELECT location_id FROM kos_units',
  )!
  seedFeeCatalogIfEmpty(app.db, location_id)
  // Gives the seeded fees known prices, so that the totals below don't hang on the defaults of the
  // catalog.
  const price = (code: string, amount_idr: number) =>
    updateRow(app.db, 'kos_fee_catalog', { amount_idr }, 'code = ?', [code])
  price('sampah', 20_000)
  price('parkir_motor', 60_000)
  // Six months from 10 January end on 9 July. Billing that starts on 10 July, after that last day,
  // is what marks the rent as paid before.
  const { leaseId } = app.core.leases.create(
    newLease(unitId, {
      startOn: '2026-01-10',
      periodMonths: 6,
      periodPriceIdr: 6_000_000,
      billingStartOn: '2026-07-10',
      electricity,
      fees: [
        { code: 'sampah', qty: 1 },
        { code: 'parkir_motor', qty: 1 },
      ],
      vehicles: [{ feeCode: 'parkir_motor', plate: 'B 1', kind: 'MOTOR', note: null }],
    }),
  )
  // Rent is set to 0 for the first billed period only and the agreed terms return a day later, so
  // both the term rows and the contract still show the full price.
  expect(rentOf(leaseId)).toEqual({ label: 'Sewa 6 bulan', value: 'Rp6.000.000' })
  expect(contractValues(app.app.store(), leaseId).harga_sewa).toBe('Rp6.000.000')
  liveUntilJuly(unitId, leaseId)
  // Fees come to 20,000 + 60,000 = 80,000. From April on, 90 kWh at 1,500 add 135,000, which makes
  // 215,000. The reading of 10 July lies past the last day of this lease and is not on any of
  // these bills.
  expect(billsOf(leaseId)).toEqual([
    { period_from: '2026-03-10', period_to: '2026-04-09', total: 80_000 },
    { period_from: '2026-04-10', period_to: '2026-05-09', total: 215_000 },
    { period_from: '2026-05-10', period_to: '2026-06-09', total: 215_000 },
    { period_from: '2026-06-10', period_to: '2026-07-09', total: 215_000 },
  ])
  // The quote takes the terms that hold on 9 July, the last day. Were the rent of 0 still in force
  // then, the renewal would be free.
  expect(renewalQuote(app.app.store(), leaseId, 6)).toMatchObject({
    startOn: '2026-07-10',
    periodPriceIdr: 6_000_000,
  })
  app.core.leases.renew(leaseId, { months: 6, depositTopUpIdr: 0 })
  const next = app.db.selectOne<{ id: string }>(
    'SELECT id FROM kos_leases WHERE prev_lease_id = ?',
    [leaseId],
  )!.id
  // The new lease charges rent again, and its first bill also takes the July reading: 6,000,000 +
  // 80,000 + 135,000 = 6,215,000.
  expect(billsOf(next)[0]).toMatchObject({ period_from: '2026-07-10', total: 6_215_000 })
})

test('whoever came on the 31st is billed from the next period that begins on one', () => {
  // On 10 March the running period began on 28 February, which is not a 31st, so it is passed over
  // and billing begins on 31 March. Later periods may begin on the 30th, in months that have no
  // 31st.
  const paid = { startOn: '2026-01-31', periodMonths: 6, billingStartOn: '2026-07-31' }
  const { leaseId } = app.core.leases.create(
    newLease(addRoom(app), { ...paid, water: { mode: 'TETAP', amount_idr: 50_000 } }),
  )
  // 30 July is the last day of the lease, so all periods it can be billed for have begun.
  setMoment('2026-07-30T03:00:00Z')
  refreshAllKosInvoices(app.app.store(), console.error)
  expect(billsOf(leaseId).map((bill) => bill.period_from)).toEqual([
    '2026-03-31',
    '2026-04-30',
    '2026-05-31',
    '2026-06-30',
  ])
})

test('an import bills what is used beside the rent, and lets everybody pay their own', async () => {
  const type_id = addRoomType(app, { name: 'Standar', prices_json: '{"1":1000000,"6":5400000}' })
  const unitId = addRoom(app, {
    type_id,
    code: '001',
    electricity_json: JSON.stringify(electricity),
  })
  // Only the monthly price differs in a way that matters: row 1 pays the list price of the type,
  // row 2 less and row 3 more. The date is written day first, 10 January.
  const row = (number: number, harga_bulanan: number) => ({
    kamar: `00${number}`,
    jenis_kamar: 'Standar',
    harga_bulanan,
    nama_penghuni: `Penghuni ${number}`,
    hp: `08131111222${number}`,
    tanggal_masuk: '10/01/2026',
    lama_sewa: 6,
  })
  const sheet = await importSheet(row(1, 1_000_000), row(2, 850_000), row(3, 1_150_000))
  const notes = app.core.kosImport.check(sheet).rows.map((checked) => checked.notes.join('. '))
  // A note about the price appears only where the tenant pays something other than the room's
  // price.
  expect(notes[0]).not.toContain('per bulan')
  expect(notes[1]).toContain('Penghuni 2 membayar Rp850.000 per bulan, harga kamar Rp1.000.000')
  app.core.kosImport.apply(sheet)
  const leases = app.db.select<{ id: string }>(
    `SELECT l.id FROM kos_leases l JOIN kos_units u ON u.id = l.unit_id ORDER BY u.code`,
  )
  // At the list price the type's own price for 6 months holds, 5,400,000. Whoever pays another
  // price gets six times their own month: 6 x 850,000 = 5,100,000 and 6 x 1,150,000 = 6,900,000.
  expect(leases.map(({ id }) => rentOf(id)?.value)).toEqual([
    'Rp5.400.000',
    'Rp5.100.000',
    'Rp6.900.000',
  ])
  const first = leases[0]!.id
  expect(billsOf(first)).toEqual([])
  liveUntilJuly(unitId, first)
  // There are no fees, so the period from 10 March has nothing to charge and gives no bill. The
  // other three have 90 kWh at 1,500 = 135,000 each.
  expect(billsOf(first).map(({ total }) => total)).toEqual([135_000, 135_000, 135_000])
})
