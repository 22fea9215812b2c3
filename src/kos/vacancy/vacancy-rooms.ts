/*
 * Reads a building's room types, rooms and open leases from the local database and brings them
 * into the form that vacancySnapshot takes. It decides nothing about what is shown; that is left
 * to the snapshot, together with the building's settings and today's business day.
 */
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { groupBy } from '../../values/group-by'
import { typePhotoIds } from '../room-types/type-photos'
import { listUnitTypes } from '../rooms/room-records'
import { type KosUnit, unitFloor, unitTypePricesByMonths } from '../rooms/rooms'
import { OPEN } from '../tenancies/lease-statuses'
import { buildingVacancySettings } from './vacancy-settings'
import { type OpenLease, vacancySnapshot } from './vacancy-snapshot'

/** What the public page of a building shows from the next sync on. */
export function vacancyRooms({ db }: StoreService, locationId: string) {
  // The price under key 1 is that for one month. A type without one gets 0, which vacancySnapshot
  // takes as having no price.
  const types = listUnitTypes(db, { locationId }).map((type) => ({
    id: type.id,
    name: type.name,
    isActive: type.active === 1,
    monthlyIdr: unitTypePricesByMonths(type)[1] ?? 0,
    photoIds: typePhotoIds(type),
  }))
  // One query fetches the leases of the whole building. A room without an open lease has no group,
  // hence the empty list below.
  const leases = groupBy(openLeases(db, locationId), ({ unit_id }) => unit_id)
  const rooms = buildingRooms(db, locationId).map((unit) => ({
    id: unit.id,
    code: unit.code,
    floor: unitFloor(unit),
    typeId: unit.type_id,
    status: unit.status,
    leases: leases.get(unit.id) ?? [],
  }))
  return vacancySnapshot(buildingVacancySettings(db, locationId), businessToday(db), types, rooms)
}

/**
 * The rows come in no fixed order, so callers sort them: vacancyPage by code, vacancySnapshot by
 * floor and code.
 */
export const buildingRooms = (db: LocalDb, locationId: string) =>
  db.select<Pick<KosUnit, 'id' | 'code' | 'floor' | 'type_id' | 'status'>>(
    `SELECT id, code, floor, type_id, status FROM kos_units
     WHERE location_id = ? AND deleted_at IS NULL`,
    [locationId],
  )

/**
 * OPEN becomes part of the SQL text, so it must be a complete list for IN; the building's id is
 * bound as a parameter.
 */
const openLeases = (db: LocalDb, locationId: string) =>
  db.select<OpenLease & { unit_id: string }>(
    `SELECT l.unit_id, l.status, l.start_on, l.end_on, l.move_out_on
     FROM kos_units u JOIN kos_leases l ON l.unit_id = u.id
     WHERE u.location_id = ? AND u.deleted_at IS NULL
       AND l.deleted_at IS NULL AND l.status IN ${OPEN}`,
    [locationId],
  )
