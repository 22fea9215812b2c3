/*
 * Translates between a building's public listing and its columns in `locations`. listingOf reads
 * leniently, turning what it can't use into null, false or an empty list; listingColumns trims
 * texts, stores nothing as null, and derives the time zone in Indonesia from the region. The two
 * mirror each other, so a new field needs its place in both. listingForAudit makes the coarser
 * copy for the activity log, with the point rounded by the functions at the end.
 */
import { directoryCatalog } from '../../catalog/directory-catalog'
import type { Row, RowChanges } from '../../db/schema/tables'
import { normalizeIdPhone } from '../../values/account-rules'
import { isIndonesiaCode } from '../../values/country'
import type { Day } from '../../values/days'
import { isText, readJsonList, readJsonObject, textOrNull } from '../../values/json'
import type { RegionRef } from '../regions/region-pick'

/** From the province down to the village. */
export const regionLevels = ['region', 'city', 'area', 'subarea'] as const

export type RegionLevelName = (typeof regionLevels)[number]

/**
 * These keys also limit what is read and written: any other key in the stored JSON is dropped.
 */
export const socialKeys = ['instagram', 'tiktok', 'website'] as const

export type SocialLinks = Partial<Record<(typeof socialKeys)[number], string>>

/** How a building presents itself on the public map. The order is that of the activity log. */
export interface DirectoryListing {
  listed: boolean
  /** "inap" */
  group: string | null
  /** Of that group; the first stands on the card that customers see. */
  types: string[]
  /** "Juga melayani": types of other groups. */
  extraTypes: string[]
  /** The owner's own word for a kind of business that the list lacks. */
  categorySuggestion: string | null
  /** null: the name of the business. */
  name: string | null
  description: string | null
  /** Customers see the region and about where it is. */
  hideExact: boolean
  serviceModes: string[]
  /** Only of schools. */
  classFormats: string[]
  /** null: any distance. */
  serviceRadiusM: number | null
  /** Codes of regions in Indonesia, ids of those elsewhere. */
  serviceAreas: string[]
  countryCode: string | null
  region: RegionRef | null
  city: RegionRef | null
  area: RegionRef | null
  subarea: RegionRef | null
  postalCode: string | null
  landmark: string | null
  /** In degrees times 1,000,000. */
  latitudeE6: number | null
  longitudeE6: number | null
  /** "GPS", "LINK" or "MANUAL" */
  locationSource: string | null
  locationAccuracyM: number | null
  /** null: the building's phone number. */
  whatsapp: string | null
  /**
   * Instagram and TikTok names are saved without a leading @; null means that there are no links.
   */
  social: SocialLinks | null
  amenities: string[]
  /** The last day of it. */
  tempClosedUntil: Day | null
  tempClosedNote: string | null
  /**
   * In Indonesia this is replaced on saving by the zone of the region; elsewhere the chosen one is
   * kept.
   */
  timezone: string | null
}

export type LocationRow = Row<'locations'>

/**
 * Spreading this copies the references to its lists, so replace a list and don't push into it, or
 * every listing made from it changes.
 */
export const emptyListing: DirectoryListing = {
  listed: false,
  group: null,
  types: [],
  extraTypes: [],
  categorySuggestion: null,
  name: null,
  description: null,
  hideExact: false,
  serviceModes: [],
  classFormats: [],
  serviceRadiusM: null,
  serviceAreas: [],
  countryCode: null,
  region: null,
  city: null,
  area: null,
  subarea: null,
  postalCode: null,
  landmark: null,
  latitudeE6: null,
  longitudeE6: null,
  locationSource: null,
  locationAccuracyM: null,
  whatsapp: null,
  social: null,
  amenities: [],
  tempClosedUntil: null,
  tempClosedNote: null,
  timezone: null,
}

/** Other devices wrote some of these rows: what can't be read counts as not set. */
export const listingOf = (row: LocationRow): DirectoryListing => ({
  listed: row.public_listed === 1,
  group: textOrNull(row.public_group),
  types: listOf(row, 'public_types_json'),
  extraTypes: listOf(row, 'public_extra_types_json'),
  categorySuggestion: textOrNull(row.public_category_suggestion),
  name: textOrNull(row.public_name),
  description: textOrNull(row.public_description),
  hideExact: row.public_hide_exact === 1,
  serviceModes: listOf(row, 'service_modes_json'),
  classFormats: listOf(row, 'class_formats_json'),
  serviceRadiusM: wholeOf(row.service_radius_m),
  serviceAreas: listOf(row, 'service_areas_json'),
  countryCode: textOrNull(row.country_code),
  region: regionOf(row, 'region'),
  city: regionOf(row, 'city'),
  area: regionOf(row, 'area'),
  subarea: regionOf(row, 'subarea'),
  postalCode: textOrNull(row.postal_code),
  landmark: textOrNull(row.address_landmark),
  latitudeE6: wholeOf(row.latitude_e6),
  longitudeE6: wholeOf(row.longitude_e6),
  locationSource: textOrNull(row.location_source),
  locationAccuracyM: wholeOf(row.location_accuracy_m),
  whatsapp: textOrNull(row.whatsapp),
  social: socialOf(row),
  amenities: listOf(row, 'amenities_json'),
  tempClosedUntil: textOrNull(row.temp_closed_until),
  tempClosedNote: textOrNull(row.temp_closed_note),
  timezone: textOrNull(row.timezone),
})

/**
 * The fraction is cut toward zero, -6.9 → -6; texts, NaN and infinities become null.
 */
const wholeOf = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? Math.trunc(value) : null

/**
 * Bad entries are dropped one by one, so a single one doesn't cost the whole list.
 */
const listOf = (row: LocationRow, column: keyof LocationRow) =>
  readJsonList(row[column], `locations.${column}`).filter((entry) => typeof entry === 'string')

/**
 * An id or a code makes a region; a name alone gives null. Missing parts become empty texts, which
 * regionColumns turns back into null.
 */
function regionOf(row: LocationRow, level: RegionLevelName): RegionRef | null {
  const [id, code] = [textOrNull(row[`${level}_id`]), textOrNull(row[`${level}_code`])]
  if (!id && !code) return null
  return { id: id ?? '', code: code ?? '', name: textOrNull(row[`${level}_name`]) ?? '' }
}

function socialOf(row: LocationRow): SocialLinks | null {
  const stored = readJsonObject(row.social_json, 'locations.social_json')
  const links = socialKeys.flatMap((key) => (isText(stored[key]) ? [[key, stored[key]]] : []))
  return links.length > 0 ? Object.fromEntries(links) : null
}

/**
 * A WhatsApp number that can't be normalized is kept as trimmed text, so this is no check: whoever
 * saves must refuse a bad number beforehand. `satisfies` compares the keys with the columns of the
 * table while keeping the exact type.
 */
export const listingColumns = (listing: DirectoryListing) =>
  ({
    public_listed: Number(listing.listed),
    public_group: listing.group,
    public_types_json: listJson(listing.types),
    public_extra_types_json: listJson(listing.extraTypes),
    public_category_suggestion: trimmed(listing.categorySuggestion),
    public_name: trimmed(listing.name),
    public_description: trimmed(listing.description),
    public_hide_exact: Number(listing.hideExact),
    service_modes_json: listJson(listing.serviceModes),
    class_formats_json: listJson(listing.classFormats),
    service_radius_m: listing.serviceRadiusM,
    service_areas_json: listJson(listing.serviceAreas),
    country_code: listing.countryCode,
    ...regionColumns(listing),
    postal_code: trimmed(listing.postalCode),
    address_landmark: trimmed(listing.landmark),
    latitude_e6: listing.latitudeE6,
    longitude_e6: listing.longitudeE6,
    location_source: listing.locationSource,
    location_accuracy_m: listing.locationAccuracyM,
    whatsapp: normalizeDirectoryWhatsapp(listing.whatsapp) ?? trimmed(listing.whatsapp),
    social_json: socialJson(listing.social),
    amenities_json: listJson(listing.amenities),
    temp_closed_until: trimmed(listing.tempClosedUntil),
    temp_closed_note: trimmed(listing.tempClosedNote),
    timezone: directoryTimezone(listing),
  }) satisfies RowChanges<'locations'>

/**
 * null, undefined and blank text all end as null.
 */
const trimmed = (text: string | null | undefined) => text?.trim() || null

/**
 * An empty list must be null and not "[]": hasDirectoryData takes any value in the columns for
 * types and service modes as a sign that somebody has described the building, and then no listing
 * is proposed.
 */
const listJson = (list: readonly string[]) => (list.length > 0 ? JSON.stringify(list) : null)

type RegionColumn = `${RegionLevelName}_${'id' | 'code' | 'name'}`

/**
 * Gives all twelve columns each time, so that clearing a level also clears what the row held.
 * Without an id or a code the name goes too, since regionOf wouldn't read it back.
 */
const regionColumns = (listing: DirectoryListing) =>
  Object.fromEntries(
    regionLevels.flatMap((level) => {
      const { id, code, name } = listing[level] ?? {}
      const isKnown = trimmed(id) || trimmed(code)
      // For a missing level the three parts are undefined, but their keys remain, so the columns
      // are still written, as null.
      return Object.entries({ id, code, name }).map(([part, text]) => [
        `${level}_${part}`,
        isKnown ? trimmed(text) : null,
      ])
    }),
  ) as Record<RegionColumn, string | null>

function socialJson(social: SocialLinks | null) {
  const links = socialKeys.flatMap((key) => {
    const link = trimmed(social?.[key])
    const kept = key === 'website' ? link : link?.replace(/^@/, '')
    return kept ? [[key, kept]] : []
  })
  return links.length > 0 ? JSON.stringify(Object.fromEntries(links)) : null
}

/** "0060 12-345 6789" → "+60123456789"; undefined: no number that WhatsApp could know. */
export function normalizeDirectoryWhatsapp(text: string | null | undefined) {
  // This comes first because it also takes local forms: "0812-3456-7890" → "+6281234567890".
  const here = normalizeIdPhone(text)
  if (here) return here
  // Separators go before the prefix is replaced: "0060 12-345 6789" → "0060123456789" →
  // "+60123456789".
  const abroad = (text ?? '').replace(/[\s().-]/g, '').replace(/^00/, '+')
  // Takes 7 to 15 digits after the plus, the first not 0. +62 is ruled out so that a number
  // refused by the Indonesian rule can't pass as a foreign one; a foreign number without + or 00
  // is refused as well.
  return /^\+(?!62)[1-9]\d{6,14}$/.test(abroad) ? abroad : undefined
}

/** The official codes of Indonesia. */
export const regionCodePatterns: Record<RegionLevelName, RegExp> = {
  region: /^\d{2}$/,
  city: /^\d{2}\.\d{2}$/,
  area: /^\d{2}\.\d{2}\.\d{2}$/,
  subarea: /^\d{2}\.\d{2}\.\d{2}\.\d{4}$/,
}

/**
 * The text must fit one level as a whole: "32.73" is a city, "32.7" is nothing.
 */
export const isRegionCode = (text: string) =>
  Object.values(regionCodePatterns).some((pattern) => pattern.test(text))

/**
 * In Indonesia a missing or unreadable region gives null, even if a zone was chosen.
 */
const directoryTimezone = ({ countryCode, region, timezone }: DirectoryListing) =>
  isIndonesiaCode(countryCode) ? timeZoneForRegionCode(region?.code.trim()) : trimmed(timezone)

// Bali, Nusa Tenggara, most of Kalimantan, Sulawesi.
const provincesOfMakassar = '51 52 53 63 64 65 71 72 73 74 75 76'.split(' ')

/**
 * A code of any level will do, as only its first two digits count: "32.73" → "32" → Asia/Jakarta.
 */
export function timeZoneForRegionCode(code: string | undefined) {
  if (!code || !isRegionCode(code)) return null
  const province = code.slice(0, 2)
  // Both sides have two digits, so comparing texts follows the numbers. Whether such a province
  // exists isn't checked: "99" lands here, too.
  if (province >= '81') return 'Asia/Jayapura'
  return provincesOfMakassar.includes(province) ? 'Asia/Makassar' : 'Asia/Jakarta'
}

const { auditPointDecimals } = directoryCatalog.storeCategories

/** As the activity log keeps it: nobody reads from it at which door the owner stood. */
export const listingForAudit = (listing: DirectoryListing) => ({
  ...listing,
  ...Object.fromEntries(regionLevels.map((level) => [level, regionForAudit(listing[level])])),
  latitudeE6: roundPointForAudit(listing.latitudeE6),
  longitudeE6: roundPointForAudit(listing.longitudeE6),
})

/**
 * A blank id is logged as null, the way regionColumns stores it.
 */
const regionForAudit = (region: RegionRef | null) => region && { ...region, id: region.id || null }

/**
 * A missing coordinate stays null, as 0 would be a real place.
 */
export const roundPointForAudit = (valueE6: number | null) =>
  valueE6 === null ? null : roundE6ToDecimals(valueE6, auditPointDecimals)

/** Halves go away from zero: -6914744 → -6915000 with three decimals. */
export function roundE6ToDecimals(valueE6: number, decimals: number) {
  // The step in millionths of a degree, with decimals held between 0 and 6: three give 1,000, and
  // six give 1, which leaves a whole value as it is.
  const unit = 10 ** (6 - Math.min(6, Math.max(0, decimals)))
  // Rounding the absolute value treats both signs alike: 6914744 + 500 = 6915244, which is 6915
  // whole steps, so 6915000.
  const size = Math.floor((Math.abs(valueE6) + Math.floor(unit / 2)) / unit) * unit
  // `0 - size` gives 0 for a size of 0, where `-size` would give -0.
  return valueE6 < 0 ? 0 - size : size
}
