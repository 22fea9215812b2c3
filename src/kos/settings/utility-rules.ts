import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { changeSetting } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { isObject, type JsonObject, readJson } from '../../values/json'
import { rupiahText } from '../../values/money'
import { effectiveKosSettings } from './effective-settings'

export type Utility = 'electricity' | 'water'

/** How a room pays for its electricity or water. Every mode uses only some of the keys. */
export interface UtilityRule {
  mode?: string
  price_per_kwh_idr?: number
  price_per_m3_idr?: number
  /** Per month, beside what the meter counts. */
  fixed_idr?: number
  /** Per month, for water without a meter. */
  amount_idr?: number
  per?: 'UNIT' | 'PERSON'
  /** Of a prepaid meter. */
  meter_no?: string
}

/** What a room's own meter counts, in the mode that bills by it. */
export const meteredUtilities = {
  electricity: {
    meter: 'LISTRIK',
    mode: 'SUBMETER',
    lineKind: 'ELECTRICITY',
    label: 'Listrik',
    unit: 'kWh',
    price: 'price_per_kwh_idr',
  },
  water: {
    meter: 'AIR',
    mode: 'METERAN',
    lineKind: 'WATER',
    label: 'Air',
    unit: 'm³',
    price: 'price_per_m3_idr',
  },
} as const

export const utilities = Object.keys(meteredUtilities) as Utility[]

/** What a meter counts; a prepaid one is for electricity. */
export const utilityOfMeter = (meter: string): Utility =>
  utilities.find((utility) => meteredUtilities[utility].meter === meter) ?? 'electricity'

export const utilityModes = {
  electricity: moduleCatalog.kos.electricityModes,
  water: moduleCatalog.kos.waterModes,
}

type RuleColumns = Pick<Row<'kos_units'>, 'electricity_json' | 'water_json'>

/** The rule of a room or a room type itself; null: it follows the next level, as a damaged one does. */
export function ownUtilityRule(row: RuleColumns, utility: Utility): UtilityRule | null {
  const rule = readJson(row[`${utility}_json`], `${utility}_json`)
  return isObject(rule) ? rule : null
}

type RuledRoom = RuleColumns & Pick<Row<'kos_units'>, 'type_id' | 'location_id'>

/**
 * What holds for a room: its own rule, or else its type's, or else the building's. A type that was
 * deleted elsewhere still counts for the rooms that have it.
 */
export const unitUtilityRule = (db: LocalDb, room: RuledRoom, utility: Utility): UtilityRule =>
  unitUtilityRules(db)(room, utility)

/** The same for many rooms: each type and building is read once. */
export function unitUtilityRules(db: LocalDb): (room: RuledRoom, utility: Utility) => UtilityRule {
  const typeOf = readOnce((id: string | null) =>
    db.selectOne<RuleColumns>(
      'SELECT electricity_json, water_json FROM kos_unit_types WHERE id = ?',
      [id],
    ),
  )
  const settingsOf = readOnce((locationId: string | null) => effectiveKosSettings(db, locationId))
  return (room, utility) => {
    const own = ownUtilityRule(room, utility)
    if (own) return own
    const type = typeOf(room.type_id)
    return (type && ownUtilityRule(type, utility)) ?? settingsOf(room.location_id)[utility]
  }
}

/**
 * For whatever changes what room types or the house say of electricity and water. In which way a room pays is
 * its own, as its meter is. Its price goes along: a copy of the one before becomes the new one. Belongs in the
 * transaction of that change.
 */
export function withRoomPrices<T>(db: LocalDb, change: () => T): T {
  const rooms = db.select<Row<'kos_units'>>(
    `SELECT * FROM kos_units WHERE deleted_at IS NULL
       AND (electricity_json IS NOT NULL OR water_json IS NOT NULL)`,
  )
  const before = rooms.map(sharedRulesOf(db))
  const result = change()
  const after = rooms.map(sharedRulesOf(db))
  for (const [index, room] of rooms.entries()) {
    const columns = utilities.map((utility) => {
      const shared = [before[index]![utility], after[index]![utility]] as const
      return [`${utility}_json`, newPriceJson(ownUtilityRule(room, utility), ...shared)]
    })
    // What somebody has said of the room meanwhile, on another phone, stands.
    changeRow(db, 'kos_units', room, Object.fromEntries(columns), room.updated_at)
  }
  return result
}

/** How the house charges for electricity and water, with other settings that change along with it. */
export function saveUtilitySettings(
  store: StoreService,
  { electricity, water, ...others }: JsonObject & Record<Utility, UtilityRule>,
) {
  const { db } = store
  store.requirePermission('settings.manage')
  const changes = {
    ...others,
    electricity: plainUtilityRule(electricity),
    water: plainUtilityRule(water),
  }
  db.transaction(() =>
    withRoomPrices(db, () => changeSetting(db, moduleCatalog.kos.setting, changes)),
  )
}

/** What a room would have without a rule of its own, and without its type as well. */
function sharedRulesOf(db: LocalDb) {
  const ruleOf = unitUtilityRules(db)
  return (room: RuledRoom): Record<Utility, UtilityRule[]> => {
    const plain = { ...room, electricity_json: null, water_json: null }
    const rules = (utility: Utility) => [
      ruleOf(plain, utility),
      ruleOf({ ...plain, type_id: null }, utility),
    ]
    return { electricity: rules('electricity'), water: rules('water') }
  }
}

/** undefined: the room has a price of its own, or nobody has changed the one that it has. */
function newPriceJson(
  own: UtilityRule | null,
  before: readonly UtilityRule[],
  after: readonly UtilityRule[],
) {
  if (!own) return undefined
  const isFree = (rule: UtilityRule) => isSamePrice(rule, {})
  // The first that says how much it costs in the way in which the room pays.
  const level = before.findIndex((rule) => rule.mode === own.mode && (!isFree(rule) || isFree(own)))
  const [old, next] = [before[level], after[level]]
  const isCopy = old && next && isSamePrice(own, old)
  if (!isCopy || next.mode !== own.mode || isSamePrice(own, next)) return undefined
  return JSON.stringify({ ...own, ...usedKeys(next) })
}

/** What was left out costs nothing. */
const isSamePrice = (one: UtilityRule, other: UtilityRule) =>
  (['price_per_kwh_idr', 'price_per_m3_idr', 'fixed_idr', 'amount_idr'] as const).every(
    (key) => (one[key] ?? 0) === (other[key] ?? 0),
  ) && (one.per ?? 'UNIT') === (other.per ?? 'UNIT')

function readOnce<Key, Value>(read: (key: Key) => Value) {
  const known = new Map<Key, Value>()
  return (key: Key): Value => {
    if (!known.has(key)) known.set(key, read(key))
    return known.get(key) as Value
  }
}

const keysOfMode: Record<string, UtilityRule | undefined> = {
  TERMASUK: {},
  TOKEN: { meter_no: undefined },
  SUBMETER: { price_per_kwh_idr: 0, fixed_idr: 0 },
  TETAP: { amount_idr: 0, per: 'UNIT' },
  METERAN: { price_per_m3_idr: 0, fixed_idr: undefined },
}

function usedKeys(rule: UtilityRule): UtilityRule {
  const keys = keysOfMode[rule.mode ?? '']
  if (!keys) return rule
  const used = Object.entries(keys).map(([key, empty]) => [key, rule[key as 'mode'] ?? empty])
  return { mode: rule.mode, ...Object.fromEntries(used) }
}

/** As it is stored, with just what the mode uses. Without its price all bills would go out at Rp0. */
export function plainUtilityRule(rule: UtilityRule): UtilityRule {
  for (const utility of utilities) {
    const { mode, price, unit } = meteredUtilities[utility]
    if (rule.mode === mode && !rule[price]) {
      throw new AppError('INVALID', `Isi harga per ${unit}`).at(utility)
    }
  }
  return usedKeys(rule)
}

/** For a column of a room or room type. */
export const utilityRuleJson = (rule: UtilityRule | null): string | null =>
  rule && JSON.stringify(plainUtilityRule(rule))

/** undefined: the rule is the stored one, which stays as it was written, also without a price. */
export const changedRuleJson = (row: RuleColumns, utility: Utility, rule: UtilityRule | null) =>
  rule && JSON.stringify(rule) === JSON.stringify(ownUtilityRule(row, utility))
    ? undefined
    : utilityRuleJson(rule)

/** "Listrik dihitung per kWh (meteran kamar), Rp1.500/kWh" */
export function utilityRuleText(utility: Utility, rule: UtilityRule): string {
  const mode = rule.mode ?? 'TERMASUK'
  const label = utilityModes[utility].find(({ code }) => code === mode)?.label ?? mode
  const metered = meteredUtilities[utility]
  if (mode === metered.mode && rule[metered.price]) {
    return `${label}, ${rupiahText(rule[metered.price] ?? 0)}/${metered.unit}`
  }
  if (mode === 'TETAP' && rule.amount_idr) {
    return `${label}, ${rupiahText(rule.amount_idr)}${rule.per === 'PERSON' ? ' per orang' : ''}`
  }
  return label
}
