/*
 * Gathers the data for managing one building's page of free rooms: the buildings to choose from,
 * the switches, the rooms with their hidden marks and a short preview. The preview comes from the
 * snapshot that vacancyRooms builds, so it follows the same settings and room states as the public
 * page.
 */
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { loadSyncSettings } from '../../store/sync-settings'
import { compareNatural } from '../rooms/rooms'
import { kosDisplayName } from '../settings/kos-display-name'
import { listActiveLocations } from '../settings/kos-settings'
import { buildingRooms, vacancyRooms } from './vacancy-rooms'
import { buildingVacancySettings } from './vacancy-settings'
import type { VacancySnapshot } from './vacancy-snapshot'

export type VacancyPage = ReturnType<typeof vacancyPage>

/** All that the page about free rooms shows; without a building, that of this phone. */
export function vacancyPage(store: StoreService, chosenId?: string) {
  const { db } = store
  const locationId = chosenId ?? resolveCurrentLocationId(db)
  // The hidden ids are taken out of the switches and come back as isHidden on each room.
  const { hidden_unit_ids: hidden, ...switches } = buildingVacancySettings(db, locationId)
  return {
    locationId,
    buildings: listActiveLocations(db).map(({ id, name }) => ({ value: id, label: name })),
    canManage: store.hasPermission('settings.manage'),
    /** Without it nothing of this gets to the public page. */
    isSynced: loadSyncSettings(db).enabled,
    switches,
    rooms: buildingRooms(db, locationId)
      .sort((a, b) => compareNatural(a.code, b.code))
      .map(({ id, code }) => ({ id, code, isHidden: hidden.includes(id) })),
    preview: vacancyPreview(vacancyRooms(store, locationId)),
    kosName: kosDisplayName(db),
  }
}

/** What people who look for a room will read, in short. */
export function vacancyPreview(snapshot: VacancySnapshot): string {
  // A snapshot that is not visible has the reason NO_PRICE or OFF, so the second text stands for
  // OFF.
  if (!snapshot.visible) {
    return snapshot.reason === 'NO_PRICE'
      ? 'Isi harga jenis kamar dulu supaya halaman tampil.'
      : 'Halaman sedang dimatikan.'
  }
  const { types, rooms } = snapshot
  // Two free rooms and one soon free give "Standar: 2 kosong, 1 segera kosong"; with none soon,
  // the part after the comma is left out.
  const lines = types.map(
    ({ name, now, soon }) => `${name}: ${now} kosong${soon > 0 ? `, ${soon} segera kosong` : ''}`,
  )
  // The list is empty when show_codes is off or no room is on offer, and then the line is left
  // out.
  if (rooms.length > 0) lines.push(`Kamar: ${rooms.map(({ code }) => code).join(', ')}`)
  return lines.join('\n')
}
