/*
 * Checks the short listing form of store setup, from its defaults for a business type to the
 * listing read from it.
 */
import { expect, test } from 'vitest'
import { newSetupListing, readSetupListing, withGroup } from './setup-form'

const usual = newSetupListing('KOS')

test('a new kos is a kos on the map, unless its owner says otherwise', () => {
  expect(readSetupListing(usual)).toMatchObject({
    listed: true,
    group: 'inap',
    types: ['inap.kos'],
    serviceModes: ['IN_STORE'],
    countryCode: 'ID',
    region: null,
    latitudeE6: null,
    locationSource: null,
  })
  // An owner who declines gets no listing at all, not an unlisted one.
  expect(readSetupListing({ ...usual, wanted: false })).toBeUndefined()
})

test('another group has other types, and the usual one comes back with its group', () => {
  const other = withGroup(usual, 'makan', 'KOS')
  expect(other.types).toEqual([])
  expect(withGroup(other, 'inap', 'KOS').types).toEqual(['inap.kos'])
  const edited = { ...usual, types: ['inap.villa'] }
  // toBe demands the very same object: choosing the current group again must not reset types that
  // were edited by hand.
  expect(withGroup(edited, 'inap', 'KOS')).toBe(edited)
})
