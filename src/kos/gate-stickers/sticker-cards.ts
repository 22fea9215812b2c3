/*
 * Makes, replaces and switches off the rows behind gate stickers, and works out the number printed
 * on each. A replacement goes through issueStickerCards, which in one transaction loads the
 * vehicles, leases, rooms and live cards in bulk, then revokes and inserts vehicle by vehicle. A
 * revoked row stays in the table, because stemsFor counts every vehicle that ever had a card. The
 * single-vehicle actions at the end ask for the print right first; revokeStickerCard asks for
 * nothing and leaves rights and transaction to its caller.
 */
import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRows, insertRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError, notFound } from '../../values/app-error'
import { groupBy } from '../../values/group-by'
import { listActiveLocations } from '../settings/kos-settings'
import { newStickerCode, stickerInitials, stickerNumber } from './sticker-code'
import { requireStickerPrintRight } from './sticker-rights'

/** One sticker; a vehicle that gets a new one gets a new row. */
export type StickerCard = Row<'kos_gate_cards'>

/**
 * The scan depends on these: KELUAR_KOS and KENDARAAN_BERHENTI read as a vehicle that is gone,
 * GANDA lets the old sticker work for some days more, and the others stop it at once.
 */
export type RevokeReason =
  'HILANG' | 'RUSAK' | 'KELUAR_KOS' | 'KENDARAAN_BERHENTI' | 'GANDA' | 'LAIN'

/**
 * The ids travel as one JSON array, so a single statement serves one vehicle or hundreds. Oldest
 * first matters: issueStickerCards takes the last card of a vehicle as its newest.
 */
const liveCardsOf = (db: LocalDb, vehicleIds: readonly string[]) =>
  db.select<StickerCard>(
    `SELECT * FROM kos_gate_cards
     WHERE vehicle_id IN (SELECT value FROM json_each(?))
       AND revoked_at IS NULL AND deleted_at IS NULL ORDER BY created_at, id`,
    [JSON.stringify(vehicleIds)],
  )

/** Takes the place of whatever sticker the vehicle has; gives the id of the new one. */
export const issueStickerCard = (store: StoreService, vehicleId: string, reason?: RevokeReason) =>
  issueStickerCards(store, [vehicleId], reason)[0] as string

/** The same for many vehicles, with the ids in their order. */
export function issueStickerCards(
  store: StoreService,
  vehicleIds: readonly string[],
  reason: RevokeReason = 'RUSAK',
): string[] {
  const { db } = store
  // An empty list ends here, before the permission check and without a transaction.
  if (vehicleIds.length === 0) return []
  store.requirePermission('services.operate')
  return db.transaction(() => {
    const vehicles = findRows(db, 'kos_lease_vehicles', vehicleIds)
    const leases = findRows(
      db,
      'kos_leases',
      [...vehicles.values()].map(({ lease_id }) => lease_id),
    )
    const rooms = findRows(
      db,
      'kos_units',
      [...leases.values()].map(({ unit_id }) => unit_id),
    )
    const liveCards = groupBy(liveCardsOf(db, vehicleIds), ({ vehicle_id }) => vehicle_id)
    // One counter for the whole batch, since it remembers the numbers it has given out.
    const nextStem = stemsFor(db)
    return vehicleIds.map((vehicleId) => {
      const vehicle = vehicles.get(vehicleId)
      if (!vehicle || vehicle.deleted_at) throw notFound('Kendaraan')
      const unitId = leases.get(vehicle.lease_id)?.unit_id
      const locationId = rooms.get(unitId ?? '')?.location_id ?? null
      const old = liveCards.get(vehicleId) ?? []
      // A vehicle can have several live cards when more than one phone made them; all of them go.
      for (const card of old) {
        changeRow(db, 'kos_gate_cards', card, { revoked_at: nowIso(), revoke_reason: reason })
      }
      // One above the highest live generation, so live cards of generations 1 and 2 give 3.
      // Without a live card the spread is empty and the result is 1.
      const generation = Math.max(1, ...old.map((card) => card.generation + 1))
      // The newest live card hands on its stem: "KMI-M-007-2" becomes "KMI-M-007-3". A fresh stem
      // is drawn only if there is none to hand on, so a vehicle whose stickers were all revoked
      // gets a new number.
      const stem = stemOf(old.at(-1)?.number) ?? nextStem(vehicle, locationId)
      const number = generation > 1 ? `${stem}-${generation}` : stem
      const row = newRow()
      insertRow(db, 'kos_gate_cards', {
        ...row,
        location_id: locationId,
        vehicle_id: vehicleId,
        code: newStickerCode(),
        number,
        generation,
      })
      writeAudit(store, 'KOS_GATE_STICKER', 'kos_gate_cards', row.id, { vehicleId, number })
      return row.id
    })
  })
}

/** "KMI-M-007-2" → "KMI-M-007" */
const stemOf = (number: string | null | undefined) => number?.split('-').slice(0, 3).join('-')

/** For people to read out: two phones may give the same one. */
function stemsFor(db: LocalDb) {
  // Filled at the first stem asked for; a batch of pure replacements never runs this query.
  let carded: Map<string, Set<string>> | undefined
  const initials = new Map<string | null, string>()
  return ({ id, kind }: Row<'kos_lease_vehicles'>, locationId: string | null) => {
    carded ??= cardedVehicles(db)
    const ofKind = carded.get(kind) ?? new Set()
    const name = () => buildingName(db, locationId) ?? businessName(db) ?? ''
    const known = initials.get(locationId) ?? stickerInitials(name())
    // With six motorbikes carded so far the next one gets 007.
    const stem = stickerNumber(known, kind, ofKind.size + 1)
    initials.set(locationId, known)
    // Counting the vehicle right away gives the next one of its kind in the batch a higher number,
    // without reading the table again.
    carded.set(kind, ofKind.add(id))
    return stem
  }
}

/** All that ever had a sticker, by their kind. */
function cardedVehicles(db: LocalDb) {
  // Revoked cards count too, so switching a sticker off doesn't free its number. DISTINCT counts a
  // vehicle once, however many cards it had.
  const rows = db.select<{ kind: string; id: string }>(
    `SELECT DISTINCT v.kind, v.id
     FROM kos_gate_cards c JOIN kos_lease_vehicles v ON v.id = c.vehicle_id`,
  )
  const byKind = groupBy(rows, ({ kind }) => kind)
  return new Map(
    [...byKind].map(([kind, vehicles]) => [kind, new Set(vehicles.map(({ id }) => id))]),
  )
}

/** What stands on top of a sticker. */
export const stickerHeading = (db: LocalDb, locationId: string) =>
  buildingName(db, locationId) ?? businessName(db) ?? 'Kos'

/** With a single building the name of the business says enough. */
function buildingName(db: LocalDb, locationId: string | null) {
  // Undefined also comes back for an unknown or null location, and callers then fall back to the
  // name of the business.
  const buildings = listActiveLocations(db)
  return buildings.length > 1 ? buildings.find(({ id }) => id === locationId)?.name : undefined
}

const businessName = (db: LocalDb) =>
  db.selectOne<{ name: string }>(
    'SELECT name FROM business_profile ORDER BY created_at, id LIMIT 1',
  )?.name

/**
 * The reason arrives as plain text; this check narrows it to the three a person may pick and
 * refuses the rest, such as GANDA, before anything changes.
 */
export function replaceSticker(store: StoreService, vehicleId: string, reason: string): string {
  requireStickerPrintRight(store)
  if (reason !== 'HILANG' && reason !== 'RUSAK' && reason !== 'LAIN') {
    throw new AppError('INVALID', 'Pilih alasan')
  }
  return issueStickerCard(store, vehicleId, reason)
}

export function revokeVehicleStickers(store: StoreService, vehicleId: string) {
  requireStickerPrintRight(store)
  const cards = liveCardsOf(store.db, [vehicleId])
  if (cards.length === 0) throw new AppError('INVALID', 'Kendaraan ini belum punya stiker')
  store.db.transaction(() => {
    for (const card of cards) revokeStickerCard(store, card, 'LAIN')
  })
}

/** Part of a transaction. */
export function revokeStickerCard(store: StoreService, card: StickerCard, reason: RevokeReason) {
  changeRow(store.db, 'kos_gate_cards', card, { revoked_at: nowIso(), revoke_reason: reason })
  writeAudit(store, 'KOS_GATE_STICKER_REVOKE', 'kos_gate_cards', card.id, { reason })
}
