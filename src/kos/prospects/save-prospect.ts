/*
 * Fills the form for a prospect and stores what comes back from it. prospectForm reads the row, if
 * an id was given, and gives the start values together with the choices for source, room type and
 * room. saveProspect takes values of that same shape, checks them, and writes the row and its
 * audit entry. Both treat a call without an id as one for somebody new.
 */
import { asOptions } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import { changeRow, insertRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { cleanText } from '../../values/texts'
import { listUnitTypes, unitTypeOptions } from '../rooms/room-records'
import { prospectSources } from './prospect-list'
import { newestNotes } from './prospect-notes'
import { vacantRooms } from './vacant-rooms'

/** As typed. */
export interface ProspectInput {
  name: string
  phone: string
  source: string
  wantedTypeId: string | null
  wantedUnitId: string | null
  /** When they would like to move in. */
  moveInPlan: Day | null
  note: string
}

/**
 * Derived from what prospectForm returns, so that the screen's types follow when a field is added
 * there.
 */
export type ProspectForm = ReturnType<typeof prospectForm>

/** Without an id, for somebody new. */
export function prospectForm(store: StoreService, id?: string) {
  const { db } = store
  const stored = id ? requireRow(db, 'kos_prospects', id, 'Calon penghuni') : undefined
  // The form looks this code up in prospectSources below. A code that is not there is shown as
  // LAIN, and saving the form then stores LAIN in its place.
  const source = stored ? stored.source : 'TEMAN'
  return {
    canSave: store.hasPermission('services.operate'),
    today: businessToday(db),
    sources: asOptions(prospectSources),
    types: unitTypeOptions(listUnitTypes(db, { activeOnly: true })),
    rooms: vacantRooms(store, stored?.wanted_unit_id).map(({ id: value, name: label }) => ({
      value,
      label,
    })),
    values: {
      name: stored?.name ?? '',
      phone: stored?.phone ?? '',
      // Other devices may have stored none, or one of their own.
      source: prospectSources.find(({ code }) => code === source)?.code ?? 'LAIN',
      wantedTypeId: stored?.wanted_type_id ?? null,
      wantedUnitId: stored?.wanted_unit_id ?? null,
      moveInPlan: stored?.move_in_plan ?? null,
      note: stored?.note ?? '',
    } satisfies ProspectInput as ProspectInput,
  }
}

/** Gives the id of the prospect. */
export function saveProspect(store: StoreService, typed: ProspectInput, id?: string): string {
  const { db } = store
  // Asked again on saving, because canSave only tells the screen what to show.
  store.requirePermission('services.operate')
  const { source, wantedTypeId: wanted_type_id, wantedUnitId: wanted_unit_id } = typed
  const name = cleanText(typed.name, 120)
  // Checked after cleaning, so that a name that cleans to nothing is refused, and tied to the
  // field where the form can show it.
  if (!name) throw new AppError('INVALID', 'Nama calon penghuni wajib diisi').at('name')
  if (!prospectSources.some(({ code }) => code === source)) {
    throw new AppError('INVALID', 'Sumber tidak dikenal')
  }
  // The keys are column names. The status is left out on purpose of an edit: changing somebody's
  // data leaves the step they have reached as it is.
  const values = {
    name,
    phone: cleanText(typed.phone, 30),
    source,
    wanted_type_id,
    wanted_unit_id,
    move_in_plan: cleanText(typed.moveInPlan, 10),
    note: newestNotes(typed.note),
  }
  // One transaction, so that a row is not kept without its audit entry when the second write
  // fails.
  return db.transaction(() => {
    if (id) {
      const stored = requireRow(db, 'kos_prospects', id, 'Calon penghuni')
      // The audit entry depends on what changeRow answers; the id is given back either way.
      if (changeRow(db, 'kos_prospects', stored, values)) {
        writeAudit(store, 'UPDATE', 'kos_prospects', id)
      }
      return id
    }
    const row = newRow()
    // The id comes from newRow before the insert, so that the audit entry and the caller get the
    // same one. Somebody new starts as BARU.
    insertRow(db, 'kos_prospects', { ...row, ...values, status: 'BARU' })
    writeAudit(store, 'CREATE', 'kos_prospects', row.id, { source })
    return row.id
  })
}
