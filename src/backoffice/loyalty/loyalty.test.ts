/*
 * Tests the loyalty rules against a store made anew for each test: reading the configuration,
 * picking tiers, expiring points, birthday gifts and the daily job. Small helpers write the
 * setting, add customers and post ledger rows, and the assertions then read balances and rows back
 * from the database. Most functions get their moment as an argument; the sign-in test goes by the
 * app clock instead.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setMoment } from '../../../test/bills'
import { type TestApp, testStore } from '../../../test/store'
import { setAppClock } from '../../db/clock'
import { newRow } from '../../db/ids'
import { findRow, insertRow, updateRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { writeSetting } from '../../store/settings'
import { customerPointsBalance, postLoyaltyPoints } from '../customers/loyalty-points'
import {
  birthdayInYear,
  birthdayVoucherCode,
  birthdayYear,
  grantBirthdayGifts,
} from './birthday-gifts'
import { runDailyCustomerJob, runDailyCustomerJobIfDue } from './daily-customer-job'
import { addMonths, expireOldPoints } from './expire-points'
import { loyaltyConfig } from './loyalty-config'
import { pickTier } from './member-tiers'

let app: TestApp

beforeEach(async () => {
  app = await testStore()
})
// A clock set by one test would otherwise still hold in the next.
afterEach(() => setAppClock(undefined))

/**
 * The stray spaces matter: they show that the key becomes GOLD_PLUS and the name Gold.
 */
const gold = { key: ' gold  plus ', name: ' Gold ', minSpendYear: 0, multiplierBps: 12_500 }
const setLoyalty = (value: unknown) => writeSetting(app.db, 'loyalty', value)
const ledger = () => app.db.select('SELECT kind, points, note FROM loyalty_ledger ORDER BY at, id')
/**
 * Without a Z this is local time, so localDay gives the same day in whatever zone the tests run.
 */
const noon = (day: string) => new Date(`${day}T12:00:00`)

function addMember(customer: Partial<NewRow<'customers'>> = {}) {
  const row = newRow()
  insertRow(app.db, 'customers', { ...row, name: 'Rina', ...customer })
  return customer.id ?? row.id
}

const move = (customerId: string, points: number, at: string) =>
  postLoyaltyPoints(app.app.store(), {
    customerId,
    points,
    at,
    refType: 'sale',
    note: '',
    kind: points > 0 ? 'EARN' : 'REDEEM',
  })

test('a set of rules holds as a whole or not at all', () => {
  const standard = loyaltyConfig(app.db)
  expect(standard).toMatchObject({ enabled: false, earnPerRupiah: 10_000, expiryMonths: 12 })
  for (const wrong of [
    ...[[], 'x', { enabled: 'yes' }, { earnPerRupiah: 0 }, { minSpend: -1 }, { minRedeem: 1.5 }],
    ...[{ tiers: {} }, { tiers: [{ ...gold, name: undefined }] }, { expiryMonths: null }],
  ]) {
    // enabled: true goes along so that the comparison shows the whole set was dropped: the
    // defaults have it false.
    setLoyalty({ enabled: true, ...(wrong as object) })
    // Spreading 'x' or [] into an object wouldn't test a setting of the wrong type, so these two
    // are stored as they are.
    if (typeof wrong === 'string' || Array.isArray(wrong)) setLoyalty(wrong)
    expect(loyaltyConfig(app.db)).toEqual(standard)
  }
  setLoyalty({ enabled: true })
  expect(loyaltyConfig(app.db)).toEqual({ ...standard, enabled: true })
  // FIXED is no known kind: the voucher is dropped, the tier stays.
  const voucher = { kind: 'FIXED', value: 5 }
  setLoyalty({ tiers: [{ ...gold, birthdayVoucher: voucher }] })
  expect(loyaltyConfig(app.db).tiers).toMatchObject([
    { key: 'GOLD_PLUS', name: 'Gold', discountBps: 0, birthdayVoucher: null },
  ])
})

test('the highest tier that was reached holds, of equal ones the later', () => {
  const tiers = loyaltyConfig(app.db).tiers
  // Same threshold as Gold but later in the list, so at 6,000,000 it wins over Gold, while
  // Platinum isn't reached.
  const twin = { ...tiers[1]!, key: 'TWIN' }
  expect(pickTier(tiers, 5_000_000)?.key).toBe('GOLD')
  expect(pickTier(tiers, 4_999_999)?.key).toBe('SILVER')
  expect(pickTier([...tiers, twin], 6_000_000)?.key).toBe('TWIN')
  expect(pickTier([], 1)).toBeUndefined()
})

// The cut-off is noon of 2025-12-31. First case: 100 old less 30 spent leaves 70. Second: 120
// spent used up the old 100, so the 30 left are newer. Third: earned five days after the cut-off.
test.each([
  [{ '2025-11-01': 100, '2026-12-01': -30 }, 70],
  [{ '2025-11-01': 100, '2026-06-01': 50, '2026-12-01': -120 }, 0],
  [{ '2026-01-05': 100 }, 0],
])('of %o points %i expire after a year', (movements, expired) => {
  setLoyalty({ enabled: true })
  const id = addMember()
  for (const [day, points] of Object.entries(movements)) move(id, points, `${day}T05:00:00.000Z`)
  const balance = customerPointsBalance(app.db, id)
  const now = noon('2026-12-31')
  expect(expireOldPoints(app.app.store(), now)).toBe(Number(expired > 0))
  expect(expireOldPoints(app.app.store(), now)).toBe(0)
  expect(customerPointsBalance(app.db, id)).toBe(balance - expired)
})

test('two phones book an expiry on the same row, and the customer is no newer for it', async () => {
  const other = await testStore()
  const ids = [app, other].map((phone) => {
    writeSetting(phone.db, 'loyalty', { enabled: true })
    const row = { id: 'rina', name: 'Rina', created_at: '2025', updated_at: '2025' }
    insertRow(phone.db, 'customers', row)
    postLoyaltyPoints(phone.app.store(), {
      id: 'earned',
      customerId: 'rina',
      points: 10,
      at: '2025-01-01T00:00:00.000Z',
      kind: 'EARN',
      refType: 'sale',
      note: '',
    })
    runDailyCustomerJob(phone.app.store(), noon('2026-12-31'))
    // The 10 points are gone and the tier is filled in, yet updated_at and version stand as they
    // were: neither change makes a new version of the customer.
    expect(findRow(phone.db, 'customers', 'rina')).toMatchObject({
      points: 0,
      tier: 'SILVER',
      updated_at: '2025',
      version: 1,
    })
    return phone.db.select("SELECT id FROM loyalty_ledger WHERE kind = 'EXPIRE'")
  })
  expect(ids[0]).toHaveLength(1)
  expect(ids[1]).toEqual(ids[0])
})

// 2027-03-06 is the sixth day after 28 February, the last that counts. 2028 has a 29 February, so
// the 28th is a day early. 2027-01-06 is seven days after 30 December, one too many.
test.each([
  ['2000-02-29', '2027-02-28', 2027],
  ['2000-02-29', '2027-03-06', 2027],
  ['2000-02-29', '2028-02-28', undefined],
  ['1990-12-30', '2027-01-02', 2026],
  ['1990-12-30', '2027-01-06', undefined],
  ['1990-13-30', '2027-01-02', undefined],
  ['30-12-1990', '2026-12-30', undefined],
])('who was born on %s gets a gift on %s for %s', (born, day, year) => {
  expect(birthdayYear(born, noon(day))).toBe(year)
})

test('a birthday is given its points and voucher once, by the rules of the tier', () => {
  const tier = { ...gold, minSpendYear: 0 }
  const birthdayVoucher = { kind: 'PERCENT', value: 1000, validDays: 3 }
  setLoyalty({ enabled: true, tiers: [{ ...tier, birthdayPoints: 50, birthdayVoucher }] })
  const id = addMember({ birth_date: '1990-12-30', tier: 'GOLD_PLUS' })
  // SILVER is no tier of this setting, so this member gets nothing.
  addMember({ birth_date: '1990-12-30', tier: 'SILVER' })
  const now = noon('2027-01-02')
  const store = app.app.store()
  expect(grantBirthdayGifts(store, now)).toEqual({ customers: 1, points: 50, vouchers: 1 })
  expect(grantBirthdayGifts(store, now)).toEqual({ customers: 0, points: 0, vouchers: 0 })
  // The year in the note is that of the birthday, not of the day of giving.
  expect(ledger()).toEqual([{ kind: 'EARN', points: 50, note: 'Bonus ulang tahun 2026 (Gold)' }])
  expect(app.db.select('SELECT * FROM loyalty_vouchers')).toMatchObject([
    { customer_id: id, source: 'BIRTHDAY', kind: 'PERCENT', value: 1000, status: 'ACTIVE' },
  ])
  expect(birthdayInYear(2026, '1990-00-10')).toBeUndefined()
  // Seven bytes in hex: 00 gives A, 1f (31) the last letter 9, and 20 (32) wraps round to A.
  expect(birthdayVoucherCode('001f20ff0a0b0c')).toBe('BA9A9LMN')
})

test('the daily job runs once a day; later sign-ins only look for birthdays, now and then', () => {
  setLoyalty({ enabled: true, tiers: [{ ...gold, birthdayPoints: 50 }] })
  const staff = addMember({ flags_json: '{"staffKasbon":true}', tier: 'OLD' })
  setMoment('2026-12-30T05:00:00Z')
  const store = app.app.store()
  runDailyCustomerJobIfDue(store)
  const id = addMember({ birth_date: '1990-12-30', tier: 'GOLD_PLUS' })
  // The job has run today, so this is the first extra look for gifts and no pause holds it back.
  runDailyCustomerJobIfDue(store)
  expect(customerPointsBalance(app.db, id)).toBe(50)
  const next = addMember({ birth_date: '1990-12-30', tier: 'GOLD_PLUS' })
  runDailyCustomerJobIfDue(store)
  expect(customerPointsBalance(app.db, next)).toBe(0)
  // Exactly ten minutes on, the pause is over: it holds for less than ten.
  setMoment('2026-12-30T05:10:00Z')
  runDailyCustomerJobIfDue(store)
  expect(customerPointsBalance(app.db, next)).toBe(50)
  // Staff accounts are skipped when tiers are refreshed, otherwise OLD would have become
  // GOLD_PLUS.
  expect(findRow(app.db, 'customers', staff)?.tier).toBe('OLD')
})

test('without points nothing happens but that the day is noted', () => {
  addMember({ birth_date: '1990-12-30', tier: 'GOLD' })
  expect(runDailyCustomerJob(app.app.store(), noon('2026-12-30'))).toBe(true)
  expect(runDailyCustomerJob(app.app.store(), noon('2026-12-30'))).toBe(false)
  expect(ledger()).toEqual([])
  // Wiping the noted day leaves the module flag as the one reason for the false below.
  updateRow(app.db, 'settings', { value_json: '{}' }, "key = 'crm.daily'", [])
  insertRow(app.db, 'module_flags', { key: 'loyalty', enabled: 0, updated_at: '2026' })
  expect(runDailyCustomerJob(app.app.store(), noon('2026-12-30'))).toBe(false)
})

test('a month back from the 31st is a day that exists', () => {
  // One month back from 31 March is 31 February, which rolls over to 3 March.
  expect(addMonths(noon('2027-03-31'), -1)).toEqual(noon('2027-03-03'))
})
