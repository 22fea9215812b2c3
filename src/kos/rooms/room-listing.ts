import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { hasRoom, livesThere } from '../tenancies/who-lives-there'
import { listUnitTypes } from './room-records'
import { unitStatusLabel } from './room-status'
import {
  compareFloorThenCode,
  type KosUnit,
  noTypeSpecs,
  type UnitSpecs,
  unitFeatures,
  unitSpecs,
  unitTypeSpecs,
} from './rooms'

/** A room with what is going on in it. */
export interface RoomBoardRow {
  unit: KosUnit
  buildingName: string | null
  typeName: string | null
  specs: UnitSpecs
  /** The lease that runs, or else the booking. */
  lease: OpenLease | undefined
  /** Since the oldest unpaid bill fell due; 0 within its days of grace. */
  lateDays: number
}

interface OpenLease {
  id: string
  isBooking: boolean
  /** Short, as the house calls them. */
  tenantName: string
  /** In full for who may see it. */
  holderName: string
  /** When a booking lapses or a lease ends. */
  untilOn: Day | null
}

interface Scope {
  locationId?: string
  unitId?: string
}

/** By floor and code. The number of queries doesn't grow with the house. */
export function listRoomBoard(store: StoreService, scope: Scope = {}): RoomBoardRow[] {
  const { db } = store
  const types = new Map(listUnitTypes(db).map((type) => [type.id, unitTypeSpecs(type)]))
  const today = businessToday(db)
  const leases = openLeases(store, scope, today)
  return unitsWithLateDays(db, scope, today).map((unit) => {
    const type = types.get(unit.type_id ?? '')
    return {
      unit,
      buildingName: unit.building_name,
      typeName: type?.name ?? null,
      specs: unitSpecs(type ?? noTypeSpecs, unitFeatures(unit)),
      lease: leases.get(unit.id),
      lateDays: unit.late_days,
    }
  })
}

/** Late bills matter more than the status. */
export const roomTone = ({ unit, lateDays }: RoomBoardRow) => (lateDays > 0 ? 'TELAT' : unit.status)

export const roomStatusText = ({ unit, lateDays }: RoomBoardRow) =>
  lateDays > 0 ? `Telat ${lateDays} hari` : unitStatusLabel(unit.status)

/** What somebody before still owes says nothing about who lives there now. */
function unitsWithLateDays(db: LocalDb, { locationId, unitId }: Scope, today: Day) {
  const only = { 'u.id': unitId, 'u.location_id': locationId }
  const conditions = Object.entries(only).filter((entry): entry is [string, string] => !!entry[1])
  const where = conditions.map(([column], index) => `AND ${column} = ?${index + 2}`).join(' ')
  return db
    .select<KosUnit & { building_name: string | null; late_days: number }>(
      `SELECT u.*, b.name AS building_name,
         CASE WHEN late.days > late.grace THEN late.days ELSE 0 END AS late_days
       FROM kos_units u
       LEFT JOIN locations b ON b.id = u.location_id
       LEFT JOIN (
         SELECT owing.unit_id, MAX(julianday(?1) - julianday(i.due_on)) AS days,
           COALESCE(MAX(i.grace_days), 0) AS grace
         FROM bill_invoices i
         JOIN bill_schedules s ON s.id = i.schedule_id
         JOIN kos_leases owing ON owing.id = s.ref_id
         WHERE i.status IN ('ISSUED', 'PART') AND i.deleted_at IS NULL AND s.app = 'KOS'
           ${unitId ? 'AND owing.unit_id = ?2' : ''}
           AND coalesce((SELECT max(l.customer_id = owing.customer_id) FROM kos_leases l
             WHERE l.unit_id = owing.unit_id AND ${livesThere('?1')}), 1)
         GROUP BY owing.unit_id
       ) late ON late.unit_id = u.id
       WHERE u.deleted_at IS NULL ${where} ORDER BY u.id`,
      [today, ...conditions.map(([, id]) => id)],
    )
    .sort(compareFloorThenCode)
}

interface LeaseRow {
  id: string
  unit_id: string
  status: string
  until_on: Day | null
  name: string
  nickname: string | null
}

/** Others read what tenants are called only. */
export const seesTenantNames = (store: StoreService) =>
  store.hasPermission('customers.view') || store.hasPermission('customers.manage')

/** The lease of who lives in a room, or else of who will, by room. */
function openLeases(store: StoreService, { unitId }: Scope, today: Day) {
  const seesNames = seesTenantNames(store)
  const leases = new Map<string, OpenLease>()
  const rows = store.db.select<LeaseRow>(
    // A tenant whose own row has not arrived from the other phone yet is in the room all the same.
    `SELECT l.id, l.unit_id, l.status, coalesce(c.name, '') AS name, p.nickname,
       CASE l.status WHEN 'DIPESAN' THEN l.booked_until
         ELSE COALESCE(l.move_out_on, l.end_on) END AS until_on
     FROM kos_leases l
     LEFT JOIN customers c ON c.id = l.customer_id
     LEFT JOIN kos_tenant_profiles p ON p.customer_id = l.customer_id AND p.deleted_at IS NULL
     WHERE ${hasRoom('?1')} ${unitId ? 'AND l.unit_id = ?2' : ''}
     ORDER BY l.status = 'DIPESAN', l.start_on, l.id`,
    [today, ...(unitId ? [unitId] : [])],
  )
  for (const { id, unit_id, status, until_on, name, nickname } of rows) {
    if (leases.has(unit_id)) continue
    const tenantName = nickname || (seesNames ? name : (name.split(' ')[0] ?? ''))
    leases.set(unit_id, {
      id,
      isBooking: status === 'DIPESAN',
      tenantName,
      holderName: seesNames ? name : tenantName,
      untilOn: until_on,
    })
  }
  return leases
}
