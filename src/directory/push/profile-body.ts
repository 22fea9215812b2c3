/*
 * Gathers the store's own details and one entry for each location that isn't deleted into a plain
 * object, or gives undefined without a business row. pushPublicProfile turns it into JSON text and
 * compares that with the text last sent, so the order of rows and keys has to stay fixed. A
 * listable outlet carries its profile and its prices, which publicPrices works out for the given
 * moment.
 */
import { isoUtc } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { appIdentity } from '../../values/identity'
import { type JsonObject, readJson } from '../../values/json'
import { publicPrices } from './public-items'

type LocationRow = Row<'locations'>

// biome-ignore format: a list to read along
const publicProfileColumns: readonly (keyof LocationRow)[] = [
  'public_listed', 'public_group', 'public_types_json', 'public_extra_types_json',
  'public_category_suggestion', 'public_name', 'public_description', 'public_hide_exact',
  'service_modes_json', 'class_formats_json', 'service_radius_m', 'service_areas_json',
  'country_code', 'region_id', 'region_code', 'region_name', 'city_id', 'city_code',
  'city_name', 'area_id', 'area_code', 'area_name', 'subarea_id', 'subarea_code',
  'subarea_name', 'postal_code', 'address_landmark', 'location_source',
  'location_accuracy_m', 'whatsapp', 'social_json', 'amenities_json', 'temp_closed_until',
  'temp_closed_note', 'public_listed_at', 'public_listed_by', 'timezone', 'name', 'type',
  'address', 'phone', 'opening_hours_json', 'latitude_e6', 'longitude_e6',
  'public_consent_version',
]

/**
 * What the directory is told of the store. The same data gives the same text, by which the push knows
 * that nothing changed. undefined: there is no store yet.
 */
export function buildPublicProfileBody(db: LocalDb, now: Date) {
  const business = db.selectOne<Row<'business_profile'>>(
    'SELECT * FROM business_profile ORDER BY created_at, id LIMIT 1',
  )
  if (!business) return undefined
  const pricesChangedAt = db.selectOne<{ at: string | null }>(
    'SELECT MAX(updated_at) AS at FROM items WHERE public_price = 1 AND deleted_at IS NULL',
  )?.at
  const outlets = db
    .select<LocationRow>('SELECT * FROM locations WHERE deleted_at IS NULL ORDER BY id')
    .map((row) => {
      // The sort is by text, so the three times must share one format. MAX gives null when no item
      // has a public price; the empty string then sorts first and can't win over a real time.
      const times = [row.updated_at, business.updated_at, pricesChangedAt ?? '']
      const outlet = { locationId: row.id, updatedAt: times.sort().at(-1)! }
      // An outlet that may not be shown stays in the list: listed: false is what takes it off the
      // map.
      if (!isOutletListable(row)) return { ...outlet, listed: false }
      // JSON.stringify drops undefined but writes null, so a column without a value keeps its key
      // in the text.
      const profile = Object.fromEntries(
        publicProfileColumns.map((column) => [column, row[column] ?? null]),
      )
      // A price change that starts between two runs alters the text, although nobody saved
      // anything.
      return { ...outlet, listed: true, profile, prices: publicPrices(db, row.id, isoUtc(now)) }
    })
  return {
    app: appIdentity.application,
    appVersion: appIdentity.version,
    business: businessBlock(business),
    outlets,
  }
}

/**
 * A null in active counts as active, while public_listed must be exactly 1.
 */
export const isOutletListable = (row: LocationRow) =>
  row.public_listed === 1 &&
  row.type !== 'WAREHOUSE' &&
  (row.active ?? 1) === 1 &&
  !row.archived_at &&
  !row.deleted_at

function businessBlock({ name, business_type, timezone, opening_hours_json }: BusinessRow) {
  const openingHours = readJson(opening_hours_json, 'business_profile.opening_hours_json')
  // A null or empty type or timezone spreads to nothing, so its key is left out instead of sent as
  // null.
  const block: JsonObject = {
    name,
    ...(business_type && { businessType: business_type }),
    ...(timezone && { timezone }),
    ...(openingHours !== undefined && { openingHours }),
    paymentMethods: [],
  }
  return block
}

type BusinessRow = Row<'business_profile'>
