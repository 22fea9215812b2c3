import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { DAY } from '../../store/periodic-work'
import type { Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { readJsonObject } from '../../values/json'

export type FacilityTask = Row<'kos_facility_tasks'>

/** Something that a whole building uses, with the checks that it needs. */
export interface KosFacility extends Row<'kos_facilities'> {
  locationName: string | null
  tasks: FacilityTask[]
}

/** Of all buildings in use, by their names: nobody looks after one that was closed. */
export function loadFacilities(db: LocalDb): KosFacility[] {
  const tasks = groupBy(
    db.select<FacilityTask>(
      'SELECT * FROM kos_facility_tasks WHERE deleted_at IS NULL ORDER BY created_at, id',
    ),
    ({ facility_id }) => facility_id,
  )
  return db
    .select<Omit<KosFacility, 'tasks'>>(
      `SELECT f.*, l.name AS locationName FROM kos_facilities f
       LEFT JOIN locations l ON l.id = f.location_id
       WHERE f.deleted_at IS NULL AND l.archived_at IS NULL ORDER BY l.name, f.created_at, f.id`,
    )
    .map((facility) => ({ ...facility, tasks: tasks.get(facility.id) ?? [] }))
}

/** Whole counts; other devices may keep more of them than these two. */
export interface Stock {
  [name: string]: number
  inUse: number
  spare: number
}

const firstStock: Readonly<Record<string, Stock>> = {
  GAS: { inUse: 1, spare: 2 },
  GALON: { inUse: 1, spare: 3 },
}

/** undefined: this kind is not used up. */
export function stockOf({
  kind,
  stock_json,
}: Pick<KosFacility, 'kind' | 'stock_json'>): Stock | undefined {
  const first = firstStock[kind]
  if (!first) return undefined
  const stored = Object.entries(readJsonObject(stock_json, 'kos_facilities.stock_json'))
  const counts = stored.map(([name, count]) => [name, Math.trunc(Number(count))] as const)
  return { ...first, ...Object.fromEntries(counts.filter(([, count]) => Number.isFinite(count))) }
}

export const facilityStatusLabel = (status: string | null) =>
  labelOf(moduleCatalog.kos.facilityStatuses, status)

interface Expiry {
  state: 'NONE' | 'EXPIRED' | 'SOON' | 'OK'
  /** Negative once it is over. */
  daysLeft: number
}

export function facilityExpiryState(expiresOn: Day | null, today: Day): Expiry {
  const daysLeft = Math.trunc((Date.parse(expiresOn ?? '') - Date.parse(today)) / DAY)
  if (Number.isNaN(daysLeft)) return { state: 'NONE', daysLeft: 0 }
  if (daysLeft < 0) return { state: 'EXPIRED', daysLeft }
  return { state: daysLeft <= moduleCatalog.kos.facilityExpirySoonDays ? 'SOON' : 'OK', daysLeft }
}
