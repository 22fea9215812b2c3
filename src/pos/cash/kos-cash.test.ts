/*
 * Checks when `kosEnsureCashShift` opens a shift, keeps it or closes it by itself, and when it
 * leaves all of that to people. The tests move the application clock and the signed-in person,
 * call `takeMoney` as an operation that handles cash would, and then look at the rows in `shifts`.
 * The owner is signed in unless a test says otherwise, which matters because only the owner's
 * automatic shifts end with the day.
 */
import { beforeEach, expect, test } from 'vitest'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { resolveCurrentLocationId } from '../../store/locations'
import { changeSetting } from '../../store/settings'
import { updateSyncSettings } from '../../store/sync-settings'
import { kosEnsureCashShift } from './kos-cash'
import { addCashMovement, currentOpenShift, requireOpenShift, type Shift } from './open-shifts'

let store: TestApp & { ownerId: string }

beforeEach(async () => {
  store = await testStore()
})

const takeMoney = () => kosEnsureCashShift(store.app.store())
const shifts = () => store.db.select<Shift>('SELECT * FROM shifts ORDER BY opened_at, id')

/**
 * Writes the row directly, past the rules under test, so that several open shifts of one person
 * can exist. Unless overridden it is an automatic shift of the owner.
 */
function addShift(shift: Partial<NewRow<'shifts'>>) {
  const row = newRow()
  insertRow(store.db, 'shifts', {
    ...row,
    number: `SFT-${row.id}`,
    user_id: store.ownerId,
    location_id: resolveCurrentLocationId(store.db),
    opened_at: row.created_at,
    note: 'Dibuka otomatis',
    ...shift,
  })
  return row.id
}

test('a guard who may not open shifts gets one, and keeps it until the cash is handed over', () => {
  signInAs(store, addStaff(store, 'PETUGAS'))
  setAppClock(() => new Date('2026-03-01T03:00:00Z'))
  // The second call, in the same transaction, must find the shift that the first one opened and
  // not add another.
  store.db.transaction(() => {
    takeMoney()
    takeMoney()
  })
  // A week later the guard's shift is still in use: `isOver` ends shifts by date for the owner
  // alone.
  setAppClock(() => new Date('2026-03-08T03:00:00Z'))
  takeMoney()
  expect(shifts()).toMatchObject([{ status: 'OPEN', opening_cash: 0, note: 'Dibuka otomatis' }])
  expect(activityLog(store, { action: 'SHIFT_OPEN_AUTO' })).toHaveLength(1)
  expect(store.core.cash.mayTakeCash()).toBe(true)
})

// The cases lie on either side of local midnight, which is 17:00 UTC in WIB, 16:00 in WITA and
// 15:00 in WIT. The last one passes midnight in WIB but not in WIT, so it fails if the zone
// setting is ignored.
test.each([
  ['WIB', '2026-03-01T16:59:59Z', '2026-03-01T17:00:00Z', true],
  ['WIB', '2026-03-01T17:00:00Z', '2026-03-02T16:59:59Z', false],
  ['WITA', '2026-03-01T15:59:59Z', '2026-03-01T16:00:00Z', true],
  ['WIT', '2026-03-01T14:59:59Z', '2026-03-01T15:00:00Z', true],
  ['WIT', '2026-03-01T15:00:00Z', '2026-03-01T17:00:00Z', false], // midnight in WIB
])('in %s the owner’s shift of %s is over at %s: %s', (zone, opened, now, isOver) => {
  changeSetting(store.db, 'kos', { zone })
  setAppClock(() => new Date(opened))
  takeMoney()
  const first = currentOpenShift(store.app.store())!
  // Puts money into the shift, so that closing without a count has an amount to take over as
  // counted.
  addCashMovement(store.app.store(), {
    shiftId: first.id,
    type: 'IN',
    amount: 900_000,
    at: first.opened_at,
    reason: null,
  })
  setAppClock(() => new Date(now))
  takeMoney()
  expect(shifts()).toHaveLength(isOver ? 2 : 1)
  if (!isOver) return
  expect(shifts()[0]).toMatchObject({
    status: 'CLOSED',
    expected_cash: 900_000,
    counted_cash: 900_000,
    cash_diff: 0,
    note: 'Dibuka otomatis\nDitutup otomatis, uang tidak dihitung',
  })
  // The difference is 0, so closing books nothing, and `addCashMovement` by itself does not touch
  // the accounts.
  expect(store.db.select('SELECT id FROM account_transactions')).toEqual([])
})

test('money of a new day goes to no shift of yesterday, though two phones left one each', () => {
  setAppClock(() => new Date('2026-03-02T03:00:00Z'))
  addShift({ opened_at: '2026-03-01T02:00:00.000Z' })
  addShift({ opened_at: '2026-03-01T03:00:00.000Z' })
  takeMoney()
  // The loop closes both shifts of yesterday before it opens a new one; stopping after the first
  // would let the money go into the second.
  expect(shifts().map(({ status }) => status)).toEqual(['CLOSED', 'CLOSED', 'OPEN'])
  // Opened at 01:00, before the 03:00 of the shift just made, so as the oldest open one of today
  // it takes the money and no fifth shift appears.
  const other = addShift({ opened_at: '2026-03-02T01:00:00.000Z' })
  takeMoney()
  expect(currentOpenShift(store.app.store())?.id).toBe(other)
  expect(shifts()).toHaveLength(4)
})

test('a shift that the owner opened by hand goes on the next day', () => {
  // Without the automatic note `isDayOfOwner` is false, so no change of date ends this shift.
  const id = addShift({ opened_at: '2026-03-01T02:00:00.000Z', note: null })
  takeMoney()
  expect(shifts()).toMatchObject([{ id, status: 'OPEN' }])
})

test('who counts all that lies there brings no money of earlier days into the books again', () => {
  const { cash } = store.core
  takeMoney()
  const { id } = currentOpenShift(store.app.store())!
  cash.recordShiftCash({ type: 'IN', amount: 50_000, reason: 'Sewa' })
  cash.recordShiftCash({ type: 'OUT', amount: 200_000, reason: 'Gas' })
  cash.closeShift({ shiftId: id, countedCash: 850_000, note: '' })
  // The movements alone come to 50.000 - 200.000 = -150.000. Counting 850.000 therefore means that
  // 1.000.000 lay there at the start, and that becomes the opening instead of a surplus.
  expect(shifts()).toMatchObject([
    { opening_cash: 1_000_000, expected_cash: 850_000, counted_cash: 850_000, cash_diff: 0 },
  ])
  // As many entries as movements recorded; a booked difference would be a third.
  expect(store.db.select('SELECT amount FROM account_transactions')).toHaveLength(2)
})

test.each([
  ['shifts are opened by hand', () => changeSetting(store.db, 'kos', { autoCash: false })],
  [
    'the owner only watches on this phone',
    () => updateSyncSettings(store.db, { enabled: true, role: 'OWNER' }),
  ],
])('no shift opens by itself where %s', (_, setUp) => {
  setUp()
  takeMoney()
  // `takeMoney` has returned without opening anything, so the operation that follows it is the one
  // that asks for a shift.
  expect(() => requireOpenShift(store.app.store())).toThrow('Buka shift terlebih dahulu')
  expect(store.core.cash.mayTakeCash()).toBe(false)
})

test('a damaged choice counts as none', () => {
  // Text is no boolean, so `autoCashOn` falls back to the catalog default, under which a shift
  // does open.
  changeSetting(store.db, 'kos', { autoCash: 'tidak' })
  takeMoney()
  expect(shifts()).toHaveLength(1)
})
