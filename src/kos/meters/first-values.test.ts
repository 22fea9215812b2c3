/*
 * Takes a room's electricity meter from its first value to the issued bill, mostly where that
 * value was mistyped. Each test imports a room, moves the app clock day by day, saves values
 * through the meters core and compares the round's line or the labels on the bills. The clock is
 * shared state: what the round offers depends on the day set last, so the day is set before a line
 * is read or a value saved. A bill has to be issued before the next month's value where a test
 * needs that use to be settled.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { billsOf } from '../../../test/billing'
import { type ImportedCells, importText } from '../../../test/import-sheet'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { changeSetting } from '../../store/settings'
import { updateSyncSettings } from '../../store/sync-settings'
import { addDays, type Day } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'

let app: TestApp

beforeEach(async () => {
  atDay('2026-01-20')
  app = await testStore()
  // Tests that begin with tokens override this before they import their room.
  changeSetting(app.db, 'kos', { electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500 } })
})
afterEach(() => setAppClock(undefined))

/**
 * 03:00 UTC is late morning in Indonesia, so the business day is the same date in each of its time
 * zones.
 */
function atDay(day: Day) {
  setAppClock(() => new Date(`${day}T03:00:00.000Z`))
}

const bringIn = (cells: ImportedCells) =>
  app.core.kosImport.apply(
    importText({
      kamar: '001',
      jenis_kamar: 'Standar',
      harga_bulanan: 1_500_000,
      nama_penghuni: 'Budi',
      hp: '081311112222',
      tanggal_masuk: '15/08/2025',
      ...cells,
    }),
  )

/**
 * Asks for the round anew on each call, so it shows the clock and the readings of that moment.
 */
const line = () => app.core.meters.round().lines[0]!

/**
 * `more` carries what somebody says about a value that doesn't simply follow the last: `rollover`,
 * or `mistypedMilli` with the value to be taken back.
 */
const read = (day: Day, kwh: number, more = {}) => {
  atDay(day)
  const { unitId, meter } = line()
  return app.core.meters.save({ unitId, meter, valueMilli: kwh * 1000, ...more })
}

function issue(day: Day) {
  atDay(day)
  // Rethrowing makes a bill that can't be refreshed fail the test. The refresh comes before the
  // update, which can only issue bills that exist.
  refreshAllKosInvoices(app.app.store(), (error) => {
    throw error
  })
  app.db.execute("UPDATE bill_invoices SET status = 'ISSUED' WHERE status IN ('DRAFT', 'READY')")
}

/** What the bills have for electricity by now. */
const used = () =>
  app.db
    .select<{ id: string }>('SELECT id FROM bill_schedules')
    .flatMap(({ id }) => billsOf(app, id))
    .flatMap(({ lines }) => lines.filter(({ kind }) => kind === 'ELECTRICITY'))
    .map(({ label }) => label)

test.each<[came: string, first: Day]>([
  ['15/08/2025', '2026-01-20'],
  ['15/08/2025', '2026-01-21'],
  ['10/01/2026', '2026-01-20'],
  ['20/01/2026', '2026-01-20'],
])('who came on %s and is first read on %s pays for all since the old books', (came, first) => {
  bringIn({ tanggal_masuk: came, meteran_listrik: '1240' })
  atDay(first)
  // The imported 1.240 is the value to follow, but doesn't count as read in this round.
  expect(line()).toMatchObject({ lastMilli: 1_240_000, isDone: false })
  read(first, 1_300)
  for (const [day, kwh] of [
    ['2026-02-01', 1_400],
    ['2026-03-01', 1_480],
    ['2026-04-01', 1_540],
    ['2026-05-01', 1_600],
  ] as const) {
    read(day, kwh)
    // The 21st of the month, so each bill is out before the next value is read.
    issue(addDays(day, 20))
  }
  // The 1.300 between is on no bill: its 60 kWh and the 100 after it make up the first 160.
  expect(used()).toEqual([
    'Listrik 1.240 → 1.400, 160 kWh',
    'Listrik 1.400 → 1.480, 80 kWh',
    'Listrik 1.480 → 1.540, 60 kWh',
    'Listrik 1.540 → 1.600, 60 kWh',
  ])
})

const mistypedMilli = 1_940_000

test.each<[string, ImportedCells]>([
  ['was typed', {}],
  ['was imported', { meteran_listrik: '1940' }],
  ['was typed for somebody new', { tanggal_masuk: '05/01/2026' }],
])('a first value that %s too high is taken back', async (_, cells) => {
  atDay('2026-01-05')
  bringIn(cells)
  // The import has already brought 1.940 in the other case.
  if (!cells.meteran_listrik) await read('2026-01-05', 1_940)
  atDay('2026-02-01')
  // null inside `mistyped` means that no value comes before 1.940, so its replacement has no lower
  // limit.
  expect(line()).toMatchObject({ lastMilli: mistypedMilli, mistyped: { lastMilli: null } })
  await expect(read('2026-02-01', 1_340)).rejects.toThrow('Angka lebih kecil')
  // At first somebody takes the wrong answer, and sees what the bill would be.
  await read('2026-02-01', 1_340, { rollover: true })
  // Still names the first value, not the 1.340 saved after it. The bill then begins at 1.340 and
  // has 50 kWh, with nothing left of the rollover.
  await read('2026-02-03', 1_340, { mistypedMilli })
  await read('2026-02-14', 1_390)
  issue('2026-02-15')
  await read('2026-03-01', 1_440)
  // The value before is on an issued bill by now, so it can't be called mistyped any more.
  expect(line().mistyped).toBeNull()
  issue('2026-03-15')
  expect(used().slice(0, 2)).toEqual([
    'Listrik 1.340 → 1.390, 50 kWh',
    'Listrik 1.390 → 1.440, 50 kWh',
  ])
})

test('an imported value is never replaced without a word', async () => {
  bringIn({ meteran_listrik: '1940' })
  await expect(read('2026-01-21', 1_340)).rejects.toThrow('Angka lebih kecil')
  // The correction is saved under a device code that was set only after the import, and has to
  // reach the imported value all the same.
  updateSyncSettings(app.db, { enabled: true, deviceCode: 'B2' })
  await read('2026-01-21', 1_340, { mistypedMilli })
  expect(line()).toMatchObject({ isDone: true, currentText: '1.340 kWh' })
})

test.each([
  ['the next day', '2026-01-06', 1_843],
  ['at the next round', '2026-01-31', 1_920],
] as const)('a first value that was typed too low is taken back %s', async (_, day, kwh) => {
  atDay('2026-01-05')
  bringIn({ tanggal_masuk: '05/01/2026' })
  await read('2026-01-05', 1_440)
  atDay(day)
  // Above the usual value somebody has to say which of the two is wrong. On 31 January it is
  // 1.700, so 1.920 raises the question.
  expect(line().mistyped!.usualMilli).toBeLessThan(kwh * 1000)
  await read(day, kwh, { mistypedMilli: 1_440_000 })
  await read('2026-02-28', kwh + 80)
  issue('2026-03-10')
  // From the first bill on, nobody is asked any more.
  expect(line().mistyped?.usualMilli ?? Number.POSITIVE_INFINITY).toBe(Number.POSITIVE_INFINITY)
  const texts = [kwh, kwh + 80].map((value) => value.toLocaleString('id-ID'))
  expect(used()[0]).toBe(`Listrik ${texts.join(' → ')}, 80 kWh`)
})

test('who begins with a usual use is asked nothing', async () => {
  atDay('2026-01-05')
  bringIn({ tanggal_masuk: '05/01/2026' })
  await read('2026-01-05', 1_440)
  atDay('2026-01-31')
  // 26 days at 10 kWh each: up to 1.700 the next value passes without a question.
  expect(line().mistyped!.usualMilli).toBe(1_440_000 + 26 * 10_000)
})

test.each([1_940, 840])('a room comes to the meter with %i, typed for 1.240', async (wrong) => {
  changeSetting(app.db, 'kos', { electricity: { mode: 'TOKEN' } })
  bringIn({ tanggal_masuk: '05/01/2026' })
  const { id: leaseId } = app.db.selectOne<{ id: string }>('SELECT id FROM kos_leases')!
  atDay('2026-02-10')
  const rule = { mode: 'SUBMETER', price_per_kwh_idr: 1500 }
  const reading = { valueMilli: wrong * 1000 }
  const change = { leaseId, utility: 'electricity' as const, on: '2026-02-10', rule, reading }
  const photo = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 1, 2, 3])
  await app.core.meters.changeWay({ ...change, tokenLeftMilli: null, reason: null }, photo)
  atDay('2026-02-28')
  expect(line()).toMatchObject({ lastMilli: wrong * 1000, mistyped: { lastMilli: null } })
  // After 840 the right 1.290 is more than usual; after 1.940 it is smaller than the last value.
  // Both ways it needs `mistypedMilli`.
  expect(line().mistyped!.usualMilli < 1_290_000).toBe(wrong < 1_290)
  await read('2026-02-28', 1_290, { mistypedMilli: wrong * 1000 })
  issue('2026-03-20')
  await read('2026-03-31', 1_350)
  issue('2026-04-20')
  // The corrected value is where billing starts, so neither the wrong one nor 1.240 gets on the
  // bill.
  expect(used()[0]).toBe('Listrik 1.290 → 1.350, 60 kWh')
})

/** From "Token" to kWh with 1.240, or what was typed for it. */
async function comeToMeter(kwh: number, on: Day = '2026-02-10') {
  const { id: leaseId } = app.db.selectOne<{ id: string }>('SELECT id FROM kos_leases')!
  atDay(on)
  const rule = { mode: 'SUBMETER', price_per_kwh_idr: 1500 }
  const change = { leaseId, utility: 'electricity' as const, on, rule, tokenLeftMilli: null }
  const photo = Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 1, 2, 3])
  const reading = { valueMilli: kwh * 1000 }
  await app.core.meters.changeWay({ ...change, reading, reason: null }, photo)
}

// Both are 1.290 with a digit lost or a zero too many, typed while correcting 1.240.
test.each([129, 12_900])('%i is taken back after it put right the first value', async (typo) => {
  changeSetting(app.db, 'kos', { electricity: { mode: 'TOKEN' } })
  bringIn({ tanggal_masuk: '05/01/2026' })
  await comeToMeter(1_240)
  await read('2026-02-28', typo, { mistypedMilli: 1_240_000 })
  // The page offers "salah ketik" only from here on.
  expect(line().mistyped).toMatchObject({ lastMilli: null })
  // Names the typo, which has taken the place of 1.240 as the first value.
  await read('2026-02-28', 1_290, { mistypedMilli: typo * 1000 })
  issue('2026-03-20')
  expect(used()[0]).toBe('Listrik 1.290 → 1.290, 0 kWh')
})

test('a first value that is right stays, though the next one was typed as the same again', async () => {
  changeSetting(app.db, 'kos', { electricity: { mode: 'TOKEN' } })
  bringIn({ tanggal_masuk: '05/01/2026' })
  await comeToMeter(1_240)
  await read('2026-02-28', 1_240)
  // 1.240.000 fits both readings. Only the later one may be replaced, or the 60 kWh since the
  // first would be lost.
  await read('2026-03-05', 1_300, { mistypedMilli: 1_240_000 })
  issue('2026-03-20')
  expect(used()[0]).toBe('Listrik 1.240 → 1.300, 60 kWh')
})

test('a room that comes back to a new meter may begin below what the old one ended with', async () => {
  bringIn({ tanggal_masuk: '05/01/2026', meteran_listrik: '1000' })
  const { id: leaseId } = app.db.selectOne<{ id: string }>('SELECT id FROM kos_leases')!
  const toToken = { leaseId, utility: 'electricity' as const, on: '2026-01-25', reason: null }
  const reading = { valueMilli: 1_120_000 }
  atDay('2026-01-25')
  await app.core.meters.changeWay(
    { ...toToken, rule: { mode: 'TOKEN' }, reading, tokenLeftMilli: null },
    Uint8Array.from([0xff, 0xd8, 0xff, 0xda, 1, 2, 3]),
  )
  await comeToMeter(500) // for 50
  atDay('2026-02-28')
  // null, not the 1.120 with which the room went over to tokens: otherwise 50 could never replace
  // the 500.
  expect(line()).toMatchObject({ lastMilli: 500_000, mistyped: { lastMilli: null } })
})

test.each([
  ['2026-01-21', 1_303],
  ['2026-01-31', 1_340],
] as const)('the first round of an imported house asks nothing (%s)', (day, kwh) => {
  // 1.240 stands on the last bill, of 1 January; 3,3 kWh a day.
  bringIn({ meteran_listrik: '1240' })
  atDay(day)
  // The days count from the last bill, not from the import on 20 January: 63 kWh by the 21st is
  // far too much for one day, but usual for twenty.
  expect(line().mistyped!.usualMilli).toBeGreaterThanOrEqual(kwh * 1000)
})
