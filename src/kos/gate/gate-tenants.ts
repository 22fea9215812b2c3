import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { compareFloorThenCode } from '../rooms/rooms'
import { gatePostLocationId } from '../settings/gate-config'
import { isOccupantOn, livesThere } from '../tenancies/who-lives-there'

/** Somebody who lives in the building now. */
export interface GateTenant {
  occupantId: string
  customerId: string
  leaseId: string
  unitId: string
  unitCode: string
  floor: number
  /** As the house calls them. */
  displayName: string
  /** A vehicle belongs to the lease: who shares a room may take it. */
  vehicles: TenantVehicle[]
}

export interface TenantVehicle {
  vehicleId: string
  kind: string
  plate: string
  leaseId: string
}

/** The nickname, or the first word of the name. */
export const gateDisplayName = (name: string | null, nickname: string | null) =>
  nickname?.trim() || name?.trim().split(' ')[0] || 'Penghuni'

type TenantRow = Omit<GateTenant, 'displayName' | 'vehicles' | 'unitCode' | 'floor'> & {
  code: string
  floor: number | null
  name: string
  nickname: string | null
}

/** By floor, room and name. A guard post asks all day, and seldom has anything of this changed. */
export function listGateTenants(
  { db }: Pick<StoreService, 'db'>,
  locationId = gatePostLocationId(db),
): readonly GateTenant[] {
  const today = businessToday(db)
  const read = () => readTenants(db, locationId, today)
  // biome-ignore format: a list to read along
  return db.remember(`gate tenants ${locationId} ${today}`, read, [
    'kos_units', 'kos_leases', 'kos_lease_occupants', 'kos_lease_vehicles', 'customers',
    'kos_tenant_profiles',
  ])
}

/** Of all rooms that somebody rents here. */
export const vehiclesOfPerson = (tenants: readonly GateTenant[], { customerId }: GateTenant) =>
  tenants.filter((one) => one.customerId === customerId).flatMap(({ vehicles }) => vehicles)

/** SQL brings them nearly in their order, which saves most comparisons. */
function readTenants(db: LocalDb, locationId: string, today: Day): GateTenant[] {
  const vehicles = groupBy(currentVehicles(db, locationId, today), ({ leaseId }) => leaseId)
  return db
    .select<TenantRow>(
      `SELECT o.id AS occupantId, o.customer_id AS customerId, l.id AS leaseId, u.id AS unitId,
         u.code, u.floor, coalesce(c.name, 'Penghuni') AS name, p.nickname
       FROM kos_units u
       JOIN kos_leases l ON l.unit_id = u.id AND ${livesThere('?1')}
       JOIN kos_lease_occupants o ON o.lease_id = l.id AND ${isOccupantOn('?1')}
       LEFT JOIN customers c ON c.id = o.customer_id
       LEFT JOIN kos_tenant_profiles p ON p.customer_id = o.customer_id AND p.deleted_at IS NULL
       WHERE u.location_id = ?2 ORDER BY u.floor, length(u.code), u.code, c.name, o.id`,
      [today, locationId],
    )
    .sort(compareFloorThenCode)
    .map(({ code, floor, name, nickname, ...tenant }) => ({
      ...tenant,
      unitCode: code,
      floor: floor ?? 1,
      displayName: gateDisplayName(name, nickname),
      vehicles: vehicles.get(tenant.leaseId) ?? [],
    }))
}

/** The oldest of a lease first. On its last day of parking a vehicle still belongs here. */
const currentVehicles = (db: LocalDb, locationId: string, today: string) =>
  db.select<TenantVehicle>(
    `SELECT v.id AS vehicleId, v.kind, v.plate, l.id AS leaseId
     FROM kos_units u
     JOIN kos_leases l ON l.unit_id = u.id AND ${livesThere('?1')}
     JOIN kos_lease_vehicles v ON v.lease_id = l.id AND v.deleted_at IS NULL
       AND v.plate IS NOT NULL AND (v.to_on IS NULL OR v.to_on >= ?1)
     WHERE u.location_id = ?2 ORDER BY v.created_at, v.id`,
    [today, locationId],
  )
