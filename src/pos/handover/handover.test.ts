/*
 * Runs cash handovers through the assembled core against a test store: cash comes into a shift,
 * the clock or the signed-in person changes, and the home view and the stored rows are read back.
 * Every test starts signed in as the guard Budi on 5 January. `held` and `reminders` read the view
 * anew at each call, so what they return depends on who is signed in and what time it is just
 * then. Switching person or clock before the call is therefore part of each case.
 */
import { beforeEach, expect, test } from 'vitest'
import { addShift, sell } from '../../../test/sales'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { nowIso, setAppClock } from '../../db/clock'
import { updateRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { changeSetting } from '../../store/settings'
import { kosEnsureCashShift } from '../cash/kos-cash'
import { addCashMovement } from '../cash/open-shifts'

let store: TestApp & { ownerId: string }
let guardId: string

beforeEach(async () => {
  // This is 10:00 on a Monday at UTC+7. Tests that move the clock rely on this reset to start from
  // the same day again.
  setAppClock(() => new Date('2026-01-05T03:00:00Z'))
  store = await testStore()
  guardId = addStaff(store, 'PETUGAS', { name: 'Budi' })
  signInAs(store, guardId)
})

const at = (time: string) => setAppClock(() => new Date(time))
const held = () => store.core.kosHome.view().house!.cashInHand
const reminders = () => store.core.kosHome.view().house!.cashReminders
/**
 * The filter on `shift_close` leaves out other bookings, so an exact count yields an empty list.
 * Each row becomes a tuple in the order that the expectations use.
 */
const booked = () =>
  store.db
    .select<Row<'account_transactions'>>(
      "SELECT * FROM account_transactions WHERE ref_type = 'shift_close'",
    )
    .map(({ direction, amount, category, note }) => [direction, amount, category, note])

/**
 * Opened four days before the test clock and filled with 900.000 below, this row is old and large
 * enough for a reminder if it counted as staff cash.
 */
const drawerRow = { note: 'Laci harian otomatis 1', opened_at: '2026-01-01T00:00:00.000Z' }

/** Brings cash into the shift of whoever is signed in, which opens by itself. */
function takeCash(amount: number) {
  // The shift must exist before `held()` is read, because without an open shift there is no
  // `shiftId` to book the movement on.
  kosEnsureCashShift(store.app.store())
  const { shiftId } = held()!
  moveCash(shiftId, 'IN', amount)
  return shiftId
}

const moveCash = (shiftId: string, type: 'IN' | 'OUT', amount: number) =>
  addCashMovement(store.app.store(), { shiftId, type, amount, at: nowIso(), reason: null })

test('a person sees the cash of their own shift, with how many payments it came from', () => {
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(held()).toBeUndefined()
  // The 20.000 paid in and the cash sale of 300.000 make two payments. The transfer adds neither
  // cash nor a payment, and the 5.000 taken out lowers the cash but not the count: 20.000 +
  // 300.000 - 5.000 = 315.000.
  const shiftId = takeCash(20_000)
  sell(store, { prices: [300_000] })
  sell(store, { prices: [50_000], payments: [{ method: 'TRANSFER', amount: 50_000 }] })
  moveCash(shiftId, 'OUT', 5000)
  expect(held()).toEqual({
    shiftId,
    cash: 315_000,
    mayHandOver: true,
    since: '2 pembayaran hari ini',
  })
  at('2026-01-05T17:00:00Z') // midnight where the business is
  expect(held()?.since).toBe('2 pembayaran sejak Senin 5 Jan')
  signInAs(store, store.ownerId)
  expect(held()).toBeUndefined()
  takeCash(10_000)
  expect(held()).toMatchObject({ cash: 10_000, mayHandOver: false })
})

// Each row holds the counted cash, the typed note, the text expected in the activity log and the
// booking expected for the difference. Counting 250.000 of 300.000 books 50.000 OUT, 310.000 books
// 10.000 IN, and 0 is a valid count that books the whole amount OUT.
test.each([
  [300_000, '', 'Rp300.000', []],
  [
    250_000,
    ' sisanya besok ',
    'Rp250.000, kurang Rp50.000',
    [['OUT', 50_000, 'OTHER_OUT', 'kurang']],
  ],
  [310_000, '', 'Rp310.000, lebih Rp10.000', [['IN', 10_000, 'OTHER_IN', 'lebih']]],
  [0, '', 'Rp0, kurang Rp300.000', [['OUT', 300_000, 'OTHER_OUT', 'kurang']]],
])('of 300.000 held, %i are counted and handed over', (countedCash, note, told, difference) => {
  const shiftId = takeCash(300_000)
  const closed = store.core.handover.handOverCash({ shiftId, countedCash, note })
  // `takeCash` opened the only shift in the table, so the first row found is the closed one, and
  // the returned shift must equal what was stored.
  expect(closed).toEqual(store.db.selectOne('SELECT * FROM shifts'))
  expect(closed).toMatchObject({
    status: 'CLOSED',
    expected_cash: 300_000,
    counted_cash: countedCash,
    cash_diff: countedCash - 300_000,
    note: ['Dibuka otomatis', 'Setor ke pemilik', ...(note ? [note.trim()] : [])].join('\n'),
  })
  // The booking names the shift's number, which is known only once the shift exists, so the
  // expected note is put together here.
  expect(booked()).toEqual(
    difference.map(([direction, amount, category, word]) => [
      ...[direction, amount, category],
      `Selisih setoran ${closed.number} (${word})`,
    ]),
  )
  expect(activityLog(store, { action: 'KOS_CASH_HANDOVER' })).toMatchObject([
    {
      entity_id: shiftId,
      before: { status: 'OPEN' },
      after: { counted_cash: countedCash },
      note: told,
    },
  ])
  expect(held()).toBeUndefined()
})

test('what was counted never closes a shift that it does not belong to', () => {
  const { handOverCash } = store.core.handover
  const shiftId = takeCash(300_000)
  const counted = { shiftId, countedCash: 300_000, note: '' }
  // A negative count is refused before the shift is looked up, so the shift stays open and the
  // valid handover on the next line still succeeds.
  expect(() => handOverCash({ ...counted, countedCash: -1 })).toThrow('tidak boleh negatif')
  handOverCash(counted)
  // The guard now holds a second shift. Sending the first count again must fail because its
  // `shiftId` is closed, rather than fall through to this one.
  const another = addShift(store, { opening_cash: 70_000 })
  expect(() => handOverCash(counted)).toThrow('Tidak ada tunai yang dipegang')
  signInAs(store, addStaff(store, 'MANAGER'))
  // `handOverCash` searches only the shifts of the signed-in person, so a manager can't close the
  // guard's shift even with its right id.
  expect(() => handOverCash({ ...counted, shiftId: another })).toThrow('Tidak ada tunai')
  signInAs(store, guardId)
  expect(held()).toMatchObject({ shiftId: another, cash: 70_000 })
})

test('the drawer row of another edition is neither handed over nor counted', () => {
  const shiftId = addShift(store, { ...drawerRow, opening_cash: 900_000 })
  expect(held()).toBeUndefined()
  expect(() => store.core.handover.handOverCash({ shiftId, countedCash: 0, note: '' })).toThrow(
    'Tidak ada tunai yang dipegang',
  )
  // The guard's own shift opens beside the drawer row, and only its 40.000 is seen as held.
  takeCash(40_000)
  expect(held()?.cash).toBe(40_000)
  signInAs(store, store.ownerId)
  expect(reminders()).toEqual([])
})

test('the owner is reminded of cash that staff have held for three business days', () => {
  // WIT is UTC+9, so 14:59:59Z is still 5 January there and 15:00:00Z is already 6 January. The
  // two staff shifts lie a second apart but count from different days.
  changeSetting(store.db, 'kos', { zone: 'WIT' })
  at('2026-01-05T14:59:59Z') // a second before midnight in WIT
  const shiftId = takeCash(300_000)
  const managerId = addStaff(store, 'MANAGER', { name: 'Citra' })
  // A shift without cash and one of the owner's own must not lead to a reminder, however old they
  // get.
  addShift(store, { user_id: managerId, opening_cash: 0 })
  addShift(store, { user_id: managerId, opening_cash: 5000, opened_at: '2026-01-05T15:00:00.000Z' })
  addShift(store, { user_id: store.ownerId, opening_cash: 800_000 })
  // It is 23:00 on 8 January in WIT: Budi's shift is three days old and Citra's two. The guard,
  // still signed in, gets an empty list; the owner is told of Budi only.
  at('2026-01-08T14:00:00Z')
  expect(reminders()).toEqual([])
  signInAs(store, store.ownerId)
  expect(reminders()).toEqual([
    { shiftId, text: 'Budi belum setor tunai Rp300.000 selama 3 hari.', leftBehind: null },
  ])
  // A day earlier Budi's shift is two days old, which is not enough yet.
  at('2026-01-07T14:00:00Z')
  expect(reminders()).toEqual([])

  // On 9 January Citra's shift reaches three days as well, so both are listed until Budi hands
  // over.
  at('2026-01-09T03:00:00Z')
  expect(reminders()).toHaveLength(2)
  // `handOverCash` finds only the caller's own shifts, so the guard has to be signed in for it.
  signInAs(store, guardId)
  store.core.handover.handOverCash({ shiftId, countedCash: 300_000, note: '' })
  signInAs(store, store.ownerId)
  expect(reminders().map(({ text }) => text)).toEqual([
    'Citra belum setor tunai Rp5.000 selama 3 hari.',
  ])
})

test('the owner counts what somebody left behind, and nobody else does', () => {
  const shiftId = takeCash(300_000)
  const counted = { shiftId, countedCash: 280_000, note: '' }
  // Even an ADMIN is refused, by the role check that comes before any shift is looked up.
  signInAs(store, addStaff(store, 'ADMIN'))
  expect(() => store.core.handover.receiveStaffCash(counted)).toThrow('Hanya Pemilik')
  signInAs(store, store.ownerId)
  // An inactive account makes the reminder carry `leftBehind`, with the name and cash that the
  // owner needs for counting.
  updateRow(store.db, 'users', { active: 0 }, 'id = ?', [guardId])
  at('2026-01-09T03:00:00Z')
  expect(reminders()).toMatchObject([{ shiftId, leftBehind: { name: 'Budi', cash: 300_000 } }])
  // The owner may close a shift of somebody else because `receiveStaffCash` searches without a
  // user id. Counting 280.000 of 300.000 books the missing 20.000 OUT.
  const { status, number, note } = store.core.handover.receiveStaffCash(counted)
  expect([status, note]).toEqual(['CLOSED', 'Dibuka otomatis\nDihitung pemilik'])
  expect(booked()).toEqual([['OUT', 20_000, 'OTHER_OUT', `Selisih setoran ${number} (kurang)`]])
  expect(reminders()).toEqual([])
  expect(() => store.core.handover.receiveStaffCash(counted)).toThrow('Tidak ada tunai')
})
