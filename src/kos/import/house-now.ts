/*
 * Reads the rooms of one building, the room types, the open leases and the customers with a phone
 * from the database, and turns them into maps and small lookup functions. The rows of a file are
 * then planned against this one picture, so houseNow is called once per check and its result
 * handed on. Lookups work only with keys folded the same way: room codes in upper case, type names
 * in lower case, phones through normalizePhone.
 */
import { headsOf } from '../../backoffice/customers/merged-customers'
import type { LocalDb } from '../../db/local-db'
import { businessToday } from '../../store/business-zone'
import { normalizePhone } from '../../values/account-rules'
import { listUnitTypes } from '../rooms/room-records'
import { type KosUnit, priceForMonths, unitFeatures, unitTypePricesByMonths } from '../rooms/rooms'
import { effectiveKosSettings, kosDefaults } from '../settings/effective-settings'
import { unitUtilityRules } from '../settings/utility-rules'
import type { KosLease } from '../tenancies/lease-records'
import { OPEN } from '../tenancies/lease-statuses'
import { dueDayOf } from './first-bill-date'

export interface KnownCustomer {
  id: string
  name: string
}

export type RunningLease = Pick<KosLease, 'id' | 'unit_id' | 'customer_id'>

export type HouseNow = ReturnType<typeof houseNow>

/** What there is of all that a file may name, read once for all its rows. */
export function houseNow(db: LocalDb, locationId: string) {
  const types = listUnitTypes(db).map((type) => ({
    id: type.id,
    name: type.name,
    prices: unitTypePricesByMonths(type),
  }))
  // Only rooms of this building: the same code in another building is another room. The leases
  // below are not limited so, which lets hasLease find a tenant who lives elsewhere.
  const units = db.select<KosUnit>(
    'SELECT * FROM kos_units WHERE location_id = ? AND deleted_at IS NULL ORDER BY sort, id',
    [locationId],
  )
  // The comparison with DIPESAN sorts as 0 or 1, so leases with another open status come first. As
  // firstByKey keeps the first, a room with both is known by the other one, not by its DIPESAN
  // lease.
  const leases = db.select<RunningLease>(
    `SELECT id, unit_id, customer_id FROM kos_leases
     WHERE status IN ${OPEN} AND deleted_at IS NULL
     ORDER BY status = 'DIPESAN', start_on, id`,
  )
  // A lease may still name a customer who was merged into another, while the customers below leave
  // merged ones out. Ids are therefore compared by their head.
  const heads = headsOf(
    db,
    leases.map(({ customer_id }) => customer_id),
  )
  const holders = new Set(leases.map(({ customer_id }) => heads(customer_id)))
  const settings = effectiveKosSettings(db, locationId)
  const typesById = firstByKey(types, ({ id }) => id)
  return {
    locationId,
    today: businessToday(db),
    due: dueDayOf(settings),
    draftDaysBefore: settings.draftDaysBefore ?? kosDefaults().draftDaysBefore,
    /** For rooms of which nobody says what they are like. */
    firstType: types[0],
    types: firstByKey(types, ({ name }) => name.toLowerCase()),
    typeOf: ({ type_id }: KosUnit) => typesById.get(type_id ?? ''),
    units: firstByKey(units, ({ code }) => code.toUpperCase()),
    leases: firstByKey(leases, ({ unit_id }) => unit_id),
    customers: firstByKey(customersWithPhone(db), ({ phone }) => normalizePhone(phone)),
    utilityRuleOf: unitUtilityRules(db),
    isHolder: ({ customer_id }: RunningLease, customer: KnownCustomer | undefined) =>
      customer !== undefined && heads(customer_id) === customer.id,
    /** Under whatever room. */
    hasLease: (customer: KnownCustomer | undefined) =>
      customer !== undefined && holders.has(customer.id),
  }
}

/**
 * Oldest first: where two customers share a phone, the one created earlier is the one found.
 */
const customersWithPhone = (db: LocalDb) =>
  db.select<KnownCustomer & { phone: string }>(
    `SELECT id, name, phone FROM customers
     WHERE phone IS NOT NULL AND deleted_at IS NULL AND merged_into IS NULL
     ORDER BY created_at, id`,
  )

/**
 * The first item with a key wins, so the order of the queries decides. Building a Map straight
 * from pairs would keep the last.
 */
function firstByKey<Item>(items: readonly Item[], keyOf: (item: Item) => string) {
  const byKey = new Map<string, Item>()
  for (const item of items) {
    const key = keyOf(item)
    if (!byKey.has(key)) byKey.set(key, item)
  }
  return byKey
}

type RoomType = NonNullable<HouseNow['firstType']>

/**
 * Without a room, or for one with no difference of its own, this is the plain price of the type
 * for one month.
 */
export const monthlyPriceOf = ({ prices }: RoomType, unit?: KosUnit) =>
  priceForMonths(prices, 1, (unit && unitFeatures(unit).priceDeltaIdr) ?? 0)
