/*
 * Checks in a test store that the rent kinds keep their order, that the last one cannot be
 * switched off, and that the simple mode takes the building entries out of the settings menu.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { storedKosSetting } from '../settings/kos-settings'

test('rent kinds are kept in their own order, and the last one stays', async () => {
  const { core, db } = await testStore()
  const { switchRentKind } = core.kosSetup
  const stored = () => storedKosSetting(db).rentKinds
  switchRentKind('ASRAMA', true)
  switchRentKind('KONTRAKAN', true)
  // ASRAMA was switched on before KONTRAKAN, yet comes after it.
  expect(stored()).toEqual(['KOS', 'KONTRAKAN', 'ASRAMA'])
  expect(() => switchRentKind('HOTEL', true)).toThrow('Pilih minimal satu jenis sewa')
  switchRentKind('ASRAMA', false)
  switchRentKind('KOS', false)
  expect(() => switchRentKind('KONTRAKAN', false)).toThrow('Pilih minimal satu jenis sewa')
  expect(stored()).toEqual(['KONTRAKAN'])
})

test('the simple mode has one building', async () => {
  const { core } = await testStore()
  // Reads the settings again at each call, so it shows the menu as it is after a change of mode.
  const keys = () =>
    core.kosSetup.settings().sections.flatMap(({ entries }) => entries.map(({ key }) => key))
  expect(keys()).toContain('settings-buildings')
  core.kosSetup.setMode('SEDERHANA')
  expect(keys()).not.toContain('settings-buildings')
  expect(keys()).not.toContain('settings-add-building')
  // This entry depends on a permission and not on a feature, so the mode leaves it in place.
  expect(keys()).toContain('settings-staff')
})
