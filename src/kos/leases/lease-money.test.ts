/*
 * Follows held money, such as deposits and booking money, through the places that must agree: the
 * cash drawer, the accounts, the tenant's credits and the activity log. The first tests go through
 * addLeaseDeposit and kosCashIn and then read the tables directly, also after refusals, where
 * nothing may be left behind. The later ones post credits themselves to check how held and free
 * money are told apart, and how a note decides the kind of a deposit movement.
 */
import { beforeEach, expect, test } from 'vitest'
import { addBilledLease } from '../../../test/leases'
import { addRoom } from '../../../test/rooms'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { newRow } from '../../db/ids'
import { currentOpenShift } from '../../pos/cash/open-shifts'
import { cashDrawerAccountOf, paymentAccountIdForMethod } from '../../pos/cash/payment-accounts'
import { shiftSummary } from '../../pos/cash/shift-summary'
import { resolveCurrentLocationId } from '../../store/locations'
import { writeSetting } from '../../store/settings'
import {
  bookingMoneyHeld,
  depositHeld,
  depositLedger,
  depositMovementKind,
  tenantCredit,
} from '../tenancies/held-money'
import { addLeaseDeposit, kosCashIn } from './lease-money'

let app: TestApp
let lease: { leaseId: string; customerId: string }

// The lease agrees on a deposit of Rp500.000, but none of it has been received yet, so the tests
// start from nothing held.
beforeEach(async () => {
  app = await testStore()
  const deposit = { number: 'KS0001', deposit_idr: 500_000, start_on: '2026-01-05' }
  lease = addBilledLease(app, addRoom(app, { code: 'A1' }), deposit)
})

/**
 * Works for tables that have an "at" column, as the order depends on it; the id settles rows of
 * the same moment.
 */
const rows = (table: string) => app.db.select<object>(`SELECT * FROM ${table} ORDER BY at, id`)

test('a deposit is in the drawer, in the accounts and with the tenant, to the rupiah', () => {
  const store = app.app.store()
  // No shift was opened before this: taking cash makes sure of one, which is why the next line can
  // count on finding it. The odd rupiah would show up any rounding on the way.
  addLeaseDeposit(store, lease.leaseId, 300_001)
  const { id: shiftId, ...shift } = currentOpenShift(store)!
  expect(shiftSummary(app.db, { id: shiftId, ...shift }).expectedCash).toBe(300_001)
  const note = 'Uang jaminan KS0001 kamar A1'
  const account_id = cashDrawerAccountOf(app.db, resolveCurrentLocationId(app.db))
  const ref = { ref_type: 'kos_deposit', ref_id: lease.leaseId }
  expect(rows('cash_movements')).toMatchObject([{ shift_id: shiftId, type: 'IN', reason: note }])
  expect(rows('account_transactions')).toMatchObject([
    { ...ref, account_id, direction: 'IN', amount: 300_001, note: `${note} (CASH)` },
  ])
  expect(rows('customer_credits')).toMatchObject([{ ...ref, amount: 300_001, note }])
  expect(activityLog(app, { action: 'KOS_DEPOSIT_IN' })).toMatchObject([
    { entity_id: lease.leaseId, after: { amount: 300_001, method: 'CASH' } },
  ])

  // Received before the app was in use.
  addLeaseDeposit(store, lease.leaseId, 1, { opening: true })
  // Still the one row of the cash deposit: an opening balance is credited to the tenant and skips
  // the accounts. The held sum below does include it, 300.001 + 1 = 300.002.
  expect(rows('account_transactions')).toHaveLength(1)
  expect(depositLedger(app.db, lease.leaseId)).toMatchObject({
    heldIdr: 300_002,
    agreedIdr: 500_000,
    movements: [{ kind: 'MASUK' }, { amountIdr: 1, note: 'Saldo awal deposit KS0001 kamar A1' }],
  })
})

test('a deposit that is refused leaves no trace anywhere', () => {
  // The rows of the three tables are joined into one list, so a single leftover row in any of them
  // fails the check.
  const nothingMoved = () =>
    expect(['cash_movements', 'account_transactions', 'customer_credits'].flatMap(rows)).toEqual([])
  // Fetches the store at every call, so that the last case doesn't run on one from before the
  // other person signed in.
  const add = (amount: number, opening = false) =>
    addLeaseDeposit(app.app.store(), lease.leaseId, amount, { opening })
  // Zero and minus five fail for not being above zero, 1.5 and NaN for not being whole numbers.
  for (const amount of [0, -5, 1.5, Number.NaN]) {
    expect(() => add(amount)).toThrow('Nominal deposit tidak valid')
  }
  // Without automatic cash shifts, and with none open, cash can't be taken. The setting is put
  // back afterwards, or the next case would stop here too and not reach the trigger.
  writeSetting(app.db, 'kos', { autoCash: false })
  expect(() => add(5)).toThrow('Buka shift terlebih dahulu untuk menerima uang tunai')
  writeSetting(app.db, 'kos', { autoCash: true })
  app.db.execute(
    `CREATE TRIGGER full BEFORE INSERT ON customer_credits BEGIN SELECT raise(ABORT, 'full'); END`,
  )
  // The credit is written last, after the drawer and the account. Its failure has to undo both,
  // which holds as long as all three stay in one transaction.
  expect(() => add(5)).toThrow('full')
  app.db.execute('DROP TRIGGER full')
  app.db.execute("UPDATE kos_leases SET status = 'SELESAI'")
  // An opening balance enters no drawer, yet a finished lease refuses it like any other deposit.
  expect(() => add(5, true)).toThrow('Kontrak ini sudah selesai')
  signInAs(app, addStaff(app, 'PETUGAS'))
  // The lease is still finished at this point, so this message also shows that permissions are
  // checked before the lease is looked at.
  expect(() => add(5)).toThrow('Anda tidak memiliki akses')
  nothingMoved()
  expect(currentOpenShift(app.app.store())).toBeUndefined()
})

test('money that came by transfer goes to the bank and not into the drawer', () => {
  const money = { amount: 50_000, at: newRow().created_at, note: 'Tanda jadi', refId: 'lease' }
  const take = (method: string) =>
    kosCashIn(app.app.store(), { ...money, method, refType: 'kos_booking' })
  take('TRANSFER')
  // Not among the methods that moveMoney accepts, and refused before anything is written; the
  // accounts below hold the transfer alone.
  expect(() => take('STORE_CREDIT')).toThrow('Cara bayar tidak valid')
  expect(rows('cash_movements')).toEqual([])
  const account_id = paymentAccountIdForMethod(app.db, 'TRANSFER')
  expect(rows('account_transactions')).toMatchObject([
    { account_id, amount: 50_000, note: 'Tanda jadi (TRANSFER)', category: 'OTHER_IN' },
  ])
})

test('held money is never free to spend', () => {
  const { leaseId: refId, customerId } = lease
  // Without a refType the refId is null as well, and the money counts as free credit instead of
  // held.
  const post = (amount: number, refType: string | null, note = '') =>
    postCustomerCredit(app.app.store(), {
      customerId,
      amount,
      kind: 'ADJUST',
      note,
      refType,
      refId: refType && refId,
      at: '2026-02-01T00:00:00.000Z',
    })
  post(700, 'kos_deposit')
  post(200, 'kos_booking')
  expect(tenantCredit(app.db, customerId)).toEqual({ heldIdr: 900, freeIdr: 0, overspentIdr: 0 })
  // This and the next posting move Rp100 from held to free: one takes it off the deposit, the
  // other adds it without a reference.
  post(-100, 'kos_deposit', 'Kelebihan deposit jadi saldo KS0001')
  post(100, null, 'Kelebihan deposit jadi saldo KS0001')
  post(-600, 'kos_deposit', 'Deposit pindah ke KS0002')
  // The deposit is used up, 700 - 100 - 600 = 0. What is still held is the booking money of 200,
  // and 100 is free.
  expect(tenantCredit(app.db, customerId)).toEqual({ heldIdr: 200, freeIdr: 100, overspentIdr: 0 })
  expect([depositHeld(app.db, refId), bookingMoneyHeld(app.db, refId)]).toEqual([0, 200])
  // All at one moment, and still in the order in which they were booked.
  const { movements } = depositLedger(app.db, refId)
  expect(movements.map(({ kind }) => kind)).toEqual(['MASUK', 'KEMBALI', 'PINDAH'])
})

test('only its note says why deposit money moved', () => {
  const kinds = {
    'Deposit dipakai untuk A1-2601': 'TAGIHAN',
    'Ganti rugi kunci': 'GANTI_RUGI',
    'Deposit hangus': 'HANGUS',
    'Deposit dikembalikan': 'KEMBALI',
    'Salah ketik': 'LAIN',
  }
  // All of these go out with the same amount, so nothing but the note can tell them apart.
  const told = Object.keys(kinds).map((note) => [note, depositMovementKind(-5, note)])
  expect(Object.fromEntries(told)).toEqual(kinds)
  // Money coming in is MASUK even if its note speaks of a move. Without a note the sign alone
  // decides, and money going out becomes LAIN.
  expect(depositMovementKind(5, 'Deposit pindahan dari KS0001')).toBe('MASUK')
  expect([depositMovementKind(5, null), depositMovementKind(-5, null)]).toEqual(['MASUK', 'LAIN'])
})
