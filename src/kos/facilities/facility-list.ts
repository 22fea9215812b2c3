/*
 * Builds the data for the list of facilities: today's check tiles, one row per facility and what
 * may still be added. Facilities are loaded once and serve the tiles, the rows and the kinds
 * already present, so the three match. Permissions travel along as flags, and the choices for
 * adding are there only for a person who may manage settings.
 */
import type { StoreService } from '../../store/store-service'
import { listActiveLocations } from '../settings/kos-settings'
import { facilityTemplates } from './add-facilities'
import { facilityTaskTiles } from './checks-due'
import { facilityStatusLabel, type KosFacility, loadFacilities, stockOf } from './facility-records'

export type FacilityList = ReturnType<typeof facilityList>
/**
 * NonNullable, as choices is undefined without the permission to manage or without an active
 * building.
 */
export type FacilityChoices = NonNullable<FacilityList['choices']>

/** The facilities of all buildings, and what is to be checked today. */
export function facilityList(store: StoreService) {
  const { db } = store
  const facilities = loadFacilities(db)
  // Decides two things: a building's name is shown in the rows only when there are at least two,
  // and the first one is preselected for adding.
  const buildings = listActiveLocations(db)
  const canManage = store.hasPermission('settings.manage')
  return {
    canCheck: store.hasPermission('services.operate'),
    canManage,
    checks: facilityTaskTiles(store, facilities),
    rows: facilities.map((facility) => ({
      id: facility.id,
      kind: facility.kind,
      name: facility.name,
      details: detailsOf(facility, buildings.length > 1),
      needsCare: facility.status !== 'NORMAL',
    })),
    /** What can be added, and where. */
    choices:
      canManage && buildings[0]
        ? {
            buildings: buildings.map(({ id, name }) => ({ value: id, label: name })),
            firstBuildingId: buildings[0].id,
            templates: facilityTemplates.map(({ kind, name }) => ({ kind, name })),
            present: facilities.map(({ location_id, kind }) => ({ locationId: location_id, kind })),
          }
        : undefined,
  }
}

/** "Normal · cadangan 2 · Gedung Utara" */
function detailsOf(facility: KosFacility, hasBuildings: boolean) {
  const stock = stockOf(facility)
  // Missing parts drop out before joining. Spare 0 stays, because it is already inside the text
  // "cadangan 0".
  return [
    facilityStatusLabel(facility.status),
    stock && `cadangan ${stock.spare}`,
    hasBuildings && facility.locationName,
  ]
    .filter(Boolean)
    .join(' · ')
}
