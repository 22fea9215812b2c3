import { afterEach, beforeEach, expect, test } from 'vitest'
import { billsOf } from '../../../test/billing'
import { type ImportedCells, importText } from '../../../test/import-sheet'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { changeSetting } from '../../store/settings'
import { addDays, type Day } from '../../values/days'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'

let app: TestApp

beforeEach(async () => {
  atDay('2026-01-20')
  app = await testStore()
  changeSetting(app.db, 'kos', { electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500 } })
})
afterEach(() => setAppClock(undefined))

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

const line = () => app.core.meters.round().lines[0]!

const read = (day: Day, kwh: number, more = {}) => {
  atDay(day)
  const { unitId, meter } = line()
  return app.core.meters.save({ unitId, meter, valueMilli: kwh * 1000, ...more })
}

function issue(day: Day) {
  atDay(day)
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
  expect(line()).toMatchObject({ lastMilli: 1_240_000, isDone: false })
  read(first, 1_300)
  for (const [day, kwh] of [
    ['2026-02-01', 1_400],
    ['2026-03-01', 1_480],
    ['2026-04-01', 1_540],
    ['2026-05-01', 1_600],
  ] as const) {
    read(day, kwh)
    issue(addDays(day, 20))
  }
  expect(used()).toEqual([
    'Listrik 1.240 → 1.400, 160 kWh',
    'Listrik 1.400 → 1.480, 80 kWh',
    'Listrik 1.480 → 1.540, 60 kWh',
    'Listrik 1.540 → 1.600, 60 kWh',
  ])
})
