/*
 * Checks the mode of the kos, the features that depend on it and the kinds of rent, against
 * settings written straight into the database.
 */
import { expect, test } from 'vitest'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { writeSetting } from '../../store/settings'
import { StoreService } from '../../store/store-service'
import {
  enabledRentKinds,
  kosFeatureOn,
  kosMode,
  saveKosSettings,
  setKosMode,
  storedKosSetting,
} from './kos-settings'

// Unknown modes, such as one in lower case, count as LENGKAP. There packagesOn: false has no
// effect, since the switches work in the simple mode alone.
test.each([
  [{}, 'LENGKAP', true, true],
  [{ mode: 'sederhana' }, 'LENGKAP', true, true],
  [{ mode: 'LENGKAP', packagesOn: false }, 'LENGKAP', true, true],
  [{ mode: 'SEDERHANA' }, 'SEDERHANA', false, false],
  // Only some features can be switched on in the simple mode.
  [{ mode: 'SEDERHANA', packagesOn: true, prospectsOn: true }, 'SEDERHANA', true, false],
])(
  'with %o the mode is %s, parcels %s and prospects %s',
  async (setting, mode, parcels, prospects) => {
    const { db } = await testStore()
    writeSetting(db, 'kos', setting)
    expect(kosMode(db)).toBe(mode)
    expect(kosFeatureOn(db, 'packages')).toBe(parcels)
    expect(kosFeatureOn(db, 'prospects')).toBe(prospects)
  },
)

test('keeps the chosen kinds of rent, in their own order, when the mode changes', async () => {
  const store = await testStore()
  const { app, db } = store
  // With no kinds of rent stored, setKosMode takes this for the first choice and adds KOS.
  writeSetting(db, 'kos', {})
  setKosMode(app.store(), 'SEDERHANA')
  expect(enabledRentKinds(db)).toEqual(['KOS'])

  // Bypasses the checks of saveRentKinds. Reading then drops the unknown HOTEL and restores the
  // catalog's order.
  saveKosSettings(app.store(), { rentKinds: ['ASRAMA', 'KOS', 'HOTEL'] })
  setKosMode(app.store(), 'LENGKAP')
  expect(enabledRentKinds(db)).toEqual(['KOS', 'ASRAMA'])

  const before = storedKosSetting(db)
  expect(() => setKosMode(app.store(), 'MEWAH')).toThrow('Mode tidak dikenal')
  signInAs(store, addStaff(store, 'CASHIER'))
  const cashier = new StoreService(app, app.session!)
  // The mode is valid here, so the refusal comes from the permission check in saveKosSettings.
  expect(() => setKosMode(cashier, 'SEDERHANA')).toThrow('tidak memiliki akses')
  expect(storedKosSetting(db)).toEqual(before)
})
