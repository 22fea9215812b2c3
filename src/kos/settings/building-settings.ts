/*
 * Merges one building's changes into the `buildings` map of the kos settings, reading and writing
 * in one transaction so that the map saved is built on the one just read.
 */
import type { StoreService } from '../../store/store-service'
import { isObject } from '../../values/json'
import { type OtherSettings, saveKosSettings, storedKosSetting } from './kos-settings'

/** What one building does its own way. Replaces top-level keys, as `saveKosSettings` does. */
export function saveBuildingSettings(
  store: StoreService,
  locationId: string,
  changes: OtherSettings,
) {
  store.db.transaction(() => {
    const { buildings: stored } = storedKosSetting(store.db)
    const buildings = isObject(stored) ? stored : {}
    const building = buildings[locationId]
    // Sending only this building would drop the others from the map.
    saveKosSettings(store, {
      buildings: {
        ...buildings,
        [locationId]: { ...(isObject(building) && building), ...changes },
      },
    })
  })
}
