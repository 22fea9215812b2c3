/*
 * Prices a room for display, one labelled rupiah text per rent period, from its type's price table
 * and the room's own difference. A room without a type, or with a deleted one, gets an empty list.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import { rupiahText } from '../../values/money'
import { unitTypeProfileForUnit } from './room-records'
import { type KosUnit, priceForMonths, rentPeriods, unitTypePricesByMonths } from './rooms'

export interface RoomPrice {
  /** "Per bulan" */
  label: string
  price: string
}

/** For each period that the room's type offers. */
export function roomPrices(db: LocalDb, unit: KosUnit): RoomPrice[] {
  const type = findRow(db, 'kos_unit_types', unit.type_id)
  if (!type || type.deleted_at) return []
  const prices = unitTypePricesByMonths(type)
  const { priceDeltaIdr } = unitTypeProfileForUnit(db, unit)
  // Periods without a price of their own stay out; priceForMonths would otherwise fill them with
  // months times the monthly price.
  return rentPeriods
    .filter(({ months }) => prices[months] !== undefined)
    .map(({ months, label }) => ({
      label,
      price: rupiahText(priceForMonths(prices, months, priceDeltaIdr)),
    }))
}
