import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { businessProfile } from '../../store/business-profile'
import { countActiveStores, currentLocationSummary } from '../../store/locations'

/** "Kos Melati", or with several buildings "Kos Melati · Cimahi". */
export function kosDisplayName(db: LocalDb) {
  const { name } = businessProfile(db)
  const building = countActiveStores(db) > 1 && currentLocationSummary(db)
  return building && building.name !== name ? `${name} · ${building.name}` : name
}

/** Until somebody has named it, a building is called after the house. */
export const buildingNameOf = (db: LocalDb, building: { name: string } | undefined) =>
  building && building.name !== moduleCatalog.setup.locationName
    ? building.name
    : businessProfile(db).name
