/*
 * Works out the listing that a building starts from before anybody has described it. The business
 * type gives a default category, and for some types the stored settings name more exact ones that
 * replace it. `splitStoreTypes` then divides these into one main group and extras from other
 * groups. The point comes from the location's row, and nothing is saved here.
 */
import { directoryCatalog } from '../../catalog/directory-catalog'
import type { LocalDb } from '../../db/local-db'
import { readSettingObject } from '../../store/settings'
import {
  defaultStoreCategoryForBusinessType,
  storeCategoryTypeByCode,
} from '../categories/store-categories'
import { readCareSettings } from './care-settings'
import { type DirectoryListing, emptyListing, type LocationRow } from './directory-listing'
import { readPetSettings } from './pet-settings'
import { readTripServiceSettings } from './trip-service'

const { lodging, rental, pet, care, storeCategories } = directoryCatalog

/** What a building that was never described starts from: the business knows most of it. */
export function proposeDirectoryListing(
  db: LocalDb,
  row: LocationRow,
  businessType: string | null,
): DirectoryListing {
  // The order of the spreads matters: types found in the settings replace the default. If none are
  // found, `splitStoreTypes` gives undefined, which spreads to nothing and leaves the default in
  // place.
  return {
    ...defaultDirectoryListingFor(businessType),
    ...splitStoreTypes(storeTypesOfBusiness(db, businessType)),
    serviceModes: serviceModesOf(db, businessType),
    hideExact: businessType === 'JASTIP',
    latitudeE6: row.latitude_e6,
    longitudeE6: row.longitude_e6,
    locationSource: row.latitude_e6 === null ? null : 'MANUAL',
  }
}

/**
 * A business type without a category, such as IURAN, gets no group and no types, so these are left
 * for somebody to choose.
 */
export function defaultDirectoryListingFor(businessType: string | null): DirectoryListing {
  const category = defaultStoreCategoryForBusinessType(businessType)
  return {
    ...emptyListing,
    group: category?.group ?? null,
    types: category ? [category.type] : [],
    serviceModes: ['IN_STORE'],
    countryCode: 'ID',
  }
}

function serviceModesOf(db: LocalDb, businessType: string | null) {
  if (businessType === 'JASTIP') return ['ONLINE', 'DELIVERY']
  if (businessType === 'CATERING') return ['DELIVERY', 'PICKUP']
  // The trip settings are read for a laundry alone. Other types count as NONE, even if such
  // settings are stored.
  const trips = businessType === 'LAUNDRY' ? readTripServiceSettings(db).mode : 'NONE'
  // PICKUP adds only PICKUP to IN_STORE, BOTH adds the two, and NONE leaves IN_STORE by itself.
  return [
    'IN_STORE',
    ...['PICKUP', 'DELIVERY'].filter((mode) => trips === mode || trips === 'BOTH'),
  ]
}

/**
 * The order of the keys counts: the first chosen mode supplies the first type, and that type names
 * the group.
 */
const typesByLodgingMode: Record<string, string> = {
  ROOM: 'inap.homestay-hotel',
  UNIT: 'inap.villa',
  BED: 'inap.hostel',
  PITCH: 'inap.perkemahan-glamping',
}

/**
 * Several segments share one type; `splitStoreTypes` removes the repeats. Each segment in the
 * catalogue needs an entry here, because the lookup does not expect a gap.
 */
const typesByRentalSegment: Record<string, string> = {
  MOTOR: 'kendaraan.sewa-kendaraan',
  CAR: 'kendaraan.sewa-kendaraan',
  CAR_DRIVER: 'kendaraan.sewa-kendaraan',
  RV: 'kendaraan.sewa-kendaraan',
  CAMERA: 'acara.sewa-kamera',
  CAMPING: 'acara.sewa-alat-camping',
  PARTY: 'acara.sewa-alat-pesta',
  ATTIRE: 'acara.sewa-baju',
  BABY: 'rumah-tangga.sewa-perlengkapan-bayi',
}

/** From the settings of other kinds of businesses, whose stores a phone may have joined. */
function storeTypesOfBusiness(db: LocalDb, businessType: string | null): string[] {
  // Goes through the catalogue's entries, not the stored list, so unknown codes drop out and the
  // result has the catalogue's order. Anything stored that is not a list counts as nothing chosen.
  const chosenOf = <Entry extends { code: string }>(
    key: string,
    list: string,
    entries: readonly Entry[],
  ) => {
    const chosen = readSettingObject(db, key)[list]
    return Array.isArray(chosen) ? entries.filter(({ code }) => chosen.includes(code)) : []
  }
  switch (businessType) {
    case 'LODGING': {
      const modes = chosenOf('lodging', 'modes', lodging.modes).map(({ code }) => code)
      // Goes through the keys of the table, so BED and UNIT give the villa first and then the
      // hostel, however they were stored.
      return Object.keys(typesByLodgingMode)
        .filter((mode) => modes.includes(mode))
        .map((mode) => typesByLodgingMode[mode]!)
    }
    case 'RENTAL':
      return chosenOf('rental', 'segments', rental.segments).map(
        ({ code }) => typesByRentalSegment[code]!,
      )
    case 'PET':
      return categoriesOf(pet.serviceTypes, readPetSettings(db).serviceTypes)
    case 'SALON':
      return categoriesOf(care.serviceTypes, readCareSettings(db).serviceTypes)
    default:
      return []
  }
}

/**
 * One service can stand for several categories or for none, so the result may be longer or shorter
 * than the choice.
 */
const categoriesOf = (
  services: readonly { code: string; storeCategories: string[] }[],
  chosen: readonly string[],
) =>
  services
    .filter(({ code }) => chosen.includes(code))
    .flatMap(({ storeCategories }) => storeCategories)

/** The first type names the group; a few of other groups stand beside it. */
export function splitStoreTypes(codes: readonly string[]) {
  // Repeated codes count once, and codes unknown to the catalogue are dropped before the group is
  // chosen.
  const types = [...new Set(codes)].flatMap((code) => storeCategoryTypeByCode(code) ?? [])
  const group = types[0]?.group
  if (group === undefined) return undefined
  const codesOf = (list: typeof types) => list.map(({ code }) => code)
  // For a vehicle type followed by one for cameras, the vehicles give the group and the camera
  // type becomes an extra. Extras beyond the catalogue's limit are cut from the end.
  return {
    group,
    types: codesOf(types.filter((type) => type.group === group)),
    extraTypes: codesOf(types.filter((type) => type.group !== group)).slice(
      0,
      storeCategories.limits.extraTypesMax,
    ),
  }
}
