/*
 * Books points as expired once they are older than the configured number of months. The ledger is
 * summed per customer in one query, merged customers are folded into the one they resolve to, and
 * what remains of the old points is posted as a negative ledger row. That row counts as spent from
 * then on, so a second run finds nothing left of them.
 */
import { isoUtc } from '../../db/clock'
import { sharedIds } from '../../db/shared-ids'
import type { StoreService } from '../../store/store-service'
import { postLoyaltyPoints } from '../customers/loyalty-points'
import { resolveMergedCustomerId } from '../customers/merged-customers'
import { loyaltyConfig, loyaltyEnabled } from './loyalty-config'

/** A day that the month lacks carries over into the next one. */
export function addMonths(moment: Date, months: number) {
  // A copy, because setMonth changes the date it is called on.
  const later = new Date(moment)
  later.setMonth(later.getMonth() + months)
  return later
}

interface PointSums {
  /** Earned before the cut-off. */
  old: number
  /**
   * As a positive number, earlier expiries included.
   */
  spent: number
  balance: number
}

/** The oldest points are spent first; says of how many people points expired. */
export function expireOldPoints(store: StoreService, now: Date): number {
  const { db } = store
  const { expiryMonths } = loyaltyConfig(db)
  if (expiryMonths === 0 || !loyaltyEnabled(db)) return 0
  const cutOff = isoUtc(addMonths(now, -expiryMonths))
  const day = cutOff.slice(0, 10)
  return db.transaction(() => {
    let expired = 0
    for (const [customerId, { old, spent, balance }] of sumsByPerson(store, cutOff)) {
      // With 100 old, 50 newer and 120 spent, old - spent is below zero and nothing expires of the
      // 30 left. The balance is the cap, so an expiry can't push anybody below zero.
      const points = Math.min(balance, Math.max(0, old - spent))
      // Another phone may have booked it today.
      const id = sharedIds.pointExpiry(customerId, day)
      if (points < 1 || db.selectOne('SELECT 1 FROM loyalty_ledger WHERE id = ?', [id])) continue
      postLoyaltyPoints(store, {
        id,
        customerId,
        points: -points,
        kind: 'EXPIRE',
        refType: 'loyalty_expiry',
        note: `Poin kedaluwarsa (diperoleh sebelum ${day})`,
        at: isoUtc(now),
      })
      expired++
    }
    return expired
  })
}

function sumsByPerson({ db }: StoreService, cutOff: string) {
  const people = new Map<string, PointSums>()
  // Merge rows count in the balance, but neither as earned nor as spent: the rows of merged
  // customers are added up below anyway.
  const rows = db.select<PointSums & { customer_id: string }>(
    `SELECT customer_id, sum(points) AS balance,
       sum(iif(points > 0 AND at < ? AND coalesce(ref_type, '') <> 'customer_merge', points, 0)) AS old,
       sum(iif(points < 0 AND coalesce(ref_type, '') <> 'customer_merge', -points, 0)) AS spent
     FROM loyalty_ledger GROUP BY customer_id ORDER BY customer_id`,
    [cutOff],
  )
  for (const { customer_id, old, spent, balance } of rows) {
    const id = resolveMergedCustomerId(db, customer_id)
    const sums = people.get(id) ?? { old: 0, spent: 0, balance: 0 }
    people.set(id, {
      old: sums.old + old,
      spent: sums.spent + spent,
      balance: sums.balance + balance,
    })
  }
  return people
}
