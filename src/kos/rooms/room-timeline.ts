import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { addDays, type Day } from '../../values/days'
import { listActiveLocations } from '../settings/kos-settings'
import { OPEN } from '../tenancies/lease-statuses'
import { hasRoom } from '../tenancies/who-lives-there'
import { seesTenantNames } from './room-listing'
import { compareFloorThenCode, type KosUnit } from './rooms'

export type RoomTimeline = ReturnType<typeof roomTimeline>

/** Who is in which room on so many days; `from` null: from today on. */
export function roomTimeline(store: StoreService, from: Day | null, days: number) {
  const today = businessToday(store.db)
  const firstDay = from ?? today
  return {
    today,
    firstDay,
    days,
    ...timelinePages(firstDay, days, today),
    rows: timelineRows(store.db),
    stays: timelineStays(store, days, firstDay),
    statusLabels: { BOOKED: 'Dipesan', CHECKED_IN: 'Terisi', CHECKED_OUT: 'Akan keluar' },
  }
}

const FURTHEST_START_DAYS = 60

/** Where the pages before and after begin; null: there is none. */
export function timelinePages(firstDay: Day, step: number, today: Day) {
  const [previous, next] = [addDays(firstDay, -step), addDays(firstDay, step)]
  return {
    previous: previous >= addDays(today, -step) ? previous : null,
    next: next <= addDays(today, FURTHEST_START_DAYS) ? next : null,
  }
}

interface ListedUnit extends Pick<KosUnit, 'id' | 'code' | 'floor'> {
  typeName: string | null
  buildingName: string | null
}

function timelineRows(db: LocalDb) {
  // Each building may have a room of this code.
  const severalBuildings = listActiveLocations(db).length > 1
  return db
    .select<ListedUnit>(
      `SELECT u.id, u.code, u.floor, t.name AS typeName, b.name AS buildingName
       FROM kos_units u
       LEFT JOIN kos_unit_types t ON t.id = u.type_id AND t.deleted_at IS NULL
       LEFT JOIN locations b ON b.id = u.location_id
       WHERE u.deleted_at IS NULL AND u.status <> 'NONAKTIF' ORDER BY u.id`,
    )
    .sort(compareFloorThenCode)
    .map(({ id, code, typeName, buildingName }) => ({
      id,
      code,
      typeName: [severalBuildings && buildingName, typeName].filter(Boolean).join(' · ') || null,
    }))
}

const stayStatuses: Record<string, string> = {
  DIPESAN: 'BOOKED',
  AKTIF: 'CHECKED_IN',
  AKAN_KELUAR: 'CHECKED_OUT',
}

interface ListedLease {
  id: string
  unit_id: string
  status: string
  start_on: Day | null
  last_on: Day | null
  name: string
  nickname: string | null
}

/**
 * The leases and bookings of all rooms, cut to the days shown. Whoever is past the last day and still has the
 * room is there until today.
 */
export function timelineStays(store: StoreService, days: number, firstDay: Day) {
  const lastDay = addDays(firstDay, days - 1)
  const today = businessToday(store.db)
  const seesNames = seesTenantNames(store)
  return store.db
    .select<ListedLease>(
      // A tenant whose own row has not arrived from the other phone yet is in the room all the same.
      `SELECT l.id, l.unit_id, l.status, l.start_on, l.last_on, coalesce(c.name, 'Penghuni') AS name,
         p.nickname
       FROM (SELECT l.*, iif(coalesce(l.move_out_on, l.end_on) < ?1 AND ${hasRoom('?1')}, ?1,
           coalesce(l.move_out_on, l.end_on)) AS last_on
         FROM kos_leases l WHERE l.status IN ${OPEN} AND l.deleted_at IS NULL) l
       JOIN kos_units u ON u.id = l.unit_id
       LEFT JOIN customers c ON c.id = l.customer_id
       LEFT JOIN kos_tenant_profiles p ON p.customer_id = l.customer_id AND p.deleted_at IS NULL
       WHERE u.deleted_at IS NULL
         AND coalesce(l.start_on, ?1) <= ?2 AND coalesce(l.last_on, ?2) >= ?3
         -- A renewal that was taken back ends before it begins.
         AND coalesce(l.last_on, '9999') >= coalesce(l.start_on, '')`,
      [today, lastDay, firstDay],
    )
    .map(({ id, unit_id, status, start_on, last_on, name, nickname }) => {
      const start = start_on ?? today
      return {
        id,
        rowId: unit_id,
        from: start < firstDay ? firstDay : start,
        to: last_on && last_on < lastDay ? last_on : lastDay,
        label: seesNames ? name : nickname || (name.split(' ')[0] ?? ''),
        status: stayStatuses[status] ?? 'BOOKED',
      }
    })
}
