import { justAfter, laterThan, nowIso } from '../../db/clock'
import { newId, newRow, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { syncDeviceCode } from '../../store/sync-settings'
import type { Day } from '../../values/days'
import { readJsonObject } from '../../values/json'
import { requireBillingPermission } from '../billing-apps'
import { entryToGoBy } from './schedule-terms'
import type { TermsDocument } from './terms'
import { validateScheduleTerms } from './validate-terms'

export type BillSchedule = Row<'bill_schedules'>

export const loadBillSchedule = (db: LocalDb, id: string): BillSchedule =>
  requireRow(db, 'bill_schedules', id, 'Jadwal tagihan')

export interface NewBillSchedule {
  /** For a schedule that two phones may make. */
  id?: string
  /** The code of the billing app. */
  app: string
  /** What is billed, such as a lease. */
  refType: string
  refId: string
  customerId: string
  locationId: string | null
  /** Begins the numbers of the bills where nothing shorter does. */
  numberBase: string | null
  startOn: Day
  /** null: open-ended. */
  endOn: Day | null
  terms: TermsDocument
}

export function createBillSchedule(store: StoreService, schedule: NewBillSchedule): string {
  const { app, refType, refId, startOn, terms } = schedule
  requireBillingPermission(store, app, 'services.manage')
  validateScheduleTerms(terms)
  return store.db.transaction(() => {
    const row = { ...newRow(), ...(schedule.id && { id: schedule.id }) }
    insertRow(store.db, 'bill_schedules', {
      ...row,
      app,
      ref_type: refType,
      ref_id: refId,
      customer_id: schedule.customerId,
      location_id: schedule.locationId,
      number_base: schedule.numberBase,
      start_on: startOn,
      end_on: schedule.endOn,
      status: 'ACTIVE',
    })
    insertScheduleTerms(store, row.id, startOn, terms, null, row.created_at)
    writeAudit(store, 'BILL_SCHEDULE_CREATE', 'bill_schedules', row.id, { app, refType, refId })
    return row.id
  })
}

/**
 * Changes the terms from a day on, also those that were already agreed for later days: each is given
 * with the day from which it holds. Returns the new terms.
 */
export function addScheduleTerms(
  store: StoreService,
  scheduleId: string,
  effectiveOn: Day,
  change: (terms: TermsDocument, day: Day) => TermsDocument,
  reason: string | null,
): TermsDocument {
  const schedule = loadBillSchedule(store.db, scheduleId)
  requireBillingPermission(store, schedule.app, 'services.manage')
  return store.db.transaction(() => {
    const history = writtenTerms(store.db, scheduleId)
    const later = history.map((entry) => entry.effectiveOn).filter((day) => day > effectiveOn)
    const laterDays = [...new Set(later)].sort()
    // All is checked before anything is written: an old agreement may not bear the change.
    const changed = [effectiveOn, ...laterDays].map((day) => {
      const terms = change(termsToChange(history, day), day)
      validateScheduleTerms(terms)
      return { day, terms }
    })
    let at = history.reduce((time, entry) => laterThan(entry.at, time), nowIso())
    for (const { day, terms } of changed) {
      insertScheduleTerms(store, scheduleId, day, terms, reason, at)
      at = justAfter(at)
    }
    const after = { effectiveOn, later: laterDays }
    writeAudit(store, 'BILL_TERMS', 'bill_schedules', scheduleId, after, { note: reason })
    return changed[0]!.terms
  })
}

interface WrittenTerms {
  effectiveOn: Day
  terms_json: string
  at: string
}

const writtenTerms = (db: LocalDb, scheduleId: string) =>
  db.select<WrittenTerms>(
    `SELECT effective_on AS effectiveOn, terms_json, at FROM bill_schedule_terms
     WHERE schedule_id = ? AND deleted_at IS NULL ORDER BY at, id`,
    [scheduleId],
  )

/** A copy for the change. */
const termsToChange = (history: readonly WrittenTerms[], day: Day): TermsDocument =>
  readJsonObject(entryToGoBy(history, day)?.terms_json, 'bill_schedule_terms.terms_json')

/** No two rows of a schedule may share a time: the newest wins, and all phones must agree on it. */
function insertScheduleTerms(
  store: StoreService,
  schedule_id: string,
  effective_on: Day,
  terms: TermsDocument,
  reason: string | null,
  at: string,
) {
  insertRow(store.db, 'bill_schedule_terms', {
    id: withIdsOfPart(`terms|${schedule_id}|${effective_on}`, newId),
    schedule_id,
    effective_on,
    terms_json: JSON.stringify(terms),
    reason,
    user_id: store.session.userId,
    device_code: syncDeviceCode(store.db),
    at,
    created_at: at,
    updated_at: at,
  })
}
