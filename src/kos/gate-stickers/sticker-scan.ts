import { appClock } from '../../db/clock'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { DAY, SECOND } from '../../store/periodic-work'
import type { StoreService } from '../../store/store-service'
import type { Direction } from '../gate/gate-events'
import { tenantPresence, type VehiclePresence, vehiclePresenceAt } from '../gate/gate-presence'
import { requireGateWork } from '../gate/gate-rights'
import { type GateTenant, listGateTenants, type TenantVehicle } from '../gate/gate-tenants'
import { gateConfig, gatePostLocationId } from '../settings/gate-config'
import type { StickerCard } from './sticker-cards'
import { readStickerCode } from './sticker-code'
import { vehicleOfSticker } from './sticker-vehicle'

/** What a scanned code says at this guard post. */
export type StickerScan =
  | { result: 'BUKAN_KARTU' | 'TIDAK_DIKENAL' }
  | { result: 'SUDAH_KELUAR_KOS'; cardId: string }
  | { result: 'KARTU_DIGANTI'; cardId: string; revokedAt: string }
  /** The vehicle has passed a moment ago. */
  | { result: 'DOBEL'; cardId: string; lastAt: string }
  | ({
      result: 'OK'
      cardId: string
      /** Another phone has made a newer one; this one goes on for a week. */
      isOld: boolean
      /** The one that comes next. */
      direction: Direction
    } & StickerHolder)

interface StickerHolder {
  vehicle: TenantVehicle
  unitCode: string
  /** Who may drive it. */
  tenants: GateTenant[]
}

const { dobelSeconds, oldCardDays } = gateConfig.limits
const goneReasons = ['KELUAR_KOS', 'KENDARAAN_BERHENTI']

export function lookupStickerScan(store: StoreService, scanned: string): StickerScan {
  const { db } = store
  const locationId = gatePostLocationId(db)
  requireGateWork(store, locationId)
  const code = readStickerCode(scanned)
  if (!code) return { result: 'BUKAN_KARTU' }
  const card = db.selectOne<StickerCard>(
    'SELECT * FROM kos_gate_cards WHERE code = ? AND deleted_at IS NULL',
    [code],
  )
  if (!card) return { result: 'TIDAK_DIKENAL' }

  const { id: cardId, revoked_at: revokedAt, revoke_reason: reason } = card
  const isGone = revokedAt !== null && goneReasons.includes(reason ?? '')
  const holder = isGone ? undefined : holderOf(store, card, locationId)
  if (revokedAt && !isGone) {
    const isFresh = reason === 'GANDA' && ageOf(revokedAt) < oldCardDays * DAY
    if (!isFresh || !holder) return { result: 'KARTU_DIGANTI', cardId, revokedAt }
  }
  if (!holder) return { result: 'SUDAH_KELUAR_KOS', cardId }

  const presence = vehiclePresenceAt(db, locationId, holder.vehicle.vehicleId)
  if (presence && isJustNow(presence.since)) {
    return { result: 'DOBEL', cardId, lastAt: presence.since }
  }
  const direction = nextDirection(db, locationId, holder, presence)
  return { result: 'OK', cardId, isOld: revokedAt !== null, direction, ...holder }
}

const ageOf = (time: string) => appClock().getTime() - Date.parse(time)

function isJustNow(time: string) {
  const age = ageOf(time)
  return age >= 0 && age < dobelSeconds * SECOND
}

/**
 * Whoever alone may drive it is taken to go along. They may have passed since then by a tap in the list,
 * which says nothing of the vehicle.
 */
function nextDirection(
  db: LocalDb,
  locationId: string,
  { tenants: [only, another] }: StickerHolder,
  vehicle: VehiclePresence | undefined,
): Direction {
  const driver = only && !another && tenantPresence(db, locationId, only.occupantId)
  if (!driver || (vehicle && vehicle.since >= driver.since)) {
    return vehicle?.status === 'DI_LUAR' ? 'MASUK' : 'KELUAR'
  }
  // Tapped a moment ago, they are still passing.
  return (driver.status === 'DI_DALAM') === isJustNow(driver.since) ? 'MASUK' : 'KELUAR'
}

/** Nothing when the vehicle belongs to nobody in this building. */
function holderOf(
  store: StoreService,
  { vehicle_id }: StickerCard,
  locationId: string,
): StickerHolder | undefined {
  const id = vehicleOfSticker(store.db, vehicle_id, businessToday(store.db))?.id
  const tenants = listGateTenants(store, locationId).filter(({ vehicles }) =>
    vehicles.some(({ vehicleId }) => vehicleId === id),
  )
  const vehicle = tenants[0]?.vehicles.find(({ vehicleId }) => vehicleId === id)
  return vehicle && { vehicle, unitCode: tenants[0]!.unitCode, tenants }
}
