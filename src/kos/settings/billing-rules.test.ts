/*
 * Checks how billing rules are saved against a test store: what is converted, what is refused, and
 * who may change the payment account. The refusal tests compare the stored setting before and
 * after, to prove that a failed save leaves no part behind.
 */
import { expect, test } from 'vitest'
import { activityLog, addStaff, ownerPin, signInAs, testStore } from '../../../test/store'
import { billingSettings } from '../../billing/billing-settings'
import { openShift } from '../../pos/cash/shifts'
import { changeSetting } from '../../store/settings'
import type { BillingRules } from './billing-rules'
import { storedKosSetting } from './kos-settings'

test('saves what it shows and leaves the due date to the rent rules', async () => {
  const store = await testStore()
  const { core, db } = store
  // Read before the due date changes, so the save below works from an outdated form. It must still
  // keep day 10 and the 7 days of grace.
  const { values } = core.settings.billingRules()
  // Meanwhile another phone changes the due date.
  changeSetting(db, 'kos', { dueRule: 'FIXED_DAY', fixedDay: 10, graceDays: 7 })
  // No PIN is given, and none is needed: a bank name of spaces does not count as a new account.
  await core.settings.saveBillingRules({
    ...values,
    lateMode: 'PERCENT',
    latePercent: '2,5',
    lateCapIdr: 50_000,
    reminderSteps: [7, -3, 0, -3],
    bank: '  ',
    guardTransfer: true,
  })
  // The typed '2,5' percent is stored as 250 basis points, with the comma as decimal sign.
  expect(storedKosSetting(db)).toMatchObject({
    dueRule: 'FIXED_DAY',
    fixedDay: 10,
    graceDays: 7,
    late: { mode: 'PERCENT', amount_idr: 0, bps: 250, cap_idr: 50_000 },
    guardTransfer: true,
  })
  // The steps 7, -3, 0, -3 come back sorted, with the repeated -3 only once.
  expect(billingSettings(db).reminderSteps).toEqual([-3, 0, 7])
  expect(core.settings.billingRules()).toMatchObject({
    values: { latePercent: '2,5' },
    dueText: 'Tanggal 10 serentak · tenggang 7 hari',
  })
  expect(activityLog(store, { action: 'KOS_PAYINFO_CHANGE' })).toEqual([])
  expect(activityLog(store, { action: 'KOS_BILLING_SETTINGS' })).toHaveLength(1)
})

// Each case spoils one field. ',,' has no digits and counts as an empty percentage, and 61 is one
// past the highest step. The last case has valid values and fails on the PIN alone.
test.each<[Partial<BillingRules>, string]>([
  [{ lateMode: 'SOMETIMES' }, 'Jenis denda tidak dikenal'],
  [{ lateMode: 'ONCE', lateAmountIdr: 0 }, 'Isi nominal denda'],
  [{ lateMode: 'PERCENT', latePercent: ',,' }, 'Isi persen denda'],
  [{ lateCapIdr: -1 }, 'Nominal denda tidak valid'],
  [{ reminderSteps: [61] }, 'Langkah pengingat -30 sampai 60 hari'],
  [{ account: '5512' }, 'PIN salah'],
])('%o saves nothing, not even the way of recording cash', async (typed, problem) => {
  const { core, db } = await testStore()
  const before = storedKosSetting(db)
  const { values } = core.settings.billingRules()
  // The cash mode is changed as well, so a save that wrote it before checking the rest would show
  // up in the comparison.
  const rules = { ...values, cashMode: 'SHIFT' as const, ...typed }
  await expect(core.settings.saveBillingRules(rules, '9999')).rejects.toThrow(problem)
  expect(storedKosSetting(db)).toEqual(before)
})

test('an open shift keeps everything as it was', async () => {
  const { app, core, db } = await testStore()
  changeSetting(db, 'kos', { autoCash: false })
  openShift(app.store(), 100_000)
  const before = storedKosSetting(db)
  const { values } = core.settings.billingRules()
  // Leaving shifts is what gets refused here, as the PIN is right. The other two changes are there
  // to show that they are not saved either.
  const rules = { ...values, cashMode: 'NO_SHIFT' as const, guardTransfer: true, bank: 'BCA' }
  await expect(core.settings.saveBillingRules(rules, ownerPin)).rejects.toThrow(
    'Masih ada shift terbuka',
  )
  expect(storedKosSetting(db)).toEqual(before)
})

test('only the owner changes the account that tenants pay to, with the PIN', async () => {
  const store = await testStore()
  const { core, db } = store
  const { values } = core.settings.billingRules()
  const rules = { ...values, bank: ' BCA ', account: '5512', holder: 'Sari' }
  // The spaces around the bank name are trimmed, and the cash mode 'SHIFT' is stored as autoCash
  // false.
  await core.settings.saveBillingRules({ ...rules, cashMode: 'SHIFT' }, ownerPin)
  expect(storedKosSetting(db)).toMatchObject({
    autoCash: false,
    payInfo: { bank: 'BCA', account: '5512', holder: 'Sari', qris: '' },
    payInfoChangedAt: expect.any(String),
  })
  // Matching against a list of one also checks that there is just one log entry.
  expect(activityLog(store, { action: 'KOS_PAYINFO_CHANGE' })).toMatchObject([
    { after: { bank: 'BCA', holder: 'Sari' } },
  ])

  signInAs(store, addStaff(store, 'ADMIN'))
  // Read again as the admin, so the account number is the only thing that differs from what is
  // stored.
  const { values: seen } = core.settings.billingRules()
  await expect(core.settings.saveBillingRules({ ...seen, account: '1' })).rejects.toThrow(
    'Hanya Pemilik yang bisa mengganti rekening',
  )
})
