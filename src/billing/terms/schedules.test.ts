/*
 * Runs dated changes of terms against a test store and reads the result back through
 * loadScheduleTerms and termsInEffect. A change is a function over the stored document with its
 * snake_case keys, while the rent is read from the parsed terms. Each test gets its store from
 * beforeEach and makes its own schedule before changing it.
 */
import { beforeEach, expect, test } from 'vitest'
import { addSchedule, monthlyTerms } from '../../../test/billing'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { loadScheduleTerms, termsInEffect } from './schedule-terms'
import { addScheduleTerms } from './schedules'
import type { TermsDocument } from './terms'

let store: TestApp
beforeEach(async () => {
  store = await testStore()
})

const rentOf = (terms: TermsDocument) => terms.rent as { monthly_idr: number }
const raiseBy = (amount: number) => (terms: TermsDocument) => ({
  ...terms,
  rent: { ...rentOf(terms), monthly_idr: rentOf(terms).monthly_idr + amount },
})
const addTerms = (id: string, day: string, change: (terms: TermsDocument) => TermsDocument) =>
  addScheduleTerms(store.app.store(), id, day, change, 'Harga naik')
const rentOn = (id: string, day: string) =>
  termsInEffect(loadScheduleTerms(store.db, id), day)?.rent.monthlyIdr

test('a change of terms reaches those agreed for later days and keeps what it does not know', () => {
  const id = addSchedule(store, { terms: monthlyTerms({ loyalty: { points: 3 } }) })
  addTerms(id, '2026-05-01', raiseBy(500_000))
  // On 1 March 1,000,000 holds, so that day gets 1,100,000. 1 May already has 1,500,000, and the
  // same function turns it into 1,600,000 in a further row.
  const terms = addTerms(id, '2026-03-01', raiseBy(100_000))
  expect(terms).toMatchObject({ rent: { monthly_idr: 1_100_000 }, loyalty: { points: 3 } })
  expect(
    ['2025-12-31', '2026-02-28', '2026-03-01', '2026-05-01'].map((day) => rentOn(id, day)),
  ).toEqual([undefined, 1_000_000, 1_100_000, 1_600_000])
  expect(activityLog(store, { action: 'BILL_TERMS' })[1]).toMatchObject({
    entity_id: id,
    after: { effectiveOn: '2026-03-01', later: ['2026-05-01'] },
    note: 'Harga naik',
  })
  // Before the first terms hold, they are what changes.
  expect(addTerms(id, '2025-12-01', raiseBy(1)).rent).toMatchObject({ monthly_idr: 1_000_001 })
})

test('the last change wins on every phone, however their clocks stand', () => {
  setAppClock(() => new Date('2026-02-01T00:00:00Z'))
  const id = addSchedule(store)
  addTerms(id, '2026-04-01', raiseBy(500_000))
  // The clock goes back a month, yet the new rows must get times after the newest one. With
  // January times they would sort first, and 1 March would read 1,000,000 and 1 April 1,500,000.
  setAppClock(() => new Date('2026-01-01T00:00:00Z'))
  addTerms(id, '2026-03-01', raiseBy(100_000))
  expect(rentOn(id, '2026-03-01')).toBe(1_100_000)
  expect(rentOn(id, '2026-04-01')).toBe(1_600_000)
  // One row from the start, one for April, then March and April again: four rows, four times.
  const times = store.db.select<{ at: string }>('SELECT DISTINCT at FROM bill_schedule_terms')
  expect(times).toHaveLength(4)
})

test('a change that later terms do not bear is refused as a whole', () => {
  const id = addSchedule(store)
  const byMonths = (months: number) => (terms: TermsDocument) => ({
    ...terms,
    rent: { ...rentOf(terms), period_months: months, period_price_idr: 3_000_000 },
  })
  addTerms(id, '2026-06-01', byMonths(3))
  const toFixedDay = (terms: TermsDocument) => ({ ...terms, due: { rule: 'FIXED_DAY', day: 1 } })
  // The three months agreed for June do not go with a fixed day. All days are checked before the
  // first insert, so March is not written either.
  expect(() => addTerms(id, '2026-03-01', toFixedDay)).toThrow('ikut tanggal masuk')
  expect(loadScheduleTerms(store.db, id)).toHaveLength(2)
})

test('only who manages rooms may make or change a schedule, of a business that is billed here', () => {
  const id = addSchedule(store)
  expect(() => addSchedule(store, { app: 'LES' })).toThrow('Aplikasi tagihan LES belum terpasang')
  // The schedule is looked up before the permission is checked, because the check needs its app.
  expect(() => addTerms('none', '2026-03-01', raiseBy(1))).toThrow('Jadwal tagihan tidak ditemukan')
  signInAs(store, addStaff(store, 'GUDANG'))
  expect(() => addSchedule(store)).toThrow('Anda tidak memiliki akses')
  expect(() => addTerms(id, '2026-03-01', raiseBy(1))).toThrow('Anda tidak memiliki akses')
})
