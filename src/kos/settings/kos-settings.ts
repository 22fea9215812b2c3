import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { resolveCurrentLocationId } from '../../store/locations'
import { changeSetting, readSettingObject } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { JsonObject } from '../../values/json'

const { kos } = moduleCatalog

export type KosMode = 'SEDERHANA' | 'LENGKAP'
export type KosFeature = keyof typeof kos.modeFeatures.LENGKAP

const isKosMode = (value: unknown): value is KosMode => value === 'SEDERHANA' || value === 'LENGKAP'

/** The settings that all kos screens share, as stored; see `effectiveKosSettings` for a building. */
export const storedKosSetting = (db: LocalDb): JsonObject => readSettingObject(db, kos.setting)

/** The prices of electricity and water take those of the rooms along: `saveUtilitySettings` does that. */
export type OtherSettings = JsonObject & { electricity?: never; water?: never }

/** Replaces top-level keys: a nested object has to come whole. */
export function saveKosSettings(store: StoreService, changes: OtherSettings) {
  store.requirePermission('settings.manage')
  return changeSetting(store.db, kos.setting, changes)
}

export function setKosMode(store: StoreService, mode: string) {
  if (!isKosMode(mode)) throw new AppError('INVALID', 'Mode tidak dikenal')
  const isFirst = enabledRentKinds(store.db).length === 0
  saveKosSettings(store, { mode, ...(isFirst && { rentKinds: ['KOS'] }) })
}

export function kosMode(db: LocalDb): KosMode {
  const { mode } = storedKosSetting(db)
  return isKosMode(mode) ? mode : 'LENGKAP'
}

/** The simple mode leaves features out; a few of them can be switched on there one by one. */
export function kosFeatureOn(db: LocalDb, feature: KosFeature): boolean {
  const mode = kosMode(db)
  const switchedOn =
    mode === 'SEDERHANA' &&
    kos.modeSwitchable.includes(feature) &&
    storedKosSetting(db)[`${feature}On`] === true
  return switchedOn || kos.modeFeatures[mode][feature] === true
}

export const rentKindChoices = kos.rentKinds.map(({ code, label }) => ({ code, label }))

export function enabledRentKinds(db: LocalDb): string[] {
  const { rentKinds } = storedKosSetting(db)
  const stored = Array.isArray(rentKinds) ? rentKinds : []
  return kos.rentKinds.map(({ code }) => code).filter((code) => stored.includes(code))
}

/** Stored in their own order, not in that of choosing them. */
export function saveRentKinds(store: StoreService, codes: readonly string[]) {
  const known: readonly string[] = rentKindChoices.map(({ code }) => code)
  const rentKinds = known.filter((code) => codes.includes(code))
  if (rentKinds.length === 0 || !codes.every((code) => known.includes(code))) {
    throw new AppError('INVALID', 'Pilih minimal satu jenis sewa')
  }
  saveKosSettings(store, { rentKinds })
}

/** Starts from what is stored now: two quick taps must both count. */
export function switchRentKind(store: StoreService, code: string, on: boolean) {
  const others = enabledRentKinds(store.db).filter((kind) => kind !== code)
  saveRentKinds(store, on ? [...others, code] : others)
}

/** Buildings that are in use, the main one first. */
export const listActiveLocations = (db: LocalDb) =>
  db.select<{ id: string; name: string; address: string | null }>(
    `SELECT id, name, address FROM locations
     WHERE deleted_at IS NULL AND archived_at IS NULL ORDER BY is_default DESC, name, id`,
  )

/** For screens that ask for the building; empty when there is nothing to choose. */
export function buildingChoices(db: LocalDb) {
  const active = listActiveLocations(db)
  return active.length > 1 ? active.map(({ id, name }) => ({ value: id, label: name })) : []
}

/** Where a room or a repair is, for lists that show it by its number alone; null: there is one building. */
export function buildingNames(db: LocalDb) {
  const names = new Map(buildingChoices(db).map(({ value, label }) => [value, label]))
  return (locationId: string | null) => names.get(locationId ?? '') ?? null
}

/** At first the one in which this phone works. */
export const chosenBuildingId = (db: LocalDb, chosen?: string) =>
  listActiveLocations(db).find(({ id }) => id === chosen)?.id ?? resolveCurrentLocationId(db)
