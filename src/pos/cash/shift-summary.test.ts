/*
 * Checks the drawer balance where collected debts and daily drawers make it hard: the edges of the
 * time a shift was open, two open shifts of one person, and drawers that follow each other. The
 * helpers write rows straight into a test database, and the summary is then computed from the
 * stored shift.
 */
import { expect, test } from 'vitest'
import { type TestApp, testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { cashDrawerAccountOf } from './payment-accounts'
import { shiftSummary } from './shift-summary'

let count = 0

/**
 * The defaults give an open shift from 01:00 UTC for the owner at the current location; `shift` is
 * spread last and may replace any of them.
 */
function addShift(store: TestApp & { ownerId: string }, shift: Partial<NewRow<'shifts'>>) {
  const row = newRow()
  insertRow(store.db, 'shifts', {
    ...row,
    user_id: store.ownerId,
    location_id: resolveCurrentLocationId(store.db),
    number: `SFT-${++count}`,
    opened_at: '2026-03-01T01:00:00.000Z',
    ...shift,
  })
  return row.id
}

const summaryOf = ({ db }: TestApp, id: string) =>
  shiftSummary(db, db.selectOne('SELECT * FROM shifts WHERE id = ?', [id])!)

/**
 * Books into the cash drawer account of the location, since collections on other types of account
 * don't count for a shift.
 */
const collect = (store: TestApp & { ownerId: string }, at: string, amount: number) =>
  insertRow(store.db, 'receivable_payments', {
    id: newRow().id,
    receivable_id: 'r',
    account_id: cashDrawerAccountOf(store.db, resolveCurrentLocationId(store.db)),
    user_id: store.ownerId,
    at,
    amount,
  })

// Both ends of the shift are inclusive to the millisecond. The odd amounts 1 and 300 would show in
// the total if they slipped in; what remains is 50.000 + 20.000 = 70.000.
test('debts collected count up to the very moment of the close', async () => {
  const store = await testStore()
  const id = addShift(store, { opening_cash: 50_000, closed_at: '2026-03-01T09:00:00.000Z' })
  collect(store, '2026-03-01T00:59:59.999Z', 1)
  collect(store, '2026-03-01T09:00:00.000Z', 20_000)
  collect(store, '2026-03-01T09:00:00.001Z', 300)
  expect(summaryOf(store, id)).toMatchObject({ receivableCash: 20_000, expectedCash: 70_000 })
})

// At 03:00 both shifts are open. The sum must land in one of them, or the same 20.000 would be
// expected in two drawers.
test('a debt collected while two shifts of one person are open lies in the older one', async () => {
  const store = await testStore()
  const older = addShift(store, { opened_at: '2026-03-01T01:00:00.000Z' })
  const newer = addShift(store, { opened_at: '2026-03-01T02:00:00.000Z' })
  collect(store, '2026-03-01T03:00:00.000Z', 20_000)
  expect(summaryOf(store, older)).toMatchObject({ expectedCash: 20_000 })
  expect(summaryOf(store, newer)).toMatchObject({ expectedCash: 0 })
})

test('each daily drawer of a place starts with what the one before held', async () => {
  const store = await testStore()
  const drawer = (number: string, opened_at: string, opening_cash: number) =>
    addShift(store, { number, opened_at, opening_cash, note: 'Laci harian otomatis 1' })
  // The later drawer is inserted first, so the chain can't lean on insertion order. Its own
  // opening cash of 7 must give way to the balance carried over.
  const second = drawer('LCI-20260302-2', '2026-03-02T05:00:00.000Z', 7)
  const first = drawer('LCI-20260302', '2026-03-02T01:00:00.000Z', 100_000)
  insertRow(store.db, 'cash_movements', {
    id: newRow().id,
    shift_id: first,
    at: '2026-03-02T02:00:00.000Z',
    type: 'OUT',
    amount: 30_000,
    created_at: '2026-03-02T02:00:00.000Z',
  })
  collect(store, '2026-03-02T00:00:00.000Z', 1) // before the first was opened
  collect(store, '2026-03-02T06:00:00.000Z', 5_000)
  // The first ends at 100.000 - 30.000 = 70.000, without the 1 collected before it opened. The
  // second starts from that 70.000 and adds 5.000.
  expect(summaryOf(store, first)).toMatchObject({ openingCash: 100_000, expectedCash: 70_000 })
  expect(summaryOf(store, second)).toMatchObject({ openingCash: 70_000, expectedCash: 75_000 })
})
