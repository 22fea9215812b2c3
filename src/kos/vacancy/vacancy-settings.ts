import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { isObject, isText, type JsonObject } from '../../values/json'
import { saveBuildingSettings } from '../settings/building-settings'
import { storedKosSetting } from '../settings/kos-settings'

/** What the public page of a building's free rooms tells; the cloud reads it under these names. */
export interface VacancySettings {
  enabled: boolean
  show_codes: boolean
  show_price: boolean
  show_soon: boolean
  hidden_unit_ids: string[]
  full_address: boolean
  show_occupancy: boolean
}

export type VacancySwitch = Exclude<keyof VacancySettings, 'hidden_unit_ids'>

const defaults: VacancySettings = moduleCatalog.kos.vacancyDefaults

/** The defaults, under what holds for the whole business, under what the building does its own way. */
export function buildingVacancySettings(db: LocalDb, locationId: string): VacancySettings {
  const { vacancy, buildings } = storedKosSetting(db)
  const building = isObject(buildings) && buildings[locationId]
  return {
    ...defaults,
    ...usableSettings(vacancy),
    ...usableSettings(isObject(building) && building.vacancy),
  }
}

/** Only what this version knows and can read. */
function usableSettings(stored: unknown): Partial<VacancySettings> {
  if (!isObject(stored)) return {}
  const switches = Object.entries(stored).filter(
    ([key, value]) => typeof value === 'boolean' && Object.hasOwn(defaults, key),
  )
  const { hidden_unit_ids: hidden } = stored
  return {
    ...Object.fromEntries(switches.filter(([key]) => key !== 'hidden_unit_ids')),
    ...(Array.isArray(hidden) && { hidden_unit_ids: hidden.filter(isText) }),
  }
}

export function saveVacancySettings(
  store: StoreService,
  locationId: string,
  changes: Partial<VacancySettings>,
) {
  store.requirePermission('settings.manage')
  const { db } = store
  db.transaction(() => {
    const settings = { ...buildingVacancySettings(db, locationId), ...usableSettings(changes) }
    const vacancy = { ...settings, hidden_unit_ids: [...settings.hidden_unit_ids].sort() }
    saveBuildingSettings(store, locationId, { vacancy } satisfies JsonObject)
    writeAudit(store, 'KOS_VACANCY_SETTINGS', 'settings', locationId, vacancy)
  })
}

/** Starts from what is stored now: two quick taps must both count. */
export function hideVacantRoom(
  store: StoreService,
  locationId: string,
  unitId: string,
  isHidden: boolean,
) {
  store.db.transaction(() => {
    const { hidden_unit_ids } = buildingVacancySettings(store.db, locationId)
    const others = hidden_unit_ids.filter((id) => id !== unitId)
    saveVacancySettings(store, locationId, {
      hidden_unit_ids: isHidden ? [...others, unitId] : others,
    })
  })
}
