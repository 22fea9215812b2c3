/*
 * Checks on a fresh test store that saved settings are laid over the defaults key by key, and that
 * a caller who changes its copy leaves the defaults alone. It ends with payment details and
 * labels.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../test/store'
import { changeSetting, writeSetting } from '../store/settings'
import {
  billingPayInfo,
  billingSettings,
  lineKindLabel,
  paymentMethodLabel,
} from './billing-settings'

test('what the owner saved stands over the defaults', async () => {
  const { db } = await testStore()
  expect(billingSettings(db)).toMatchObject({
    stampDutyThresholdIdr: 5_000_000,
    leaseEndReminderDays: 30,
  })
  // Nobody may change the defaults through what they got.
  billingSettings(db).reminderSteps.push(99)
  // Only one key is saved, so reminderSteps still comes from the defaults, without the 99 pushed
  // above.
  writeSetting(db, 'billing', { stampDutyThresholdIdr: 10_000_000 })
  expect(billingSettings(db)).toMatchObject({
    stampDutyThresholdIdr: 10_000_000,
    reminderSteps: [-3, 0, 1, 7],
  })
  // The bank name is trimmed; 123 is a number and no string, so the account reads as empty.
  changeSetting(db, 'kos', { payInfo: { bank: ' BCA ', account: 123 } })
  expect(billingPayInfo(db)).toEqual({ bank: 'BCA', account: '', holder: '', qris: '' })
  expect([lineKindLabel('LATE_FEE'), lineKindLabel('X'), paymentMethodLabel('DEPOSIT')]).toEqual([
    'Denda telat',
    'X',
    'Dari uang jaminan',
  ])
})
