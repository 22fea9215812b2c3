/*
 * Puts together all that one room's page shows: its state, prices, current lease, bills, earlier
 * leases and what may be done with it. roomDetail asks listRoomBoard for this room alone, so tone
 * and status follow the same rules as on the board. The lease in that row steers the rest: it
 * picks the bills, is left out of the earlier leases, and decides with the room's status and the
 * user's permissions what is offered. The helpers only read, and they return texts ready for the
 * screen.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { listKosInvoices } from '../billing/kos-invoices'
import { leaseBillCards } from '../leases/lease-bills'
import { leasePeriodLabel } from '../leases/lease-period-text'
import { type KosLease, loadKosLease } from '../leases/lease-records'
import { leaseStatusLabel } from '../leases/lease-texts'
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
  // The scope gives one row or none; none means that the room is unknown or deleted.
  const [row] = listRoomBoard(store, { unitId })
  if (!row) throw notFound('Kamar')
  const { unit, lease } = row
  const specs = unitTypeProfileForUnit(db, unit)
  // A room in repair can be taken out of it even if it has a lease, but only a room without lease
  // or booking, and not out of use, can be put into repair.
  return {
    code: unit.code,
    tone: roomTone(row),
    statusText: roomStatusText(row),
    subtitle: subtitleOf(db, row),
    description: unitTypeDescription(specs),
    prices: roomPrices(store, unit, specs.priceDeltaIdr),
    lease: lease && leaseRow(db, lease.id),
    ...billsOf(store, lease?.id),
    earlierLeases: leasesOfUnit(db, unitId, lease?.id),
    ...roomOffers(store, row),
    canEdit: store.hasPermission('settings.manage'),
    isInRepair: unit.status === 'PERBAIKAN',
    canSetRepair:
      store.hasPermission('services.operate') &&
      (unit.status === 'PERBAIKAN' || (unit.status !== 'NONAKTIF' && !lease)),
  }
}

/** What can be done with a room, depending on who is in it. */
function roomOffers(store: StoreService, { unit, lease }: RoomBoardRow) {
  const isInUse = unit.status !== 'PERBAIKAN' && unit.status !== 'NONAKTIF'
  const canManage = store.hasPermission('services.manage')
  // A running lease doesn't stop a booking for whoever comes next, but a booking does. With all
  // permissions, an empty room in use offers booking and letting, a let one only booking, and a
  // booked one only turning the booking into a lease.
  return {
    canBook: isInUse && !lease?.isBooking && store.hasPermission('services.operate'),
    canLet: isInUse && !lease && canManage,
    canConvert: canManage && lease?.isBooking === true,
  }
}

function leaseRow(db: LocalDb, leaseId: string) {
  // The board's row has no number, period or start, so the lease itself is loaded.
  const { id, number, status, period_months, start_on } = loadKosLease(db, leaseId)
  return {
    id,
    title: `Kontrak ${number} · ${leaseStatusLabel(status)}`,
    details: `${leasePeriodLabel(period_months)} · mulai ${shortDateText(start_on)}`,
  }
}

/** The newest bills, and the one that a payment is for first. */
function billsOf(store: StoreService, leaseId: string | undefined) {
  // Without a lease, or without this permission, payableBillId is missing too.
  if (!leaseId || !store.hasPermission('services.operate')) return { bills: [] }
  // Who may not take payments still sees the bills, but gets none to pay.
  const open = store.hasPermission('sales.checkout')
    ? listKosInvoices(store, { leaseId, statuses: ['ISSUED', 'PART'] })
    : []
  // Periods such as "2027-01" sort as text in the order of time, so the first is the oldest unpaid
  // one. With no open bill, oldest is undefined.
  const [oldest] = open.map(({ invoice }) => invoice).sort((a, b) => (a.period < b.period ? -1 : 1))
  return { bills: leaseBillCards(store, leaseId), payableBillId: oldest?.id }
}

/** Newest first, without the one that says who is in the room. */
const leasesOfUnit = (db: LocalDb, unitId: string, exceptId: string | undefined) =>
  db
    .select<Pick<KosLease, 'id' | 'number' | 'status' | 'start_on'> & { name: string | null }>(
      `SELECT l.id, l.number, l.status, l.start_on, c.name
       FROM kos_leases l LEFT JOIN customers c ON c.id = l.customer_id
       WHERE l.unit_id = ? AND l.deleted_at IS NULL AND l.id IS NOT ?
       ORDER BY l.created_at DESC, l.id DESC`,
      [unitId, exceptId ?? null],
    )
    .map(({ id, number, status, start_on, name }) => ({
      id,
      title: [number, name].filter(Boolean).join(' · '),
      details: `${leaseStatusLabel(status)} · ${shortDateText(start_on)}`,
    }))

/** "Melati 2 · Sari · sampai 5 Mar 2026" */
function subtitleOf(db: LocalDb, { buildingName, lease }: RoomBoardRow) {
  // Each building may have a room of this code.
  const building = listActiveLocations(db).length > 1 && buildingName
  // A lease without an end gives null here, and the filter below drops it along with the other
  // empty parts. With a date, a booking reads "dipesan sampai 5 Mar 2027" and a running lease
  // "sampai 5 Mar 2027".
  const until =
    lease?.untilOn && `${lease.isBooking ? 'dipesan ' : ''}sampai ${shortDateText(lease.untilOn)}`
  return [building, lease?.tenantName, until].filter(Boolean).join(' · ')
}

/** Nothing without a type that is still offered. */
function roomPrices({ db }: StoreService, unit: KosUnit, priceDeltaIdr: number) {
  const type = findRow(db, 'kos_unit_types', unit.type_id)
  // A deleted type can still be found by its id, so being there isn't enough.
  if (!type || type.deleted_at) return []
  const prices = unitTypePricesByMonths(type)
  // The monthly price is listed even if the type sets none; longer periods appear only with a
  // price of their own. A type with {"1":1500000} therefore shows the month alone. The room's own
  // difference goes into each price.
  return rentPeriods
    .filter(({ months }) => months === 1 || prices[months] !== undefined)
    .map(({ months, label }) => ({
      label,
      price: rupiahText(priceForMonths(prices, months, priceDeltaIdr)),
    }))
}
