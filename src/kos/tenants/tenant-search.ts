import type { LocalDb } from '../../db/local-db'
import { maskPhone } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { normalizePhone } from '../../values/account-rules'
import { foldText } from '../../values/letter-case'
import { OPEN } from '../tenancies/lease-statuses'
import { hasRoom } from '../tenancies/who-lives-there'

export interface TenantListRow {
  id: string
  /** Of a lease that is open; null when there is none. */
  leaseStatus: string | null
  name: string
  nickname: string | null
  /** Masked for who may not see contacts. */
  phone: string | null
  /** Where the tenant lives today. */
  roomCode: string | null
  /** Lives here today, or was sought by the room of their lease. */
  isHere: boolean
}

/**
 * Who lives here first, then by name. The query is a part of the name, nickname or phone, or a
 * whole room code.
 */
export function listTenants(store: StoreService, query = ''): TenantListRow[] {
  const seesContact = store.hasPermission('customers.contact')
  const stays = openStays(store)
  const matches = personSearch(query)
  const room = query.trim().toUpperCase()
  const found = tenants(store).flatMap(({ id, name, nickname, phone, key }) => {
    const stay = stays.get(id)
    const isOfRoom = stay?.roomCodes.has(room) ?? false
    if (!isOfRoom && !matches(key, nickname, phone)) return []
    return {
      id,
      leaseStatus: stay?.status ?? null,
      name,
      nickname,
      phone: phone && !seesContact ? maskPhone(phone) : phone,
      roomCode: stay?.livesIn ?? null,
      isHere: isOfRoom || Boolean(stay?.livesIn),
    }
  })
  return [
    ...found.filter(({ roomCode }) => roomCode !== null),
    ...found.filter(({ roomCode }) => roomCode === null),
  ]
}

const compare = (a: string, b: string) => (a < b ? -1 : Number(a > b))

interface Person {
  id: string
  name: string
  nickname: string | null
  phone: string | null
}

/** By name. Everybody who ever lived here is among them, and they are sought with each letter typed. */
const tenants = ({ db }: StoreService) =>
  db.remember(
    'tenants',
    () =>
      selectTenants(db)
        .map((person) => ({ key: foldText(person.name), ...person }))
        .sort((a, b) => compare(a.key, b.key) || compare(a.id, b.id)),
    ['customers', 'kos_tenant_profiles', 'kos_lease_occupants'],
  )

/**
 * Customers with a profile or a place in a lease. Who was entered twice is one customer now, while
 * profile and lease may have stayed with the merged record.
 */
const selectTenants = (db: LocalDb) =>
  db.select<Person>(
    `SELECT c.id, c.name, c.phone, p.nickname
     FROM customers c
     LEFT JOIN kos_tenant_profiles p ON p.customer_id = c.id AND p.deleted_at IS NULL
     WHERE c.deleted_at IS NULL AND c.merged_into IS NULL
       AND (p.id IS NOT NULL
         OR c.id IN (SELECT customer_id FROM kos_lease_occupants WHERE deleted_at IS NULL)
         OR c.id IN (
           SELECT m.merged_into FROM customers m
           WHERE m.merged_into IS NOT NULL
             AND (m.id IN (SELECT customer_id FROM kos_tenant_profiles WHERE deleted_at IS NULL)
               OR m.id IN (SELECT customer_id FROM kos_lease_occupants WHERE deleted_at IS NULL))))`,
  )

interface Stay {
  status: string
  /** The room of today. */
  livesIn: string | null
  /** In capitals; also rooms that the tenant has left before the end of the lease. */
  roomCodes: Set<string>
}

/**
 * By tenant. Who lives somewhere and has booked another room is shown where they live, and who has moved
 * on to another one there, also while the old one isn't settled.
 */
function openStays({ db }: StoreService) {
  const stays = new Map<string, Stay>()
  const rows = db.select<{
    customer_id: string
    status: string
    code: string | null
    lives: 0 | 1
  }>(
    `SELECT COALESCE(c.merged_into, o.customer_id) AS customer_id, l.status, u.code,
       ${hasRoom('?1')} AND coalesce(o.to_on, ?1) >= ?1 AS lives
     FROM kos_leases l
     JOIN kos_lease_occupants o ON o.lease_id = l.id AND o.deleted_at IS NULL
     LEFT JOIN customers c ON c.id = o.customer_id
     LEFT JOIN kos_units u ON u.id = l.unit_id
     WHERE l.deleted_at IS NULL AND l.status IN ${OPEN}
     ORDER BY lives DESC, l.status = 'DIPESAN', l.start_on > ?1,
       coalesce(l.move_out_on, l.end_on, ?1) < ?1, l.start_on, l.id`,
    [businessToday(db)],
  )
  for (const { customer_id, status, code, lives } of rows) {
    const stay = stays.get(customer_id) ?? { status, livesIn: null, roomCodes: new Set<string>() }
    stays.set(customer_id, stay)
    if (code === null) continue
    if (lives) stay.livesIn ??= code
    stay.roomCodes.add(code.toUpperCase())
  }
  return stays
}

type PersonSearch = (nameKey: string, nickname: string | null, phone: string | null) => boolean

/** "jose" finds José, and "0812 345" finds +62812-345…: a number is searched by its digits. */
function personSearch(query: string): PersonSearch {
  const text = foldText(query)
  const digits = /^[\d\s()+.-]+$/.test(text) ? text.replace(/\D/g, '') : ''
  // "62" alone is the start of a room code, or a part of any number.
  const national = /^62\d{3}/.test(digits) ? normalizePhone(digits) : digits
  const inPhone = (phone: string) => {
    const number = normalizePhone(phone)
    return number.includes(digits) || number.startsWith(national)
  }
  return (nameKey, nickname, phone) =>
    nameKey.includes(text) ||
    (nickname !== null && foldText(nickname).includes(text)) ||
    (phone !== null && digits !== '' && inPhone(phone))
}
