/*
 * Asks the cloud for places of other countries, for the list of countries and for the villages of
 * a district, and turns the answers into typed regions. Every request goes through one function,
 * which sets the time limit and rewords a missing connection. A separate step arranges a found
 * region and its parents into the levels of a pick.
 */
import { type ApiClient, unreadableAnswer } from '../../store/api-client'
import { AppError } from '../../values/app-error'
import { isObject, isText, type JsonObject } from '../../values/json'
import type { RegionPick, RegionRef } from './region-pick'
import { isRegionQuery, normalizeRegionText } from './region-text'

/** What the cloud knows of a region: of another country, or a village of this one. */
export interface RemoteRegion extends RegionRef {
  level: string | undefined
  label: string
  timezone: string | undefined
  /** A village: its district is the `parentArea`. */
  subArea: boolean
  region: RegionRef | undefined
  city: RegionRef | undefined
  parentArea: RegionRef | undefined
}

const TIME_LIMIT_MS = 8_000

export async function searchRemoteRegions(cloud: ApiClient, text: string, country: string) {
  // Tested in normalized form but sent as typed, apart from outer spaces. Too short or too long a
  // text gives an empty list without a request.
  if (!isRegionQuery(normalizeRegionText(text))) return []
  const query = { q: text.trim(), country, levels: 'region,city,area', limit: '8' }
  return regionsAt(cloud, `/search?${new URLSearchParams(query)}`)
}

export const remoteCountries = (cloud: ApiClient) => regionsAt(cloud, '/countries')

/** The villages of a district, known by its id or its code. */
export const remoteSubareas = (cloud: ApiClient, { id, code }: Pick<RegionRef, 'id' | 'code'>) =>
  regionsAt(cloud, `/areas/${encodeURIComponent(id || code)}/subareas`)

async function regionsAt(cloud: ApiClient, path: string) {
  const options = { as: 'nobody', timeoutMs: TIME_LIMIT_MS, needsAnswer: true } as const
  try {
    return parseRemoteRegions(await cloud.callJson('GET', `/api/geo/v1${path}`, options))
  } catch (error) {
    // Just this code is reworded for the user; other errors, such as an unreadable answer, pass
    // unchanged.
    if (error instanceof AppError && error.code === 'SERVER_UNREACHABLE') throw regionsOffline()
    throw error
  }
}

const regionsOffline = () =>
  new AppError(
    'OFFLINE',
    'Tidak ada internet. Wilayah luar negeri dan kelurahan/desa dicari lewat server — coba lagi saat online.',
  )

/**
 * Missing items mean an empty list, but a single item without an id rejects the whole answer.
 */
function parseRemoteRegions({ items = [] }: JsonObject): RemoteRegion[] {
  if (!Array.isArray(items)) throw unreadableAnswer()
  return items.map((item) => {
    const ref = readRef(item)
    if (!ref) throw unreadableAnswer()
    return {
      ...ref,
      level: textOf(item.level),
      label: textOf(item.label) ?? ref.name,
      timezone: textOf(item.timezone),
      subArea: item.subArea === true,
      region: readRef(item.region),
      city: readRef(item.city),
      parentArea: readRef(item.parentArea),
    }
  })
}

/**
 * Parents are optional, so one without a usable id becomes undefined. The official name goes
 * before the plain one, and a missing code becomes ''.
 */
function readRef(value: unknown): RegionRef | undefined {
  if (!isObject(value) || !isText(value.id)) return undefined
  const { id, code, name, officialName } = value
  return { id, code: textOf(code) ?? '', name: textOf(officialName) ?? textOf(name) ?? '' }
}

const textOf = (value: unknown) => (isText(value) ? value : undefined)

/**
 * An item stands at its own level and its parents above it. A village comes as level AREA with the
 * subArea flag: it fills subArea, and its parentArea fills area. For a plain district the item
 * itself is the area.
 */
export function pickOfRemote(item: RemoteRegion): RegionPick {
  const { level, subArea, timezone, label } = item
  const ref = refOf(item)
  const isArea = level === 'AREA'
  return {
    region: level === 'REGION' ? ref : item.region,
    city: level === 'CITY' ? ref : isArea ? item.city : undefined,
    area: isArea ? (subArea ? item.parentArea : ref) : undefined,
    subArea: isArea && subArea ? ref : undefined,
    timezone,
    label,
  }
}

/**
 * Copies three fields only, so that a pick does not carry the level, label and parents of the item
 * along.
 */
export const refOf = ({ id, code, name }: RegionRef): RegionRef => ({ id, code, name })
