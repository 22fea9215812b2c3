import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { gateDisplayName } from '../gate/gate-tenants'
import { listActiveLocations } from '../settings/kos-settings'
import { hasRoom } from '../tenancies/who-lives-there'

/** A vehicle that may stand here, and whose it is. */
export interface FoundPlate {
  id: string
  plate: string
  isCar: boolean
  /** "Kamar A1 · Sari" */
  details: string
}

const SHORTEST = 2

interface VehicleRow {
  id: string
  kind: string
  plate: string
  roomCode: string
  buildingName: string | null
  name: string
  nickname: string | null
}

/** By some letters or digits in a row, however the plate was typed; null: too few to look for. */
export function searchVehiclePlates(store: StoreService, typed: string): FoundPlate[] | null {
  const { db } = store
  store.requirePermission('services.operate')
  const part = typed.replace(/\s/g, '').toUpperCase()
  if (part.length < SHORTEST) return null
  const severalBuildings = listActiveLocations(db).length > 1
  return db
    .select<VehicleRow>(
      // A renewal has the same vehicles, and runs beside the lease before it until its first day.
      `SELECT v.id, v.kind, v.plate, u.code AS roomCode, b.name AS buildingName,
         coalesce(c.name, 'Penghuni') AS name, p.nickname
       FROM kos_leases l
       JOIN kos_lease_vehicles v ON v.lease_id = l.id AND v.deleted_at IS NULL
         AND (v.to_on IS NULL OR v.to_on >= ?1)
       JOIN kos_units u ON u.id = l.unit_id
       LEFT JOIN locations b ON b.id = u.location_id
       LEFT JOIN customers c ON c.id = l.customer_id
       LEFT JOIN kos_tenant_profiles p ON p.customer_id = l.customer_id AND p.deleted_at IS NULL
       WHERE ${hasRoom('?1')} AND (l.prev_lease_id IS NULL OR l.start_on <= ?1)
         AND instr(upper(replace(v.plate, ' ', '')), ?2) > 0
       ORDER BY u.code, v.plate, v.id`,
      [businessToday(db), part],
    )
    .map(({ id, kind, plate, roomCode, buildingName, name, nickname }) => ({
      id,
      plate,
      isCar: kind === 'MOBIL',
      details: [
        `Kamar ${roomCode}`,
        severalBuildings && buildingName,
        gateDisplayName(name, nickname),
      ]
        .filter(Boolean)
        .join(' · '),
    }))
}
