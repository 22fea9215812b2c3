import { entryInEffect, loadScheduleTerms } from '../../billing/terms/schedule-terms'
import { nowIso } from '../../db/clock'
import { newId, newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import { sharedIds } from '../../db/shared-ids'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { isObject } from '../../values/json'
import { type KosLease, loadKosLease } from '../leases/lease-records'
import { loadKosUnit } from '../rooms/room-records'
import type { KosUnit } from '../rooms/rooms'
import { type Utility, unitUtilityRule } from '../settings/utility-rules'
import type { InspectionItem, InspectionKind } from './inspection-records'
import { type InspectionRowPlan, inspectionRowsForUnit, type UtilityModes } from './planned-rows'

const kinds: readonly string[] = ['MASUK', 'KELUAR', 'RUTIN'] satisfies InspectionKind[]

/** Gives the id of the check; the one at move-in or move-out may have been started before. */
export function startInspection(store: StoreService, kind: InspectionKind, leaseId: string) {
  store.requirePermission('services.operate')
  const { db } = store
  if (!kinds.includes(kind)) throw new AppError('INVALID', 'Jenis cek tidak dikenal')
  return db.transaction(() => {
    const lease = loadKosLease(db, leaseId)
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
    writeItems(db, id, rows, stored !== undefined)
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

/** A row that came from another phone before its check has been filled in there. */
function writeItems(
  db: LocalDb,
  inspectionId: string,
  rows: readonly InspectionRowPlan[],
  isStartedAgain: boolean,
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
    } else if (isStartedAgain || item.deleted_at) {
      changeRow(db, 'kos_inspection_items', item, { ...row, ...untouched })
    }
  }
  if (!isStartedAgain) return
  for (const item of stored.values()) {
    if (!item.deleted_at) changeRow(db, 'kos_inspection_items', item, { deleted_at: nowIso() })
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
  const agreed = entryInEffect(history, day)?.document
  const modeOf = (utility: Utility) => {
    const stored = agreed?.[utility]
    const { mode } = isObject(stored) ? stored : unitUtilityRule(db, unit, utility)
    return typeof mode === 'string' ? mode : 'TERMASUK'
  }
  return { electricity: modeOf('electricity'), water: modeOf('water') }
}
