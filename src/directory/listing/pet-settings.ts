/*
 * Turns the stored settings of a pet store into a complete object with usable values.
 * `normalizePetSettings` takes the stored value apart, and a small reader for each part checks it
 * and falls back on the catalogue's defaults or a fixed choice. Most faults cost only the value
 * concerned, but the size limits of a species stand or fall together. The readers build new values
 * and write nothing back to the store.
 */
import { directoryCatalog } from '../../catalog/directory-catalog'
import type { LocalDb } from '../../db/local-db'
import { readSettingObject } from '../../store/settings'
import { isObject, type JsonObject } from '../../values/json'
import {
  categoriesIn,
  chosenOf,
  isSwitch,
  isWholeNumber,
  objectIn,
  oneOfCodes,
  shortTexts,
  wholeNumber,
} from './service-settings'

const {
  serviceTypes,
  defaultSizeLimits,
  maxWeightG,
  defaultVaccines,
  defaultBoarding,
  defaultPeak,
} = directoryCatalog.pet
/**
 * The service codes that the catalogue knows; the chosen services and the categories are both read
 * against this list.
 */
const codes = serviceTypes.map(({ code }) => code)

/** Of a store for pets, which a phone may have joined. */
export const readPetSettings = (db: LocalDb) => normalizePetSettings(readSettingObject(db, 'pet'))

export function normalizePetSettings(value: unknown) {
  // Switches compared with `!== false` are on unless false was stored, and those compared with
  // `=== true` are off unless true was stored. An absent `staffSendUpdates` therefore means on, an
  // absent `forGrooming` off.
  const stored = objectIn(value)
  return {
    serviceTypes: chosenOf(stored.serviceTypes, codes),
    categories: categoriesIn(stored.categories, codes, {
      petRequired: isSwitch,
      petSizePrice: isSwitch,
      vaccineRequired: isSwitch,
    }),
    sizes: bySpecies(stored.sizes, defaultSizeLimits, sizeLimits),
    vaccines: vaccinesIn(objectIn(stored.vaccines)),
    boarding: boardingIn(objectIn(stored.boarding)),
    peak: peakIn(objectIn(stored.peak)),
    staffSendUpdates: stored.staffSendUpdates !== false,
    home: oneOfCodes(stored.home, ['AUTO', 'TODAY', 'APPOINTMENTS', 'CASHIER'], 'AUTO'),
  }
}

type Species = 'CAT' | 'DOG'

/**
 * Cats and dogs are read apart, each with its own default, so a fault in the values for one leaves
 * those for the other as they are.
 */
function bySpecies<Default, Read>(
  value: unknown,
  defaults: Record<Species, Default>,
  read: (stored: unknown, otherwise: Default) => Read,
) {
  const stored = objectIn(value)
  return { CAT: read(stored.CAT, defaults.CAT), DOG: read(stored.DOG, defaults.DOG) }
}

type SizeLimits = Partial<Record<'XS' | 'S' | 'M' | 'L' | 'XL', number>>

/** In grams. One wrong limit makes all of them useless. */
function sizeLimits(value: unknown, defaults: SizeLimits): SizeLimits {
  const stored = objectIn(value)
  // Only sizes that the species has in the defaults are read, from small to large. The loop below
  // needs this order.
  const sizes = (['XS', 'S', 'M', 'L', 'XL'] as const).filter((size) => size in defaults)
  const limits: SizeLimits = {}
  let last = 0
  for (const size of sizes) {
    const limit = stored[size]
    // Each limit must exceed the one before and stay within the maximum. After 5000 the next has
    // to be at least 5001, so a second 5000 gives back all the defaults, as does a missing size.
    if (!isWholeNumber(limit, last + 1, maxWeightG)) return defaults
    limits[size] = limit
    last = limit
  }
  return limits
}

/** Of each group one is enough. */
const vaccineGroups = (value: unknown, defaults: string[][]) =>
  Array.isArray(value)
    ? value
        .map((group) => (Array.isArray(group) ? [...new Set(shortTexts(group, 40))] : []))
        .filter((group) => group.length > 0)
    : defaults

/**
 * An empty list of required vaccines is a choice and stays empty; the defaults step in only where
 * no list is stored.
 */
const vaccinesIn = (stored: JsonObject) => ({
  required: bySpecies(stored.required, defaultVaccines.required, vaccineGroups),
  minDaysBefore: wholeNumber(stored.minDaysBefore, 0, 365, defaultVaccines.minDaysBefore),
  forGrooming: stored.forGrooming === true,
})

/**
 * Takes 00:00 to 23:59 with two digits for the hour. Both 7:30 and 24:00 give the default.
 */
const timeOr = (value: unknown, otherwise: string) =>
  typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value) ? value : otherwise

/**
 * Each value falls back by itself, so one that is out of range does not disturb the others.
 * `unclaimedDays` starts at 1, whereas `graceMin` and `cancelDays` may be 0.
 */
const boardingIn = (stored: JsonObject) => ({
  countMode: oneOfCodes(stored.countMode, ['NIGHT', 'DAY'], 'NIGHT'),
  checkInTime: timeOr(stored.checkInTime, defaultBoarding.checkInTime),
  checkOutTime: timeOr(stored.checkOutTime, defaultBoarding.checkOutTime),
  graceMin: wholeNumber(stored.graceMin, 0, 720, defaultBoarding.graceMin),
  lateHalfMaxHours: wholeNumber(stored.lateHalfMaxHours, 0, 24, defaultBoarding.lateHalfMaxHours),
  earlyCheckIn: oneOfCodes(stored.earlyCheckIn, ['FREE', 'HALF'], 'FREE'),
  earlyLeaveCharged: stored.earlyLeaveCharged === true,
  cancelDays: wholeNumber(stored.cancelDays, 0, 60, defaultBoarding.cancelDays),
  depositBps: wholeNumber(stored.depositBps, 0, 10_000, defaultBoarding.depositBps),
  shareKennel: stored.shareKennel !== false,
  unclaimedDays: wholeNumber(stored.unclaimedDays, 1, 60, defaultBoarding.unclaimedDays),
})

/**
 * A range that cannot be read is left out and the others stay. They come sorted by first day, then
 * by last day, whatever order they were stored in; overlapping ranges are not merged.
 */
const peakIn = (stored: JsonObject) => ({
  rateBps: wholeNumber(stored.rateBps, 0, 20_000, defaultPeak.rateBps),
  depositBps: wholeNumber(stored.depositBps, 0, 10_000, defaultPeak.depositBps),
  cancelDays: wholeNumber(stored.cancelDays, 0, 60, defaultPeak.cancelDays),
  ranges: (Array.isArray(stored.ranges) ? stored.ranges : [])
    .flatMap(dayRange)
    .sort((a, b) => compare(a.from, b.from) || compare(a.to, b.to)),
})

/**
 * Gives -1, 0 or 1. The 0 matters: it lets the sorting go on to the last day when two ranges start
 * together.
 */
const compare = (a: string, b: string) => (a < b ? -1 : Number(a > b))

/**
 * Year, month and day have fixed widths, so comparing two such texts with `<` or `>` also puts the
 * days in order.
 */
const isDayText = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)

function dayRange(range: unknown) {
  if (!isObject(range)) return []
  const { from, to, label } = range
  // An empty array makes `flatMap` drop the range. A range of a single day, with `from` equal to
  // `to`, is kept.
  if (!isDayText(from) || !isDayText(to) || from > to) return []
  // Trimmed before it is cut, so leading spaces do not use up the 40 characters. Anything but text
  // becomes an empty label.
  return { from, to, label: typeof label === 'string' ? label.trim().slice(0, 40) : '' }
}
