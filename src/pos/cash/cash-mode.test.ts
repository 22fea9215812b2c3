/*
 * Runs the change between automatic cash and shifts opened by hand against a test store, and then
 * the offer of shifts made after staff are added. Each test gets a new store signed in as the
 * owner, so tests that need another person sign in as them. The expected messages are compared as
 * text, with times, amounts and names in place.
 */
import { beforeEach, expect, test } from 'vitest'
import { activityLog, addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { readSettingObject } from '../../store/settings'
import { type CashMode, kosCashMode, kosEnsureCashShift } from './kos-cash'

let store: TestApp & { ownerId: string }

beforeEach(async () => {
  store = await testStore()
})

const modeChanges = () => activityLog(store, { action: 'CASH_MODE_CHANGE' })

test('the owner goes over to shifts, and back once those opened by hand are closed', () => {
  const { cash } = store.core
  // Leaves an automatic shift open. It is no daily drawer, so the suggested opening stays 0, and
  // it must not appear among the blockers further down either.
  kosEnsureCashShift(store.app.store())
  expect(cash.changeCashMode('SHIFT')).toMatchObject({ result: 'OK', suggestedOpening: 0 })
  expect(cash.changeCashMode('SHIFT').result).toBe('SAME')
  expect(modeChanges()).toMatchObject([
    { before: { mode: 'NO_SHIFT' }, after: { mode: 'SHIFT', reason: 'manual' } },
  ])

  const open = (name: string, at: Date, openingCash: number) => {
    signInAs(store, addStaff(store, 'CASHIER', { name }))
    setAppClock(() => at)
    return cash.openShift(openingCash).id
  }
  // In the phone's own time, whatever zone the tests run in.
  open('Ani', new Date(2026, 11, 4, 19, 0), 0)
  open('Budi', new Date(2026, 11, 5, 8, 5), 150_000)
  open('Citra', new Date(2026, 11, 5, 9, 30), 1000)
  signInAs(store, store.ownerId)
  // The clock still stands at Citra's 5 December, 09.30, so only Ani's shift of the day before
  // carries a date.
  expect(() => cash.changeCashMode('NO_SHIFT')).toThrow(
    'Belum bisa ganti ke Tanpa shift. Masih ada shift terbuka: ' +
      'Ani sejak 4 Des 19.00, uang seharusnya Rp0; Budi sejak 08.05, uang seharusnya Rp150.000; ' +
      'Citra sejak 09.30, uang seharusnya Rp1.000. ' +
      'Minta Ani, Budi dan Citra menutup shift, atau tutup di sini sambil menghitung uangnya.',
  )
  expect(kosCashMode(store.db)).toBe('SHIFT')

  // Only the shifts opened by hand have no note. The automatic one stays open and does not hold up
  // the change.
  store.db.execute("UPDATE shifts SET status = 'CLOSED' WHERE note IS NULL")
  expect(cash.changeCashMode('NO_SHIFT').result).toBe('OK')
  expect(kosCashMode(store.db)).toBe('NO_SHIFT')
})

test('nobody else changes it, and to nothing else', () => {
  // The cast gets a wrong value past the type check; the owner is signed in, so it is the value
  // that is refused.
  expect(() => store.core.cash.changeCashMode('shift' as CashMode)).toThrow('tidak dikenal')
  signInAs(store, addStaff(store, 'ADMIN'))
  expect(() => store.core.cash.changeCashMode('SHIFT')).toThrow('Hanya Pemilik')
  expect(modeChanges()).toEqual([])
})

test('the owner is offered shifts once, with the first person who takes money', () => {
  const { cash } = store.core
  // The guard brings no offer and does not use it up: Budi still gets it below.
  expect(cash.offerShiftsAfterNewStaff(addStaff(store, 'PETUGAS'))).toBeUndefined()
  const budi = addStaff(store, 'CASHIER', { name: 'Budi' })
  expect(cash.offerShiftsAfterNewStaff(budi)).toEqual({
    title: 'Budi sudah ditambahkan',
    text: expect.stringContaining('ada 2 orang yang bisa menerima uang di Kos Melati.'),
  })
  expect(cash.offerShiftsAfterNewStaff(budi)).toBeUndefined()
  expect(readSettingObject(store.db, 'cash')).toMatchObject({ mode: 'NO_SHIFT', dayStartHour: 4 })
})

test('a store that counts by shifts already is offered nothing', () => {
  store.core.cash.changeCashMode('SHIFT')
  const budi = addStaff(store, 'CASHIER')
  expect(store.core.cash.offerShiftsAfterNewStaff(budi)).toBeUndefined()
})
