import { outranks } from '../billing/invoices/invoice-status'
import type { LocalDb } from '../db/local-db'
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
  /** The version of a merged setting that the sender knew. */
  seen: string | null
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

const baseKey = (key: unknown) => `sync_base.${key}`

interface KnownValue {
  updatedAt: string
  value: unknown
}

/** The newest first. Whoever changes a setting knows one of the last few. */
const KNOWN_VALUES = 5

const knownValues = (db: LocalDb, key: unknown) =>
  readJsonList(db.readMeta(baseKey(key)), baseKey(key)) as KnownValue[]

/** The values that the cloud had: what differs from them was changed on one of the two phones. */
export function rememberSettingBase(db: LocalDb, { key, value_json, updated_at }: JsonObject) {
  if (!mergedSettings.includes(String(key)) || typeof value_json !== 'string') return
  const value = readJson(value_json, `settings.${key}`)
  const known = knownValues(db, key)
  const updatedAt = String(updated_at)
  if (value === undefined || known[0]?.updatedAt === updatedAt) return
  const kept = [{ updatedAt, value }, ...known].slice(0, KNOWN_VALUES)
  db.writeMeta(baseKey(key), JSON.stringify(kept))
}

export const SEEN_VERSION = 'seen_version'

/**
 * Travels with a merged setting: its own time, and that of the version that its sender had last seen.
 * What another phone changed after that was not taken back, but not known.
 */
export const withSeenVersion = (db: LocalDb, row: JsonObject): JsonObject =>
  mergedSettings.includes(String(row.key))
    ? {
        ...row,
        [SEEN_VERSION]: `${row.updated_at} ${knownValues(db, row.key)[0]?.updatedAt ?? '-'}`,
      }
    : row

/** null: the sender does not say, or said so of an older value. */
export function seenVersionOf({ [SEEN_VERSION]: said, updated_at }: JsonObject) {
  const [own, seen] = String(said).split(' ')
  return (own === updated_at && seen) || null
}

function mergeSetting(
  db: LocalDb,
  { here, sent, seen, later }: Versions & { later: StoredRow },
): StoredRow {
  const source = `settings.${here.key}`
  const known = knownValues(db, here.key)
  const base = (known.find(({ updatedAt }) => updatedAt === seen) ?? known[0])?.value
  const own = readJson(here.value_json, source)
  const other = readJson(sent.value_json, source)
  // Damaged text never takes the place of what can be read.
  if ((own === undefined) !== (other === undefined)) return own === undefined ? sent : here
  if (!isObject(base) || !isObject(own) || !isObject(other) || isSame(own, other)) return later
  const laterValue = later === here ? own : other
  const merged: JsonObject = {}
  for (const key of new Set([
    ...Object.keys(laterValue),
    ...Object.keys(own),
    ...Object.keys(other),
  ])) {
    const changedHere = !isSame(own[key], base[key])
    const changedThere = !isSame(other[key], base[key])
    const value = changedHere === changedThere ? laterValue[key] : (changedHere ? own : other)[key]
    if (value !== undefined) merged[key] = value
  }
  if (isSame(merged, other)) return sent
  return isSame(merged, own) ? here : { ...later, value_json: JSON.stringify(merged) }
}

/** Two phones may list the same keys in another order. */
const isSame = (one: unknown, other: unknown) => sortedJson(one) === sortedJson(other)

const sortedJson = (value: unknown) =>
  JSON.stringify(value, (_key, part) =>
    isObject(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  )
