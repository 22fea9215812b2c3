import { customerCreditBalance } from '../../backoffice/customers/customer-credit'
import { allMergedCustomerIds } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import { overpaidReceivables } from '../../pos/cash/receivable-payments'
import type { StoreService } from '../../store/store-service'
import { OPEN } from '../tenancies/lease-statuses'

const person = 'customer_id IN (SELECT value FROM json_each(?))'

const LAST_CLAIM_EVENT = `SELECT event FROM kos_package_logs
  WHERE package_id = p.id AND event IN ('KLAIM', 'KLAIM_SELESAI') AND deleted_at IS NULL
  ORDER BY at DESC, id DESC LIMIT 1`

// Also whoever signed it, although their place in the room has not arrived from the other phone.
const runningLease = `SELECT 1 FROM kos_leases
  WHERE deleted_at IS NULL AND status IN ${OPEN}
    AND (customer_id IN (SELECT value FROM json_each(?1)) OR id IN (
      SELECT lease_id FROM kos_lease_occupants
      WHERE customer_id IN (SELECT value FROM json_each(?1)) AND deleted_at IS NULL))`

// The "+" has it start from the few open bills, and not from all that this person had.
const openBill = `SELECT 1 FROM bill_invoices
  WHERE +${person} AND deleted_at IS NULL AND status IN ('ISSUED', 'PART')`

const isFoundFor = (sql: string) => (db: LocalDb, customerId: string) =>
  db.selectOne(sql, [JSON.stringify(allMergedCustomerIds(db, customerId))]) !== undefined

export const hasRunningLease = isFoundFor(runningLease)
export const hasOpenBills = isFoundFor(openBill)

/** The first that finds a row says why the data of a tenant has to stay. */
const reasons = [
  {
    text: 'Penghuni masih punya kontrak berjalan',
    sql: runningLease,
  },
  {
    text: 'Penghuni masih punya tagihan belum lunas',
    sql: openBill,
  },
  {
    text: 'Deposit penghuni masih dipegang',
    sql: `SELECT 1 FROM customer_credits
      WHERE ${person} AND ref_type IN ('kos_deposit', 'kos_booking')
      GROUP BY ref_id HAVING sum(amount) > 0`,
  },
  {
    text: 'Penghuni masih punya saldo. Kembalikan atau selesaikan saldo dulu',
    isTrue: ({ db }: StoreService, customerId: string) =>
      customerCreditBalance(db, customerId) !== 0 || overpaidReceivables(db, customerId).length > 0,
  },
  {
    text: 'Penghuni masih punya sisa yang belum dibayar',
    sql: `SELECT 1 FROM receivables WHERE ${person} AND status = 'OPEN'`,
  },
  {
    text: 'Masih ada klaim paket yang terbuka',
    sql: `SELECT 1 FROM kos_packages p WHERE ${person} AND deleted_at IS NULL
        AND (status = 'KLAIM' OR (${LAST_CLAIM_EVENT}) = 'KLAIM')`,
  },
]

/** null: nothing runs or is owed any more, and the tenant's data may be erased. */
export function checkTenantErasable(store: StoreService, customerId: string): string | null {
  const ids = JSON.stringify(allMergedCustomerIds(store.db, customerId))
  const found = reasons.find(({ sql, isTrue }) =>
    sql ? store.db.selectOne(sql, [ids]) !== undefined : isTrue?.(store, customerId),
  )
  return found?.text ?? null
}
