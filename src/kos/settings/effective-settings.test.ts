/*
 * Pins how `effectiveKosSettings` lays its three layers over each other and what it makes of
 * damaged data. Both tests build on `nothingStored`, the defaults in the shape the function
 * returns.
 */
import { expect, test } from 'vitest'
import { addLocation, testStore } from '../../../test/store'
import { currentLocationId } from '../../store/locations'
import { writeSetting } from '../../store/settings'
import { effectiveKosSettings, kosDefaults } from './effective-settings'

const nothingStored = {
  ...kosDefaults(),
  electricity: { mode: 'TOKEN' },
  water: { mode: 'TERMASUK' },
  rules: {},
}

test('lays the building over the business over the defaults', async () => {
  const store = await testStore()
  const { db } = store
  const here = currentLocationId(db) as string
  const there = addLocation(store)
  const submeter = { mode: 'SUBMETER', price_per_kwh_idr: 1500 }
  // The second building is stored as 5, which is no object, so it gets the business rules
  // unchanged. `graceDays: null` has to stay null rather than become the default.
  writeSetting(db, 'kos', {
    mode: 'LENGKAP',
    graceDays: null,
    noticeDays: 14,
    electricity: submeter,
    rules: null,
    buildings: { [here]: { noticeDays: 7, water: 'METERAN', rules: { pets: 'YES' } }, [there]: 5 },
  })

  const business = { ...nothingStored, graceDays: null, noticeDays: 14, electricity: submeter }
  expect(effectiveKosSettings(db, there)).toEqual(business)
  expect(effectiveKosSettings(db)).toEqual({
    ...business,
    noticeDays: 7,
    water: { mode: 'METERAN' },
    rules: { pets: 'YES' },
  })
})

test.each([
  ['nothing', undefined],
  ['a damaged text', '{"graceDays":'],
  ['no object', '[1]'],
  ['damaged parts', '{"buildings":[],"rules":"x","guest":7,"late":[]}'],
])('gives the defaults for %s', async (_, text) => {
  const { db } = await testStore()
  db.execute("DELETE FROM settings WHERE key = 'kos'")
  if (text) {
    db.execute("INSERT INTO settings(key, value_json, updated_at) VALUES('kos', ?, '')", [text])
  }
  // `guest` and `late` come out undefined, which `toEqual` treats like a missing key.
  expect(effectiveKosSettings(db)).toEqual(nothingStored)
})
