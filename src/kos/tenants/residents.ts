import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { viewTenantNik } from '../identity/identity-docs'
import { compareFloorThenCode } from '../rooms/rooms'
import { sameInTenancy } from '../tenancies/same-tenancy'
import { isOccupantOn, livesThere } from '../tenancies/who-lives-there'

/** Somebody who lives here, as the head of the neighbourhood wants to know it. */
export interface RtTenantRow {
  customerId: string
  name: string
  /** null: not asked for, none stored, or locked on this phone. */
  nik: string | null
  originCity: string | null
  /** null also for who may not see contacts. */
  phone: string | null
  reportedAt: string | null
  movedInOn: Day | null
  roomCode: string
  /** The building of the room. */
  locationId: string | null
}

type ResidentRow = Omit<RtTenantRow, 'nik' | 'roomCode' | 'movedInOn'> & {
  occupantId: string
  code: string
  floor: number | null
}

/** By floor and room, the holder of the contract first, once for each building; without identity numbers. */
export function listResidents(store: StoreService): RtTenantRow[] {
  store.requirePermission('customers.view')
  const residents = new Map<string, RtTenantRow>()
  const rows = residentRows(store)
  const movedInOn = movedInDays(
    store.db,
    rows.map(({ occupantId }) => occupantId),
  )
  for (const { code, floor: _, occupantId, ...resident } of rows) {
    // Who rents two rooms is one resident.
    const key = `${resident.customerId} ${resident.locationId}`
    if (residents.has(key)) continue
    residents.set(key, {
      ...resident,
      nik: null,
      movedInOn: movedInOn(occupantId),
      roomCode: code,
    })
  }
  return [...residents.values()]
}

/** Each identity number that is opened leaves its trace in the activity log. */
export async function listTenantsForRt(
  store: StoreService,
  withNik = false,
  residents = listResidents(store),
): Promise<RtTenantRow[]> {
  if (!withNik) return residents
  store.requirePermission('customers.sensitive')
  for (const resident of residents) resident.nik = await nikOrNone(store, resident.customerId)
  return residents
}

/** A card that can't be opened here leaves its number out, not the whole list. */
async function nikOrNone(store: StoreService, customerId: string) {
  try {
    return await viewTenantNik(store, customerId)
  } catch (error) {
    if (error instanceof AppError) return null
    throw error
  }
}

/** How many had moved in by a day, live here still and were never reported. */
export function countUnreported(store: StoreService, movedInBy: Day): number {
  store.requirePermission('customers.view')
  const { count } = store.db.selectOne<{ count: number }>(
    `SELECT count(DISTINCT c.id) AS count ${FROM_RESIDENTS}
       AND (l.prev_lease_id IS NOT NULL OR coalesce(o.from_on, l.start_on) <= ?2)
       AND coalesce(p.rt_reported_at, '') = ''`,
    [businessToday(store.db), movedInBy],
  )!
  return count
}

/** Of somebody who was entered twice, profile and lease may have stayed with the merged record. */
const FROM_RESIDENTS = `
  FROM kos_leases l
  JOIN kos_lease_occupants o ON o.lease_id = l.id AND ${isOccupantOn('?1')}
  JOIN customers entered ON entered.id = o.customer_id
  JOIN customers c ON c.id = COALESCE(entered.merged_into, entered.id)
  LEFT JOIN kos_tenant_profiles p ON p.id = (
    SELECT id FROM kos_tenant_profiles
    WHERE customer_id IN (c.id, entered.id) AND deleted_at IS NULL
    ORDER BY customer_id = c.id DESC LIMIT 1)
  LEFT JOIN kos_units u ON u.id = l.unit_id
  WHERE ${livesThere('?1')}`

/** By their place in today's lease, which may have renewed others. */
function movedInDays(db: LocalDb, occupantIds: readonly string[]) {
  const places = sameInTenancy(db, 'kos_lease_occupants', occupantIds, '')
  const firstOf = (id: string) => places.get(id)!.at(-1)!
  const rows = db.select<{ id: string; day: Day | null }>(
    `SELECT o.id, coalesce(o.from_on, l.start_on) AS day
     FROM kos_lease_occupants o JOIN kos_leases l ON l.id = o.lease_id
     WHERE o.id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(occupantIds.map(firstOf))],
  )
  const days = new Map(rows.map(({ id, day }) => [id, day]))
  return (id: string) => days.get(firstOf(id)) ?? null
}

function residentRows(store: StoreService) {
  const today = businessToday(store.db)
  const phone = store.hasPermission('customers.contact') ? 'c.phone' : 'NULL'
  return store.db
    .select<ResidentRow>(
      `SELECT o.id AS occupantId, c.id AS customerId, c.name, ${phone} AS phone, p.origin_city AS originCity,
         p.rt_reported_at AS reportedAt,
         COALESCE(u.code, '-') AS code, u.floor, u.location_id AS locationId
       ${FROM_RESIDENTS}
       ORDER BY u.id, l.start_on, l.id, o.role <> 'PENANGGUNG', o.created_at, o.id`,
      [today],
    )
    .sort(compareFloorThenCode)
}
