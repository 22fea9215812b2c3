import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { emptyListing } from './directory-listing'
import { saveDirectoryListing } from './save-listing'

/** The sample house as customers would see it; nothing of it is ever sent. */
export const seedSampleListing = (store: StoreService) =>
  saveDirectoryListing(store, resolveCurrentLocationId(store.db), {
    ...emptyListing,
    listed: true,
    group: 'inap',
    types: ['inap.kos'],
    description: 'Kos bersih dekat kampus, parkir motor luas.',
    serviceModes: ['IN_STORE'],
    countryCode: 'ID',
    region: { id: '', code: '32', name: 'Jawa Barat' },
    city: { id: '', code: '32.73', name: 'Kota Bandung' },
    area: { id: '', code: '32.73.25', name: 'Cibiru' },
    landmark: 'Seberang lapangan RT 03',
    latitudeE6: -6_914_744,
    longitudeE6: 107_709_810,
    locationSource: 'MANUAL',
    amenities: ['PARKING_MOTOR', 'WIFI'],
  })
