import { moduleCatalog } from '../../catalog/module-catalog'
import { findRow } from '../../db/rows'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import { ownSystemRole, type StoreService } from '../../store/store-service'
import { daysBetween } from '../../values/days'
import { rupiahText } from '../../values/money'
import { openShifts } from '../cash/open-shifts'
import { shiftSummary } from '../cash/shift-summary'

export interface StaffCashReminder {
  shiftId: string
  text: string
  /** Of somebody who cannot sign in any more to hand it over; null: they can. */
  leftBehind: { name: string; cash: number } | null
}

/** For the owner: who has held cash for days, whoever has done so the longest first. */
export function undepositedStaffCash({ db, session }: StoreService): StaffCashReminder[] {
  if (session.systemRole !== 'OWNER') return []
  const [today, zone] = [businessToday(db), businessZone(db)]
  return openShifts(db).flatMap((shift) => {
    const days = daysBetween(localDateInZone(new Date(shift.opened_at), zone), today)
    if (days < moduleCatalog.kos.cash.remindDays) return []
    const person = findRow(db, 'users', shift.user_id)
    if (!person || ownSystemRole(db, person.id) === 'OWNER') return []
    const cash = shiftSummary(db, shift).expectedCash
    if (cash <= 0) return []
    const text = `${person.name} belum setor tunai ${rupiahText(cash)} selama ${days} hari.`
    const isGone = person.active !== 1 || person.deleted_at !== null
    return [{ shiftId: shift.id, text, leftBehind: isGone ? { name: person.name, cash } : null }]
  })
}
