import { moduleCatalog } from '../../catalog/module-catalog'
import type { Row } from '../../db/schema/tables'
import { isObject, isText, readJson, readJsonList, readJsonObject } from '../../values/json'
import { capitalizeFirst } from '../../values/letter-case'

const { kos } = moduleCatalog

export type KosUnit = Row<'kos_units'>
export type KosUnitType = Row<'kos_unit_types'>

/** Facilities always show in this order; what isn't listed here is a free text. */
export const roomFacilityCatalogue = [
  'tv',
  'kursi',
  'meja',
  'lemari',
  'rak',
  'cermin',
  'kulkas_mini',
  'dispenser',
  'wifi',
  'smart_tv',
  'gorden',
  'lampu_belajar',
  'jemuran',
  'dapur_kecil',
  'balkon',
  'air_panas',
  'shower',
  'kloset_duduk',
  'kloset_jongkok',
]

/** What a room type is like, with codes of the catalogue's lists. */
export interface UnitTypeSpecs {
  name: string
  sizeM2x10: number | null
  sizeLabel: string | null
  bed: string | null
  bedCount: number | null
  window: string | null
  bathroom: string | null
  ac: string | null
  facilities: string[]
  other: string[]
}

/** What one room is like, with the difference of its monthly price from the type's. */
export interface UnitSpecs extends UnitTypeSpecs {
  priceDeltaIdr: number
}

/** What a room has that its type hasn't, as its row keeps it. */
export interface UnitFeatures extends Partial<Omit<UnitSpecs, 'name' | 'facilities'>> {
  facilitiesAdd?: string[]
  facilitiesRemove?: string[]
}

/** For a room without a type. */
export const noTypeSpecs: UnitTypeSpecs = {
  name: 'Kamar',
  sizeM2x10: null,
  sizeLabel: null,
  bed: null,
  bedCount: null,
  window: null,
  bathroom: null,
  ac: null,
  facilities: [],
  other: [],
}

export function unitTypeSpecs(type: KosUnitType): UnitTypeSpecs {
  const listed = readJsonList(type.facilities_json, 'kos_unit_types.facilities_json').filter(isText)
  return {
    name: type.name,
    sizeM2x10: type.size_m2_x10,
    sizeLabel: type.size_label,
    bed: type.bed,
    bedCount: type.bed_count,
    window: type.window,
    bathroom: type.bathroom,
    ac: type.ac,
    facilities: listed.filter((item) => roomFacilityCatalogue.includes(item)),
    other: listed.filter((item) => !roomFacilityCatalogue.includes(item)),
  }
}

const isNumber = (value: unknown) => Number.isSafeInteger(value)
const isTextList = (value: unknown) => Array.isArray(value) && value.every(isText)

const featureKinds: Record<keyof UnitFeatures, (value: unknown) => boolean> = {
  sizeM2x10: isNumber,
  sizeLabel: isText,
  bed: isText,
  bedCount: isNumber,
  window: isText,
  bathroom: isText,
  ac: isText,
  other: isTextList,
  priceDeltaIdr: isNumber,
  facilitiesAdd: isTextList,
  facilitiesRemove: isTextList,
}

type StoredFeatures = Pick<KosUnit, 'features_json'>

const storedFeatures = ({ features_json }: StoredFeatures) =>
  Object.entries(readJsonObject(features_json, 'kos_units.features_json'))

const isKnownFeature = (key: string): key is keyof UnitFeatures => Object.hasOwn(featureKinds, key)

export const unitFeatures = (unit: StoredFeatures): UnitFeatures =>
  Object.fromEntries(
    storedFeatures(unit).filter(([key, value]) => isKnownFeature(key) && featureKinds[key](value)),
  )

/** What a newer version on another phone has noted of the room. */
export const unknownFeatures = (unit: StoredFeatures) =>
  Object.fromEntries(storedFeatures(unit).filter(([key]) => !isKnownFeature(key)))

/** What it holds beside its code can't be read; the next save of the room mends it. */
export const hasDamagedData = (unit: KosUnit) =>
  (['features_json', 'electricity_json', 'water_json', 'meter_json'] as const).some(
    (column) => unit[column] && !isObject(readJson(unit[column], `kos_units.${column}`)),
  )

const facilityPosition = (code: string) => {
  const position = roomFacilityCatalogue.indexOf(code)
  return position < 0 ? roomFacilityCatalogue.length : position
}

export function unitSpecs(type: UnitTypeSpecs, features: UnitFeatures = {}): UnitSpecs {
  const { facilitiesAdd = [], facilitiesRemove = [], ...own } = features
  const kept = type.facilities.filter((code) => !facilitiesRemove.includes(code))
  return {
    ...type,
    priceDeltaIdr: 0,
    ...own,
    facilities: [...new Set([...kept, ...facilitiesAdd])].sort(
      (a, b) => facilityPosition(a) - facilityPosition(b),
    ),
  }
}

const labelIn = (choices: readonly { code: string; label: string }[], code: string) =>
  choices.find((choice) => choice.code === code)?.label ?? code

const bathroomFacilities: readonly string[] = kos.facilities
  .filter(({ group }) => group === 'BATHROOM')
  .map(({ code }) => code)

/** "3 × 3,5 m", or "10,5 m²" when only the area is known. */
export function unitTypeSizeText({ sizeLabel, sizeM2x10 }: UnitTypeSpecs) {
  if (sizeLabel) return sizeLabel
  return sizeM2x10 ? `${String(sizeM2x10 / 10).replace('.', ',')} m²` : ''
}

/** "Deluxe · 3 × 4 m · AC · KM dalam (shower) · Kasur queen · Ada jendela · Meja, wifi" */
export function unitTypeDescription(specs: UnitTypeSpecs) {
  const { name, ac, bathroom, bed, bedCount, window, facilities, other } = specs
  const facilityLabels = (inBathroom: boolean) =>
    facilities
      .filter((code) => bathroomFacilities.includes(code) === inBathroom)
      .map((code) => labelIn(kos.facilities, code))
  const bath = facilityLabels(true).join(', ')
  const bedLabel = bed && labelIn(kos.beds, bed)
  return [
    name,
    unitTypeSizeText(specs),
    ac === 'TANPA' ? 'Tanpa AC' : ac && labelIn(kos.cooling, ac),
    bathroom && `KM ${bathroom === 'DALAM' ? 'dalam' : 'luar'}${bath && ` (${bath})`}`,
    bedLabel && bed !== 'TANPA' && (bedCount ?? 1) > 1
      ? `${bedCount} ${bedLabel.charAt(0).toLowerCase()}${bedLabel.slice(1)}`
      : bedLabel,
    window && labelIn(kos.windows, window),
    capitalizeFirst([...facilityLabels(false), ...other].join(', ')),
  ]
    .filter(Boolean)
    .join(' · ')
}

/** For how long a room is rented in one go. */
export const rentPeriods = [
  { months: 1, label: 'Per bulan' },
  { months: 3, label: 'Per 3 bulan' },
  { months: 6, label: 'Per 6 bulan' },
  { months: 12, label: 'Per tahun' },
]

/** Rupiah per period: 1 is the price of a month, 3 the price of three months in one. */
export type PricesByMonths = Record<number, number>

export const unitTypePricesByMonths = (type: Pick<KosUnitType, 'prices_json'>): PricesByMonths =>
  Object.fromEntries(
    Object.entries(readJsonObject(type.prices_json, 'kos_unit_types.prices_json')).filter(
      (entry): entry is [string, number] => /^\d+$/.test(entry[0]) && isNumber(entry[1]),
    ),
  )

/** The room's difference counts once for every month. */
export function priceForMonths(prices: PricesByMonths, months: number, priceDeltaIdr: number) {
  const period = Math.max(months, 1)
  return (prices[period] ?? period * (prices[1] ?? 0)) + period * priceDeltaIdr
}

export const unitFloor = ({ floor }: Pick<KosUnit, 'floor'>) => floor ?? 1

const compareTexts = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

function compareRuns(a: string, b: string) {
  const isNumberA = /\d/.test(a)
  if (isNumberA !== /\d/.test(b)) return isNumberA ? -1 : 1
  if (!isNumberA) return compareTexts(a, b)
  // Codes may hold more digits than a number can.
  const [left, right] = [a.replace(/^0+/, ''), b.replace(/^0+/, '')]
  return left.length - right.length || compareTexts(left, right)
}

const runsOf = (text: string) => text.match(/\d+|\D+/g) ?? []

/** The order people expect of room codes: 1, 2, 10, A1, A2, A10. */
export function compareNatural(a: string, b: string): number {
  const [left, right] = [runsOf(a), runsOf(b)]
  for (const [index, run] of left.entries()) {
    const other = right[index]
    if (other === undefined) return 1
    const order = compareRuns(run, other)
    if (order !== 0) return order
  }
  return left.length - right.length || compareTexts(a, b)
}

type CodeOnFloor = Pick<KosUnit, 'code' | 'floor'>

export const compareFloorThenCode = (a: CodeOnFloor, b: CodeOnFloor) =>
  unitFloor(a) - unitFloor(b) || compareNatural(a.code, b.code)
