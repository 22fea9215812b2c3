import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { changeSetting, readSettingObject } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import type { JsonObject } from '../../values/json'

const { comfortSetting, comfortDefaults } = moduleCatalog.kos

/** How the house serves its tenants from day to day, as stored. */
export const storedComfortSetting = (db: LocalDb): JsonObject =>
  readSettingObject(db, comfortSetting)

/** With the defaults; a stored object takes the place of a default one whole. */
export const kosComfortSettings = (db: LocalDb): JsonObject => ({
  ...structuredClone(comfortDefaults),
  ...storedComfortSetting(db),
})

/** Replaces top-level keys: a nested object has to come whole. */
export function updateComfortSettings(store: StoreService, changes: JsonObject) {
  store.requirePermission('settings.manage')
  changeSetting(store.db, comfortSetting, changes)
}

/** Whether tenants are asked how they like it, and every how many months. */
export function surveySetting(db: LocalDb) {
  const { survey, surveyEveryMonths: months } = kosComfortSettings(db)
  return { on: survey !== false, everyMonths: typeof months === 'number' ? Math.trunc(months) : 3 }
}
