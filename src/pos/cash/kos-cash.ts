import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import { readSettingObject } from '../../store/settings'
import type { StoreService } from '../../store/store-service'
import { closeShiftCounted } from './close-shift'
import { hasOpenShift, insertShift, openShifts, type Shift } from './open-shifts'
import { isOwnerMonitoringDevice } from './owner-device'

const { autoCashDefault, autoNote, autoCloseNote } = moduleCatalog.kos.cash

/** Whether shifts open by themselves, so that whoever takes money never has to think of them. */
export function autoCashOn(db: LocalDb): boolean {
  const { autoCash } = readSettingObject(db, 'kos')
  return typeof autoCash === 'boolean' ? autoCash : autoCashDefault
}

export type CashMode = 'NO_SHIFT' | 'SHIFT'

export const kosCashMode = (db: LocalDb): CashMode => (autoCashOn(db) ? 'NO_SHIFT' : 'SHIFT')

export const isAutomaticShift = ({ note }: Pick<Shift, 'note'>) => (note ?? '').startsWith(autoNote)

/**
 * For every operation that takes cash or gives it back, in its transaction and before the money is
 * recorded: with automatic cash the person has an open shift afterwards. Otherwise nothing happens,
 * and `requireOpenShift` asks for one that was opened by hand.
 */
export function kosEnsureCashShift(store: StoreService) {
  const { db, session } = store
  if (!autoCashOn(db) || isOwnerMonitoringDevice(db)) return
  db.transaction(() => {
    // Two phones may each have left one; the oldest that is still open takes the money.
    for (const shift of openShifts(db, session.userId)) {
      if (!isOver(store, shift)) return
      closeShiftCounted(store, shift, {
        action: 'SHIFT_CLOSE_AUTO',
        countedCash: undefined,
        note: autoCloseNote,
      })
    }
    insertShift(store, { action: 'SHIFT_OPEN_AUTO', openingCash: 0, note: autoNote })
  })
}

/** The owner hands over to nobody: each day of the business has its own shift, which begins with nothing. */
export const isDayOfOwner = ({ session }: StoreService, shift: Shift) =>
  session.systemRole === 'OWNER' && isAutomaticShift(shift)

function isOver(store: StoreService, shift: Shift) {
  const { db } = store
  if (!isDayOfOwner(store, shift)) return false
  return localDateInZone(new Date(shift.opened_at), businessZone(db)) < businessToday(db)
}

/** Whether cash may be taken now; if not, a shift has to be opened by hand first. */
export const mayTakeCash = (store: StoreService) =>
  (autoCashOn(store.db) && !isOwnerMonitoringDevice(store.db)) || hasOpenShift(store)
