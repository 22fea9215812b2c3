/*
 * Checks the trip from a stored listing to typed form text and back, with each case changing a few
 * fields of an otherwise untouched form. The cases cover where a point came from, which values
 * fall away with another choice, and which field a refusal names.
 */
import { expect, test } from 'vitest'
import { completeListing } from '../../../test/listing'
import type { DirectoryListing } from './directory-listing'
import {
  inKeptOrder,
  isDetailRefused,
  type ListingForm,
  listingForm,
  pointText,
  readListingForm,
  readServiceRadius,
  serviceRadiusText,
} from './listing-form'

/**
 * The two coordinates are whole millionths of a degree, and the accuracy sits on a half so that
 * rounding shows: 12.5 has to be saved as 13.
 */
const fix = { latitudeE6: -6914744, longitudeE6: 107709810, accuracy: 12.5 }
const fromGps: DirectoryListing = {
  ...completeListing,
  locationSource: 'GPS',
  locationAccuracyM: 8,
}

/**
 * `stored` both fills the form and is handed to the reader, so whatever a case leaves alone is
 * compared with the listing it came from.
 */
const read = (changes: Partial<ListingForm> = {}, stored = fromGps) =>
  readListingForm({ ...listingForm(stored, ''), ...changes }, stored)

// The optional fields are filled in here, because empty ones would come back equal even if the
// reader lost them.
test('a form that nobody touched gives the listing it was filled from', () => {
  const full: DirectoryListing = {
    ...fromGps,
    serviceRadiusM: 2500,
    social: { instagram: 'kosmelati' },
    tempClosedUntil: '2030-03-06',
    tempClosedNote: 'Libur Lebaran',
  }
  expect(read({}, full)).toEqual(full)
})

// The source depends on the exact text. With the last digit at 5 instead of 4 the text no longer
// equals that of the fix, so GPS and its 13 m both go.
test.each([
  ['as the phone found it', { location: pointText(fix), fix }, 'GPS', 13],
  ['with one digit changed', { location: '-6.914745, 107.709810', fix }, 'MANUAL', null],
  ['from a link', { location: 'https://maps.example/@-6.9,107.6,17z' }, 'LINK', null],
  ['taken away', { location: ' ' }, null, null],
])('a point %s', (_, changes, locationSource, locationAccuracyM) => {
  expect(read(changes)).toMatchObject({ locationSource, locationAccuracyM })
})

// The stored listing has neither the catch-all group, a closing date, an education type nor a
// foreign country, so each typed value loses what it hangs on.
test('what depends on another choice goes with it', () => {
  const typed = {
    categorySuggestion: ' Kos hewan ',
    tempClosedNote: 'Libur',
    classFormats: ['PRIVATE'],
    timezone: 'Asia/Kuala_Lumpur',
    social: { instagram: ' ', tiktok: '', website: '' },
  }
  expect(read(typed)).toMatchObject({
    categorySuggestion: null,
    tempClosedNote: null,
    classFormats: [],
    timezone: null,
    social: null,
  })
  // With the group, country and type changed, the same typed values survive, and the suggestion
  // comes back trimmed.
  const elsewhere = { ...typed, group: 'lainnya', countryCode: 'MY', types: ['belajar.les-privat'] }
  expect(read(elsewhere)).toMatchObject({
    categorySuggestion: 'Kos hewan',
    timezone: 'Asia/Kuala_Lumpur',
  })
})

test('what can not be read is refused at its field, and never saved as nothing', () => {
  // When nothing is thrown this returns the listing itself, which has no `field` to match, so a
  // silent success fails the test.
  const refusal = (changes: Partial<ListingForm>) => {
    try {
      return read(changes)
    } catch (error) {
      return error
    }
  }
  const point = refusal({ location: 'https://maps.app.goo.gl/AbC' })
  expect(point).toMatchObject({
    field: 'location',
    message: expect.stringMatching('^Titik lokasi: Tautan pendek'),
  })
  expect(isDetailRefused(point)).toBe(false)
  expect(isDetailRefused(refusal({ serviceRadiusM: 'lima' }))).toBe(true)
})

// Comma and point both mark decimals. "0,0004" is 0.4 m and becomes 0, not null, because null
// would mean any distance.
test('a distance is typed in kilometres', () => {
  expect([5000, 2500, 1250].map(serviceRadiusText)).toEqual(['5', '2,5', '1,25'])
  expect(['5', '2,5', ' 1.25 ', '0,0004', ' '].map(readServiceRadius)).toEqual([
    ...[5000, 2500, 1250, 0, null],
  ])
})

test('the type on the card stays first while it stays chosen', () => {
  expect(inKeptOrder(['a', 'b', 'c'], ['c', 'd', 'a'])).toEqual(['a', 'c', 'd'])
})
