import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { listActiveLocations } from '../settings/kos-settings'
import { listRoomBoard, type RoomBoardRow, roomStatusText, roomTone } from './room-listing'
import { unitTypeProfileForUnit } from './room-records'
import {
  type KosUnit,
  priceForMonths,
  rentPeriods,
  unitTypeDescription,
  unitTypePricesByMonths,
} from './rooms'

export type RoomDetail = ReturnType<typeof roomDetail>

export function roomDetail(store: StoreService, unitId: string) {
  const { db } = store
  const [row] = listRoomBoard(store, { unitId })
  if (!row) throw notFound('Kamar')
  const { unit, lease } = row
  const specs = unitTypeProfileForUnit(db, unit)
  return {
    code: unit.code,
    tone: roomTone(row),
    statusText: roomStatusText(row),
    subtitle: subtitleOf(db, row),
    description: unitTypeDescription(specs),
    prices: roomPrices(store, unit, specs.priceDeltaIdr),
    canEdit: store.hasPermission('settings.manage'),
    isInRepair: unit.status === 'PERBAIKAN',
    canSetRepair:
      store.hasPermission('services.operate') &&
      (unit.status === 'PERBAIKAN' || (unit.status !== 'NONAKTIF' && !lease)),
  }
}

/** "Melati 2 · Sari · sampai 5 Mar 2026" */
function subtitleOf(db: LocalDb, { buildingName, lease }: RoomBoardRow) {
  // Each building may have a room of this code.
  const building = listActiveLocations(db).length > 1 && buildingName
  const until =
    lease?.untilOn && `${lease.isBooking ? 'dipesan ' : ''}sampai ${shortDateText(lease.untilOn)}`
  return [building, lease?.tenantName, until].filter(Boolean).join(' · ')
}

/** Nothing without a type that is still offered. */
function roomPrices({ db }: StoreService, unit: KosUnit, priceDeltaIdr: number) {
  const type = findRow(db, 'kos_unit_types', unit.type_id)
  if (!type || type.deleted_at) return []
  const prices = unitTypePricesByMonths(type)
  return rentPeriods
    .filter(({ months }) => months === 1 || prices[months] !== undefined)
    .map(({ months, label }) => ({
      label,
      price: rupiahText(priceForMonths(prices, months, priceDeltaIdr)),
    }))
}
