/*
 * Closes a check within one transaction: a meter row without a value refuses it, the remaining
 * rows are filled in, the meter values become readings, and last the status leaves DRAFT and the
 * audit entry is written.
 */
import { nowIso } from '../../db/clock'
import { changeRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { fillUnchangedRows } from './change-item'
import { changedTemplate, isDone, loadInspection } from './inspection-records'
import { writeReadings } from './meter-entries'
import { meterOfRow } from './meter-rows'

/** What nobody looked at apart counts as unchanged; what the meters show becomes their readings. */
export function finishInspection(store: StoreService, inspectionId: string) {
  store.requirePermission('services.operate')
  const { db } = store
  db.transaction(() => {
    const bundle = loadInspection(db, inspectionId)
    // Finishing twice changes nothing the second time, and the audit log gets no second entry.
    if (isDone(bundle)) return
    const unread = bundle.items.find((item) => meterOfRow(item) && item.meter_value_milli === null)
    if (unread) throw new AppError('INVALID', `Isi ${unread.label.toLowerCase()} dulu`)
    fillUnchangedRows(store, inspectionId)
    const readings = writeReadings(store, bundle)
    // Loaded again because changedTemplate copies the whole template_json of the row it is given:
    // the row from before the two writes could put back an older text.
    const { inspection } = loadInspection(db, inspectionId)
    changeRow(db, 'kos_inspections', inspection, {
      status: 'SELESAI',
      done_at: nowIso(),
      done_by: store.session.userId,
      ...(Object.keys(readings).length > 0 && {
        template_json: changedTemplate(inspection, { readings }),
      }),
    })
    const after = { kind: inspection.kind, rows: bundle.items.length }
    writeAudit(store, 'KOS_INSPECTION_DONE', 'kos_inspections', inspectionId, after)
  })
}
