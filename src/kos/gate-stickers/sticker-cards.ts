import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow, requireRow } from '../../db/rows'
import type { Row } from '../../db/schema/tables'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { listActiveLocations } from '../settings/kos-settings'
import { newStickerCode, stickerInitials, stickerNumber } from './sticker-code'
import { requireStickerPrintRight } from './sticker-rights'

/** One sticker; a vehicle that gets a new one gets a new row. */
export type StickerCard = Row<'kos_gate_cards'>

export type RevokeReason =
  'HILANG' | 'RUSAK' | 'KELUAR_KOS' | 'KENDARAAN_BERHENTI' | 'GANDA' | 'LAIN'

export const liveCardsOf = (db: LocalDb, vehicleId: string) =>
  db.select<StickerCard>(
    `SELECT * FROM kos_gate_cards
     WHERE vehicle_id = ? AND revoked_at IS NULL AND deleted_at IS NULL ORDER BY created_at, id`,
    [vehicleId],
  )

/** Takes the place of whatever sticker the vehicle has; gives the id of the new one. */
export function issueStickerCard(
  store: StoreService,
  vehicleId: string,
  reason: RevokeReason = 'RUSAK',
): string {
  const { db } = store
  store.requirePermission('services.operate')
  return db.transaction(() => {
    const vehicle = requireRow(db, 'kos_lease_vehicles', vehicleId, 'Kendaraan')
    const lease = findRow(db, 'kos_leases', vehicle.lease_id)
    const locationId = findRow(db, 'kos_units', lease?.unit_id)?.location_id ?? null
    const old = liveCardsOf(db, vehicleId)
    for (const card of old) {
      changeRow(db, 'kos_gate_cards', card, { revoked_at: nowIso(), revoke_reason: reason })
    }
    const generation = Math.max(1, ...old.map((card) => card.generation + 1))
    const stem = stemOf(old.at(-1)?.number) ?? nextStem(db, vehicle.kind, locationId)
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
}

/** "KMI-M-007-2" → "KMI-M-007" */
const stemOf = (number: string | null | undefined) => number?.split('-').slice(0, 3).join('-')

/** For people to read out: two phones may give the same one. */
function nextStem(db: LocalDb, kind: string, locationId: string | null) {
  const { carded } = db.selectOne<{ carded: number }>(
    `SELECT count(DISTINCT c.vehicle_id) AS carded
     FROM kos_gate_cards c JOIN kos_lease_vehicles v ON v.id = c.vehicle_id WHERE v.kind = ?`,
    [kind],
  )!
  const name = buildingName(db, locationId) ?? businessName(db) ?? ''
  return stickerNumber(stickerInitials(name), kind, carded + 1)
}

/** What stands on top of a sticker. */
export const stickerHeading = (db: LocalDb, locationId: string) =>
  buildingName(db, locationId) ?? businessName(db) ?? 'Kos'

/** With a single building the name of the business says enough. */
function buildingName(db: LocalDb, locationId: string | null) {
  const buildings = listActiveLocations(db)
  return buildings.length > 1 ? buildings.find(({ id }) => id === locationId)?.name : undefined
}

const businessName = (db: LocalDb) =>
  db.selectOne<{ name: string }>(
    'SELECT name FROM business_profile ORDER BY created_at, id LIMIT 1',
  )?.name

export function replaceSticker(store: StoreService, vehicleId: string, reason: string): string {
  requireStickerPrintRight(store)
  if (reason !== 'HILANG' && reason !== 'RUSAK' && reason !== 'LAIN') {
    throw new AppError('INVALID', 'Pilih alasan')
  }
  return issueStickerCard(store, vehicleId, reason)
}

export function revokeVehicleStickers(store: StoreService, vehicleId: string) {
  requireStickerPrintRight(store)
  const cards = liveCardsOf(store.db, vehicleId)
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
