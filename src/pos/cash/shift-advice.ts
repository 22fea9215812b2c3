/*
 * Decides when a business that takes cash without shifts is advised to use them, and when the
 * owner is asked outright. The people are read from the database once, and `shiftModeAdvice` then
 * compares the lists with and without the new person without any access to the store. Only
 * `offerShiftsAfterNewStaff` writes: it records that the question was asked.
 */
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { writeAudit } from '../../store/audit'
import { businessProfile } from '../../store/business-profile'
import type { StoreService } from '../../store/store-service'
import { isText, readJsonList } from '../../values/json'
import { cashSettings, saveCashSettings } from './cash-settings'
import { type CashMode, kosCashMode } from './kos-cash'

/** A person as far as it matters who takes money. */
export interface MoneyHandler {
  id: string
  name: string
  active: boolean
  systemRole: string | null
  permissions: string[]
}

/**
 * The LEFT JOIN keeps people who have no role; their `systemRole` is null. The order by creation
 * decides whose name an offer carries.
 */
export const listMoneyHandlers = (db: LocalDb): MoneyHandler[] =>
  db
    .select<{
      id: string
      name: string
      active: number
      system_role: string | null
      permissions_json: string | null
    }>(
      `SELECT u.id, u.name, u.active, r.system_role, r.permissions_json
       FROM users u LEFT JOIN roles r ON r.id = u.role_id
       WHERE u.deleted_at IS NULL ORDER BY u.created_at, u.id`,
    )
    .map(({ id, name, active, system_role, permissions_json }) => ({
      id,
      name,
      active: active !== 0,
      systemRole: system_role,
      permissions: readJsonList(permissions_json, 'roles.permissions_json').filter(isText),
    }))

/** Staff who can take money, without the owner. */
export const moneyReceivers = (handlers: readonly MoneyHandler[]) =>
  handlers.filter(
    ({ active, systemRole, permissions }) =>
      active &&
      systemRole !== 'OWNER' &&
      (permissions.includes('shift.manage') || permissions.includes('sales.checkout')),
  )

export interface ShiftModeAdvice {
  /** Worth a line wherever the mode is chosen. */
  advice?: string
  /** Made once: when the first person besides the owner can take money. */
  offer?: { title: string; text: string }
}

export function shiftModeAdvice({
  mode,
  offeredAt,
  now,
  before,
  place,
}: {
  mode: CashMode
  offeredAt: string | null
  now: readonly MoneyHandler[]
  /**
   * The same people without the one just added.
   */
  before: readonly MoneyHandler[]
  place: string
}): ShiftModeAdvice {
  const receivers = moneyReceivers(now)
  // When there is an offer, this is the new person: it requires that nobody in `before` could take
  // money.
  const [first] = receivers
  if (mode !== 'NO_SHIFT' || !first) return {}
  const owners = now.filter(({ active, systemRole }) => active && systemRole === 'OWNER')
  // Active owners count as well, though they are no receivers: one owner and one cashier make 2.
  const count = owners.length + receivers.length
  const advice = `Ada ${count} orang yang menerima uang. Shift membantu menghitung uang per orang.`
  // The first cashier beside the owner brings the offer. Adding a second finds a receiver in
  // `before` and brings only the advice, as does any time after the question was asked.
  if (offeredAt || moneyReceivers(before).length > 0) return { advice }
  return {
    advice,
    offer: {
      title: `${first.name} sudah ditambahkan`,
      text: `Sekarang ada ${count} orang yang bisa menerima uang di ${place}. Pakai shift supaya uang tiap orang dihitung sendiri-sendiri saat ganti jaga?`,
    },
  }
}

/** What to ask the owner after adding that person, if anything. It counts as asked from then on. */
export function offerShiftsAfterNewStaff(store: StoreService, newUserId: string) {
  const { db, session } = store
  // Returns before anything is read or recorded, so a person added by someone else doesn't use up
  // the question.
  if (session.systemRole !== 'OWNER') return
  return db.transaction(() => {
    const now = listMoneyHandlers(db)
    const { staffOfferAt } = cashSettings(db)
    const mode = kosCashMode(db)
    const { offer } = shiftModeAdvice({
      mode,
      offeredAt: isText(staffOfferAt) ? staffOfferAt : null,
      now,
      before: now.filter(({ id }) => id !== newUserId),
      place: businessProfile(db).name,
    })
    if (!offer) return
    // Saved in the transaction that read the settings, so an offer is returned only together with
    // its time stamp. The mode is written back unchanged; switching it is left to the owner's
    // answer.
    saveCashSettings(db, { mode, staffOfferAt: nowIso() })
    writeAudit(store, 'CASH_STAFF_OFFER', 'settings', 'cash')
    return offer
  })
}
