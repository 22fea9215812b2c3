/*
 * Counts the parcels that still lie at the post and turns each count above zero into a short
 * warning. The waiting parcels are read once, joined with their age state and then counted in
 * memory. Claims are counted apart from them, out of the log, because a parcel that is missed need
 * not be waiting any more.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { businessZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { kosFeatureOn } from '../settings/kos-settings'
import { packageIdsWithOpenClaims } from './open-claims'
import { packageAgeState, packageSettings } from './parcel-age'
import { IS_WAITING } from './parcel-records'

const { packageCodeTries } = moduleCatalog.kos

/**
 * Has to match the columns of the SELECT below: three feed packageAgeState, the other two tell
 * whether an owner is known.
 */
type WaitingRow = Pick<
  Row<'kos_packages'>,
  'kind' | 'status' | 'created_at' | 'unit_id' | 'customer_id'
>

export interface WaitingPackageCounts {
  total: number
  /** Neither a room nor a tenant is known. */
  noOwner: number
  /**
   * Part of total, since a locked parcel still waits.
   */
  locked: number
  /**
   * Never food, which is counted in foodToRemind instead.
   */
  old: number
  foodToRemind: number
  /** Also of parcels that were handed out. */
  openClaims: number
}

export function countWaitingPackages(db: LocalDb, now = nowIso()): WaitingPackageCounts {
  // Read once for the whole list, so every parcel is measured by the same limits and the same
  // zone.
  const [settings, zone] = [packageSettings(db), businessZone(db)]
  const waiting = db
    .select<WaitingRow>(
      `SELECT p.kind, p.status, p.created_at, p.unit_id, p.customer_id FROM kos_packages p
       WHERE ${IS_WAITING}`,
    )
    .map((row) => ({ ...row, ...packageAgeState(row, settings, zone, now) }))
  // The counts overlap: an old, locked parcel without an owner adds one to total, old, locked and
  // noOwner, so they must not be summed.
  const count = (is: (parcel: (typeof waiting)[number]) => boolean) => waiting.filter(is).length
  return {
    total: waiting.length,
    noOwner: count(({ unit_id, customer_id }) => !unit_id && !customer_id),
    locked: count(({ status }) => status === 'TERKUNCI'),
    old: count(({ old }) => old),
    foodToRemind: count(({ remind }) => remind),
    openClaims: packageIdsWithOpenClaims(db).size,
  }
}

export interface PackageAlert {
  kind: 'PACKAGES_OLD' | 'FOOD_LATE' | 'PACKAGES_UNKNOWN' | 'PACKAGE_LOCKED' | 'PACKAGE_CLAIMS'
  text: string
  urgent: boolean
}

/** What the home says of parcels. */
export function packageAlerts({ db }: StoreService): PackageAlert[] {
  // A house that has parcels switched off is spared the counting, too.
  if (!kosFeatureOn(db, 'packages')) return []
  const { old, foodToRemind, noOwner, locked, openClaims } = countWaitingPackages(db)
  const { packageWaitDays } = packageSettings(db)
  // The count travels with each alert only to drop the empty ones. The order here is the order in
  // which they are returned.
  const alerts: (PackageAlert & { count: number })[] = [
    {
      count: old,
      kind: 'PACKAGES_OLD',
      text: `${old} paket menunggu lebih dari ${packageWaitDays} hari`,
      urgent: false,
    },
    {
      count: foodToRemind,
      kind: 'FOOD_LATE',
      text: `${foodToRemind} pesanan makanan belum diambil`,
      urgent: true,
    },
    {
      count: noOwner,
      kind: 'PACKAGES_UNKNOWN',
      text: `${noOwner} paket belum tahu pemiliknya`,
      urgent: false,
    },
    {
      count: locked,
      kind: 'PACKAGE_LOCKED',
      text: `${locked} paket terkunci (kode salah ${packageCodeTries} kali)`,
      urgent: true,
    },
    {
      count: openClaims,
      kind: 'PACKAGE_CLAIMS',
      text: `${openClaims} penghuni bilang paketnya tidak ada`,
      urgent: true,
    },
  ]
  // Takes the count off again, so that callers get plain PackageAlert objects.
  return alerts.filter(({ count }) => count > 0).map(({ count, ...alert }) => alert)
}
