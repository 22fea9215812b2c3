/*
 * Tells how much of the tenants' money the house holds, lease by lease. listDepositsHeld checks
 * the permission and does the query for both users of it: depositsTable makes a report table with
 * the total as a number, and heldDeposits makes ready texts for a page. Both therefore show the
 * same leases in the same order.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import type { ReportTable } from './report-table'

interface HeldDeposit {
  leaseId: string
  leaseNumber: string
  unitCode: string
  tenantName: string
  heldIdr: number
}

/** Deposits and booking money by lease, the largest first. */
export function listDepositsHeld(store: StoreService): HeldDeposit[] {
  // Checked in here, so that both callers below are covered by it.
  store.requirePermission('services.manage')
  // Credits are summed by lease: 1,000,000 put in and 400,000 taken out leave 600,000, and a lease
  // at 0 or below is left out. The kinds of credit travel as one JSON value, which json_each
  // spreads into rows. Where a customer was merged into another, the name is that of the other
  // one.
  return store.db.select<HeldDeposit>(
    `SELECT l.id AS leaseId, l.number AS leaseNumber, u.code AS unitCode, c.name AS tenantName,
       held.sum AS heldIdr
     FROM (SELECT ref_id, sum(amount) AS sum FROM customer_credits
         WHERE ref_type IN (SELECT value FROM json_each(?)) GROUP BY ref_id HAVING sum(amount) > 0) held
       CROSS JOIN kos_leases l ON l.id = held.ref_id
       JOIN kos_units u ON u.id = l.unit_id
       JOIN customers holder ON holder.id = l.customer_id
       JOIN customers c ON c.id = coalesce(holder.merged_into, holder.id)
     WHERE l.deleted_at IS NULL ORDER BY heldIdr DESC, unitCode, l.id`,
    [JSON.stringify(moduleCatalog.kos.heldCreditRefs)],
  )
}

const sumOf = (deposits: readonly HeldDeposit[]) =>
  deposits.reduce((sum, { heldIdr }) => sum + heldIdr, 0)

/**
 * Used by the table, which adds a sentence to it, and by the page.
 */
const reminder = 'Uang jaminan milik penghuni sampai dipakai, dipotong, atau dikembalikan.'

export function depositsTable(store: StoreService) {
  const deposits = listDepositsHeld(store)
  const depositsHeld = sumOf(deposits)
  const table: ReportTable = {
    title: 'Deposit yang Anda pegang',
    headers: ['Kamar', 'Penghuni', { money: 'Jumlah' }],
    rows: [
      ...deposits.map(({ unitCode, tenantName, heldIdr }) => [unitCode, tenantName, heldIdr]),
      ['Total', '', depositsHeld],
    ],
    note: `${reminder} Bukan pendapatan.`,
  }
  // The bare number goes along, so that a caller needs no search through the rows.
  return { depositsHeld, table }
}

/**
 * Follows the return value, so that the page's types change with it.
 */
export type HeldDeposits = ReturnType<typeof heldDeposits>

/** For the page that lists them. */
export function heldDeposits(store: StoreService) {
  const deposits = listDepositsHeld(store)
  return {
    totalText: rupiahText(sumOf(deposits)),
    reminder,
    rows: deposits.map(({ leaseId, leaseNumber, unitCode, tenantName, heldIdr }) => ({
      leaseId,
      unitCode,
      title: `${unitCode} · ${tenantName}`,
      details: `Kontrak ${leaseNumber}`,
      heldText: rupiahText(heldIdr),
    })),
  }
}
