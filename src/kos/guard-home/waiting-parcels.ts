/*
 * Sums up the waiting parcels in two sizes: a block with counts and first rows for the guard, and
 * a single line for the caretaker. Both take their counts from `countWaitingPackages` and word
 * them with `joinCounts`, so zero counts drop out alike.
 */
import type { LocalDb } from '../../db/local-db'
import type { StoreService } from '../../store/store-service'
import { packageSettings } from '../parcels/parcel-age'
import { countWaitingPackages } from '../parcels/parcel-alerts'
import { IS_WAITING, packageViews } from '../parcels/parcel-records'
import { packageTitleText, packageWhoText } from '../parcels/parcel-texts'
import { buildingNames } from '../settings/kos-settings'
import { mayReceivePackages } from '../staff-jobs/staff-jobs'

/**
 * Limits the rows, not the counts: with 8 waiting the title says 8 above five rows. The id settles
 * the order of equal times.
 */
const SHOWN = 5

/** What couriers left at the gate, the oldest first. */
export function waitingParcels(store: StoreService) {
  const { total, noOwner, foodToRemind, locked } = countWaitingPackages(store.db)
  // Made once, then asked for each parcel shown.
  const buildingOf = buildingNames(store.db)
  return {
    canReceive: mayReceivePackages(store),
    title: `Paket menunggu (${total})`,
    details: joinCounts([
      [noOwner, 'belum tahu pemiliknya'],
      [foodToRemind, lateFoodText(store.db)],
      [locked, 'terkunci'],
    ]),
    first: packageViews(store, `${IS_WAITING} ORDER BY p.created_at, p.id LIMIT ${SHOWN}`).map(
      (parcel) => ({
        id: parcel.row.id,
        kind: parcel.row.kind,
        title: packageTitleText(parcel),
        details: [packageWhoText(parcel), buildingOf(parcel.row.location_id)]
          .filter(Boolean)
          .join(' · '),
      }),
    ),
  }
}

/** The same in a line, for whoever has more to look after. */
export function waitingParcelsLine(db: LocalDb) {
  const { total, old, foodToRemind } = countWaitingPackages(db)
  return {
    title: `Paket menunggu: ${total}`,
    details: joinCounts([
      [old, 'lama'],
      [foodToRemind, lateFoodText(db)],
    ]),
  }
}

/**
 * The hours come from the settings, so the text follows a changed limit.
 */
const lateFoodText = (db: LocalDb) => `makanan lewat ${packageSettings(db).foodWaitHours} jam`

/**
 * Counts 2, 0 and 1 give "2 belum tahu pemiliknya · 1 terkunci"; all zero gives an empty string.
 */
const joinCounts = (parts: readonly (readonly [count: number, of: string])[]) =>
  parts
    .filter(([count]) => count > 0)
    .map((part) => part.join(' '))
    .join(' · ')
