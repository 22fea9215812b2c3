import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { resolveCurrentLocationId } from '../../store/locations'
import { isObject, isText, type JsonObject, readJsonObject } from '../../values/json'
import { fillPlaceholders } from '../../values/texts'
import { listActiveLocations, storedKosSetting } from './kos-settings'

/** Vocabulary, limits and texts of the gate book. */
export const gateConfig = moduleCatalog.kos.gate

type GateText = keyof typeof gateConfig.texts

export const kosGateText = (key: GateText): string => gateConfig.texts[key]

export const kosGateTextFilled = (key: GateText, values: Record<string, string | number>) =>
  fillPlaceholders(kosGateText(key), values)

export interface GateSettings {
  enabled: boolean
  /** How long movements are kept. */
  retentionDays: number
  guests: boolean
  vehicles: boolean
  /** Whether guardians are told of a return after the gate had closed. */
  afterGateToWali: boolean
}

/** The defaults, under what holds for the whole business, under what the building does its own way. */
export function effectiveGateSettings(db: LocalDb, locationId?: string | null): GateSettings {
  const { gate, buildings } = storedKosSetting(db)
  const building = isObject(buildings) ? buildings[locationId ?? ''] : undefined
  const settings: JsonObject = {
    ...gateConfig.defaults,
    ...(isObject(gate) && gate),
    ...(isObject(building) && isObject(building.gate) && building.gate),
  }
  return {
    enabled: settings.enabled === true,
    retentionDays: isRetentionChoice(settings.retentionDays)
      ? settings.retentionDays
      : gateConfig.defaults.retentionDays,
    guests: settings.guests !== false,
    vehicles: settings.vehicles !== false,
    afterGateToWali: settings.afterGateToWali === true,
  }
}

export const isRetentionChoice = (days: unknown): days is number =>
  gateConfig.limits.retentionDays.some((choice) => choice === days)

export const isGateEnabled = (db: LocalDb, locationId?: string | null) =>
  effectiveGateSettings(db, locationId).enabled

export const isGateOnAnywhere = (db: LocalDb) =>
  isGateEnabled(db) || listActiveLocations(db).some(({ id }) => isGateEnabled(db, id))

/** What tenants are told of the book; undefined where there is none. */
export function gateRuleSentence(db: LocalDb, locationId?: string | null) {
  const { enabled, retentionDays } = effectiveGateSettings(db, locationId)
  return enabled ? fillPlaceholders(gateConfig.ruleSentence, { hari: retentionDays }) : undefined
}

export const isGateGuestsEnabled = (db: LocalDb, locationId: string) =>
  effectiveGateSettings(db, locationId).guests

/** Whether this phone stands at a guard post, and at which. */
export interface GateDevice {
  post: boolean
  locationId: string | undefined
  postName: string
}

export const gateDeviceKey = 'kos_gate_device'
export const usualPostName = 'Pos depan'

export const storedGateDevice = (db: LocalDb) =>
  readJsonObject(db.readMeta(gateDeviceKey), `mobile_meta.${gateDeviceKey}`)

export function readGateDevice(db: LocalDb): GateDevice {
  const { post, locationId, postName } = storedGateDevice(db)
  return {
    post: post === true,
    locationId: isText(locationId) ? locationId : undefined,
    postName: isText(postName) ? postName : usualPostName,
  }
}

/** The building whose gate this phone keeps: its own post's, or the first that has a gate book. */
export function gatePostLocationId(db: LocalDb): string {
  const active = listActiveLocations(db)
  const { locationId } = readGateDevice(db)
  if (locationId && active.some(({ id }) => id === locationId)) return locationId
  const current = resolveCurrentLocationId(db)
  if (isGateEnabled(db, current)) return current
  return active.find(({ id }) => isGateEnabled(db, id))?.id ?? current
}
