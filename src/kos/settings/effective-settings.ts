import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { currentLocationId } from '../../store/locations'
import { isObject, isText, type JsonObject } from '../../values/json'
import { storedKosSetting } from './kos-settings'
import type { Utility, UtilityRule } from './utility-rules'

const { defaults } = moduleCatalog.kos

export const kosDefaults = () => ({ ...defaults })

/** The rules of one building. What was stored as null counts: nothing is set there. */
export type KosSettings = {
  [Key in Exclude<keyof typeof defaults, Utility>]: (typeof defaults)[Key] | null
} & Record<Utility, UtilityRule> & {
    rules: JsonObject
    guest: JsonObject | undefined
    late: JsonObject | undefined
  }

const sharedKeys = [...Object.keys(defaults), 'rules', 'guest', 'late']

/** The defaults, under what holds for the whole business, under what the building does its own way. */
export function effectiveKosSettings(db: LocalDb, locationId?: string | null): KosSettings {
  const stored = storedKosSetting(db)
  const settings: JsonObject = {
    ...defaults,
    ...Object.fromEntries(Object.entries(stored).filter(([key]) => sharedKeys.includes(key))),
    ...buildingSettings(db, stored.buildings, locationId),
  }
  const { rules, guest, late, electricity, water } = settings
  return {
    ...settings,
    rules: isObject(rules) ? rules : {},
    guest: isObject(guest) ? guest : undefined,
    late: isObject(late) ? late : undefined,
    electricity: utilityRule(electricity),
    water: utilityRule(water),
  } as KosSettings
}

function buildingSettings(db: LocalDb, buildings: unknown, locationId?: string | null): JsonObject {
  if (!isObject(buildings)) return {}
  const building = buildings[locationId ?? currentLocationId(db) ?? '']
  return isObject(building) ? building : {}
}

/** Older settings hold only the mode. */
function utilityRule(value: unknown): UtilityRule {
  if (isText(value)) return { mode: value }
  return isObject(value) ? value : {}
}
