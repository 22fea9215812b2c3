import { outranks } from '../billing/invoices/invoice-status'
import type { LocalDb } from '../db/local-db'
import type { PhoneNote } from '../db/schema/phone-notes'
import { isObject, type JsonObject, readJson, readJsonList } from '../values/json'
import type { StoredRow, SyncedTable } from './synced-tables'

const timeOf = (text: unknown) => (typeof text === 'string' ? Date.parse(text) : Number.NaN)

interface Version {
  updatedAt: unknown
  deviceId: string
}

/**
 * Whether the version that came is the later one. All phones and the cloud decide in this way, each
 * from the two versions alone: with its own clock every phone would find another answer.
 */
export function isLater(sent: Version, here: Version) {
  const ahead = timeOf(sent.updatedAt) - timeOf(here.updatedAt)
  if (Number.isNaN(ahead)) return true
  return ahead === 0 ? sent.deviceId > here.deviceId : ahead > 0
}

/** The greatest time that a date can hold. */
export const LAST_MOMENT = 8.64e15

/** Just after both, so that what was made of the two stands on every phone. */
export function afterBoth(one: unknown, other: unknown) {
  const times = [timeOf(one), timeOf(other)].filter((time) => !Number.isNaN(time))
  return new Date(Math.min(Math.max(0, ...times) + 1, LAST_MOMENT)).toISOString()
}

interface Versions {
  here: StoredRow
  sent: StoredRow
  /** The versions that a merged setting was made of. */
  seen: string[] | null
}

/** What stands of two versions of a row whose times are known. */
export function standingVersion(
  db: LocalDb,
  table: SyncedTable,
  { sentIsLater, ...versions }: Versions & { sentIsLater: boolean },
): StoredRow {
  const { here, sent } = versions
  if (isAbove(table, here, sent)) return here
  if (isAbove(table, sent, here)) return sent
  const later = sentIsLater ? sent : here
  if (table.name === 'settings') return mergeSetting(db, { ...versions, later })
  if (table.name === 'payment_proofs' || table.name === 'kos_photos') {
    return mergePhoto(later, sentIsLater ? here : sent)
  }
  return later
}

/** How far a row has come, by its status: these go one way only. A status that is not listed is 0. */
const stages: Record<string, Record<string, number>> = {
  // Who has moved in lives there, even if somebody called the booking off elsewhere.
  kos_leases: { BATAL: 1, AKTIF: 2, AKAN_KELUAR: 2, SELESAI: 3 },
  kos_moveouts: { SELESAI: 1 },
  // Who was stopped from seeing a tenant doesn't see them again.
  kos_guardians: { DICABUT: 1 },
  receivables: { CANCELLED: 1 },
  // Who was woken up has been, although another phone gave it up later.
  kos_guard_tasks: { DIKERJAKAN: 1, TIDAK_TERJAWAB: 2, DIBATALKAN: 3, SELESAI: 4 },
  kos_guest_stays: { BATAL: 1 },
}

/** Some things are not undone by a phone that has not heard of them yet. */
function isAbove({ name, terminal }: SyncedTable, row: StoredRow, other: StoredRow) {
  if (name === 'bill_invoices') return outranks(billState(row), billState(other))
  // Issuing a bill raises the version of its planned lines, and nothing else does.
  if (name === 'bill_invoice_lines') return Number(row.version ?? 1) > Number(other.version ?? 1)
  const stage = ({ status }: StoredRow) => stages[name]?.[String(status)] ?? 0
  if (stage(row) !== stage(other)) return stage(row) > stage(other)
  const isFinal = (version: StoredRow) =>
    terminal?.values.includes(String(version[terminal.column] ?? '')) ?? false
  return isFinal(row) && !isFinal(other)
}

const billState = ({ status, deleted_at }: StoredRow) => ({
  status: String(status),
  deleted_at: deleted_at as string | null,
})

/**
 * A phone that sends a picture has not always heard that another one deleted it, or the other way
 * round. It stays deleted, and that the cloud has a copy stays known until the copy is gone.
 */
function mergePhoto(later: StoredRow, earlier: StoredRow): StoredRow {
  // Every change raises the version.
  const knewEarlier = Number(later.version) > Number(earlier.version)
  const deleted_at = later.deleted_at ?? earlier.deleted_at ?? null
  const uploaded_at = later.uploaded_at ?? (knewEarlier ? null : (earlier.uploaded_at ?? null))
  const isSameAsLater = deleted_at === later.deleted_at && uploaded_at === later.uploaded_at
  return isSameAsLater ? later : { ...later, deleted_at, uploaded_at }
}

/** Each holds what many screens set, key by key. */
export const mergedSettings: readonly string[] = ['kos', 'kos_comfort']

const baseKey = (key: unknown) => `sync_base.${key}` as PhoneNote

interface KnownValue {
  updatedAt: string
  value: unknown
  /** Of all versions that what is here was made of, the newest first. */
  seen: string[]
}

/** The newest first. Whoever changes a setting knows one of the last few. */
const KNOWN_VALUES = 8
const SEEN_VERSIONS = 40

const knownValues = (db: LocalDb, key: unknown) =>
  readJsonList(db.readMeta(baseKey(key)), baseKey(key)) as KnownValue[]

const newestFirst = (times: readonly string[]) =>
  [...new Set(times)].sort((one, other) => timeOf(other) - timeOf(one)).slice(0, SEEN_VERSIONS)

/**
 * The values that the cloud had, or was sent: what differs from them was changed on one of the two
 * phones. Another one may have a value from there before this phone hears that it arrived.
 */
export function rememberSettingBase(db: LocalDb, row: JsonObject) {
  const { key, value_json, updated_at } = row
  if (!mergedSettings.includes(String(key)) || typeof value_json !== 'string') return
  const value = readJson(value_json, `settings.${key}`)
  const [last, ...rest] = knownValues(db, key)
  const updatedAt = String(updated_at)
  if (value === undefined || last?.updatedAt === updatedAt) return
  const others = (last ? [{ ...last, seen: [] }, ...rest] : []).filter(
    (other) => other.updatedAt !== updatedAt,
  )
  const seen = newestFirst([updatedAt, ...(last?.seen ?? []), ...(seenVersionsOf(row) ?? [])])
  db.writeMeta(
    baseKey(key),
    JSON.stringify([{ updatedAt, value, seen }, ...others].slice(0, KNOWN_VALUES)),
  )
}

export const SEEN_VERSION = 'seen_version'

/**
 * Travels with a merged setting: its own time, and those of the versions that it was made of. What
 * another phone changed apart from them was not taken back, but not known.
 */
export function withSeenVersion(db: LocalDb, row: JsonObject): JsonObject {
  const { key, updated_at } = row
  if (!mergedSettings.includes(String(key))) return row
  const seen = (knownValues(db, key)[0]?.seen ?? []).filter((time) => time !== updated_at)
  return { ...row, [SEEN_VERSION]: [updated_at, ...seen].join(' ') }
}

/** null: the sender does not say, or said so of an older value. */
export function seenVersionsOf({ [SEEN_VERSION]: said, updated_at }: JsonObject) {
  const seen = String(said).split(' ')
  return seen[0] === updated_at ? seen : null
}

/**
 * The last value that both phones had before they went different ways. Nothing, if one of them had not
 * heard of the setting yet.
 */
function baseOf(db: LocalDb, key: unknown, seen: readonly string[] | null) {
  const known = knownValues(db, key)
  if (seen === null) return known[0]?.value
  const shared = known.find(({ updatedAt }) => seen.includes(updatedAt))
  if (shared || seen.length < SEEN_VERSIONS) return shared?.value
  // This phone was away for so long that its last one is no longer listed.
  const oldest = timeOf(seen.at(-1))
  return known.find(({ updatedAt }) => timeOf(updatedAt) < oldest)?.value
}

function mergeSetting(
  db: LocalDb,
  { here, sent, seen, later }: Versions & { later: StoredRow },
): StoredRow {
  const source = `settings.${here.key}`
  const base = baseOf(db, here.key, seen)
  const own = readJson(here.value_json, source)
  const other = readJson(sent.value_json, source)
  // Damaged text never takes the place of what can be read.
  if ((own === undefined) !== (other === undefined)) return own === undefined ? sent : here
  if (!isObject(own) || !isObject(other) || isSame(own, other)) return later
  const merged = mergeFields(base, later === here ? [other, own] : [own, other])
  if (isSame(merged, other)) return sent
  return isSame(merged, own) ? here : { ...later, value_json: JSON.stringify(merged) }
}

/**
 * Under these keys stand things that people set one by one, in so many layers: each building's rules
 * and guests. What stands under the others belongs together, such as a bank and its account.
 */
const layers: Record<string, number> = { buildings: 2, waTexts: 1, staff: 1, emergency: 1 }

/** What both changed is as the later one has it. */
function mergeFields(base: unknown, [earlier, later]: [JsonObject, JsonObject], depth?: number) {
  const merged: JsonObject = {}
  for (const key of new Set([...Object.keys(later), ...Object.keys(earlier)])) {
    const [before, one, other] = [isObject(base) ? base[key] : undefined, earlier[key], later[key]]
    const left = depth ?? layers[key] ?? 0
    if (left > 0 && isObject(one) && isObject(other)) {
      merged[key] = mergeFields(before, [one, other], left - 1)
      continue
    }
    const value = isSame(other, before) ? one : other
    if (value !== undefined) merged[key] = value
  }
  return merged
}

/** Two phones may list the same keys in another order. */
const isSame = (one: unknown, other: unknown) => sortedJson(one) === sortedJson(other)

const sortedJson = (value: unknown) =>
  JSON.stringify(value, (_key, part) =>
    isObject(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  )
