/*
 * Turns repairs with a cost that the tenant has to pay, and that no bill in the scope has taken,
 * into one-off charges. The tickets are read first; their ids then lead to the log rows whose time
 * gives each charge its day. A ticket without such a row yields no charge.
 */
import { labelOf, moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { sharedIds } from '../../db/shared-ids'
import { businessZone, localDateInZone } from '../../store/business-zone'
import { type BillScope, isBilled } from './billed-lines'
import { type Charge, oneOff } from './charge-periods'

interface RepairRow {
  id: string
  leaseId: string
  number: string
  category: string
  costIdr: number
}

/** Repairs that the tenant pays, from the day on which somebody said so. */
export function repairCharges(db: LocalDb, leaseIds: readonly string[], scope: BillScope) {
  const repairs = db.select<RepairRow>(
    `SELECT id, lease_id AS leaseId, number, category, cost_idr AS costIdr FROM kos_tickets t
     WHERE lease_id IN (SELECT value FROM json_each(?)) AND charge_to_tenant = 1 AND cost_idr > 0
       AND deleted_at IS NULL AND NOT ${isBilled('t.id', scope)}
     ORDER BY number, id`,
    [JSON.stringify(leaseIds)],
  )
  const chargedOn = chargeDays(db, repairs)
  return repairs.flatMap(({ id, leaseId, number, category, costIdr }): Charge[] => {
    const on = chargedOn(id)
    if (!on) return []
    const line = oneOff({
      kind: 'REPAIR',
      code: 'REPAIR',
      label: `Perbaikan: ${labelOf(moduleCatalog.kos.ticketCategories, category)} (${number})`,
      amountIdr: costIdr,
      refType: 'kos_ticket',
      refId: id,
    })
    return [{ leaseId, on, line }]
  })
}

/** The log row of a charge has an id of its own, so that two phones write it once. */
function chargeDays(db: LocalDb, repairs: readonly RepairRow[]) {
  // The log id follows from the ticket id alone, so one query fetches exactly these rows and other
  // log entries of a ticket can't set the day.
  const logIds = new Map(repairs.map(({ id }) => [id, sharedIds.ticketCharge(id)]))
  const logs = db.select<{ id: string; at: string }>(
    'SELECT id, at FROM kos_ticket_logs WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify([...logIds.values()])],
  )
  const zone = businessZone(db)
  // The day is that of the business zone: seven hours ahead of UTC, 18:00Z already belongs to the
  // next date.
  const days = new Map(logs.map(({ id, at }) => [id, localDateInZone(new Date(at), zone)]))
  return (ticketId: string) => days.get(logIds.get(ticketId) ?? '')
}
