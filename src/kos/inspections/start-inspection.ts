import { entryToGoBy, loadScheduleTerms } from '../../billing/terms/schedule-terms'
import { nowIso } from '../../db/clock'
import { newId, newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { isObject, isText } from '../../values/json'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import { type Utility, unitUtilityRule } from '../settings/utility-rules'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'
import {
  changedTemplate,
  type InspectionBundle,
  type InspectionItem,
  type InspectionKind,
  loadInspectionOfLease,
  moveInCheckOf,
} from './inspection-records'
import { meterOfRow } from './meter-rows'
import {
  type InspectionRowPlan,
  inspectionRowsForUnit,
  meterRowsFor,
  type UtilityModes,
} from './planned-rows'

const kinds: readonly string[] = ['MASUK', 'KELUAR', 'RUTIN'] satisfies InspectionKind[]

/** Gives the id of the check; the one at move-in or move-out may have been started before. */
export function startInspection(store: StoreService, kind: InspectionKind, leaseId: string) {
  store.requirePermission('services.operate')
  const { db } = store
  if (!kinds.includes(kind)) throw new AppError('INVALID', 'Jenis cek tidak dikenal')
  return db.transaction(() => {
    const lease = loadKosLease(db, leaseId)
    const moveIn = kind === 'MASUK' && moveInCheckOf(db, lease)
    if (moveIn) return moveIn.id
    const id = kind === 'RUTIN' ? newId() : sharedIds.inspection(leaseId, kind)
    const stored = findRow(db, 'kos_inspections', id)
    if (stored && !stored.deleted_at) return id
    if (kind !== 'RUTIN' && (lease.status === 'BATAL' || lease.status === 'SELESAI')) {
      throw new AppError('INVALID', 'Kontrak ini sudah selesai')
    }
    if (!lease.unit_id) throw new AppError('INVALID', 'Pilih kamar')
    const unit = loadKosUnit(db, lease.unit_id)
    const day = (kind === 'KELUAR' ? lease.move_out_on : lease.start_on) ?? businessToday(db)
    const modes = leaseUtilityModes(db, unit, lease, day)
    const rows = inspectionRowsForUnit(db, unit, modes)
    const columns = {
      lease_id: leaseId,
      unit_id: unit.id,
      kind,
      status: 'DRAFT',
      template_json: JSON.stringify({ rows: rows.map(({ code }) => code), ...modes }),
    }
    if (stored) {
      const fresh = { done_at: null, done_by: null, created_at: nowIso(), deleted_at: null }
      changeRow(db, 'kos_inspections', stored, { ...columns, ...fresh })
    } else {
      insertRow(db, 'kos_inspections', { ...newRow(), id, ...columns })
    }
    writeItems(db, id, rows, () => stored !== undefined)
    writeAudit(store, 'KOS_INSPECTION_START', 'kos_inspections', id, { kind, unit: unit.code })
    return id
  })
}

const untouched = {
  condition: null,
  note: null,
  meter_value_milli: null,
  photo_ids_json: null,
  deduct_idr: null,
  deleted_at: null,
}

/**
 * Whoever stays longer than planned is checked once more: what was found in the room stays, and the
 * meters are read anew, as the tenant pays for them by then.
 */
export function reopenMoveOutCheck(db: LocalDb, lease: KosLease, lastDay: Day | null) {
  const check = loadInspectionOfLease(db, lease.id, 'KELUAR')
  // When the day is put right afterwards, the meters were read at the end all the same.
  if (!check || (lastDay && metersReadOn(db, check) >= lastDay)) return
  const { inspection, template, items } = check
  // A meter that was replaced at the check stays so: only its closing value goes.
  for (const id of Object.values(template.readings).filter(isText)) {
    const reading = findRow(db, 'kos_meter_readings', id)
    if (!reading || reading.deleted_at) continue
    changeRow(db, 'kos_meter_readings', reading, { deleted_at: nowIso() })
  }
  const unit = loadKosUnit(db, inspection.unit_id)
  const modes = leaseUtilityModes(db, unit, lease, lastDay ?? businessToday(db))
  const meters = meterRowsFor(modes)
  const found = items.filter((item) => !meterOfRow(item))
  const template_json = changedTemplate(inspection, {
    rows: [...found, ...meters].map(({ code }) => code),
    ...modes,
    readings: undefined,
    meters: undefined,
  })
  const open = { status: 'DRAFT', done_at: null, done_by: null }
  changeRow(db, 'kos_inspections', inspection, { ...open, template_json })
  writeItems(db, inspection.id, meters, (item) => meterOfRow(item) !== undefined)
}

/** A value that was put right after the check is still of that day. */
function metersReadOn(db: LocalDb, { inspection, template }: InspectionBundle): Day {
  const { done_at } = inspection
  if (done_at) return localDateInZone(new Date(done_at), businessZone(db))
  const days = Object.values(template.meters).map((meter) => meter?.readOn ?? '')
  return days.toSorted().at(-1) ?? ''
}

/**
 * A row that came from another phone before its check has been filled in there: only those that begin
 * again lose what they say, or go when they are not wanted any more.
 */
function writeItems(
  db: LocalDb,
  inspectionId: string,
  rows: readonly InspectionRowPlan[],
  beginsAgain: (item: InspectionItem) => boolean,
) {
  const stored = new Map(
    db
      .select<InspectionItem>('SELECT * FROM kos_inspection_items WHERE inspection_id = ?', [
        inspectionId,
      ])
      .map((item) => [item.code, item]),
  )
  for (const row of rows) {
    const item = stored.get(row.code)
    stored.delete(row.code)
    if (!item) {
      const id = sharedIds.inspectionItem(inspectionId, row.code)
      insertRow(db, 'kos_inspection_items', {
        ...newRow(),
        id,
        inspection_id: inspectionId,
        ...row,
      })
    } else if (beginsAgain(item) || item.deleted_at) {
      changeRow(db, 'kos_inspection_items', item, { ...row, ...untouched })
    }
  }
  for (const item of stored.values()) {
    if (!beginsAgain(item) || item.deleted_at) continue
    changeRow(db, 'kos_inspection_items', item, { deleted_at: nowIso() })
  }
}

/** How a tenant pays for electricity and water on a day, as agreed or else as the room has it. */
export function leaseUtilityModes(
  db: LocalDb,
  unit: KosUnit,
  { schedule_id }: Pick<KosLease, 'schedule_id'>,
  day: Day,
): UtilityModes {
  const history = schedule_id ? loadScheduleTerms(db, schedule_id) : []
  const agreed = entryToGoBy(history, day)?.document
  const modeOf = (utility: Utility) => {
    const stored = agreed?.[utility]
    const { mode } = isObject(stored) ? stored : unitUtilityRule(db, unit, utility)
    return typeof mode === 'string' ? mode : 'TERMASUK'
  }
  return { electricity: modeOf('electricity'), water: modeOf('water') }
}
