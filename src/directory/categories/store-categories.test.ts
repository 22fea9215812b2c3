/*
 * Checks the lookups, labels and search of store categories against the real catalog, so the
 * expected codes, labels and counts must follow when the catalog changes.
 */
import { expect, test } from 'vitest'
import { searchStoreTypes, storeTypeChoices } from './search-store-types'
import {
  defaultStoreCategoryForBusinessType,
  storeCategoryGroupByCode,
  storeCategoryLabel,
  storeCategoryTypeByCode,
  storeCategoryTypes,
} from './store-categories'

test('types that came later stand at the end of their group', () => {
  expect(storeCategoryGroupByCode('inap')?.types.map(({ code }) => code)).toEqual([
    ...['inap.kos', 'inap.homestay-hotel'],
    ...['inap.villa', 'inap.hostel', 'inap.perkemahan-glamping'],
  ])
  // A later type whose group code matches no group would be missing from this list.
  expect(storeCategoryTypes).toHaveLength(126)
  expect(storeCategoryTypeByCode('inap.villa')?.group).toBe('inap')
  // A type, a group, and a code that is neither, which comes back unchanged.
  expect(['inap.villa', 'inap', 'baru'].map(storeCategoryLabel)).toEqual([
    ...['Villa & rumah harian', 'Penginapan', 'baru'],
  ])
})

test('a business type has the category that it most likely is', () => {
  expect(defaultStoreCategoryForBusinessType('KOS')).toEqual({ group: 'inap', type: 'inap.kos' })
  for (const none of ['IURAN', null]) {
    expect(defaultStoreCategoryForBusinessType(none)).toBeUndefined()
  }
})

test('names come before keywords, and those before the name of the group', () => {
  const found = searchStoreTypes('cuci')
  // The space before the label lets the pattern match only where a word starts, as the search
  // does.
  const isNamed = (code: string) => / cuci/i.test(` ${storeCategoryLabel(code)}`)
  const named = storeCategoryTypes.map(({ code }) => code).filter(isNamed)
  expect(named.length).toBeGreaterThan(2)
  // Sorting is stable, so types of equal rank keep the order of the catalog.
  expect(found.slice(0, named.length)).toEqual(named)
  expect(found.indexOf('kinclong.tukang-kebun')).toBeGreaterThan(named.length) // "Cuci & Kebersihan"
  expect(searchStoreTypes('warteg')).toEqual(['makan.warung-makan'])
  expect(searchStoreTypes('KÁFÉ')).toEqual(searchStoreTypes('kafe'))
  // Word order doesn't matter: each typed word may start any word of the same name.
  expect(searchStoreTypes('cuci-motor')).toEqual(searchStoreTypes('motor cuci'))
})

test('a picker offers all, what is searched, or nothing', () => {
  const isLodging = (code: string) => code.startsWith('inap.')
  expect(storeTypeChoices(' ', isLodging)).toHaveLength(5)
  expect(storeTypeChoices('villa', isLodging)).toEqual(['inap.villa'])
  expect(storeTypeChoices('villa', (code) => !isLodging(code))).toEqual([])
  // '?!' isn't blank, so it counts as a search, but it folds to no words and finds nothing; ' '
  // above means no search.
  expect(storeTypeChoices('?!', isLodging)).toEqual([])
})
