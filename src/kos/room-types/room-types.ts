/*
 * Builds the list of room types as texts that are ready to show. The rooms are counted in one
 * grouped query and matched to the types by id, and the prices and features come from the helpers
 * of the rooms folder.
 */
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { listUnitTypes } from '../rooms/room-records'
import { unitTypeDescription, unitTypePricesByMonths, unitTypeSpecs } from '../rooms/rooms'

export interface UnitTypeList {
  canManage: boolean
  types: { id: string; name: string; summary: string; description: string }[]
}

export function unitTypeList(store: StoreService): UnitTypeList {
  const { db } = store
  const counts = db.select<{ type_id: string | null; n: number }>(
    'SELECT type_id, COUNT(*) AS n FROM kos_units WHERE deleted_at IS NULL GROUP BY type_id',
  )
  // Rooms without a type fall under the null key, which no type asks for. A type without rooms has
  // no group in the query, so the summary falls back to 0.
  const roomsOfType = new Map(counts.map(({ type_id, n }) => [type_id, n]))
  return {
    canManage: store.hasPermission('settings.manage'),
    types: listUnitTypes(db).map((type) => ({
      id: type.id,
      name: type.name,
      summary: [
        `${rupiahText(unitTypePricesByMonths(type)[1] ?? 0)}/bulan`,
        `${roomsOfType.get(type.id) ?? 0} kamar`,
        ...(type.active ? [] : ['tidak dipakai']),
      ].join(' · '),
      // The name stands above it already.
      description: unitTypeDescription({ ...unitTypeSpecs(type), name: '' }),
    })),
  }
}
