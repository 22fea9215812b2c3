import { isObject, isText } from '../../values/json'
import { foldLatinLetters } from '../../values/latin-letters'
import type { RegionPick, RegionRef } from './region-pick'
import { isRegionQuery, normalizeRegionText } from './region-text'

/** From the province down to the district, as a search prefers them. */
const levels = ['region', 'city', 'area'] as const

export type RegionLevel = (typeof levels)[number]

export interface RegionEntry extends RegionRef {
  level: RegionLevel
  /** "Kota Bandung" for "Bandung". */
  officialName: string | undefined
  searchKeys: readonly string[]
  /** The province of a city or district. */
  region: RegionEntry | undefined
  /** Of a district. */
  city: RegionEntry | undefined
}

const MOST_HITS = 8

/** The provinces, cities and districts of Indonesia. */
export class RegionsDataset {
  readonly #entries: RegionEntry[] = []
  /** By code: the file's regions have no ids. */
  readonly #byCode = new Map<string, RegionEntry>()

  constructor(rows: Record<RegionLevel, unknown[]>) {
    for (const level of levels) {
      for (const row of rows[level]) this.#add(level, readRow(row))
    }
  }

  /** Its province and city stand in the file before it. */
  #add(level: RegionLevel, row: RegionRow) {
    const [region, city] = row.code.split('.')
    const ownCity = level === 'area' ? this.byCode(`${region}.${city}`) : undefined
    const entry = {
      ...row,
      level,
      searchKeys: [...row.searchKeys, ...withCity(row, ownCity)],
      region: level === 'region' ? undefined : this.byCode(region!),
      city: ownCity,
    }
    this.#entries.push(entry)
    this.#byCode.set(entry.code, entry)
  }

  byCode(code: string) {
    return this.#byCode.get(code)
  }

  /** Whose names start with the text, best first. */
  search(text: string): RegionEntry[] {
    const query = normalizeRegionText(text)
    if (!isRegionQuery(query)) return []
    return this.#entries
      .filter(({ searchKeys }) => searchKeys.some((key) => key.startsWith(query)))
      .map((entry) => ({ entry, score: scoreOf(entry, query), sortName: foldedName(entry) }))
      .sort(compareRegionMatches)
      .slice(0, MOST_HITS)
      .map(({ entry }) => entry)
  }
}

/** "Depok Sleman": many districts share their name with others. */
const withCity = ({ searchKeys: [name] }: RegionRow, city: RegionEntry | undefined) =>
  (city?.searchKeys ?? []).map((key) => name + key)

interface RegionMatch {
  entry: RegionEntry
  score: number
  sortName: string
}

const scoreOf = ({ searchKeys, level }: RegionEntry, query: string) =>
  (searchKeys.includes(query) ? 0 : 100) + levels.indexOf(level)

const foldedName = ({ name }: RegionEntry) => foldLatinLetters(name.toLowerCase())

const compareRegionMatches = (a: RegionMatch, b: RegionMatch) =>
  a.score - b.score ||
  a.entry.name.length - b.entry.name.length ||
  compareTexts(a.sortName, b.sortName) ||
  compareTexts(a.entry.code, b.entry.code)

const compareTexts = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

export const officialNameOf = ({
  name,
  officialName,
}: {
  name: string
  officialName?: string | undefined
}) => officialName ?? name

/**
 * "Cibiru, Kota Bandung, Jawa Barat". A city goes by its official name: many a regency around it has
 * the same short one.
 */
export const regionPathLabel = (entry: RegionEntry) =>
  [
    entry.level === 'city' ? officialNameOf(entry) : entry.name,
    ...[entry.city, entry.region].filter((parent) => parent !== undefined).map(officialNameOf),
  ].join(', ')

const refOf = (entry: RegionEntry | undefined): RegionRef | undefined =>
  entry && { id: entry.id, code: entry.code, name: officialNameOf(entry) }

export const pickOfEntry = (entry: RegionEntry): RegionPick => ({
  region: refOf(entry.level === 'region' ? entry : entry.region),
  city: refOf(entry.level === 'city' ? entry : entry.city),
  area: refOf(entry.level === 'area' ? entry : undefined),
  label: regionPathLabel(entry),
})

type RegionRow = Omit<RegionEntry, 'level' | 'region' | 'city'>

/** id, code, name, official name and what else people type for it; the last two where there are any. */
function readRow(row: unknown): RegionRow {
  if (!Array.isArray(row)) throw new TypeError('regions-id.json: a row is no list')
  const [id, code, name, officialName, otherKeys = []] = row
  if (![id, code, name, officialName ?? ''].every((cell) => typeof cell === 'string')) {
    throw new TypeError(`regions-id.json: row ${code} is damaged`)
  }
  const keys = [normalizeRegionText(name), normalizeRegionText(officialName), ...otherKeys]
  return {
    id,
    code,
    name,
    officialName: officialName ?? undefined,
    searchKeys: [...new Set(keys.filter(isText))],
  }
}

export function parseRegionsDataset(text: string) {
  const file: unknown = JSON.parse(text)
  const { format, regions, cities, areas } = isObject(file) ? file : {}
  if (format !== 1) throw new Error(`regions-id.json: format ${format} tidak dikenal`)
  if (!Array.isArray(regions) || !Array.isArray(cities) || !Array.isArray(areas)) {
    throw new TypeError('regions-id.json: a list is missing')
  }
  return new RegionsDataset({ region: regions, city: cities, area: areas })
}
