/*
 * Sets up a building's facilities from the catalog's templates and brings deleted ones back. A
 * facility's id is derived from its building and kind, and a template task's id from its facility
 * and position, so adding a kind again finds the earlier rows instead of doubling them. A kind
 * that is live is skipped; otherwise its row is restored or inserted, and then the tasks that it
 * still lacks are added. The kinds of one call share a transaction, so an unknown kind also undoes
 * those added before it.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'

interface FacilityTemplate {
  kind: string
  name: string
  stock?: object
  showOnLink: boolean
  tasks: readonly {
    every: string
    weekday?: number
    monthDay?: number
    title: string
    photoRequired: boolean
  }[]
}

export const facilityTemplates: readonly FacilityTemplate[] = moduleCatalog.kos.facilityTemplates

/** Leaves out the kinds that the building has, and gives the ids of the others. */
export function addFacilitiesFromTemplates(
  store: StoreService,
  kinds: readonly string[],
  locationId: string,
): string[] {
  store.requirePermission('settings.manage')
  const { db } = store
  return db.transaction(() =>
    kinds.flatMap((kind) => {
      const template = facilityTemplates.find((known) => known.kind === kind)
      if (!template) throw new AppError('INVALID', 'Fasilitas tidak dikenal')
      // A skipped kind gives undefined, which becomes an empty list, so the result can be shorter
      // than kinds: with GAS there already, GAS and APAR give one id.
      return addFacility(db, template, locationId) ?? []
    }),
  )
}

function addFacility(db: LocalDb, template: FacilityTemplate, location_id: string) {
  const { kind, name, stock, showOnLink } = template
  const isThere = db.selectOne(
    'SELECT 1 FROM kos_facilities WHERE location_id = ? AND kind = ? AND deleted_at IS NULL',
    [location_id, kind],
  )
  if (isThere) return undefined
  const id = sharedIds.facility(location_id, kind)
  // A live facility was ruled out above, so what is found here is a deleted one. It still holds
  // the id, and a plain insert would collide with it.
  const earlier = findRow(db, 'kos_facilities', id)
  if (earlier) restoreFacility(db, earlier)
  else {
    insertRow(db, 'kos_facilities', {
      ...newRow(),
      id,
      location_id,
      kind,
      name,
      status: 'NORMAL',
      stock_json: stock && JSON.stringify(stock),
      cost_rule: 'TERMASUK',
      show_on_link: Number(showOnLink),
    })
  }
  // Runs after a restore too. A task deleted on its own before the facility was still has its row,
  // so it is found by id and stays deleted.
  addMissingTasks(db, id, template)
  return id
}

/** The one that another device deleted comes back, with the checks that went with it. */
function restoreFacility(db: LocalDb, facility: Row<'kos_facilities'>) {
  // To the minute: devices stamp the rows that they delete together one after the other.
  const gone = [facility.id, facility.deleted_at?.slice(0, '2027-01-01T00:00'.length) ?? null]
  // A facility deleted at 03:00:00.300 is cut to 03:00, which sorts before every full time stamp
  // of that minute, so a check deleted at 03:00:00.200 comes back and one deleted the day before
  // doesn't.
  const checks = db.select<Row<'kos_facility_checks'>>(
    'SELECT * FROM kos_facility_checks WHERE facility_id = ? AND deleted_at >= ?',
    gone,
  )
  // Tasks that were never deleted are read as well, because their first due day has to move too.
  const tasks = db.select<Row<'kos_facility_tasks'>>(
    `SELECT * FROM kos_facility_tasks
     WHERE facility_id = ? AND (deleted_at IS NULL OR deleted_at >= ?)`,
    gone,
  )
  changeRow(db, 'kos_facilities', facility, { deleted_at: null })
  for (const check of checks) changeRow(db, 'kos_facility_checks', check, { deleted_at: null })
  // Due from today on: nobody missed a check of what wasn't there.
  const created_at = nowIso()
  // checkDueDays counts from created_at; with the old value the days of absence would show as
  // missed.
  for (const task of tasks) {
    changeRow(db, 'kos_facility_tasks', task, { deleted_at: null, created_at })
  }
}

function addMissingTasks(db: LocalDb, facility_id: string, { tasks }: FacilityTemplate) {
  tasks.forEach(({ every, weekday, monthDay, title, photoRequired }, index) => {
    // The position in the template is part of the id, so reordering a template's tasks would match
    // them with the rows of other tasks.
    const id = sharedIds.facilityTask(facility_id, index)
    if (findRow(db, 'kos_facility_tasks', id)) return
    insertRow(db, 'kos_facility_tasks', {
      ...newRow(),
      id,
      facility_id,
      every,
      weekday,
      month_day: monthDay,
      title,
      photo_required: Number(photoRequired),
      assignee_role: 'PETUGAS',
    })
  })
}
