/*
 * Runs recordExpense on a store that is built anew before each test and reads the tables back to
 * see what was written. The tests cover where the money is booked, how much a cashier may spend
 * and what is refused. `spend` fills in 80,000 for Gas unless a test says otherwise.
 */
import { beforeEach, expect, test } from 'vitest'
import { addShift } from '../../../test/sales'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { currentOpenShift } from '../../pos/cash/open-shifts'
import { cashDrawerAccountOf } from '../../pos/cash/payment-accounts'
import { shiftSummary } from '../../pos/cash/shift-summary'
import { resolveCurrentLocationId } from '../../store/locations'
import { type NewExpense, recordExpense } from './expenses'

let app: TestApp & { ownerId: string }

beforeEach(async () => {
  app = await testStore()
})

const spend = (expense: Partial<NewExpense> = {}) =>
  recordExpense(app.app.store(), { amount: 80_000, category: 'Gas', ...expense })

const rows = (table: string) => app.db.select(`SELECT * FROM ${table} ORDER BY id`)

test('an expense comes out of the drawer of the shift that holds enough', () => {
  const shiftId = addShift(app, { opening_cash: 100_000 })
  // The spaces are there to be trimmed, and a note of nothing but spaces has to be stored as null.
  const { id, number } = spend({ category: ' Gas ', payee: ' Toko Jaya ', note: ' ' })
  expect(number).toMatch(/^EXP-/)
  const account_id = cashDrawerAccountOf(app.db, resolveCurrentLocationId(app.db))
  expect(rows('expenses')).toMatchObject([
    { id, category: 'Gas', payee: 'Toko Jaya', note: null, shift_id: shiftId, account_id },
  ])
  expect(rows('account_transactions')).toMatchObject([
    { account_id, direction: 'OUT', amount: 80_000, note: `${number} · Gas · Toko Jaya` },
  ])
  expect(rows('cash_movements')).toMatchObject([{ type: 'OUT', reason: `${number} · Gas` }])
  expect(shiftSummary(app.db, currentOpenShift(app.app.store())!).expectedCash).toBe(20_000)
  expect(activityLog(app, { entityId: id })).toMatchObject([{ after: { number, amount: 80_000 } }])

  // Who looks after the books pays the rest from elsewhere.
  expect(spend().shiftId).toBeNull()
  // The first expense left 100,000 - 80,000 = 20,000 in the drawer, too little for another 80,000.
  // The second one is therefore recorded without a shift and adds no cash movement.
  expect(rows('cash_movements')).toHaveLength(1)
})

test('a cashier spends no more than the drawer of an open shift holds', () => {
  signInAs(app, addStaff(app, 'CASHIER'))
  const nothingWritten = () => expect(rows('expenses')).toEqual([])
  expect(() => spend()).toThrow('Buka shift terlebih dahulu')
  // A shift with this note doesn't count as open, however much it holds: the refusal is the same
  // as without any shift.
  addShift(app, { note: 'Laci harian otomatis', opening_cash: 500_000 })
  expect(() => spend()).toThrow('Buka shift terlebih dahulu')
  // One less than the default 80,000.
  addShift(app, { opening_cash: 79_999 })
  expect(() => spend()).toThrow('Nominal melebihi uang tunai di laci')
  nothingWritten()
  // The whole content of the drawer may be spent, down to 0.
  expect(spend({ amount: 79_999 }).shiftId).not.toBeNull()
})

test('refuses what is no expense, and who may not spend', () => {
  expect(() => spend({ category: ' ' })).toThrow('Kategori wajib diisi')
  expect(() => spend({ amount: 0 })).toThrow('Nominal harus lebih dari 0')
  const drawer = cashDrawerAccountOf(app.db, resolveCurrentLocationId(app.db))
  // The owner needs no open shift, so the call gets as far as the check of the account.
  app.db.execute("UPDATE cash_accounts SET active = 0, name = 'Laci' WHERE id = ?", [drawer])
  expect(() => spend()).toThrow('Akun "Laci" nonaktif')
  signInAs(app, addStaff(app, 'PETUGAS'))
  expect(() => spend()).toThrow('Anda tidak memiliki akses untuk tindakan ini')
  expect(rows('account_transactions')).toEqual([])
})
