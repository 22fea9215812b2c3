import { AppError } from '../values/app-error'
import { sha256Hex } from '../values/hash'
import { appClock, nowIso } from './clock'
import { isDuplicateRow } from './local-db'

let lastMs = -1
let counter = 0

/** From which the rows of what is done now take their ids. */
interface Source {
  /** Names what is done, down to the part of it. */
  key: string
  /** The digits that all rows of it begin with, and those that tell its versions apart. */
  deed: string
  version: string
  part: string
  count: number
  parts: Map<string, number>
}

let source: Source | undefined

/** Of rows that all versions have, such as the sale that two phones made with different lines. */
export const EVERY_VERSION = '0000000'

/**
 * For what can happen only once: two phones that do it before they hear of each other write the same
 * rows, not each its own. Each row is a part with a name, as a phone of another version may write more
 * of them. null: the rows are this phone's own, whatever they are made for.
 */
export const withIdsFrom = <T>(key: string | null, work: () => T): T =>
  takingIds(key === null ? undefined : sourceFrom(key), work)

/** The same for what follows from one version of a document: it stands and falls with that row. */
export function withIdsLike<T>(rowId: string | null | undefined, key: string, work: () => T): T {
  const from = sourceFrom(key)
  if (!rowId || !isStableId(rowId)) return takingIds(from, work)
  return takingIds({ ...from, deed: deedOfRow(rowId), version: versionOfRow(rowId) }, work)
}

const sourceFrom = (key: string): Source => ({
  key,
  deed: deedOfRow(stableIdFromText(key)),
  version: EVERY_VERSION,
  part: sha256Hex(key).slice(-8),
  count: 0,
  parts: new Map(),
})

function takingIds<T>(from: Source | undefined, work: () => T): T {
  const outer = source
  source = from
  try {
    return work()
  } catch (error) {
    if (from && isDuplicateRow(error)) throw doneElsewhere()
    throw error
  } finally {
    source = outer
  }
}

/** Its rows have come from another phone, and what tells that it happened is still on its way. */
export const doneElsewhere = () =>
  new AppError(
    'INVALID',
    'Ini sudah dilakukan di HP lain, tetapi datanya belum lengkap di HP ini. Sinkronkan dulu.',
  )

/**
 * A part of what can happen only once, named so that it is known again where another phone has more or
 * fewer parts before it. Anything else keeps its own ids.
 */
export function withIdsOfPart<T>(part: string, work: () => T): T {
  if (!source) return work()
  const { key, deed, version, parts } = source
  const place = (parts.get(part) ?? 0) + 1
  parts.set(part, place)
  return takingIds({ ...sourceFrom(`${key}|${part}|${place}`), deed, version }, work)
}

/**
 * Two phones may do one thing with different sums. All rows that are written here belong to this
 * content of it, which `versionOfRow` reads: of two versions only one counts in the end. What is done
 * within a version belongs to it as a whole.
 */
export function withIdsOfVersion<T>(content: unknown, work: () => T): T {
  if (source?.version !== EVERY_VERSION) return work()
  const { key, deed } = source
  const version = sha256Hex(JSON.stringify(content)).slice(0, EVERY_VERSION.length)
  return takingIds({ ...sourceFrom(`${key}|version`), deed, version }, work)
}

/** Long enough that no two deeds of a house in all its years begin alike. */
export const deedOfRow = (id: string) => id.slice(0, 12)

export const versionOfRow = (id: string) => id.charAt(12) + id.slice(15, 18) + id.slice(20, 23)

/** Whether another phone may have made a row with the same id. */
export const isStableId = (id: string) => id.charAt(14) === '8'

/**
 * A row id that sorts by time (UUID version 7). A counter orders the ids of one millisecond and
 * goes on counting when the phone's clock is set back.
 */
export function newId() {
  if (source) return idFrom(source)
  const [high = 0, low = 0, tail = 0] = crypto.getRandomValues(new Uint32Array(3))
  const now = appClock().getTime()
  if (now > lastMs) {
    lastMs = now
    counter = (high % 2 ** 20) * 2 ** 21 + (low % 2 ** 21)
  } else if (++counter === 2 ** 42) {
    lastMs += 1
    counter = 0
  }
  const time = hex(lastMs, 12)
  const rest = hex(2 ** 31 + (counter % 2 ** 30), 8)
  return [
    time.slice(0, 8),
    time.slice(8),
    `7${hex(Math.floor(counter / 2 ** 30), 3)}`,
    rest.slice(0, 4),
    rest.slice(4) + hex(tail, 8),
  ].join('-')
}

/** For a row that has this id, unless it is a part of something larger that has versions. */
export const newIdInVersion = (otherwise: string) =>
  source && source.version !== EVERY_VERSION ? newId() : otherwise

function idFrom(from: Source) {
  const { deed, version, part } = from
  const [head, middle, rest] = [version.charAt(0), version.slice(1, 4), version.slice(4)]
  return `${deed}${head}-8${middle}-8${rest}-${part}${hex(++from.count, 4)}`
}

const hex = (value: number, digits: number) => value.toString(16).padStart(digits, '0')

/** The same id on every phone for the same text, for rows that two phones may make at once. */
export function stableIdFromText(text: string) {
  const digits = sha256Hex(text)
  const variant = (Number.parseInt(digits.charAt(16), 16) & 3) | 8
  return [
    digits.slice(0, 8),
    digits.slice(8, 12),
    `8${digits.slice(13, 16)}`,
    variant.toString(16) + digits.slice(17, 20),
    digits.slice(20, 32),
  ].join('-')
}

/** What every new row starts with. */
export function newRow() {
  const now = nowIso()
  return { id: newId(), created_at: now, updated_at: now }
}
