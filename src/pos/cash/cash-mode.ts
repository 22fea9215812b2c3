/*
 * Decides whether a store may go from automatic cash to shifts opened by hand or back, and carries
 * the change out. `checkCashModeChange` only reads and describes the outcome, with what stands in
 * the way; `changeCashMode` runs the same check inside its transaction, turns a refusal into an
 * error and otherwise saves the choice. The mode is not stored as such: it follows from `autoCash`
 * in the `kos` settings, which `kosCashMode` reads. The remaining functions find the open shifts
 * or the daily drawer and word the Indonesian message.
 */
import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { resolveCurrentLocationId } from '../../store/locations'
import { changeSetting } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { clockText, localDay, monthNames } from '../../values/days'
import { rupiahText } from '../../values/money'
import { drawerDayKey } from './daily-drawers'
import { type CashMode, isAutomaticShift, kosCashMode } from './kos-cash'
import { isDailyDrawerRow, openShifts, type Shift } from './open-shifts'
import { shiftSummary } from './shift-summary'

export interface OpenShiftLine {
  shiftId: string
  userName: string
  openedAt: string
  expectedCash: number
}

/**
 * `message` is set for FORBIDDEN and BLOCKED only, and `blockers` is filled for BLOCKED only.
 */
export interface CashModeCheck {
  result: 'OK' | 'SAME' | 'BLOCKED' | 'FORBIDDEN'
  message?: string
  /** What has to be closed first. */
  blockers: OpenShiftLine[]
  /** The daily drawer that shifts would follow, and what it holds. */
  closeDayId?: string
  /**
   * 0 unless the target is SHIFT and a daily drawer is open.
   */
  suggestedOpening: number
}

/** The shifts that people opened by hand, the oldest first. */
export const listOpenShiftsWithNames = ({ db }: StoreService): OpenShiftLine[] =>
  openShifts(db)
    .filter((shift) => !isAutomaticShift(shift))
    .map((shift) => ({
      shiftId: shift.id,
      userName: findRow(db, 'users', shift.user_id)?.name || '-',
      openedAt: shift.opened_at,
      expectedCash: shiftSummary(db, shift).expectedCash,
    }))

/**
 * Asks for the role before it compares modes, so anybody but the owner gets FORBIDDEN even for the
 * mode that is already on.
 */
export function checkCashModeChange(store: StoreService, target: CashMode): CashModeCheck {
  const nothing = { blockers: [], suggestedOpening: 0 }
  if (store.session.systemRole !== 'OWNER') {
    const message = 'Hanya Pemilik yang bisa mengganti cara mencatat uang laci.'
    return { ...nothing, result: 'FORBIDDEN', message }
  }
  if (kosCashMode(store.db) === target) return { ...nothing, result: 'SAME' }
  // Open shifts never hold up this direction. With an open daily drawer, what it should hold
  // becomes the opening cash to suggest.
  if (target === 'SHIFT') {
    const drawer = openDailyDrawer(store.db)
    return {
      ...nothing,
      result: 'OK',
      ...(drawer && {
        closeDayId: drawer.id,
        suggestedOpening: shiftSummary(store.db, drawer).expectedCash,
      }),
    }
  }
  // Only the way from SHIFT to NO_SHIFT gets here. Automatic shifts are not listed, so they do not
  // block it.
  const blockers = listOpenShiftsWithNames(store)
  if (blockers.length === 0) return { ...nothing, result: 'OK' }
  return { ...nothing, result: 'BLOCKED', blockers, message: blockedText(blockers) }
}

export function changeCashMode(store: StoreService, target: CashMode): CashModeCheck {
  // The type does not bind at run time. Without this check a value such as 'shift' could pass as
  // OK and set `autoCash` to false, which turns shifts on.
  if (target !== 'NO_SHIFT' && target !== 'SHIFT') {
    throw new AppError('INVALID', 'Cara mencatat uang tidak dikenal')
  }
  const { db } = store
  // Checked again in the transaction that writes, because a shift may have been opened since the
  // caller last asked.
  return db.transaction(() => {
    const check = checkCashModeChange(store, target)
    const { result, message = '' } = check
    if (result === 'FORBIDDEN') throw new AppError('FORBIDDEN', message)
    if (result === 'BLOCKED') throw new AppError('CASH_MODE_BLOCKED', message)
    // Returned before anything is written, so choosing the current mode again leaves no entry in
    // the activity log.
    if (result === 'SAME') return check
    store.requirePermission('settings.manage')
    // Has to be read before `changeSetting`, since the mode is worked out from the setting that is
    // changed there.
    const before = { mode: kosCashMode(db) }
    const autoCash = target === 'NO_SHIFT'
    changeSetting(db, 'kos', { autoCash })
    writeAudit(store, autoCash ? 'KOS_AUTO_CASH_ON' : 'KOS_AUTO_CASH_OFF', 'settings', null)
    const after = { mode: target, reason: 'manual' }
    writeAudit(store, 'CASH_MODE_CHANGE', 'settings', 'cash', after, { before })
    return check
  })
}

/** Phones of another edition keep one drawer a day at a location; the newest that is open. */
function openDailyDrawer(db: LocalDb): Shift | undefined {
  // The padding lets text order follow number order: drawer 2 gives '000002' and drawer 10 gives
  // '000010', while plain '10' would sort before '2'.
  const place = (shift: Shift) => {
    const { day, sequence } = drawerDayKey(db, shift)
    return `${day} ${String(sequence).padStart(6, '0')}`
  }
  return db
    .select<Shift>(
      `SELECT * FROM shifts WHERE status = 'OPEN' AND location_id = ? ORDER BY opened_at, id`,
      [resolveCurrentLocationId(db)],
    )
    .filter(isDailyDrawerRow)
    .reduce<Shift | undefined>(
      (newest, shift) => (newest && place(newest) >= place(shift) ? newest : shift),
      undefined,
    )
}

/**
 * A person with two open shifts is listed once for each, but the `Set` names them only once in the
 * request to close.
 */
function blockedText(blockers: readonly OpenShiftLine[]) {
  const shifts = blockers.map(
    ({ userName, openedAt, expectedCash }) =>
      `${userName} sejak ${shiftStartText(openedAt)}, uang seharusnya ${rupiahText(expectedCash)}`,
  )
  const names = joinNamesDan([...new Set(blockers.map(({ userName }) => userName))])
  return (
    `Belum bisa ganti ke Tanpa shift. Masih ada shift terbuka: ${shifts.join('; ')}. ` +
    `Minta ${names} menutup shift, atau tutup di sini sambil menghitung uangnya.`
  )
}

/** "Ani, Budi dan Citra" */
const joinNamesDan = (names: readonly string[]) =>
  [names.slice(0, -1).join(', '), ...names.slice(-1)].filter(Boolean).join(' dan ')

/** "08.05" today, "4 Des 08.05" before. */
function shiftStartText(openedAt: string) {
  // Day and month are read in the zone of the phone, not in that of the business.
  const at = new Date(openedAt)
  const isToday = localDay(at) === localDay(appClock())
  return `${isToday ? '' : `${at.getDate()} ${monthNames[at.getMonth()]} `}${clockText(at, '.')}`
}
