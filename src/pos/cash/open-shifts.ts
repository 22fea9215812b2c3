import { newRow, withIdsFrom, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import { nextDocumentNumber } from '../../store/document-numbers'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'

export type Shift = Row<'shifts'>

/** Rows that another edition opens once a day; nobody's shift, though they name a person. */
export const DAILY_DRAWER = 'Laci harian otomatis'

export const isDailyDrawerRow = ({ note }: Pick<Shift, 'note'>) =>
  (note ?? '').startsWith(DAILY_DRAWER)

/** The open shifts of a person, or of everybody, the oldest first. */
export const openShifts = (db: LocalDb, userId?: string): Shift[] =>
  db
    .select<Shift>(
      `SELECT * FROM shifts WHERE status = 'OPEN' ${userId === undefined ? '' : 'AND user_id = ?'}
       ORDER BY opened_at, id`,
      userId === undefined ? [] : [userId],
    )
    .filter((shift) => !isDailyDrawerRow(shift))

/** Every cash sale, return and movement belongs to it. */
export const openShiftOf = (db: LocalDb, userId: string): Shift | undefined =>
  openShifts(db, userId)[0]

export const currentOpenShift = ({ db, session }: StoreService) => openShiftOf(db, session.userId)

export function requireOpenShift(
  store: StoreService,
  code = 'SHIFT_REQUIRED',
  message = 'Buka shift terlebih dahulu sebelum melakukan transaksi',
): Shift {
  const shift = currentOpenShift(store)
  if (!shift) throw new AppError(code, message)
  return shift
}

export const hasOpenShift = (store: StoreService) => currentOpenShift(store) !== undefined

/** For a person who has no open shift; in the transaction that found out. */
export function insertShift(
  store: StoreService,
  { action, openingCash, note }: { action: string; openingCash: number; note: string | null },
): Shift {
  const { db, session } = store
  const row = withIdsFrom(null, newRow)
  const number = nextDocumentNumber(db, 'SFT', 'shifts')
  insertRow(db, 'shifts', {
    ...row,
    number,
    user_id: session.userId,
    location_id: resolveCurrentLocationId(db),
    opened_at: row.created_at,
    opening_cash: openingCash,
    note,
  })
  writeAudit(store, action, 'shifts', row.id, { number, openingCash })
  return db.selectOne<Shift>('SELECT * FROM shifts WHERE id = ?', [row.id])!
}

export interface CashMovement {
  shiftId: string
  type: 'IN' | 'OUT'
  amount: number
  at: string
  reason: string | null
}

/** Cash put into or taken out of a drawer outside of a sale; the accounts are the caller's. */
export function addCashMovement({ db, session }: StoreService, movement: CashMovement): string {
  const { id } = withIdsOfPart(`cash|${movement.type}`, newRow)
  insertRow(db, 'cash_movements', {
    id,
    shift_id: movement.shiftId,
    at: movement.at,
    type: movement.type,
    amount: movement.amount,
    reason: movement.reason,
    user_id: session.userId,
    created_at: movement.at,
  })
  return id
}
