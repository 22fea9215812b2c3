/*
 * Checks the form for rent rules, which shows numbers as texts and stores them as numbers, and the
 * saving of settings for one building. Refused input must leave the stored settings as they were,
 * and a change to one part must not lose its neighbours.
 */
import { expect, test } from 'vitest'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { currentLocationId } from '../../store/locations'
import { changeSetting } from '../../store/settings'
import { saveBuildingSettings } from './building-settings'
import { storedKosSetting } from './kos-settings'

test('saves the rules that are shown, and keeps what was emptied or is hidden', async () => {
  const { core, db } = await testStore()
  // A fixedDay of 31 is beyond the allowed 28, but may stay while the due date follows the start
  // of the rent.
  changeSetting(db, 'kos', { fixedDay: 31, graceDays: 5, late: { mode: 'ONCE' } })
  const { values } = core.settings.rentRules()
  expect(values).toMatchObject({ dueRule: 'FOLLOW_START', fixedDay: '31', graceDays: '5' })

  // An emptied graceDays keeps the stored 5, while the typed "14" is stored as the number 14.
  core.settings.saveRentRules({
    ...values,
    graceDays: '',
    noticeDays: '14',
    electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500, meter_no: '5' },
  })
  expect(storedKosSetting(db)).toMatchObject({
    fixedDay: 31,
    graceDays: 5,
    noticeDays: 14,
    electricity: { mode: 'SUBMETER', price_per_kwh_idr: 1500, fixed_idr: 0 },
    water: { mode: 'TERMASUK' },
    late: { mode: 'ONCE' },
  })
  // The same 31 is refused once FIXED_DAY makes it count.
  expect(() => core.settings.saveRentRules({ ...values, dueRule: 'FIXED_DAY' })).toThrow(
    'Tanggal jatuh tempo 1 sampai 28',
  )
})

// Most rows lie just outside a limit, such as 16 where 15 is the highest; "1.5" is within range
// but not whole.
test.each([
  [{ dueRule: 'FIXED_DAY', fixedDay: '0' }, 'Tanggal jatuh tempo 1 sampai 28'],
  [{ draftDaysBefore: '16' }, 'Draf dibuat 0 sampai 15 hari sebelum jatuh tempo'],
  [{ graceDays: '32' }, 'Masa tenggang 0 sampai 31 hari'],
  [{ graceDays: '1.5' }, 'Masa tenggang 0 sampai 31 hari'],
  [{ dueRule: 'SOMETIMES' }, 'Aturan jatuh tempo tidak valid'],
])('refuses %o', async (typed, problem) => {
  const { core, db } = await testStore()
  const before = storedKosSetting(db)
  const { values } = core.settings.rentRules()
  // Laid over valid values, so the row's own fields must cause the error.
  expect(() => core.settings.saveRentRules({ ...values, ...typed })).toThrow(problem)
  expect(storedKosSetting(db)).toEqual(before)
})

test('only who manages the settings changes them', async () => {
  const store = await testStore()
  signInAs(store, addStaff(store, 'CASHIER'))
  // A cashier may still read the rules; canManage tells the form that saving is not allowed.
  const { values, canManage } = store.core.settings.rentRules()
  expect(canManage).toBe(false)
  expect(() => store.core.settings.saveRentRules(values)).toThrow('tidak memiliki akses')
})

test('a change to one building keeps its other settings and the other buildings', async () => {
  const { app, db } = await testStore()
  const here = currentLocationId(db) as string
  const there = { vacancy: { enabled: true } }
  changeSetting(db, 'kos', { buildings: { [here]: { rules: { pets: 'YES' } }, there } })
  // Passes guest alone: the stored rules of this building have to survive without being sent
  // along.
  saveBuildingSettings(app.store(), here, { guest: { needsApproval: true } })
  expect(storedKosSetting(db).buildings).toEqual({
    [here]: { rules: { pets: 'YES' }, guest: { needsApproval: true } },
    there,
  })
})
