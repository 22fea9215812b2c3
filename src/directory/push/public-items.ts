/*
 * Works out the price list of one location at one moment. A query fetches the variants on offer
 * with their own and their general price, startedChanges adds the price changes in force there,
 * and publicPrices picks one price for each variant. The variants are then grouped by item, and
 * priceOf makes one line of each group.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { groupBy } from '../../values/group-by'
import { isText, readJsonList } from '../../values/json'
import { MOST_PRICES } from './price-text'

/** One line of the price list on a building's public page. */
interface PublicPrice {
  itemId: string
  name: string
  unit: string | null
  /** The lowest of its variants. */
  price: number
  /** Only where there is a choice. */
  variants: { name: string; price: number }[]
}

interface PublicVariant {
  item_id: string
  item_name: string
  unit_name: string | null
  id: string
  name: string | null
  price: number
}

/** What the building offers of the items that the owner chose, in the owner's order. */
export function publicPrices(db: LocalDb, locationId: string, now: string): PublicPrice[] {
  const changes = groupBy(startedChanges(db, locationId, now), ({ variant_id }) => variant_id)
  // The location's own price wins, then the last started change, then the general price. With no
  // own price, a change to 12000 and a general price of 10000, the result is 12000; an own price
  // of 9000 would beat both. An own price of 0 counts, too, since ?? skips only null and
  // undefined.
  const priced = publicVariants(db, locationId)
    .map(({ own_price, sell_price, ...variant }) => ({
      ...variant,
      price: own_price ?? lastChange(changes.get(variant.id))?.price ?? sell_price ?? 0,
    }))
    .filter(({ price }) => price >= 0)
  // The cut comes after the grouping, so it counts items and doesn't split the variants of one.
  return [...groupBy(priced, ({ item_id }) => item_id).values()].slice(0, MOST_PRICES).map(priceOf)
}

type VariantPrices = { own_price: number | null; sell_price: number | null }

/**
 * A variant without a row in outlet_services is on offer; only a row that says otherwise hides it.
 * Items without a public_sort come last, and the ids settle ties, which keeps the order stable
 * between runs.
 */
const publicVariants = (db: LocalDb, locationId: string) =>
  db.select<Omit<PublicVariant, 'price'> & VariantPrices>(
    `SELECT i.id AS item_id, i.name AS item_name, u.name AS unit_name, v.id, v.name, v.sell_price,
       (SELECT price FROM location_prices p
         WHERE p.variant_id = v.id AND p.location_id = ?1 AND p.deleted_at IS NULL
         ORDER BY p.id DESC LIMIT 1) AS own_price
     FROM items i JOIN item_variants v ON v.item_id = i.id AND v.deleted_at IS NULL
     LEFT JOIN units u ON u.id = i.unit_id
     WHERE i.public_price = 1 AND i.archived = 0 AND i.deleted_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM outlet_services s
         WHERE s.id = v.id || ':' || ?1 AND s.deleted_at IS NULL AND s.available <> 1)
     ORDER BY i.public_sort IS NULL, i.public_sort, i.id, v.id`,
    [locationId],
  )

/**
 * Needs at least one variant, which a group has. Variants at 15000 and 12000 give the price 12000
 * and both as choices; a single one gives an empty list.
 */
function priceOf(variants: PublicVariant[]): PublicPrice {
  const { item_id, item_name, unit_name } = variants[0]!
  return {
    itemId: item_id,
    name: item_name,
    unit: unit_name,
    price: Math.min(...variants.map(({ price }) => price)),
    variants:
      variants.length > 1
        ? variants.map(({ name, price }) => ({ name: name?.trim() ?? '', price }))
        : [],
  }
}

type PriceChange = Pick<Row<'price_changes'>, 'variant_id' | 'price' | 'starts_at'> & {
  /** Made for some buildings, this one among them. */
  isForHere: boolean
}

/**
 * starts_at is compared as text, so now must be written in the same format.
 */
const startedChanges = (db: LocalDb, locationId: string, now: string): PriceChange[] =>
  db
    .select<Row<'price_changes'>>(
      `SELECT * FROM price_changes
       WHERE starts_at <= ? AND cancelled_at IS NULL AND deleted_at IS NULL ORDER BY id`,
      [now],
    )
    .flatMap(({ variant_id, price, starts_at, location_ids_json }) => {
      const places = parseLocationIdList(location_ids_json)
      if (places && !places.includes(locationId)) return []
      return [{ variant_id, price, starts_at, isForHere: places !== undefined }]
    })

/** undefined: every building. */
export function parseLocationIdList(json: string | null): string[] | undefined {
  // A missing or empty list means everywhere. One that holds entries but no text gives an empty
  // array instead, which matches no location.
  const list = readJsonList(json, 'price_changes.location_ids_json')
  return list.length > 0 ? list.filter(isText) : undefined
}

/** The latest; of two that began together, the one made for this building. */
const lastChange = (changes: PriceChange[] = []) =>
  changes.reduce<PriceChange | undefined>((kept, next) => {
    // A later start wins even over a change made for this location. Only at the same start does
    // isForHere decide; if that is equal, too, the lower id stays.
    if (!kept || next.starts_at > kept.starts_at) return next
    const isSameTime = next.starts_at === kept.starts_at
    return isSameTime && next.isForHere && !kept.isForHere ? next : kept
  }, undefined)
