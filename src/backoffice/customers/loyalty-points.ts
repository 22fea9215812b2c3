import { nowIso } from '../../db/clock'
import { newId, withIdsOfPart } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { insertRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { mergedCustomerIds, resolveMergedCustomerId } from './merged-customers'

/** The points of a customer and of all records merged into theirs, now or as they were at a moment. */
export const customerPointsBalance = (db: LocalDb, customerId: string, at = '9999') =>
  db.selectOne<{ sum: number }>(
    `SELECT coalesce(sum(points), 0) AS sum FROM loyalty_ledger
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND at <= ?`,
    [JSON.stringify(mergedCustomerIds(db, customerId)), at],
  )?.sum ?? 0

export interface PointsMovement {
  /** For one that two phones may book. */
  id?: string
  customerId: string
  /** Positive adds to the balance, negative uses it. */
  points: number
  kind: 'EARN' | 'REDEEM' | 'EXPIRE' | 'REVERSAL' | 'ADJUST'
  note: string
  refType: string
  refId?: string | null
  at?: string
}

/**
 * Belongs in the transaction of what it is for; gives the new balance. That may fall below 0: who
 * spends points looks first.
 */
export function postLoyaltyPoints({ db, session }: StoreService, movement: PointsMovement): number {
  const { points, kind, note, refType, refId = null } = movement
  const part = ['points', refType, refId, kind].join('|')
  const id = movement.id ?? withIdsOfPart(part, newId)
  if (points === 0 || !Number.isSafeInteger(points)) {
    throw new AppError('INVALID', 'Jumlah poin tidak valid')
  }
  const customerId = resolveMergedCustomerId(db, movement.customerId)
  const now = nowIso()
  insertRow(db, 'loyalty_ledger', {
    id,
    customer_id: customerId,
    at: movement.at ?? now,
    points,
    kind,
    ref_type: refType,
    ref_id: refId,
    note,
    user_id: session.userId,
    created_at: now,
  })
  const balance = customerPointsBalance(db, customerId)
  // Each phone adds up the ledger for itself, so this is no new version of the customer.
  db.execute('UPDATE customers SET points = ? WHERE id = ? AND points IS NOT ?', [
    balance,
    customerId,
    balance,
  ])
  return balance
}
