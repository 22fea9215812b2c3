/*
 * Lists parcels by filter and shapes them for the screen. listPackages picks and orders the
 * parcels, and packageList turns them into rows of ready text, next to the filter labels and
 * whether more can be asked for. Only finished parcels are cut to a number; the other filters give
 * their whole list.
 */
import { businessZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { shortDateTimeText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { buildingNames } from '../settings/kos-settings'
import { mayReceivePackages } from '../staff-jobs/staff-jobs'
import { packageIdsWithOpenClaims } from './open-claims'
import { packageAgeState, packageSettings } from './parcel-age'
import { IS_WAITING, type PackageView, packageViews } from './parcel-records'
import {
  packageOwnerUnknown,
  packageStatusLabel,
  packageTitleText,
  packageWhoText,
} from './parcel-texts'

export type PackageFilter = 'WAITING' | 'UNKNOWN' | 'OLD' | 'CLAIMS' | 'DONE'

/** Finished parcels are many: the newest are shown first, and as many again when asked for. */
const DONE_AT_ONCE = 100

/** Oldest first; of the finished ones only so many, newest first. */
export function listPackages(
  store: StoreService,
  filter: PackageFilter = 'WAITING',
  doneCount = DONE_AT_ONCE,
): PackageView[] {
  const { db } = store
  if (filter === 'DONE') {
    // Finished means any status but the two waiting ones. The id settles the order of parcels with
    // the same time, so the cut falls in the same place each time.
    return packageViews(
      store,
      `p.deleted_at IS NULL AND p.status NOT IN ('MENUNGGU', 'TERKUNCI')
       ORDER BY p.created_at DESC, p.id DESC LIMIT ?`,
      [doneCount],
    )
  }
  // Looked up by id whatever the status, because a parcel can be missed after it was handed out.
  // The ids travel as one JSON array, so the query has a single parameter however many there are.
  if (filter === 'CLAIMS') {
    return packageViews(
      store,
      `p.deleted_at IS NULL AND p.id IN (SELECT value FROM json_each(?))
       ORDER BY p.created_at, p.id`,
      [JSON.stringify([...packageIdsWithOpenClaims(db)])],
    )
  }
  // The other filters are parts of the waiting list and are picked in memory, because owner and
  // age are decided by functions rather than by SQL.
  const waiting = packageViews(store, `${IS_WAITING} ORDER BY p.created_at, p.id`)
  if (filter === 'UNKNOWN') return waiting.filter(packageOwnerUnknown)
  // WAITING is done here, before settings and zone are read for nothing.
  if (filter !== 'OLD') return waiting
  const [settings, zone] = [packageSettings(db), businessZone(db)]
  return waiting.filter(({ row }) => packageAgeState(row, settings, zone).old)
}

/** A parcel as a row of the list. */
export interface PackageRow {
  id: string
  kind: string
  title: string
  details: string
  isLocked: boolean
  /** Somebody has to do something before it can be fetched. */
  needsCare: boolean
}

export interface PackageList {
  canReceive: boolean
  filters: { value: PackageFilter; label: string }[]
  rows: PackageRow[]
  /**
   * Can only be true for DONE.
   */
  hasMore: boolean
}

export function packageList(
  store: StoreService,
  filter?: PackageFilter,
  doneCount = DONE_AT_ONCE,
): PackageList {
  // Asks for one more than is shown: with 100 wanted, 101 coming back means that there are more,
  // 100 or fewer that this is all. The other filters ignore the number.
  const parcels = listPackages(store, filter, doneCount + 1)
  // When true, the extra parcel is cut off the rows below; it is the last and so the oldest.
  const hasMore = filter === 'DONE' && parcels.length > doneCount
  const buildingOf = buildingNames(store.db)
  return {
    canReceive: mayReceivePackages(store),
    filters: [
      { value: 'WAITING', label: 'Menunggu' },
      { value: 'UNKNOWN', label: 'Belum tahu pemiliknya' },
      { value: 'OLD', label: `Lebih dari ${packageSettings(store.db).packageWaitDays} hari` },
      { value: 'CLAIMS', label: 'Klaim' },
      { value: 'DONE', label: 'Selesai' },
    ],
    rows: (hasMore ? parcels.slice(0, -1) : parcels).map((parcel) =>
      packageRow(parcel, buildingOf(parcel.row.location_id)),
    ),
    hasMore,
  }
}

function packageRow(parcel: PackageView, building: string | null): PackageRow {
  const { id, kind, status, shelf, cod_idr: cod, created_at } = parcel.row
  const isLocked = status === 'TERKUNCI'
  // The details have two lines: who it is for, then the facts joined by dots. A missing building,
  // an empty shelf or a parcel without COD simply drops out, leaving no empty place between the
  // dots.
  return {
    id,
    kind,
    title: packageTitleText(parcel),
    details: `${packageWhoText(parcel)}\n${[
      building,
      packageStatusLabel(parcel),
      shortDateTimeText(created_at),
      shelf && `Rak ${shelf}`,
      cod && `COD ${rupiahText(cod)}`,
    ]
      .filter(Boolean)
      .join(' · ')}`,
    isLocked,
    needsCare: isLocked || packageOwnerUnknown(parcel),
  }
}
