/*
 * Plans 40 random stays twice and compares the bills: one schedule of each pair is refreshed on
 * each of 130 days while terms change and tenants leave, the other only on the last day. Both get
 * the same changes on the same days, and ref_id tells refreshAll which half to plan. A last
 * refresh of the daily half must then write nothing.
 */
import { expect, test } from 'vitest'
import { addSchedule, billsOf, garages, monthlyTerms } from '../../../test/billing'
import { randomFrom } from '../../../test/money/random'
import { testStore } from '../../../test/store'
import type { Row } from '../../db/schema/tables'
import { addDays } from '../../values/days'
import { addScheduleTerms } from '../terms/schedules'
import type { TermsDocument } from '../terms/terms'
import { refreshInvoicesOf } from './refresh-invoices'

/**
 * 130 days from here run to 27 April 2028, across a year's end and a 29 February.
 */
const FIRST = '2027-12-20'
const DAYS = 130

test('bills planned day by day, while terms change, end as those planned once', async () => {
  const store = await testStore()
  garages.sources.clear()
  const { below, oneOf } = randomFrom(7)
  const pick = <T>(...values: T[]) => oneOf(values)

  const rent = (months: number) => ({
    monthly_idr: pick(0, 750_000, 1_234_567),
    period_months: months,
    period_price_idr: pick(0, 3_333_333),
    prorate_in: pick(true, false),
    prorate_out: pick(true, false),
  })
  // Day 31 does not exist in every month, so FIXED_DAY meets short months too.
  const due = (months: number) => ({
    rule: months > 1 ? 'FOLLOW_START' : pick('FOLLOW_START', 'FIXED_DAY'),
    day: pick(1, 10, 31),
    draft_days_before: 5,
  })
  const waste = { code: 'sampah', amount_idr: 20_000 }
  const parking = () => ({
    code: 'parkir',
    amount_idr: 75_000,
    cycle: { every_months: pick(1, 2, 3) },
  })
  // A change replaces whole top-level keys of the terms. Fees therefore have to repeat what is
  // always charged, or the check for gaps would fail. The length of the period stays that of the
  // stay.
  const changeOf = (months: number, always: object[]): TermsDocument =>
    pick<TermsDocument>(
      { rent: rent(months) },
      { due: due(months) },
      { fees: [...always, parking()] },
      { fees: always, relief: [{ code: 'sampah', mode: 'PERCENT', bps: below(10_000) }] },
      { grace_days: below(9), late: { mode: 'ONCE', amount_idr: below(9) * 10_000 } },
    )

  const stays = Array.from({ length: 40 }, (_, index) => {
    const months = pick(1, 1, 3, 6, 12)
    // Charged in every period, so that gaps would show; without it some periods have no bill.
    const always = pick([waste], [])
    const startOn = addDays(FIRST, below(DAYS) - 60)
    const terms = monthlyTerms({
      rent: rent(months),
      due: due(months),
      fees: [...always, parking()],
    })
    const endOn = pick(null, addDays(startOn, below(150)))
    // Both share the number base, because bill numbers are compared as well.
    const [daily, once] = ['daily', 'once'].map((refId) =>
      addSchedule(store, { refId, startOn, endOn, terms, numberBase: `G${index}` }),
    ) as [string, string]
    // The day of the change and the day from which it holds are drawn apart, so a change can reach
    // back into periods that the daily half has already billed.
    const changes = Array.from({ length: below(4) }, () => ({
      on: below(DAYS),
      from: addDays(startOn, below(120) - 20),
      change: changeOf(months, always),
    }))
    // Drawn from twice the length of the run: where the day lies beyond the loop, the tenant's
    // leaving is never told.
    const leave = { on: below(DAYS * 2), moveOutOn: addDays(startOn, below(150)) }
    return { daily, once, changes, leave, hasAllBills: always.length > 0 }
  })

  const refreshAll = (refId: string, day: string) => {
    const schedules = store.db.select<Row<'bill_schedules'>>(
      'SELECT * FROM bill_schedules WHERE ref_id = ?',
      [refId],
    )
    // Thrown on, since a schedule that fails would otherwise only be reported and the test could
    // pass without its bills.
    return refreshInvoicesOf(store.db, schedules, day, (error) => {
      throw error
    })
  }
  // Changes of a day go in before its refresh, so the daily half plans with them on that same day.
  for (let day = 0; day < DAYS; day++) {
    for (const { daily, once, changes, leave } of stays) {
      if (leave.on === day) {
        const source = { ref: { moveOutOn: leave.moveOutOn } }
        for (const id of [daily, once]) garages.sources.set(id, source)
      }
      for (const { on, from, change } of changes) {
        if (on !== day) continue
        for (const id of [daily, once]) {
          addScheduleTerms(store.app.store(), id, from, (terms) => ({ ...terms, ...change }), null)
        }
      }
    }
    refreshAll('daily', addDays(FIRST, day))
  }
  // The last day of the loop, so that both halves are planned as of the same day.
  const today = addDays(FIRST, DAYS - 1)
  refreshAll('once', today)

  // Blanks what must differ between two schedules, ids and times, and keeps of each line what the
  // tenant is charged.
  const read = (id: string) =>
    billsOf(store, id).map((bill) => ({
      ...bill,
      id: '',
      schedule_id: '',
      created_at: '',
      updated_at: '',
      lines: bill.lines.map(({ label, amount_idr, detail_json }) => [
        label,
        amount_idr,
        detail_json,
      ]),
    }))
  let billsRead = 0
  for (const { daily, once, hasAllBills } of stays) {
    const bills = read(daily)
    expect(bills).toEqual(read(once))
    // The slice shifts the index by one: bills[index] is the bill before. Where each period has a
    // charge, the next bill starts the day after it; elsewhere gaps are fine but overlaps are not.
    bills.slice(1).forEach((bill, index) => {
      const next = addDays(bills[index]!.period_to, 1)
      if (hasAllBills) expect(bill.period_from).toBe(next)
      else expect(bill.period_from >= next).toBe(true)
    })
    billsRead += bills.length
  }
  // Keeps the comparison from passing on empty lists.
  expect(billsRead).toBeGreaterThan(90)

  const before = store.db.select('SELECT * FROM sync_outbox')
  const changes = () => store.db.selectOne('SELECT total_changes() AS n, ? AS x', [1])
  const written = changes()
  // The refresh still returns the bills it planned, though neither the count of changed rows nor
  // the outbox may move.
  expect(refreshAll('daily', today).length).toBeGreaterThan(90)
  expect(changes()).toEqual(written)
  expect(store.db.select('SELECT * FROM sync_outbox')).toEqual(before)
})
