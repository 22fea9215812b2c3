import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { weekdayDayMonthText } from '../../values/days'
import { currentOpenShift, type Shift } from '../cash/open-shifts'
import { shiftSummary } from '../cash/shift-summary'

export interface CashInHand {
  shiftId: string
  cash: number
  /** "3 pembayaran sejak Senin 5 Jan" */
  since: string
  /** The owner has nobody to hand it over to. */
  mayHandOver: boolean
}

/** The cash that the signed-in person holds, if they took any since they last handed over. */
export function myCashInHand(store: StoreService): CashInHand | undefined {
  const { db, session } = store
  const shift = currentOpenShift(store)
  if (!shift) return
  const label = cashSinceLabel(db, shift.opened_at)
  return {
    shiftId: shift.id,
    cash: shiftSummary(db, shift).expectedCash,
    since: `${receiptsIn(db, shift)} pembayaran ${label === TODAY ? '' : 'sejak '}${label}`,
    mayHandOver: session.systemRole !== 'OWNER',
  }
}

const receiptsIn = (db: LocalDb, { id, user_id, opened_at }: Shift) =>
  db.selectOne<{ n: number }>(
    `SELECT (SELECT count(DISTINCT p.sale_id) FROM sales s JOIN payments p ON p.sale_id = s.id
         WHERE s.shift_id = ? AND s.status = 'COMPLETED' AND p.method = 'CASH')
       + (SELECT count(*) FROM cash_movements WHERE shift_id = ? AND type = 'IN')
       + (SELECT count(*) FROM receivable_payments p JOIN cash_accounts a ON a.id = p.account_id
         WHERE p.user_id = ? AND p.at >= ? AND a.type = 'CASH_DRAWER') AS n`,
    [id, id, user_id, opened_at],
  )!.n

const TODAY = 'hari ini'

/** "hari ini", or a day such as "Senin 5 Jan". */
export function cashSinceLabel(db: LocalDb, openedAt: string) {
  const day = localDateInZone(new Date(openedAt), businessZone(db))
  return day === businessToday(db) ? TODAY : weekdayDayMonthText(day)
}
