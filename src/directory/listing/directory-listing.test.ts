/*
 * Checks the way of a listing into its row and back, along with the rules for WhatsApp numbers,
 * time zones and rounded points. Most cases start from completeListing and change only the fields
 * in question.
 */
import { expect, test } from 'vitest'
import { completeListing } from '../../../test/listing'
import type { Row } from '../../db/schema/tables'
import { listingColumns, listingOf, roundE6ToDecimals } from './directory-listing'

/**
 * The cast lets a test give just the columns it needs; the others read as undefined.
 */
const rowOf = (columns: object) => columns as Row<'locations'>

test('a listing comes back from its row as it was kept', () => {
  // These values already have the form in which they are kept, such as an international number and
  // the zone of the region; otherwise the result would differ from the input.
  const listing = {
    ...completeListing,
    name: 'Kos Melati',
    whatsapp: '+6281234567890',
    timezone: 'Asia/Jakarta',
    social: { instagram: 'kos.melati' },
    amenities: ['AC'],
    serviceAreas: ['32.73'],
  }
  expect(listingOf(rowOf(listingColumns(listing)))).toEqual(listing)
})

test('what other devices left damaged counts as not set', () => {
  // Each column is damaged in its own way: a number among texts is dropped, -6.9 is cut and not
  // rounded, '1' as a text isn't 1, and a region with only a name is none.
  const row = {
    public_types_json: '["inap.kos", 5]',
    amenities_json: 'AC',
    latitude_e6: -6.9,
    service_areas_json: '{}',
    social_json: '{"instagram":"","website":"https://a.id"}',
    region_id: '',
    region_code: '',
    region_name: 'Jawa Barat',
    public_listed: '1',
  }
  expect(listingOf(rowOf(row))).toMatchObject({
    listed: false,
    types: ['inap.kos'],
    amenities: [],
    serviceAreas: [],
    latitudeE6: -6,
    social: { website: 'https://a.id' },
    region: null,
  })
})

test('texts are kept clean, and nothing as null', () => {
  // The subarea loses its name because id and code are both blank, while the region is kept by its
  // code alone.
  const columns = listingColumns({
    ...completeListing,
    name: '  ',
    extraTypes: [],
    subarea: { id: '', code: ' ', name: 'Cipadung' },
    social: { instagram: ' @kos.melati ', tiktok: ' ' },
  })
  expect(columns).toMatchObject({
    public_name: null,
    public_extra_types_json: null,
    region_id: null,
    region_code: '32',
    subarea_id: null,
    subarea_code: null,
    subarea_name: null,
    social_json: '{"instagram":"kos.melati"}',
  })
})

test.each([
  ['0812-3456-7890', '+6281234567890'],
  ['0060 12-345 6789', '+60123456789'],
  [' +62 812 ', '+62 812'], // refused before it is saved
])('the WhatsApp number %s is kept as %s', (whatsapp, kept) =>
  expect(listingColumns({ ...completeListing, whatsapp }).whatsapp).toBe(kept),
)

test.each([
  ['94', 'Asia/Jayapura'],
  ['61', 'Asia/Jakarta'],
  ['73', 'Asia/Makassar'],
  ['?', null],
])('province %s lies in %s, whatever was chosen', (code, zone) => {
  // '?' is no region code, so the zone becomes null and doesn't fall back to the chosen UTC.
  const region = { id: '', code, name: 'X' }
  expect(listingColumns({ ...completeListing, region, timezone: 'UTC' }).timezone).toBe(zone)
})

test('elsewhere the chosen time zone counts', () => {
  const abroad = { ...completeListing, countryCode: 'MY', timezone: ' Asia/Kuala_Lumpur ' }
  expect(listingColumns(abroad).timezone).toBe('Asia/Kuala_Lumpur')
})

test('points are rounded away from zero', () => {
  // The step is 1,000 here: 500 reaches the next one, -499 doesn't and must give 0, not -0, which
  // toEqual tells apart.
  const rounded = [-6914744, 107609510, 500, -499].map((value) => roundE6ToDecimals(value, 3))
  expect(rounded).toEqual([-6915000, 107610000, 1000, 0])
})
