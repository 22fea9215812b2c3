/*
 * Stores the answer to a facility check, with its photo, and passes the status found on to the
 * facility. The photo file is saved first and the rows are written in the callback, in one
 * transaction; if that throws, the file is taken back. The check's id is derived from the task and
 * the due day, so a task has at most one check per day, whichever device writes it.
 */
import { nextEntryAt } from '../../db/entry-time'
import { newRow } from '../../db/ids'
import { changeRow, findRow, insertRow, requireRow } from '../../db/rows'
import type { NewRow } from '../../db/schema/tables'
import { sharedIds } from '../../db/shared-ids'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { cleanText } from '../../values/texts'
import { insertKosPhoto, type PhotoFile, saveKosPhoto } from '../photos/kos-photos'

export interface FacilityCheck {
  /** The day that the check answers; today when left out. */
  dueOn?: Day | undefined
  /** How the facility was found. */
  status: string
  note: string
  photo?: Uint8Array | undefined
}

const MAX_NOTE = 200

/** Whoever checks a facility also says how it is. */
export async function checkFacilityTask(
  store: StoreService,
  taskId: string,
  { photo, ...check }: FacilityCheck,
) {
  store.requirePermission('services.operate')
  // An empty photo counts as none. The callback then gets no file, and a task that requires a
  // photo refuses the check.
  const pictures = photo?.length ? [photo] : []
  await saveKosPhoto(store.phone.files, pictures, ([file]) =>
    store.db.transaction(() => writeCheck(store, taskId, check, file)),
  )
}

function writeCheck(
  { db, session }: StoreService,
  taskId: string,
  { dueOn, status, note }: FacilityCheck,
  photo: PhotoFile | undefined,
) {
  const task = requireRow(db, 'kos_facility_tasks', taskId, 'Tugas cek')
  const facility = requireRow(db, 'kos_facilities', task.facility_id, 'Fasilitas')
  if (task.photo_required === 1 && !photo) {
    throw new AppError('INVALID', 'Foto wajib untuk tugas ini').at('photo')
  }
  // A given day lets somebody still answer a check that was missed earlier.
  const due_on = dueOn ?? businessToday(db)
  const id = sharedIds.facilityCheck(taskId, due_on)
  // Finds deleted checks too. Only a live one blocks a second answer for the day; a deleted one is
  // overwritten below.
  const stored = findRow(db, 'kos_facility_checks', id)
  if (stored && !stored.deleted_at) throw new AppError('INVALID', 'Tugas ini sudah dicek')
  // The photo can name its owner before the check is written, because the check's id is derived
  // and known by now.
  if (photo) insertKosPhoto(db, photo, { owner_type: 'FACILITY', owner_id: id, kind: 'CEK' })
  const row = newRow()
  const check = {
    facility_id: facility.id,
    task_id: taskId,
    due_on,
    status,
    note: cleanText(note, MAX_NOTE),
    photo_id: photo?.id ?? null,
    user_id: session.userId,
    device_code: syncDeviceCode(db),
    at: nextEntryAt(db, 'kos_facility_checks', facility.id),
  } satisfies Partial<NewRow<'kos_facility_checks'>>
  // A check that another device deleted is done anew under the same id.
  if (stored) changeRow(db, 'kos_facility_checks', stored, { ...check, deleted_at: null })
  else insertRow(db, 'kos_facility_checks', { ...row, ...check, id })
  // A late answer for an earlier day also sets the facility's current status. If the status is the
  // same, the facility's version doesn't go up.
  changeRow(db, 'kos_facilities', facility, { status })
}
