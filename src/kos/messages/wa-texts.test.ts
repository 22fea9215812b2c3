/*
 * Saves chat texts through the core calls and compares what is then stored, both for a form that
 * is accepted and for one that is refused.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { changeSetting } from '../../store/settings'
import { storedKosSetting } from '../settings/kos-settings'

test('keeps the texts that differ from the app’s own', async () => {
  const { core, db } = await testStore()
  changeSetting(db, 'kos', { waTexts: { bill: 'Lama', packageIn: 'Paket {kode}' } })
  const { values } = core.settings.waTexts()
  expect(values.bill).toBe('Lama')
  // The blank `bill` loses its stored "Lama", and `token` equals the app's own text once trimmed,
  // so neither is stored. `packageIn` isn't on the form and survives.
  core.settings.saveWaTexts({
    ...values,
    bill: ' ',
    token: ` ${values.token}\n`,
    receipt: ' Lunas, {nama} ',
    welcome: 'x'.repeat(1000),
  })
  expect(storedKosSetting(db).waTexts).toEqual({
    packageIn: 'Paket {kode}',
    receipt: 'Lunas, {nama}',
    welcome: 'x'.repeat(1000),
  })
})

test('one text that is too long, or unknown, keeps all as they were', async () => {
  const { core, db } = await testStore()
  const save = (typed: object) => () => core.settings.saveWaTexts({ bill: 'Baru', ...typed })
  expect(save({ token: 'x'.repeat(1001) })).toThrow('Teks WA paling panjang 1000 huruf')
  // Every plain object inherits a `constructor`, so this key would slip through a check that
  // looked beyond own keys.
  expect(save({ constructor: 'x' })).toThrow('Teks WA tidak dikenal')
  expect(storedKosSetting(db).waTexts).toBeUndefined()
})
