/*
 * Finds one coordinate pair in pasted text and returns it in whole millionths of a degree, or an
 * error with its message. The readings are tried in a fixed order: empty text, short link, degrees
 * with minutes and seconds, the link forms, and last a plain typed pair. The first one that yields
 * a point decides, and that point must still pass the range check and, for Indonesia, the
 * country's bounds.
 */
import { directoryCatalog } from '../../catalog/directory-catalog'
import { isIndonesiaCode } from '../../values/country'
import { roundMoney } from '../../values/rounding'

const { indonesiaBoundsE6, mapPointMessages } = directoryCatalog.storeCategories

/**
 * The errors are the keys of the message table, so failed finds a text for each of them.
 */
export type MapPointError = keyof typeof mapPointMessages

/** In degrees times 1,000,000. */
export interface MapPoint {
  latitudeE6: number
  longitudeE6: number
}

export type MapPointResult =
  | ({ ok: true; source: 'LINK' | 'MANUAL' } & MapPoint)
  | { ok: false; error: MapPointError; message: string }

// All of these only lead to the address with the point in it, and that takes a network.
const shortLink = /(?:^|[/\s.])(?:goo\.gl|g\.co|g\.page)\//i

/**
 * One capture group. Every link form holds it exactly twice, latitude first, because pointOf reads
 * groups 1 and 2; other groups in a form must stay non-capturing. A comma is no decimal mark here,
 * since it parts the two numbers.
 */
const number = String.raw`([+-]?\d{1,3}(?:\.\d+)?)`
const linkForms = [
  // The place itself comes before "@", which is only the middle of the map.
  new RegExp(`!3d${number}!4d${number}`),
  new RegExp(`^geo:${number},${number}`, 'i'),
  new RegExp(
    String.raw`[?&](?:q|query|ll|sll|destination|daddr|center|saddr)=(?:loc:)?\s*${number}\s*,\s*${number}`,
    'i',
  ),
  new RegExp(`[?&]mlat=${number}&mlon=${number}`, 'i'),
  new RegExp(String.raw`#map=\d{1,2}/${number}/${number}`),
  new RegExp(`@${number},${number}`),
  // Where the short link of a dropped pin leads.
  new RegExp(`/(?:search|place)/${number},${number}`),
]
/**
 * A comma may be a decimal mark or the separator. The fraction is tried first and given back if no
 * separator would be left: "-6,914744; 107,609810" keeps both fractions, while "-11,141" ends as
 * -11 and 141.
 */
const typedPair = /^([+-]?\d{1,3}(?:[.,]\d+)?)\s*[,;\s]\s*([+-]?\d{1,3}(?:[.,]\d+)?)$/
const sexagesimal =
  /^(\d{1,2})°\s*(\d{1,2})['′]\s*(\d{1,2}(?:\.\d+)?)["″]\s*([NS])[\s,]+(\d{1,3})°\s*(\d{1,2})['′]\s*(\d{1,2}(?:\.\d+)?)["″]\s*([EW])$/i
const looksLikeLink = /^(?:https?:|geo:)|maps|www\./i

/** Reads a link copied from a maps app or typed coordinates, without a network. */
export function parseMapPoint(text: string, countryCode?: string | null): MapPointResult {
  const typed = text.trim()
  if (!typed) return failed('EMPTY')
  // Comes before the link forms, so a short link is refused even when it carries a pair of its
  // own, as in "?q=-6.9147,107.6098".
  if (shortLink.test(typed)) return failed('SHORT_LINK')
  const inIndonesia = isIndonesiaCode(countryCode)
  const inDegrees = sexagesimalPoint(typed)
  if (inDegrees) return checked(inDegrees, 'MANUAL', inIndonesia)
  const link = decodeMapLinkText(typed)
  // A form that matches 0,0 yields no point and the search goes on:
  // "?q=0,0#map=17/-6.9147/107.6098" is read from its #map part.
  for (const form of linkForms) {
    const point = pointOf(form.exec(link))
    if (point) return checked(point, 'LINK', inIndonesia)
  }
  const pair = typedPair.exec(typed)
  const point = pointOf(pair)
  if (point) return checked(point, 'MANUAL', inIndonesia)
  // A pair that matched but gave no point is 0,0 and stays INVALID. NO_POINT is for text that
  // looks like a link but holds no coordinates.
  return failed(!pair && looksLikeLink.test(typed) ? 'NO_POINT' : 'INVALID')
}

const failed = (error: MapPointError): MapPointResult => ({
  ok: false,
  error,
  message: mapPointMessages[error],
})

function checked(point: MapPoint, source: 'LINK' | 'MANUAL', inIndonesia: boolean): MapPointResult {
  const { latitudeE6: latitude, longitudeE6: longitude } = point
  const isPlausible = isPlausiblePoint(latitude, longitude)
  const isInside = !inIndonesia || isInsideIndonesia(latitude, longitude)
  if (isPlausible && isInside) return { ok: true, ...point, source }
  // Comes before the range error, because a swapped pair often fails the range too: 107.609810 is
  // no latitude, yet "107.609810, -6.914744" should be named SWAPPED.
  if (inIndonesia && isInsideIndonesia(longitude, latitude)) return failed('SWAPPED')
  // A plausible point gets here only by failing the bounds, so OUTSIDE_INDONESIA can't come up for
  // another country.
  return failed(isPlausible ? 'OUTSIDE_INDONESIA' : 'OUT_OF_RANGE')
}

export const isPlausiblePoint = (latitudeE6: number, longitudeE6: number) =>
  Math.abs(latitudeE6) <= 90_000_000 && Math.abs(longitudeE6) <= 180_000_000

export function isInsideIndonesia(latitudeE6: number, longitudeE6: number) {
  const { latMin, latMax, lngMin, lngMax } = indonesiaBoundsE6
  return (
    latMin <= latitudeE6 && latitudeE6 <= latMax && lngMin <= longitudeE6 && longitudeE6 <= lngMax
  )
}

/** Zero by zero is what a link says that has no place. */
function pointOf(match: RegExpExecArray | null): MapPoint | undefined {
  // A form that didn't match takes the same way out as a number that can't be read: undefined.
  const latitudeE6 = parseCoordinateE6(match?.[1] ?? '')
  const longitudeE6 = parseCoordinateE6(match?.[2] ?? '')
  if (latitudeE6 === undefined || longitudeE6 === undefined) return undefined
  return latitudeE6 === 0 && longitudeE6 === 0 ? undefined : { latitudeE6, longitudeE6 }
}

/** "-6,9147449" → -6914745, from its digits: a fraction in binary could round the other way. */
export function parseCoordinateE6(text: string): number | undefined {
  const match = /^([+-]?)(\d{1,3})(?:[.,](\d+))?$/.exec(text.trim())
  if (!match) return undefined
  const [, sign, whole, fraction = ''] = match
  // Padding makes sure there is a seventh digit to round by. For "-6,9147449" that is 6,000,000 +
  // 914,744 + 1, as the last 9 rounds up; "6.9" becomes 6,900,000.
  const digits = fraction.padEnd(7, '0')
  const value =
    Number(whole) * 1_000_000 + Number(digits.slice(0, 6)) + (Number(digits[6]) >= 5 ? 1 : 0)
  // Subtracted from 0 rather than negated, so that "-0" gives 0 and not JavaScript's -0.
  return sign === '-' ? 0 - value : value
}

/** 6° 54′ 53.1″ S, 107° 36′ 35.3″ E */
function sexagesimalPoint(text: string): MapPoint | undefined {
  const match = sexagesimal.exec(text)
  if (!match) return undefined
  // `first` is the group where an axis starts: 1 for latitude, 5 for longitude. Three numbers
  // follow from there, then the letter, and S or W makes the value negative.
  const degrees = (first: number) => {
    const [whole, minutes, seconds] = match.slice(first, first + 3).map(Number)
    const value = whole! + minutes! / 60 + seconds! / 3600
    return /[SW]/i.test(match[first + 3]!) ? -value : value
  }
  return { latitudeE6: degreesToE6(degrees(1)), longitudeE6: degreesToE6(degrees(5)) }
}

export const degreesToE6 = (degrees: number) => roundMoney(degrees * 1_000_000)

/**
 * Undoes just the escapes the link forms stumble over; decodeURIComponent would throw on a stray
 * "%" in pasted text. The order counts: "%2C+107.6" must become ",+107.6" before the last step can
 * drop the plus.
 */
export const decodeMapLinkText = (text: string) =>
  text
    .replace(/%2C/gi, ',')
    .replaceAll('%40', '@')
    .replace(/%3A/gi, ':')
    .replaceAll('%20', ' ')
    .replaceAll(',+', ',')

/** "-6.914744", as maps apps and the point's text field write it. */
export const degreesText = (valueE6: number) => (valueE6 / 1_000_000).toFixed(6)
