/*
 * Gathers the choices for a new report: areas, categories and urgencies from the catalog, rooms
 * from the room board. The permission is required before any of the lists is read.
 */
import { asOptions, moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import { listRoomBoard } from '../rooms/room-listing'
import { listActiveLocations } from '../settings/kos-settings'

export type ReportForm = ReturnType<typeof reportForm>

const { ticketAreas, ticketCategories, ticketUrgencies } = moduleCatalog.kos

/** What a report chooses from. */
export function reportForm(store: StoreService) {
  store.requirePermission('services.operate')
  // With a single building its name would tell no rooms apart, so it is left out: "A12 · Sari", or
  // just "A12" for a room without a lease.
  const severalBuildings = listActiveLocations(store.db).length > 1
  return {
    // "Kamar saya" is what tenants read.
    areas: asOptions(ticketAreas).map((area) =>
      area.value === 'KAMAR' ? { ...area, label: 'Kamar' } : area,
    ),
    categories: asOptions(ticketCategories),
    urgencies: asOptions(ticketUrgencies),
    /** "A12 · Melati 2 · Sari": found by any of these. */
    rooms: listRoomBoard(store).map(({ unit, buildingName, lease }) => ({
      value: unit.id,
      label: [unit.code, severalBuildings && buildingName, lease?.tenantName]
        .filter(Boolean)
        .join(' · '),
    })),
  }
}
