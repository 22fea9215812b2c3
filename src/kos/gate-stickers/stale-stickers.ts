/*
 * Brings the live sticker cards in line with the vehicles and leases of today, leaving at most one
 * card per vehicle. `judged` finds the present vehicle and lease of each card and gives a reason
 * if it must go. The caller revokes those, then the doubles among the rest, and ties the remaining
 * cards to the present vehicle row. Reading and writing share one transaction.
 */
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRows } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { isRunning } from '../tenancies/lease-statuses'
import { type RevokeReason, revokeStickerCard, type StickerCard } from './sticker-cards'
import { requireStickerPrintRight } from './sticker-rights'
import { isParkedOn, vehicleToday } from './sticker-vehicle'

/**
 * Switches off the stickers of vehicles that are gone, and all but the newest of a vehicle that got
 * one on two phones. Says how many.
 */
export function removeDuplicateStickers(store: StoreService): number {
  requireStickerPrintRight(store)
  const today = businessToday(store.db)
  return store.db.transaction(() => {
    const live = judged(
      store.db,
      store.db.select<StickerCard>(
        `SELECT * FROM kos_gate_cards WHERE revoked_at IS NULL AND deleted_at IS NULL
         ORDER BY created_at, id`,
      ),
      today,
    )
    const stale = live.flatMap(({ card, reason }) => (reason ? [{ card, reason }] : []))
    const kept = live.filter(({ reason }) => !reason)
    // Cards come oldest first, with the id deciding between equal times, so the last of a group is
    // the newest. Of c1, c2 and c3 the first two go as 'GANDA'; a single card gives an empty slice
    // and stays.
    const double = [...groupBy(kept, ({ vehicleId }) => vehicleId).values()]
      .flatMap((cards) => cards.slice(0, -1))
      .map(({ card }) => ({ card, reason: 'GANDA' as const }))
    const revoked = [...stale, ...double]
    for (const { card, reason } of revoked) revokeStickerCard(store, card, reason)
    // Compares the card objects themselves, which works because the same ones are passed along
    // from `judged`.
    const gone = new Set(revoked.map(({ card }) => card))
    for (const { card, vehicleId } of kept) {
      // The vehicle of today may be another row than the one the card was issued for.
      if (!gone.has(card)) changeRow(store.db, 'kos_gate_cards', card, { vehicle_id: vehicleId })
    }
    return revoked.length
  })
}

/**
 * `vehicleId` is null only together with a reason, so a kept card has a vehicle.
 */
interface JudgedCard {
  card: StickerCard
  vehicleId: string | null
  /** Why it must go. */
  reason?: RevokeReason
}

function judged(db: LocalDb, cards: readonly StickerCard[], today: Day): JudgedCard[] {
  const carriers = findRows(
    db,
    'kos_lease_vehicles',
    cards.map(({ vehicle_id }) => vehicle_id),
  )
  const vehicles = cards.map(({ vehicle_id }) =>
    vehicleToday(db, carriers.get(vehicle_id ?? ''), today),
  )
  const leases = findRows(
    db,
    'kos_leases',
    vehicles.map((vehicle) => vehicle?.lease_id),
  )
  // `vehicles` was mapped from `cards`, so the same index belongs to the same card.
  return cards.map((card, index) => {
    const vehicle = vehicles[index]
    const vehicleId = vehicle?.id ?? null
    // Comes before the lease: if both have ended, the stopped vehicle is the reason recorded.
    if (vehicle && !isParkedOn(vehicle, today)) {
      return { card, vehicleId, reason: 'KENDARAAN_BERHENTI' }
    }
    // A card without a vehicle finds no lease either and goes as 'KELUAR_KOS', like one whose
    // lease is deleted or no longer running.
    const lease = leases.get(vehicle?.lease_id ?? '')
    return lease && isRunning(lease.status) && !lease.deleted_at
      ? { card, vehicleId }
      : { card, vehicleId, reason: 'KELUAR_KOS' }
  })
}
