import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { rupiahText } from '../../values/money'
import { buildingChoices, chosenBuildingId } from '../settings/kos-settings'
import { OPEN, RUNNING } from '../tenancies/lease-statuses'
import {
  type FeeCatalogEntry,
  type FeeInput,
  listFeeCatalog,
  seedFeeCatalogIfEmpty,
} from './fee-catalog'

const countedAs: Record<string, string | undefined> = { UNIT: 'kamar', PERSON: 'orang' }

/** "Rp50.000 per motor" */
export const feePriceText = ({
  amount_idr,
  per,
  unit_label,
}: Pick<FeeCatalogEntry, 'amount_idr' | 'per' | 'unit_label'>) =>
  `${rupiahText(amount_idr)} per ${countedAs[per] ?? unit_label ?? 'barang'}`

/** How many vehicles have a place in the building on that day, by the code of their fee. */
export const usedParkingSlots = (
  db: LocalDb,
  locationId: string,
  on: Day,
  exceptLeaseId: string | null = null,
) =>
  new Map(
    db
      .select<{ code: string; used: number }>(
        // What stays to the end of a renewed lease stands in the new one too, and takes one place.
        `SELECT v.fee_code AS code, COUNT(*) AS used
         FROM kos_leases l
         JOIN kos_units u ON u.id = l.unit_id AND u.location_id = ?
         JOIN kos_lease_vehicles v ON v.lease_id = l.id AND v.deleted_at IS NULL
         WHERE l.deleted_at IS NULL AND l.status IN ${OPEN}
           AND v.fee_code IS NOT NULL AND (v.to_on IS NULL OR v.to_on >= ?)
           AND l.id IS NOT ?
           AND NOT (v.to_on IS l.end_on AND l.end_on IS NOT NULL AND EXISTS (
             SELECT 1 FROM kos_leases n WHERE n.prev_lease_id = l.id AND n.deleted_at IS NULL
               AND n.status IN ${RUNNING}))
         GROUP BY v.fee_code`,
        [locationId, on, exceptLeaseId],
      )
      .map(({ code, used }) => [code, used]),
  )

/** A fee as a row of the list, with what its form starts from. */
export interface FeeRow {
  id: string
  code: string
  details: string
  values: FeeInput
}

export interface FeeList {
  locationId: string
  /** Empty when there is nothing to choose. */
  buildings: { value: string; label: string }[]
  rows: FeeRow[]
}

/** Each building has its own fees. */
export function feeList(store: StoreService, chosen?: string): FeeList {
  const { db } = store
  store.requirePermission('settings.manage')
  const locationId = chosenBuildingId(db, chosen)
  seedFeeCatalogIfEmpty(db, locationId)
  const used = usedParkingSlots(db, locationId, businessToday(db))
  return {
    locationId,
    buildings: buildingChoices(db),
    rows: listFeeCatalog(db, locationId).map((fee) => ({
      id: fee.id,
      code: fee.code,
      details: detailsOf(fee, used.get(fee.code) ?? 0),
      values: valuesOf(fee),
    })),
  }
}

const detailsOf = (fee: FeeCatalogEntry, used: number) =>
  [
    fee.amount_idr > 0 ? feePriceText(fee) : 'nominal belum diisi',
    fee.quota !== null && `${used} dari ${fee.quota} slot terisi`,
    fee.active !== 1 && 'tidak dipakai',
  ]
    .filter(Boolean)
    .join(' · ')

const valuesOf = (fee: FeeCatalogEntry): FeeInput => ({
  label: fee.label,
  amount: fee.amount_idr,
  per: fee.per,
  unitLabel: fee.unit_label ?? '',
  quota: fee.quota,
  needsPlate: fee.needs_plate === 1,
  prorate: fee.prorate,
  active: fee.active === 1,
})
