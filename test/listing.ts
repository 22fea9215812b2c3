import { type DirectoryListing, emptyListing } from '../src/directory/listing/directory-listing'

/** What the public map needs of a building, and nothing more. */
export const completeListing: DirectoryListing = {
  ...emptyListing,
  listed: true,
  group: 'inap',
  types: ['inap.kos'],
  serviceModes: ['IN_STORE'],
  countryCode: 'ID',
  region: { id: '', code: '32', name: 'Jawa Barat' },
  city: { id: '', code: '32.73', name: 'Kota Bandung' },
  area: { id: '', code: '32.73.25', name: 'Cibiru' },
  latitudeE6: -6914744,
  longitudeE6: 107609510,
  locationSource: 'MANUAL',
}
