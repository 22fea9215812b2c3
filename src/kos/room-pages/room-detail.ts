/*
 * Collects what the page of one room needs into a single plain object. The room's row of the board
 * comes first, and the lease in it steers most of the rest: the subtitle, the actions on offer,
 * the bills and the risk of leaving. That lease's id is also passed to the list of earlier leases,
 * which leaves it out. Permissions are settled here as flags, so the screen has no need to ask for
 * them.
 */
import type { LocalDb } from '../../db/local-db'
import { findRow } from '../../db/rows'
import type { StoreService } from '../../store/store-service'
import { notFound } from '../../values/app-error'
import { shortDateText } from '../../values/days'
import { leaseLeavingRisk } from '../feedback/leaving-risk'
import { billCardsOf, listLeaseInvoices, payableBillId } from '../leases/lease-bills'
import { leasePeriodLabel } from '../leases/lease-period-text'
import { leaseStatusLabel } from '../leases/lease-texts'
import { roomMeters } from '../meters/room-meters'
import { listRoomBoard, type RoomBoardRow, roomStatusText, roomTone } from '../rooms/room-listing'
import { roomPrices } from '../rooms/room-prices'
import { unitTypeProfileForUnit } from '../rooms/room-records'
import { isClosed, isTaken } from '../rooms/room-uses'
import { hasDamagedData, type KosUnit, unitTypeDescription } from '../rooms/rooms'
import { houseRuleLabels } from '../settings/house-rule-labels'
import { effectiveHouseRules } from '../settings/house-rules'
import { kosFeatureOn, listActiveLocations } from '../settings/kos-settings'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'

/**
 * Taken from what the function returns, so a changed field shows up as a type error in the screens
 * that use it.
 */
export type RoomDetail = ReturnType<typeof roomDetail>

/** All that the page of a room shows. */
export function roomDetail(store: StoreService, unitId: string) {
  const { db } = store
  // An unknown id gives an empty list and so an undefined row; the error is thrown before anything
  // else is read.
  const [row] = listRoomBoard(store, { unitId })
  if (!row) throw notFound('Kamar')
  const { unit, lease } = row
  // Read once, because both the list and the note that replaces an empty list depend on it.
  const prices = roomPrices(db, unit)
  return {
    code: unit.code,
    tone: roomTone(row),
    statusText: roomStatusText(row),
    subtitle: subtitleOf(db, row),
    lease: lease && leaseRow(db, lease.id),
    leavingRisk: lease && leavingRiskText(db, lease.id),
    isLeaseLost: !lease && isTaken(unit.status),
    ...roomOffers(store, row),
    description: unitTypeDescription(unitTypeProfileForUnit(db, unit)),
    isDamaged: hasDamagedData(unit),
    prices,
    pricesNote: prices.length === 0 ? missingPricesNote(db, unit) : null,
    meters: roomMeters(store, unitId),
    ...billsOf(store, lease?.id),
    houseRules: houseRuleLabels(effectiveHouseRules(db, unit)),
    earlierLeases: leasesOfUnit(db, unitId, lease?.id),
    canEdit: store.hasPermission('settings.manage'),
  }
}

/** null: the room has no type, and so no prices. */
function missingPricesNote(db: LocalDb, { type_id }: KosUnit) {
  if (!type_id) return null
  const type = findRow(db, 'kos_unit_types', type_id)
  // A type whose row is gone and one that is only marked as deleted get the same advice.
  if (!type || type.deleted_at) {
    return 'Jenis kamar ini sudah dihapus. Pilih jenis lain di Ubah kamar.'
  }
  return `Harga ${type.name} belum ada atau tidak terbaca. Isi di Jenis kamar & harga.`
}

/** What can be done with a room, depending on who is in it. */
function roomOffers(store: StoreService, { unit, lease }: RoomBoardRow) {
  // An empty room can be both booked and let. Once someone lives there canLet is false, but
  // canBook stays possible until the lease in the row is itself a booking. The comparisons with
  // true and false matter: without a lease isBooking is undefined, which must allow neither
  // converting nor noting a guest. A room in repair can be taken out of it even with a lease,
  // while putting one in needs a room without a lease.
  const isInUse = !isClosed(unit.status)
  const canManage = store.hasPermission('services.manage')
  return {
    canBook: isInUse && !lease?.isBooking && store.hasPermission('services.operate'),
    canLet: isInUse && !lease && canManage,
    canConvert: canManage && lease?.isBooking === true,
    canReport: store.hasPermission('services.operate'),
    canNoteGuest: lease?.isBooking === false && store.hasPermission('services.operate'),
    isInRepair: unit.status === 'PERBAIKAN',
    canSetRepair:
      store.hasPermission('services.operate') &&
      (unit.status === 'PERBAIKAN' || (unit.status !== 'NONAKTIF' && !lease)),
  }
}

function leaseRow(db: LocalDb, leaseId: string) {
  const { id, number, status, period_months, start_on } = loadKosLease(db, leaseId)
  return {
    id,
    title: `Kontrak ${number} · ${leaseStatusLabel(status)}`,
    details: `${leasePeriodLabel(period_months)} · mulai ${shortDateText(start_on)}`,
  }
}

function leavingRiskText(db: LocalDb, leaseId: string) {
  // With the survey feature off, the risk is not even looked up.
  const risk = kosFeatureOn(db, 'survey') && leaseLeavingRisk(db, leaseId)
  if (!risk) return undefined
  // 3 days left gives "3 hari lagi"; 0 or less gives "hari ini".
  const ends = risk.daysLeft > 0 ? `${risk.daysLeft} hari lagi` : 'hari ini'
  return `Penghuni menjawab belum pasti memperpanjang. Kontrak habis ${ends}.`
}

/**
 * Limits the cards, not the search for the bill to pay: of 8 invoices 6 are shown, but
 * payableBillId gets all 8.
 */
const MOST_BILLS = 6

/** The newest bills, and the one that a payment is for first. */
function billsOf(store: StoreService, leaseId: string | undefined) {
  // Without a lease or the permission the page gets an empty list instead of an error.
  if (!leaseId || !store.hasPermission('services.operate'))
    return { bills: [], payableBillId: null }
  const invoices = listLeaseInvoices(store, leaseId)
  return {
    bills: billCardsOf(store.db, invoices.slice(0, MOST_BILLS)),
    payableBillId: payableBillId(store, invoices),
  }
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
  // Stays empty when the lease has no end date or there is no lease, and the filter below then
  // drops it.
  const until =
    lease?.untilOn && `${lease.isBooking ? 'dipesan ' : ''}sampai ${shortDateText(lease.untilOn)}`
  // With a single active location the building is false and falls out too, so an empty room there
  // has an empty subtitle.
  return [building, lease?.holderName, until].filter(Boolean).join(' · ')
}
