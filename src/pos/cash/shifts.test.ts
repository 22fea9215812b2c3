/*
 * Runs shifts through the app's core and compares the balance, the account bookings and the
 * activity log. The first tests follow one shift from opening to close and the refusals on the
 * way; the later ones cover rows that arrive from other phones, the owner's monitoring device and
 * the owner's day. A fresh store is made before each test, and the helpers read that shared
 * variable when they are called.
 */
import { beforeEach, expect, test } from 'vitest'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow, Row } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { updateSyncSettings } from '../../store/sync-settings'
import { kosEnsureCashShift } from './kos-cash'
import { currentOpenShift } from './open-shifts'

let store: TestApp & { ownerId: string }

beforeEach(async () => {
  store = await testStore()
})

/**
 * Undefined when no shift is open, which differs from a drawer that holds 0.
 */
const expectedCash = () => store.core.cash.shift().shift?.expectedCash
/**
 * Sorted by rowid, so the expected lists below also check the order of booking.
 */
const booked = () =>
  store.db
    .select<Row<'account_transactions'>>('SELECT * FROM account_transactions ORDER BY rowid')
    .map(({ direction, amount, category, note }) => [direction, amount, category, note])

/** A row as another phone sends it. */
function receiveShift(shift: Partial<NewRow<'shifts'>> = {}) {
  // Written straight into the table, past the checks of `openShift`; this is how one person gets
  // two open shifts in these tests.
  const row = newRow()
  insertRow(store.db, 'shifts', {
    ...row,
    number: `SFT-H9-${row.id}`,
    user_id: store.ownerId,
    location_id: resolveCurrentLocationId(store.db),
    opened_at: row.created_at,
    ...shift,
  })
  return row.id
}

// The drawer goes 200.000 + 50.000 = 250.000. Taking out 250.001 is refused and exactly 250.000 is
// allowed, which leaves 0. After another 30.000 a count of 25.000 is 5.000 short.
test('a shift is opened, filled, emptied and closed by counting', () => {
  const { cash } = store.core
  const { id, number } = cash.openShift(200_000)
  expect(() => cash.openShift(0)).toThrow('masih memiliki shift yang terbuka')
  cash.recordShiftCash({ type: 'IN', amount: 50_000, reason: ' uang kecil ' })
  expect(() =>
    cash.recordShiftCash({ type: 'OUT', amount: 250_001, reason: 'terlalu banyak' }),
  ).toThrow('melebihi saldo kas di laci')
  cash.recordShiftCash({ type: 'OUT', amount: 250_000, reason: 'disetor' })
  expect(expectedCash()).toBe(0)
  cash.recordShiftCash({ type: 'IN', amount: 30_000, reason: 'kembalian' })

  const closed = cash.closeShift({ shiftId: id, countedCash: 25_000, note: ' kurang ' })
  expect(closed).toMatchObject({
    status: 'CLOSED',
    expected_cash: 30_000,
    counted_cash: 25_000,
    cash_diff: -5000,
    note: 'kurang',
  })
  // The returned shift must equal the stored row in every column, not just in those changed by the
  // close.
  expect(closed).toEqual(store.db.selectOne('SELECT * FROM shifts'))
  // The opening cash of 200.000 gets no booking of its own, while the shortage is booked as an
  // outgoing amount so that the account follows the count.
  expect(booked()).toEqual([
    ['IN', 50_000, 'CASH_IN', 'uang kecil'],
    ['OUT', 250_000, 'CASH_OUT', 'disetor'],
    ['IN', 30_000, 'CASH_IN', 'kembalian'],
    ['OUT', 5000, 'OTHER_OUT', `Selisih kas ${number} (kurang)`],
  ])
  expect(
    activityLog(store)
      .slice(-5)
      .map(({ action, note }) => [action, note]),
  ).toEqual([
    ['OPEN', null],
    ['CASH_IN', 'Rp50.000 · uang kecil'],
    ['CASH_OUT', 'Rp250.000 · disetor'],
    ['CASH_IN', 'Rp30.000 · kembalian'],
    ['CLOSE', 'Rp25.000, kas keluar Rp250.000, kurang Rp5.000'],
  ])
  expect(cash.shift().shift).toBeUndefined()
})

// The actions are wrapped in functions because the table is built while the module loads, before
// there is a store and before `movement` and `close` below are initialised. With the id "-", a
// count of -1 is refused for its sign before the shift is looked up; 0 gets as far as the look-up.
test.each([
  ['Modal awal tidak boleh negatif', () => store.core.cash.openShift(-1)],
  ['Nominal harus lebih dari 0', () => movement(0, 'lampu')],
  ['Alasan wajib diisi', () => movement(1, '  ')],
  ['Buka shift terlebih dahulu', () => movement(1, 'lampu')],
  ['Uang dihitung tidak boleh negatif', () => close('-', -1)],
  ['Tidak ada shift yang terbuka', () => close('-', 0)],
])('is refused and writes nothing: %s', (message, act) => {
  // A refused action must leave no entry in the activity log; the length before and after shows
  // it.
  const before = activityLog(store).length
  expect(act).toThrow(message)
  expect(activityLog(store)).toHaveLength(before)
})

const movement = (amount: number, reason: string) =>
  store.core.cash.recordShiftCash({ type: 'IN', amount, reason })
const close = (shiftId: string, countedCash: number) =>
  store.core.cash.closeShift({ shiftId, countedCash, note: '' })

// The close goes by shift id and not by the current open shift. Otherwise repeating it would close
// the other phone's shift, with its 70.000, by a count of 10.000.
test('a second close never reaches the shift of the same person from another phone', () => {
  const here = store.core.cash.openShift(10_000).id
  const elsewhere = receiveShift({ opened_at: '2026-01-01T00:00:00.000Z', opening_cash: 70_000 })
  // The older one is shown from now on, but what was counted here is closed here.
  expect(store.core.cash.shift().shift?.id).toBe(elsewhere)
  close(here, 10_000)
  expect(() => close(here, 10_000)).toThrow('Tidak ada shift yang terbuka')
  expect(store.core.cash.shift().shift).toMatchObject({ id: elsewhere, expectedCash: 70_000 })
})

// The opening row is stamped 600.000 ms, ten minutes, ahead of this clock. The close still needs a
// later `updated_at`, so the plain current time would not do. ISO texts in UTC compare in order of
// time.
test('a close counts on every phone, also when the clock of the one that opened was ahead', () => {
  const opened_at = new Date(Date.now() + 600_000).toISOString()
  const id = receiveShift({ opened_at, updated_at: opened_at })
  expect(close(id, 0).updated_at > opened_at).toBe(true)
})

// The note marks the row as a daily drawer. Although it is open and belongs to the owner, it must
// neither be shown as their shift nor block a new one.
test('the drawer row of another edition is nobody’s shift', () => {
  receiveShift({ note: 'Laci harian otomatis 1', opened_at: '2026-01-01T00:00:00.000Z' })
  expect(currentOpenShift(store.app.store())).toBeUndefined()
  store.core.cash.openShift(0)
  expect(expectedCash()).toBe(0)
})

test('the phone on which the owner only watches opens no shift', () => {
  updateSyncSettings(store.db, { enabled: true, role: 'OWNER' })
  expect(store.core.cash.shift().refusal).toContain('perangkat owner')
  expect(() => store.core.cash.openShift(0)).toThrow('perangkat owner')
  expect(store.core.cash.mayTakeCash()).toBe(false)
})

// The owner's second day holds 50.000, so spending 200.000 brings it to -150.000, while the
// accounts still have 1.000.000 + 50.000 - 200.000 = 850.000. The manager also takes in 50.000 but
// is held to that sum.
test('an owner spends the cash of the days before as well, staff only what they hold', () => {
  const { core, db, ownerId } = store
  const spend = () => core.cash.recordShiftCash({ type: 'OUT', amount: 200_000, reason: 'Gas' })
  setAppClock(() => new Date('2026-03-05T03:00:00Z'))
  // The shift is ensured first, as recording cash without an open one is refused.
  const take = (amount: number) => {
    kosEnsureCashShift(store.app.store())
    core.cash.recordShiftCash({ type: 'IN', amount, reason: 'Sewa' })
  }
  take(1_000_000)
  setAppClock(() => new Date('2026-03-06T03:00:00Z'))
  take(50_000)
  spend()
  expect(expectedCash()).toBe(-150_000)
  const { sum } = db.selectOne<{ sum: number }>(
    "SELECT sum(iif(direction = 'IN', amount, -amount)) AS sum FROM account_transactions",
  )!
  expect(sum).toBe(850_000)
  signInAs(store, addStaff(store, 'MANAGER'))
  take(50_000)
  expect(spend).toThrow('melebihi saldo kas di laci')
  signInAs(store, ownerId)
  setAppClock(undefined)
})
