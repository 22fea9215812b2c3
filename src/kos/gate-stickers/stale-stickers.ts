import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow } from '../../db/rows'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import type { Day } from '../../values/days'
import { groupBy } from '../../values/group-by'
import { type RevokeReason, revokeStickerCard, type StickerCard } from './sticker-cards'
import { requireStickerPrintRight } from './sticker-rights'
import { isParkedOn, vehicleOfSticker } from './sticker-vehicle'

/**
 * Switches off the stickers of vehicles that are gone, and all but the newest of a vehicle that got
 * one on two phones. Says how many.
 */
export function removeDuplicateStickers(store: StoreService): number {
  requireStickerPrintRight(store)
  const today = businessToday(store.db)
  return store.db.transaction(() => {
    const live = store.db
      .select<StickerCard>(
        `SELECT * FROM kos_gate_cards WHERE revoked_at IS NULL AND deleted_at IS NULL
         ORDER BY created_at, id`,
      )
      .map((card) => judged(store.db, card, today))
    const stale = live.flatMap(({ card, reason }) => (reason ? [{ card, reason }] : []))
    const kept = live.filter(({ reason }) => !reason)
    const double = [...groupBy(kept, ({ vehicleId }) => vehicleId).values()]
      .flatMap((cards) => cards.slice(0, -1))
      .map(({ card }) => ({ card, reason: 'GANDA' as const }))
    const revoked = [...stale, ...double]
    for (const { card, reason } of revoked) revokeStickerCard(store, card, reason)
    const gone = new Set(revoked.map(({ card }) => card))
    for (const { card, vehicleId } of kept) {
      if (!gone.has(card)) changeRow(store.db, 'kos_gate_cards', card, { vehicle_id: vehicleId })
    }
    return revoked.length
  })
}

interface JudgedCard {
  card: StickerCard
  vehicleId: string | null
  /** Why it must go. */
  reason?: RevokeReason
}

function judged(db: LocalDb, card: StickerCard, today: Day): JudgedCard {
  const vehicle = vehicleOfSticker(db, card.vehicle_id, today)
  const vehicleId = vehicle?.id ?? null
  if (vehicle && !isParkedOn(vehicle, today)) {
    return { card, vehicleId, reason: 'KENDARAAN_BERHENTI' }
  }
  const lease = findRow(db, 'kos_leases', vehicle?.lease_id)
  const isLivedIn = lease?.status === 'AKTIF' || lease?.status === 'AKAN_KELUAR'
  return isLivedIn && !lease.deleted_at
    ? { card, vehicleId }
    : { card, vehicleId, reason: 'KELUAR_KOS' }
}
