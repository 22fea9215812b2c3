/*
 * Counts which tenants and vehicles are inside a building, and puts presence and vehicles into
 * words. The tenants are read once and handed to gatePresenceAt, and the counts are made from
 * these two results, so they fit together. Somebody without a record counts as inside, while the
 * text for that person says that there is no record.
 */
import { appClock } from '../../db/clock'
import { recentTimeInZone } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { dayMonthShortText } from '../../values/days'
import { gatePostLocationId } from '../settings/gate-config'
import { type GatePresence, gatePresenceAt, type PersonPresence } from './gate-presence'
import { type GateTenant, listGateTenants, type TenantVehicle } from './gate-tenants'

export interface GatePresenceSummary extends GatePresence {
  tenants: readonly GateTenant[]
  inside: number
  outside: number
  /** Those that the house has, in a fixed order. */
  vehicleKinds: { kind: string; inside: number; total: number }[]
}

/** Who and what is in the building, read once for all that a screen shows of it. */
export function gatePresenceSummary(
  { db }: Pick<StoreService, 'db'>,
  locationId = gatePostLocationId(db),
): GatePresenceSummary {
  const tenants = listGateTenants({ db }, locationId)
  const presence = gatePresenceAt(db, locationId, { tenants })
  // Counted over the tenants and not over the presence records, so inside and outside add up to
  // the number of tenants.
  const outside = tenants.filter(({ occupantId }) => isOut(presence.people.get(occupantId))).length
  return {
    ...presence,
    tenants,
    outside,
    inside: tenants.length - outside,
    vehicleKinds: countVehicles(tenants, presence),
  }
}

/**
 * Every status other than DI_DALAM counts as out.
 */
export const isOut = (presence: PersonPresence | undefined) =>
  presence !== undefined && presence.status !== 'DI_DALAM'

/**
 * The order here is the order of the result, and a vehicle of a kind that is missing here would
 * not be counted.
 */
const kinds = ['MOTOR', 'MOBIL', 'SEPEDA', 'LAIN']

/** Those who share a room share its vehicles, too. */
function countVehicles(tenants: readonly GateTenant[], { vehicles: where }: GatePresence) {
  // Keyed by id because roommates each list the same vehicle: two tenants sharing one motorbike
  // give a total of 1, not 2.
  const vehicles = new Map(
    tenants.flatMap(({ vehicles }) => vehicles.map((vehicle) => [vehicle.vehicleId, vehicle])),
  )
  return kinds.flatMap((kind) => {
    const ofKind = [...vehicles.values()].filter((vehicle) => vehicle.kind === kind)
    // A vehicle without a record has no status and so counts as inside.
    const inside = ofKind.filter(({ vehicleId }) => where.get(vehicleId)?.status !== 'DI_LUAR')
    // The empty list makes flatMap leave out a kind that nobody has.
    return ofKind.length > 0 ? [{ kind, inside: inside.length, total: ofKind.length }] : []
  })
}

/** "masuk 06.40", "keluar kemarin 21.15", "pulang kampung sampai 5 Mei" */
export function gatePresenceText(
  presence: PersonPresence | undefined,
  zone: string,
  now = appClock(),
) {
  if (!presence) return 'belum ada catatan'
  const { status, since, awayUntil } = presence
  // Checked before the status, so a tenant who is away until a known day is never shown with just
  // "keluar".
  if (awayUntil) return `pulang kampung sampai ${dayMonthShortText(awayUntil)}`
  const direction = status === 'DI_DALAM' ? 'masuk' : 'keluar'
  return `${direction} ${recentTimeInZone(new Date(since), zone, now)}`
}

/**
 * LAIN has no word of its own and falls back to "kendaraan" below.
 */
const kindWords: Record<string, string> = { MOBIL: 'mobil', SEPEDA: 'sepeda', MOTOR: 'motor' }

/** "D 4821 KQ (motor)" */
export const gateVehicleLabel = ({ plate, kind }: TenantVehicle) =>
  `${plate} (${kindWords[kind] ?? 'kendaraan'})`
