/*
 * Saves a facility's checks and its settings. Both ways in ask for settings.manage first, then
 * test the typed values, and only then open a transaction, so a refused form writes nothing. The
 * rows are read and changed inside that transaction, and a new cost rule replans the invoices in
 * it as well.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import { changeRow, insertRow, requireRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { cleanText } from '../../values/texts'
import { refreshAllKosInvoices } from '../billing/refresh-invoices'
import { yearlyDay } from './check-schedule'

/** As typed. */
export interface FacilityTaskInput {
  title: string
  every: string
  /** From 1, which is Monday. */
  weekday: number
  /** Of the month; for a yearly check 100 times the month and the day. */
  monthDay: number
  photoRequired: boolean
}

const MAX_TITLE = 80
/**
 * Number.isInteger also turns away fractions and NaN, which a comparison alone would not do for
 * 1.5.
 */
const isFrom1To = (last: number, value: number) =>
  Number.isInteger(value) && value >= 1 && value <= last

/** Gives the id of the check; without one it is new. */
export function saveFacilityTask(
  store: StoreService,
  facilityId: string,
  typed: FacilityTaskInput,
  taskId?: string,
): string {
  store.requirePermission('settings.manage')
  const { db } = store
  // Saving a check that was switched off switches it on again, because active is part of the
  // values.
  const values = {
    ...checkedSchedule(typed),
    photo_required: Number(typed.photoRequired),
    active: 1,
  }
  return db.transaction(() => {
    if (taskId) {
      const task = requireRow(db, 'kos_facility_tasks', taskId, 'Fasilitas')
      // The row keeps its id and created_at, so earlier checks stay with it and the new schedule
      // also applies to past days since it was created.
      changeRow(db, 'kos_facility_tasks', task, values)
      return taskId
    }
    const facility_id = requireRow(db, 'kos_facilities', facilityId, 'Fasilitas').id
    // A check added by hand takes the id from newRow; only template tasks have ids made from their
    // position.
    const row = newRow()
    insertRow(db, 'kos_facility_tasks', {
      ...row,
      ...values,
      facility_id,
      assignee_role: 'PETUGAS',
    })
    return row.id
  })
}

function checkedSchedule({ title: typed, every, weekday, monthDay }: FacilityTaskInput) {
  const title = cleanText(typed, MAX_TITLE)
  // Measured after cleaning, so " ab " counts as two characters and is refused.
  if (!title || title.length < 3) {
    const text = 'Tulis nama tugas, contoh: Cek gas & bersih dapur'
    throw new AppError('INVALID', text).at('title')
  }
  if (!moduleCatalog.kos.facilityEvery.some(({ code }) => code === every)) {
    throw new AppError('INVALID', 'Pilih jadwal')
  }
  // A range is tested only for the schedule that uses it: a weekly check passes whatever monthDay
  // the form still holds.
  if (every === 'WEEKLY' && !isFrom1To(7, weekday)) throw new AppError('INVALID', 'Pilih hari')
  if (every === 'MONTHLY' && !isFrom1To(31, monthDay)) {
    throw new AppError('INVALID', 'Pilih tanggal')
  }
  // 1301 gives month 13 and 100 gives date 0, and both are refused. 229 passes, and so does 231,
  // which isCheckDue moves to the last day of February.
  const { month, date } = yearlyDay(monthDay)
  if (every === 'YEARLY' && !(isFrom1To(12, month) && isFrom1To(31, date))) {
    throw new AppError('INVALID', 'Pilih tanggal & bulan')
  }
  // The field that the schedule doesn't use is cleared, so changing a monthly check to a weekly
  // one leaves no old date behind.
  return {
    title,
    every,
    weekday: every === 'WEEKLY' ? weekday : null,
    month_day: every === 'MONTHLY' || every === 'YEARLY' ? monthDay : null,
  }
}

export interface FacilitySettings {
  /** Whether the rooms share what the gas costs. */
  costRule?: string
  expiresOn?: Day
  showOnLink?: boolean
}

/** Changes what is given and leaves the rest. */
export function saveFacilityCostRule(
  store: StoreService,
  facilityId: string,
  { costRule, expiresOn, showOnLink }: FacilitySettings,
) {
  store.requirePermission('settings.manage')
  const { db } = store
  if (
    costRule !== undefined &&
    !moduleCatalog.kos.gasCostRules.some(({ code }) => code === costRule)
  ) {
    throw new AppError('INVALID', 'Pilih cara biaya gas')
  }
  db.transaction(() => {
    const facility = requireRow(db, 'kos_facilities', facilityId, 'Fasilitas')
    // Fields left undefined keep their stored value. showOnLink needs its own test for that, since
    // Number(undefined) would be NaN.
    changeRow(db, 'kos_facilities', facility, {
      cost_rule: costRule,
      expires_on: expiresOn,
      show_on_link: showOnLink === undefined ? undefined : Number(showOnLink),
    })
    // Compares with the rule as it was read before the change. The refresh goes through all
    // invoices, so it is left out when the rule stays the same.
    if (costRule === undefined || costRule === facility.cost_rule) return
    // A lease whose bills can't be planned holds up no setting; the hourly refresh tells of it.
    refreshAllKosInvoices(store, () => {})
  })
}
