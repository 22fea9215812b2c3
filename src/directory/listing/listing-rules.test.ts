/*
 * Runs the listing's rules on a complete listing with a few fields changed, and compares every
 * issue that comes out. Since the unchanged listing has no issues, what appears is due to the
 * change. Field, code and order are all compared, so moving a check can break a case even when the
 * same issues are found.
 */
import { expect, test } from 'vitest'
import { completeListing } from '../../../test/listing'
import { type DirectoryListing, emptyListing } from './directory-listing'
import { validateDirectoryListing } from './listing-rules'

/**
 * Message texts are left out here, so wording can change without touching the table. The building
 * is a store unless a case says otherwise.
 */
const issuesOf = (changes: Partial<DirectoryListing>, type = 'STORE') =>
  validateDirectoryListing({ ...completeListing, ...changes }, type).map(
    ({ field, code }) => `${field} ${code}`,
  )

/**
 * The id is blank by default, as regions within Indonesia are known by their code. Abroad the id
 * is what counts, so those cases pass one of 24 hex digits.
 */
const ref = (code: string, name = 'X', id = '') => ({ id, code, name })
const id = '0123456789abcdef01234567'
/**
 * A valid foreign listing: the city has an id but no code, there is no area, and the point lies
 * outside Indonesia.
 */
const abroad: Partial<DirectoryListing> = {
  countryCode: 'MY',
  region: ref('MY-10', 'Selangor', id),
  city: ref('', 'Petaling', id),
  area: null,
  latitudeE6: 3139000,
  longitudeE6: 101686900,
}

// The empty listing passes while it is hidden and gets the whole row of REQUIRED issues once it is
// listed. A malformed value is different: the bad timezone is reported although that listing is
// not shown.
test('only what is shown has to be complete', () => {
  expect(issuesOf({})).toEqual([])
  expect(issuesOf(abroad)).toEqual([])
  expect(issuesOf({ ...emptyListing })).toEqual([])
  expect(issuesOf({ ...emptyListing, listed: true }, 'WAREHOUSE')).toEqual([
    ...['listed WAREHOUSE', 'group REQUIRED', 'types REQUIRED', 'serviceModes REQUIRED'],
    ...['countryCode REQUIRED', 'region REQUIRED', 'city REQUIRED', 'area REQUIRED'],
    'location REQUIRED',
  ])
  expect(issuesOf({ ...emptyListing, timezone: 'Jakarta?' })).toEqual(['timezone INVALID'])
})

// Several rows pin a border or an order of checks. Eighty houses are 160 UTF-16 units but 80
// letters, so they fit. City 33.74 breaks with its province and also with the area below it,
// whereas a missing province is blamed on the city alone, because the area still fits its city. A
// blank postal code fails within Indonesia and passes abroad.
test.each<[Partial<DirectoryListing>, string[]]>([
  [{ group: 'kos' }, ['group UNKNOWN']],
  [{ types: ['makan.kafe', 'inap.kos'] }, ['types NOT_IN_GROUP']],
  [{ extraTypes: ['inap.kos'] }, ['extraTypes DUPLICATE']],
  [
    { extraTypes: ['makan.kafe', 'x', 'inap.villa'] },
    ['extraTypes TOO_MANY', 'extraTypes UNKNOWN', 'extraTypes SAME_GROUP'],
  ],
  [{ name: '🏠'.repeat(80) }, []],
  [{ name: 'k'.repeat(81) }, ['name TOO_LONG']],
  [{ serviceModes: ['ONLINE', 'ONLINE', 'X'] }, ['serviceModes DUPLICATE', 'serviceModes UNKNOWN']],
  [{ classFormats: ['PRIVATE'] }, ['classFormats NOT_EDUCATION']],
  [{ classFormats: ['PRIVATE'], extraTypes: ['belajar.mengaji'] }, []],
  [{ serviceRadiusM: 0 }, ['serviceRadiusM INVALID']],
  [{ serviceRadiusM: 200_000 }, []],
  [{ serviceRadiusM: 200_001 }, ['serviceRadiusM INVALID']],
  [{ serviceAreas: ['32', '32', id] }, ['serviceAreas DUPLICATE', 'serviceAreas INVALID']],
  [{ ...abroad, serviceAreas: ['32', id] }, ['serviceAreas INVALID']],
  [{ city: ref('33.74') }, ['city PARENT_MISMATCH', 'area PARENT_MISMATCH']],
  [{ region: null }, ['region REQUIRED', 'city PARENT_MISMATCH']],
  [{ area: null }, ['area REQUIRED']],
  [{ area: ref(' ', 'Cibiru', id) }, ['area REQUIRED']],
  [{ area: ref('32.73.25', 'Cibiru', 'X') }, ['area INVALID']],
  [{ subarea: ref('32.73.25.1', '') }, ['subarea INVALID']],
  [{ subarea: ref('32.73.25.1001', '') }, ['subarea REQUIRED']],
  [{ ...abroad, city: ref('MY-1', 'Petaling') }, ['city INVALID']],
  [{ ...abroad, city: null, area: ref('', 'X', id) }, ['city REQUIRED', 'area PARENT_MISMATCH']],
  [{ postalCode: '4061' }, ['postalCode INVALID']],
  [{ postalCode: ' ' }, ['postalCode INVALID']],
  [{ ...abroad, postalCode: ' ' }, []],
  [{ ...abroad, postalCode: 'SW1A 1AA' }, []],
  [{ longitudeE6: null }, ['location HALF_POINT']],
  [{ latitudeE6: 91_000_000 }, ['location OUT_OF_RANGE']],
  [{ latitudeE6: 6_914_744 }, ['location OUTSIDE_INDONESIA']],
  [{ latitudeE6: null, longitudeE6: null, serviceModes: ['ONLINE'] }, []],
  [
    { latitudeE6: null, longitudeE6: null, serviceModes: ['ONLINE', 'DELIVERY'] },
    ['location REQUIRED'],
  ],
  [{ locationSource: 'MAP' }, ['locationSource UNKNOWN']],
  [{ locationAccuracyM: 1.5 }, ['locationAccuracyM INVALID']],
  [{ whatsapp: '+62 812' }, ['whatsapp INVALID']],
  [{ whatsapp: '0060 12-345 6789' }, []],
  [{ social: { instagram: '@kos.melati_1', tiktok: 'kos melati' } }, ['social INVALID']],
  [{ social: { website: 'kosmelati.id' } }, ['social INVALID']],
  [{ social: { website: 'HTTPS://kosmelati.id' } }, []],
  [{ amenities: ['AC', 'AC', 'POOL'] }, ['amenities DUPLICATE', 'amenities UNKNOWN']],
  [{ tempClosedUntil: '2024-02-29' }, []],
  [{ tempClosedUntil: '2023-02-29' }, ['tempClosedUntil INVALID']],
  [{ tempClosedUntil: '2024-2-9' }, ['tempClosedUntil INVALID']],
])('%j has %j', (changes, issues) => expect(issuesOf(changes)).toEqual(issues))

// The regions of the complete listing have codes but no ids. Once "id" is taken for a foreign
// country, those codes no longer suffice and each level is INVALID.
test('a country in small letters is none, and the rest counts as abroad', () => {
  expect(issuesOf({ countryCode: 'id' })).toEqual([
    ...['countryCode INVALID', 'region INVALID', 'city INVALID', 'area INVALID'],
  ])
})

// The wrong city is named as "Kota Semarang" and the type by its label, not by their codes. The
// order is that of the checks: categories, service, then regions.
test('what is wrong is said with the names that people chose', () => {
  const listing = { ...completeListing, city: ref('33.74', 'Kota Semarang'), area: null }
  const messages = (changes: Partial<DirectoryListing>) =>
    validateDirectoryListing({ ...listing, ...changes }, 'STORE').map(({ message }) => message)
  expect(messages({ types: ['makan.kafe'], serviceRadiusM: 0 })).toEqual([
    'Kafe bukan bagian dari Penginapan — pilih di "Juga melayani"',
    'Jarak layanan 1 m – 200 km',
    'Kota Semarang tidak berada di provinsi yang dipilih',
    'Pilih kecamatan',
  ])
})
