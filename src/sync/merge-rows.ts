import type { CodeIn, ContractTableName, Row } from '../db/schema/tables'
import { isObject, type JsonObject, readJson, readJsonList } from '../values/json'
import type { StoredRow } from './synced-tables'
import { usualSettings } from './usual-settings'

/** A row, a column or a part of one, as two phones have it. */
export interface TwoVersions<Value> {
  here: Value
  sent: Value
  sentIsLater: boolean
  /**
   * What the sender may have gone by. It knew the first of these; whatever it has as in any of them, it
   * did not set.
   */
  before: readonly Value[]
  /** Of each of these, whether what was sent is later. */
  isSince?: readonly boolean[]
  /** What counts where nothing was stored before. */
  usual?: Value | undefined
}

/** What was set by hand holds against what another phone works out from leases. */
const isRoomSetByHand: Readonly<Record<CodeIn<'kos_units', 'status'>, boolean>> = {
  KOSONG: false,
  DIPESAN: false,
  TERISI: false,
  AKAN_KOSONG: false,
  PERBAIKAN: true,
  NONAKTIF: true,
}
const setByHand: Readonly<Record<string, Readonly<Record<string, boolean>>>> = {
  'kos_units.status': isRoomSetByHand,
}

/** Columns that mean something only together. */
// biome-ignore format: lists to read along
const together: { [T in ContractTableName]?: readonly (keyof Row<T>)[][] } = {
  // Without any, somebody works in all buildings.
  users: [['location_ids_json']],
  kos_leases: [
    ['status', 'move_out_on', 'move_out_reason'],
    ['start_on', 'end_on', 'period_months'],
  ],
  kos_guest_stays: [
    [
      'status', 'guest_count', 'from_on', 'to_on', 'nights', 'free_nights', 'price_per_night_idr',
      'amount_idr', 'pay_mode',
    ],
  ],
  kos_tickets: [['assignee_user_id', 'vendor_id']],
  kos_guard_tasks: [['status', 'result', 'taken_by', 'taken_at', 'done_by', 'done_at']],
  locations: [
    ['latitude_e6', 'longitude_e6', 'location_source', 'location_accuracy_m'],
    [
      'country_code', 'region_id', 'region_code', 'region_name', 'city_id', 'city_code', 'city_name',
      'area_id', 'area_code', 'area_name', 'subarea_id', 'subarea_code', 'subarea_name',
    ],
  ],
}

/**
 * Under these names stand things that people set one by one, in so many layers: each building's rules
 * and guests. What stands under the others belongs together, such as a bank and its account.
 */
const layers: Record<string, number> = {
  value_json: 1,
  buildings: 2,
  rules: 1,
  vacancy: 1,
  gate: 1,
  waTexts: 1,
  staff: 1,
  emergency: 1,
  prices_json: 1,
  features_json: 1,
  meter_json: 1,
  rules_json: 1,
  opening_hours_json: 1,
  location_roles_json: 1,
}

/** Lists to which entries are only ever added. */
const growing: { [T in ContractTableName]?: keyof Row<T> } = {
  bill_invoices: 'late_fee_waived_json',
}

/** They come with each change, or with each sign-in. */
const stamps = ['updated_at', 'version', 'last_login_at']

/**
 * What one side changed is taken from there; of what both changed, the later stands. Gives one of the two
 * versions itself where it needs nothing of the other.
 */
export function mergeRows(table: ContractTableName, versions: TwoVersions<StoredRow>): StoredRow {
  const { here, sent, sentIsLater, before } = versions
  const isSince = before.map(({ updated_at }) => String(sent.updated_at) > String(updated_at))
  const rows = { ...versions, isSince }
  const [later, earlier] = sentIsLater ? [sent, here] : [here, sent]
  const groups: readonly (readonly string[])[] = together[table] ?? []
  const merged = { ...later }
  for (const group of groups) {
    const part = (row: StoredRow) =>
      Object.fromEntries(group.map((name) => [name, row[name] ?? null]))
    Object.assign(merged, mergeValues(partsOf(rows, part), 0))
  }
  for (const name of Object.keys(sent)) {
    if (stamps.includes(name) || groups.some((group) => group.includes(name))) continue
    merged[name] = mergeColumns(
      `${table}.${name}`,
      partsOf(rows, (row) => row[name] ?? null),
      table === 'settings' ? (stored) => usualSettings(here.key, stored) : undefined,
    )
  }
  const isLike = (row: StoredRow) =>
    Object.keys(merged).every((name) => stamps.includes(name) || merged[name] === row[name])
  if (isLike(later)) return later
  if (isLike(earlier)) return earlier
  if ('version' in merged) {
    merged.version = Math.max(Number(here.version), Number(sent.version)) + 1
  }
  return merged
}

/** Whichever version stands, it gets what only the other one has of a growing list. */
export function withAllEntries(table: ContractTableName, standing: StoredRow, other: StoredRow) {
  const column: string | undefined = growing[table]
  if (!column || standing[column] === other[column]) return standing
  const entriesOf = (row: StoredRow) => readJsonList(row[column], `${table}.${column}`)
  const entries = entriesOf(standing)
  const missing = entriesOf(other).filter((entry) => !entries.some((one) => isSame(one, entry)))
  if (missing.length === 0) return standing
  return { ...standing, [column]: JSON.stringify([...entries, ...missing]) }
}

const partsOf = <Whole, Part>(
  { here, sent, before, usual, ...others }: TwoVersions<Whole>,
  part: (whole: Whole) => Part,
): TwoVersions<Part> => ({
  here: part(here),
  sent: part(sent),
  before: before.map(part),
  usual: usual === undefined ? undefined : part(usual),
  ...others,
})

type StoredValue = StoredRow[string]

function mergeColumns(
  column: string,
  values: TwoVersions<StoredValue>,
  usualOf?: (stored: unknown) => unknown,
): StoredValue {
  const { here, sent } = values
  if (here === sent) return sent
  if (!column.endsWith('_json')) {
    const isByHand = (value: StoredValue) => setByHand[column]?.[String(value)] === true
    const set =
      isByHand(here) === isByHand(sent)
        ? values
        : { ...values, sentIsLater: isByHand(sent), isSince: [] }
    return mergeValues(set, 0) as StoredValue
  }

  const parsed = partsOf(values, (text) => readJson(text, column))
  // Damaged text never takes the place of what can be read.
  if (sent && parsed.sent === undefined) return here
  if (here && parsed.here === undefined) return sent
  const usual = usualOf?.(parsed.here)
  const merged = mergeValues({ ...parsed, usual }, layers[column.split('.')[1]!] ?? 0)
  if (isSame(merged, parsed.sent)) return sent
  return isSame(merged, parsed.here) ? here : JSON.stringify(merged)
}

function mergeValues(values: TwoVersions<unknown>, depth: number): unknown {
  const { here, sent, usual, sentIsLater } = values
  // Before anything else: it may have one thing from one version and the next from another.
  if (depth > 0 && isObject(here) && isObject(sent)) {
    return mergeObjects({ ...values, here, sent }, depth - 1)
  }
  // A page saves all that it shows. Where only one phone did, what it stored is news all the same.
  const isOnBoth = here !== undefined && sent !== undefined
  const before = values.before.map((value) => (value === undefined && isOnBoth ? usual : value))
  if (before.some((value) => isSame(value, sent))) return here
  if (isSame(before[0], here)) return sent
  if (isListOfTexts(here) && isListOfTexts(sent)) {
    return mergeLists({ ...values, before, here, sent })
  }
  // The row may be later here for something else: this has been here since one of those versions.
  const setBy = before.findLastIndex((value) => !isSame(value, here)) + 1
  return (values.isSince?.[setBy] ?? sentIsLater) ? sent : here
}

function mergeObjects(
  objects: TwoVersions<unknown> & Record<'here' | 'sent', JsonObject>,
  depth: number,
) {
  const { here, sent, sentIsLater } = objects
  const merged: JsonObject = {}
  for (const key of Object.keys(sentIsLater ? { ...sent, ...here } : { ...here, ...sent })) {
    const parts = partsOf(objects, (object) => (isObject(object) ? object[key] : undefined))
    const value = mergeValues(parts, layers[key] ?? depth)
    if (value !== undefined) merged[key] = value
  }
  return merged
}

const isListOfTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string')

/** Photos that two people added, or rooms that they hid: each entry is a matter of its own. */
function mergeLists({
  here,
  sent,
  before,
  sentIsLater,
}: TwoVersions<unknown> & Record<'here' | 'sent', string[]>) {
  const stands = (entry: string) => {
    const isSent = sent.includes(entry)
    const wasSet = before.every((list) => (Array.isArray(list) && list.includes(entry)) !== isSent)
    return wasSet ? isSent : here.includes(entry)
  }
  const [first, second] = sentIsLater ? [sent, here] : [here, sent]
  return [...new Set([...first, ...second])].filter(stands)
}

/** Two phones may list the same keys in another order. */
const isSame = (one: unknown, other: unknown) =>
  one === other || (isPart(one) && isPart(other) && sortedJson(one) === sortedJson(other))

const isPart = (value: unknown) => typeof value === 'object' && value !== null

const sortedJson = (value: unknown) =>
  JSON.stringify(value, (_key, part) =>
    isObject(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  )
