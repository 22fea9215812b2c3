import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { seesTenantNames } from '../rooms/room-listing'
import { compareNatural } from '../rooms/rooms'
import { isOccupantOn, livesThere } from '../tenancies/who-lives-there'

/** Somebody who lives in a room, by their place in its lease. */
export interface Occupant {
  id: string
  customerId: string
  unitId: string
  unitCode: string
  name: string
  nickname: string | null
}

export const currentOccupants = (db: LocalDb, today: Day = businessToday(db)) =>
  db.select<Occupant>(
    `SELECT o.id, o.customer_id AS customerId, l.unit_id AS unitId, coalesce(u.code, '') AS unitCode,
       c.name, p.nickname
     FROM kos_leases l
     JOIN kos_lease_occupants o ON o.lease_id = l.id AND ${isOccupantOn('?1')}
     JOIN customers c ON c.id = o.customer_id
     LEFT JOIN kos_units u ON u.id = l.unit_id AND u.deleted_at IS NULL
     LEFT JOIN kos_tenant_profiles p ON p.customer_id = o.customer_id AND p.deleted_at IS NULL
     WHERE ${livesThere('?1')}
     ORDER BY o.id`,
    [today],
  )

/** What somebody knows of whom a parcel is for. */
export interface KnownRecipient {
  customerId?: string | null
  unitId?: string | null
  /** As it is written on the parcel. */
  recipientName?: string | null
}

export interface RecipientMatch {
  /** A tenant, somebody in a room, or nobody knows. */
  owner: 'OCCUPANT' | 'ROOM' | 'UNKNOWN'
  /** Only of a tenant. */
  customerId: string | null
  unitId: string | null
  /** Everybody whom the parcel may be for. */
  occupantIds: string[]
}

export function matchPackageRecipient(
  { customerId, unitId = null, recipientName }: KnownRecipient,
  occupants: readonly Occupant[],
): RecipientMatch {
  if (!customerId && !unitId && !/[\p{L}\p{N}]/u.test(recipientName ?? '')) {
    throw new AppError('INVALID', 'Isi nama di paket atau nomor kamar').at('recipientName')
  }
  const written = nameKey(recipientName)
  const there = occupants.filter((occupant) => !unitId || occupant.unitId === unitId)
  const found = there.filter((occupant) =>
    customerId ? occupant.customerId === customerId : isCalled(occupant, written),
  )
  const [first] = found
  // Who was picked may have two rooms; of two people with one name nobody knows whose it is.
  if (first && (customerId || found.length === 1)) {
    const { id, customerId, unitId } = first
    return { owner: 'OCCUPANT', customerId, unitId, occupantIds: [id] }
  }
  if (customerId || !unitId) return { owner: 'UNKNOWN', customerId: null, unitId, occupantIds: [] }
  return { owner: 'ROOM', customerId: null, unitId, occupantIds: there.map(({ id }) => id) }
}

/** "  Sari-Wijaya, " → "sari wijaya" */
const nameKey = (text: string | null | undefined) =>
  (text ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

const firstWord = (text: string) => text.trim().split(' ')[0] ?? ''

/** By their whole name, the first word of it, or what the house calls them. */
const isCalled = ({ name, nickname }: Occupant, written: string) => {
  const full = nameKey(name)
  return written !== '' && [full, firstWord(full), nameKey(nickname)].includes(written)
}

const beginsLike = ({ name, nickname, unitCode }: Occupant, typed: string) =>
  [name, nickname, unitCode].some((text) => ` ${nameKey(text)}`.includes(` ${typed}`))

/** "wu" or "101" found the tenant and stands on no parcel; "Wulan" may. */
export function isOnlySearch(occupant: Occupant, text: string) {
  const typed = nameKey(text)
  return beginsLike(occupant, typed) && !isCalled(occupant, typed)
}

export interface RecipientSuggestion {
  customerId: string
  label: string
  unitId: string
  unitCode: string
}

const MAX_SUGGESTIONS = 8

/** Who lives here with a name or a room that begins like what was typed. */
export function suggestPackageRecipients(
  store: StoreService,
  typed: string,
): RecipientSuggestion[] {
  store.requirePermission('services.operate')
  const key = nameKey(typed)
  if (key.length < 2) return []
  const seesNames = seesTenantNames(store)
  return currentOccupants(store.db)
    .filter((occupant) => beginsLike(occupant, key))
    .map(({ customerId, unitId, unitCode, name, nickname }) => {
      const short = nickname || firstWord(name)
      const label = seesNames && name && name !== short ? `${name} (${short})` : short
      return { customerId, label, unitId, unitCode }
    })
    .sort((a, b) => compareNatural(a.unitCode, b.unitCode) || (a.label < b.label ? -1 : 1))
    .slice(0, MAX_SUGGESTIONS)
}
