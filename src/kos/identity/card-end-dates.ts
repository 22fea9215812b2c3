import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { type Day, monthsLater } from '../../values/days'
import { storedKosSetting } from '../settings/kos-settings'
import { OPEN } from '../tenancies/lease-statuses'

/** On which the identity card of somebody who left on that day is deleted. */
export function lastCardDay(db: LocalDb, leftOn: Day): Day {
  const { ktpKeepMonthsAfterLeave: stored } = storedKosSetting(db)
  const { ktpKeepMonthsAfterLeave: usual } = moduleCatalog.kos.defaults
  return monthsLater(leftOn, typeof stored === 'number' ? stored : usual)
}

/**
 * A restored copy may not know the people of whom this phone has a card: nobody could move them out,
 * so their cards end as if they had left. Who comes back by sync keeps it.
 */
export function followRestoredPeople(db: LocalDb) {
  const now = nowIso()
  db.execute(
    `UPDATE kos_identity_docs SET purge_at = ?, updated_at = ?
     WHERE purge_at IS NULL AND customer_id NOT IN (SELECT id FROM customers)`,
    [lastCardDay(db, businessToday(db)), now],
  )
  db.execute(
    `UPDATE kos_identity_docs SET purge_at = NULL, updated_at = ?
     WHERE purge_at IS NOT NULL AND customer_id IN (
       SELECT o.customer_id FROM kos_leases l JOIN kos_lease_occupants o ON o.lease_id = l.id
       WHERE l.status IN ${OPEN} AND l.deleted_at IS NULL
         AND o.deleted_at IS NULL)`,
    [now],
  )
}
