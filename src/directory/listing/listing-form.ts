/*
 * Turns a stored listing into the text and choices of an editable form, and turns the form back
 * into a listing. Both ways share the same text for a point and for a distance, so an untouched
 * field can be recognised and keeps its value. The reader needs the listing the form started from,
 * since the form itself does not hold where its point came from. Unreadable points and distances
 * throw an error tied to their field, while limits and required fields are not judged here.
 */
import { AppError } from '../../values/app-error'
import { isIndonesiaCode } from '../../values/country'
import { roundHalfUp } from '../../values/rounding'
import { storeCategoryOptionCodes } from '../categories/store-categories'
import type { GpsFix } from '../map-point/gps-fix'
import { degreesText, type MapPoint, parseMapPoint } from '../map-point/map-point'
import type { DirectoryListing, socialKeys } from './directory-listing'
import { isEducation } from './listing-rules'

/**
 * These are null in a listing when empty but '' in the form. The list drives both the type and the
 * filling in `listingForm`, while `readListingForm` names each one itself because some depend on
 * other choices.
 */
const textFields = [
  'categorySuggestion',
  'name',
  'description',
  'postalCode',
  'landmark',
  'whatsapp',
  'tempClosedNote',
] as const

type TextField = (typeof textFields)[number]

/**
 * The fields whose shape differs between listing and form. They are left out of the inherited type
 * so that the form can declare them anew, or replace them, as `location` and `fix` do for the four
 * point fields.
 */
type ReadField =
  | TextField
  | 'serviceRadiusM'
  | 'social'
  | 'latitudeE6'
  | 'longitudeE6'
  | 'locationSource'
  | 'locationAccuracyM'

/** What stands in the fields of a building's public profile, under the names of its listing. */
export interface ListingForm
  extends Omit<DirectoryListing, ReadField>,
    Record<TextField, string>,
    PointForm {
  /** In km: "2,5" */
  serviceRadiusM: string
  /**
   * Each key is present, with '' for a link that is not given, so a field can be bound to it
   * without a null check.
   */
  social: Record<(typeof socialKeys)[number], string>
  countryName: string
  address: string
}

/**
 * Kept apart from the whole form so that `readPoint` can also read a point where there is no
 * listing around it.
 */
export interface PointForm {
  /** Coordinates, or a link from a maps app. */
  location: string
  /** The phone's own position; it counts only while its coordinates stand in `location`. */
  fix: GpsFix | null
}

/**
 * No fix is set at the start, even for a point that once came from GPS. `readPoint` finds that
 * origin again by comparing the text with the stored listing.
 */
export function listingForm(listing: DirectoryListing, address: string): ListingForm {
  // Taking the four point fields out keeps them from leaking into the form through `kept`, where
  // they could disagree with `location`.
  const { latitudeE6, longitudeE6, locationSource, locationAccuracyM, ...kept } = listing
  const { serviceRadiusM, social, countryCode } = kept
  const texts = textFields.map((field) => [field, listing[field] ?? ''])
  return {
    ...kept,
    ...(Object.fromEntries(texts) as Record<TextField, string>),
    serviceRadiusM: serviceRadiusM === null ? '' : serviceRadiusText(serviceRadiusM),
    social: { instagram: '', tiktok: '', website: '', ...social },
    countryCode: countryCode || 'ID',
    countryName: isIndonesiaCode(countryCode) ? 'Indonesia' : countryCode!,
    address,
    location: storedPointText(listing),
    fix: null,
  }
}

/**
 * Fills the field and later serves as the yardstick for an unchanged point, so both uses must give
 * the same text. Half a point counts as none.
 */
const storedPointText = ({ latitudeE6, longitudeE6 }: DirectoryListing) =>
  latitudeE6 === null || longitudeE6 === null ? '' : pointText({ latitudeE6, longitudeE6 })

/** "-6.914744, 107.609810" */
export const pointText = ({ latitudeE6, longitudeE6 }: MapPoint) =>
  `${degreesText(latitudeE6)}, ${degreesText(longitudeE6)}`

/** undefined: nothing is typed. */
export const typedPoint = (text: string, countryCode: string | null) =>
  text.trim() ? parseMapPoint(text, countryCode) : undefined

/** Whoever edits the coordinates of a position makes them their own. */
export const currentFix = ({ location, fix }: PointForm) =>
  fix && location === pointText(fix) ? fix : undefined

/** `stored`: what the form started from, because a point that stays keeps where it came from. */
export function readListingForm(form: ListingForm, stored: DirectoryListing): DirectoryListing {
  // A value whose ground is gone is saved as null or an empty list even when its text still stands
  // in the form: a closing note without a date, a timezone within Indonesia.
  const { countryCode, group, types, extraTypes, tempClosedUntil } = form
  const read = (field: TextField) => form[field].trim() || null
  // The result follows the order of the catalog, not the order of picking. Filtering the catalog
  // also drops codes it does not know and makes a code picked twice appear once.
  const inOrder = (list: 'serviceModes' | 'classFormats' | 'amenities') =>
    storeCategoryOptionCodes(list).filter((code) => form[list].includes(code))
  // Blank links are dropped and the others trimmed. With none left the listing gets null instead
  // of an empty object.
  const social = Object.entries(form.social).flatMap(([key, link]) =>
    link.trim() ? [[key, link.trim()]] : [],
  )
  return {
    listed: form.listed,
    group,
    types,
    extraTypes,
    categorySuggestion: group === 'lainnya' ? read('categorySuggestion') : null,
    name: read('name'),
    description: read('description'),
    hideExact: form.hideExact,
    serviceModes: inOrder('serviceModes'),
    classFormats: isEducation(form) ? inOrder('classFormats') : [],
    serviceRadiusM: readServiceRadius(form.serviceRadiusM),
    serviceAreas: form.serviceAreas,
    countryCode,
    region: form.region,
    city: form.city,
    area: form.area,
    subarea: form.subarea,
    postalCode: read('postalCode'),
    landmark: read('landmark'),
    ...readPoint(form, countryCode, stored),
    whatsapp: read('whatsapp'),
    social: social.length > 0 ? Object.fromEntries(social) : null,
    amenities: inOrder('amenities'),
    tempClosedUntil,
    tempClosedNote: tempClosedUntil ? read('tempClosedNote') : null,
    timezone: isIndonesiaCode(countryCode) ? null : form.timezone,
  }
}

type ListingPoint = Pick<
  DirectoryListing,
  'latitudeE6' | 'longitudeE6' | 'locationSource' | 'locationAccuracyM'
>

/**
 * A blank text clears all four fields together, so no source or accuracy outlives its point.
 */
export function readPoint(
  form: PointForm,
  countryCode: string | null,
  stored?: DirectoryListing,
): ListingPoint {
  const typed = typedPoint(form.location, countryCode)
  if (!typed) {
    return { latitudeE6: null, longitudeE6: null, locationSource: null, locationAccuracyM: null }
  }
  // An unreadable point has to throw, because returning nulls would silently erase the stored one.
  if (!typed.ok) {
    throw new AppError('VALIDATION', `Titik lokasi: ${typed.message}`).at('location')
  }
  const { latitudeE6, longitudeE6, source } = typed
  const fix = currentFix(form)
  // The match is on the exact text. A stored GPS point with 8 m that nobody edits stays GPS with 8
  // m, although its coordinates read as plain text would count as typed by hand. A fresh fix goes
  // before this, and a new text takes the source that the parser found.
  const kept = stored && form.location === storedPointText(stored) ? stored : undefined
  return {
    latitudeE6,
    longitudeE6,
    locationSource: fix ? 'GPS' : (kept?.locationSource ?? source),
    locationAccuracyM: fix ? roundHalfUp(fix.accuracy) : (kept?.locationAccuracyM ?? null),
  }
}

/** 2500 → "2,5" */
export const serviceRadiusText = (metres: number) => String(metres / 1000).replace('.', ',')

/** "2,5" → 2500; null: any distance. */
export function readServiceRadius(text: string): number | null {
  // A point is a decimal mark here, never a thousands mark: "1.000" is 1 km and gives 1000 m.
  const typed = text.trim().replaceAll(',', '.')
  if (!typed) return null
  // Accepts "5", "2.5", ".5" and "5.", and refuses signs, letters and a second decimal mark.
  // `Number` alone would also take forms such as "1e3".
  if (!/^\d*\.?\d+$|^\d+\.$/.test(typed)) {
    throw new AppError('VALIDATION', 'Jarak layanan dalam km, mis. 5').at('serviceRadiusM')
  }
  // Whole metres are stored. A tiny distance may round to 0, which is passed on as 0 and left for
  // the listing's rules to refuse.
  return roundHalfUp(Number(typed) * 1000)
}

/** Those chosen before keep their order, because the first stands on the card. */
export const inKeptOrder = (before: readonly string[], picked: readonly string[]) => [
  ...before.filter((code) => picked.includes(code)),
  ...picked.filter((code) => !before.includes(code)),
]

/**
 * Names are checked against the form at compile time, yet the list is typed as plain strings so
 * that any error's field can be looked up in it. `isDetailRefused` looks at the one field of an
 * error as well as at the keys of its `problems`.
 */
const detailFields: readonly string[] = [
  'name',
  'description',
  'extraTypes',
  'landmark',
  'postalCode',
  'subarea',
  'serviceRadiusM',
  'serviceAreas',
  'classFormats',
  'amenities',
  'whatsapp',
  'social',
  'tempClosedUntil',
  'tempClosedNote',
] satisfies (keyof ListingForm)[]

/** Whether something was refused that stands among the additional fields. */
export const isDetailRefused = (error: unknown) =>
  error instanceof AppError &&
  [error.field, ...Object.keys(error.problems ?? {})].some((field) =>
    detailFields.includes(field ?? ''),
  )
