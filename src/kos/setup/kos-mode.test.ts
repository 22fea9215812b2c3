/*
 * Follows the rent kinds through a chain of switches in one store, where each step builds on the
 * kinds left by the one before. Then a cashier may still read the mode but is refused a change.
 */
import { expect, test } from 'vitest'
import { addStaff, signInAs, testStore } from '../../../test/store'
import { storedKosSetting } from '../settings/kos-settings'

test('rent kinds are kept in their own order, and the last one stays', async () => {
  const store = await testStore()
  const { switchRentKind, setMode, mode } = store.core.kosSetup
  const stored = () => storedKosSetting(store.db).rentKinds
  switchRentKind('ASRAMA', true)
  switchRentKind('KONTRAKAN', true)
  expect(stored()).toEqual(['KOS', 'KONTRAKAN', 'ASRAMA'])
  // An unknown code is refused with the same message as switching off the last kind.
  expect(() => switchRentKind('HOTEL', true)).toThrow('Pilih minimal satu jenis sewa')
  switchRentKind('ASRAMA', false)
  switchRentKind('KOS', false)
  expect(() => switchRentKind('KONTRAKAN', false)).toThrow('Pilih minimal satu jenis sewa')
  expect(stored()).toEqual(['KONTRAKAN'])

  setMode('SEDERHANA')
  signInAs(store, addStaff(store, 'CASHIER'))
  expect(mode()).toMatchObject({ canManage: false, mode: 'SEDERHANA' })
  expect(() => switchRentKind('KOS', true)).toThrow('tidak memiliki akses')
  expect(stored()).toEqual(['KONTRAKAN'])
})
