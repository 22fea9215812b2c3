/*
 * Lists the vehicles of a building with their live stickers and shapes that list for the screen.
 * Tenants supply the vehicles and kos_gate_cards the stickers, joined by vehicle id, so a vehicle
 * without a card still gets a row. stickerView builds on the same rows and turns them into texts
 * and a count of what is missing.
 */
import type { StoreService } from '../../store/store-service'
import { type GateTenant, listGateTenants, type TenantVehicle } from '../gate/gate-tenants'
import { gatePostLocationId, kosGateText } from '../settings/gate-config'
import type { StickerCard } from './sticker-cards'
import { canPrintStickers } from './sticker-rights'

/** A vehicle of the building with its sticker. */
export interface StickerRow extends TenantVehicle {
  unitCode: string
  displayName: string
  card: { id: string; number: string; printedAt: string | null } | null
}

/** In the order of the rooms. */
export function listLiveStickerCards(
  store: StoreService,
  locationId = gatePostLocationId(store.db),
): StickerRow[] {
  const cards = store.db.select<StickerCard>(
    `SELECT * FROM kos_gate_cards
     WHERE location_id = ? AND revoked_at IS NULL AND deleted_at IS NULL ORDER BY created_at, id`,
    [locationId],
  )
  // A later entry overwrites an earlier one, so of several live cards the newest is shown.
  const cardOf = new Map(cards.map((card) => [card.vehicle_id, card]))
  const rows = listGateTenants(store, locationId).flatMap((tenant) =>
    tenant.vehicles.map((vehicle) => rowOf(tenant, vehicle, cardOf.get(vehicle.vehicleId))),
  )
  // Who shares a room shares its vehicles.
  const first = new Map(rows.toReversed().map((row) => [row.vehicleId, row]))
  // Reversing makes the first row of each vehicle the last one written to the map. If Agus and
  // Budi share a motorbike, only the row of Agus, listed first, is that same object and stays.
  return rows.filter((row) => first.get(row.vehicleId) === row)
}

const rowOf = (
  { unitCode, displayName }: GateTenant,
  vehicle: TenantVehicle,
  card: StickerCard | undefined,
): StickerRow => ({
  ...vehicle,
  unitCode,
  displayName,
  card: card ? { id: card.id, number: card.number ?? '-', printedAt: card.printed_at } : null,
})

/** One that was made but never came out of a printer is on no vehicle. */
export const lacksSticker = ({ card }: StickerRow) => !card?.printedAt

const kindLabels: Record<string, string | undefined> = {
  MOBIL: 'Mobil',
  SEPEDA: 'Sepeda',
  MOTOR: 'Motor',
}

/** All that the screen shows; null: this person may not print any. */
export function stickerView(store: StoreService) {
  // Null is kept apart from an empty list, which means there are no vehicles.
  if (!canPrintStickers(store)) return null
  const rows = listLiveStickerCards(store)
  return {
    missing: rows.filter(lacksSticker).length,
    rows: rows.map(({ vehicleId, kind, plate, unitCode, displayName, card }) => ({
      vehicleId,
      plate,
      isCar: kind === 'MOBIL',
      hasCard: card !== null,
      title: `${plate} · ${kindLabels[kind] ?? 'Kendaraan'}`,
      details: `${displayName} · ${unitCode} · ${stateText(card)}`,
    })),
  }
}

export type StickerView = NonNullable<ReturnType<typeof stickerView>>

/**
 * Three states: no card, a card not yet printed, and a printed one, which shows its number alone.
 */
function stateText(card: StickerRow['card']) {
  if (!card) return kosGateText('stickerMissing')
  return card.printedAt ? card.number : `${card.number} · belum dicetak`
}
