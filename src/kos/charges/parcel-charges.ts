import { moduleCatalog } from '../../catalog/module-catalog'
import type { LocalDb } from '../../db/local-db'
import { businessZone, localDateInZone } from '../../store/business-zone'
import { type BillScope, billedLines, isBilledIn } from './billed-lines'
import { type Charge, oneOff } from './charge-periods'
import { livedThereOn, type Stay } from './lease-stays'

interface ParcelRow {
  id: string
  leaseId: string
  number: string
  codIdr: number
  pickedAt: string
}

/** Each with the lease that paid: a parcel may have gone to the wrong room first. */
const parcelBills = `${billedLines} JOIN kos_leases billed ON billed.id = s.ref_id
  WHERE b.ref_id = p.id`

/** What the house paid to couriers for parcels that the tenant has fetched. */
export function parcelCharges(db: LocalDb, stays: ReadonlyMap<string, Stay>, scope: BillScope) {
  const zone = businessZone(db)
  const parcels = db.select<ParcelRow>(
    `SELECT p.id, l.id AS leaseId, p.number, p.cod_idr AS codIdr, p.picked_at AS pickedAt
     FROM json_each(?) stay JOIN kos_leases l ON l.id = stay.value
       JOIN kos_packages p ON p.unit_id = l.unit_id
     WHERE p.cod_mode = 'TAGIHAN' AND p.status = 'DIAMBIL' AND p.cod_idr > 0
       AND p.picked_at IS NOT NULL AND p.deleted_at IS NULL
       AND (p.customer_id IS NULL OR EXISTS (SELECT 1 FROM kos_lease_occupants o
         WHERE o.lease_id = l.id AND o.customer_id = p.customer_id AND o.deleted_at IS NULL))
       AND NOT EXISTS (SELECT 1 FROM ${parcelBills} AND billed.unit_id = p.unit_id
         AND ${isBilledIn(scope)})
     ORDER BY p.number, p.id`,
    [JSON.stringify([...stays.keys()])],
  )
  return parcels.flatMap(({ id, leaseId, number, codIdr, pickedAt }): Charge[] => {
    const on = localDateInZone(new Date(pickedAt), zone)
    if (!livedThereOn(stays.get(leaseId)!, on)) return []
    const line = oneOff({
      kind: 'COD',
      code: 'COD',
      label: moduleCatalog.kos.packageCodLine.replaceAll('{nomor}', number),
      amountIdr: codIdr,
      refType: 'kos_package',
      refId: id,
    })
    return [{ leaseId, on, line }]
  })
}

export interface WrongCodBill {
  id: string
  number: string
  amountIdr: number
  /** Only a later bill can take the discount. */
  isPaid: boolean
}

/**
 * Issued bills that ask somebody to pay for a parcel that went to another room or got lost, until the
 * tenant has a discount for it.
 */
export const wrongCodBills = (db: LocalDb, packageId: string): WrongCodBill[] =>
  db
    .select<Omit<WrongCodBill, 'isPaid'> & { status: string }>(
      `SELECT i.id, i.number, b.amount_idr AS amountIdr, i.status
       FROM kos_packages p JOIN ${parcelBills}
         AND p.id = ? AND (billed.unit_id <> p.unit_id OR p.status = 'HILANG')
         AND ${isBilledIn('FIXED')}
         AND NOT EXISTS (
         SELECT 1 FROM bill_invoices later JOIN bill_invoice_lines less ON less.invoice_id = later.id
         WHERE later.schedule_id = i.schedule_id AND later.deleted_at IS NULL
           AND later.status <> 'VOID' AND less.deleted_at IS NULL AND less.source = 'MANUAL'
           AND less.amount_idr <= -b.amount_idr
           AND less.created_at >= (SELECT min(at) FROM kos_package_logs
             WHERE package_id = p.id AND event IN ('UBAH_PENERIMA', 'KLAIM_SELESAI')
               AND at >= b.created_at AND deleted_at IS NULL))
       ORDER BY i.period_from, i.id`,
      [packageId],
    )
    .map(({ status, ...bill }) => ({ ...bill, isPaid: status === 'PAID' }))
