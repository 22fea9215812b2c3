/*
 * Records which vehicles stand at a lease and keeps the parking fee in its billing terms in step
 * with them. The vehicle rows are the source: adding or stopping one writes the row first, and
 * billParking then counts the plates again for each day that the terms ask about, instead of
 * adding or subtracting one. nextPeriodStart picks the day from which the new count holds, and the
 * bills are planned again last, from the changed terms. A fee that gets its first price takes the
 * same path through billUnpricedParking.
 */
import { walkPeriods } from '../../billing/plan/rent-plan'
import { loadScheduleTerms, termsInEffect } from '../../billing/terms/schedule-terms'
import { addScheduleTerms, loadBillSchedule } from '../../billing/terms/schedules'
import type { TermsDocument } from '../../billing/terms/terms'
import type { LocalDb } from '../../db/local-db'
import { changeRow, requireRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { addDays, type Day, dayBefore } from '../../values/days'
import { isObject } from '../../values/json'
import { replanLeaseInvoices } from '../billing/refresh-invoices'
import { type FeeCatalogEntry, listFeeCatalog } from '../fees/fee-catalog'
import { loadKosUnit } from '../rooms/room-records'
import { type KosLease, loadKosLease, loadRenewalOf } from '../tenancies/lease-records'
import { RUNNING } from '../tenancies/lease-statuses'
import { feeOf } from './default-lease-terms'
import { insertVehicle } from './insert-vehicle'
import type { VehicleInput } from './new-lease'

/** Parks another vehicle, which the bills count from the next period on; gives its id. */
export function addVehicle(
  store: StoreService,
  leaseId: string,
  vehicle: VehicleInput,
  from: Day,
): string {
  const { db } = store
  store.requirePermission('services.manage')
  // The quantity is the number of vehicle rows, and their plates are joined with commas in the
  // label. "B 1, B 2" in one row would read as two vehicles but be charged as one.
  if (vehicle.plate.includes(',')) {
    throw new AppError('INVALID', 'Satu plat saja. Tambahkan kendaraan lain satu per satu.').at(
      'plate',
    )
  }
  // The row, its audit entry, the terms and the bills stand or fall together, and so does the
  // second row in a renewal, as the calls for it run inside this transaction.
  return db.transaction(() => {
    const lease = loadKosLease(db, leaseId)
    const renewal = loadRenewalOf(db, leaseId)
    const movesOn = renewal?.start_on
    // From the first day of the renewal on, the vehicle belongs to that lease alone. The call
    // looks for a further renewal in turn, so a chain is followed to its end.
    if (movesOn && from >= movesOn) return addVehicle(store, renewal.id, vehicle, from)
    // A vehicle that comes before the renewal gets one row in each lease without an overlap: if
    // the renewal starts on 2026-07-01, the row here ends on 2026-06-30.
    const to = movesOn ? dayBefore(movesOn) : null
    const { id, plate } = insertVehicle(db, { leaseId, vehicle, from, to })
    // As if it had been there when the lease was renewed.
    if (movesOn) addVehicle(store, renewal.id, vehicle, movesOn)
    writeAudit(store, 'CREATE', 'kos_lease_vehicles', id, { lease: leaseId, plate })
    // Parking from the first day of the lease counts at once; a later day waits for a period to
    // begin. With a start on 2026-01-15, parking from that day counts from then, but from
    // 2026-02-10 it counts from 2026-02-15.
    const isLater = lease.start_on !== null && from > lease.start_on
    billParking(store, lease, vehicle.feeCode, isLater ? nextPeriodStart(db, lease, from) : from)
    return id
  })
}

export function stopVehicle(store: StoreService, vehicleId: string, lastDay: Day) {
  const { db } = store
  store.requirePermission('services.manage')
  db.transaction(() => {
    const vehicle = requireRow(db, 'kos_lease_vehicles', vehicleId, 'Kendaraan')
    // The last day is a day on which the vehicle still stands there, so it may equal the first.
    if (vehicle.from_on && lastDay < vehicle.from_on) {
      throw new AppError('INVALID', 'Tanggal berhenti sebelum tanggal mulai').at('day')
    }
    changeRow(db, 'kos_lease_vehicles', vehicle, { to_on: lastDay })
    writeAudit(store, 'UPDATE', 'kos_lease_vehicles', vehicleId, { toOn: lastDay })
    const lease = loadKosLease(db, vehicle.lease_id)
    // The search begins on the day after, because the last day still counts. A stop on 2026-03-15
    // thus takes effect on 2026-04-15, and one on 2026-03-14 already on 2026-03-15.
    const from = nextPeriodStart(db, lease, addDays(lastDay, 1))
    billParking(store, lease, vehicle.fee_code, from)
  })
}

/**
 * Vehicles that stand there since parking had no price count from the next bill of their lease on. Who
 * pays for one already keeps the price that was agreed.
 */
export function billUnpricedParking(store: StoreService, { location_id, code }: FeeCatalogEntry) {
  const { db } = store
  const today = businessToday(db)
  // Rooms without a location are taken to be in the current one. Vehicles that left before today
  // are passed over; one whose last day is today still brings its lease in.
  const leases = db.select<KosLease>(
    `SELECT l.* FROM kos_leases l JOIN kos_units u ON u.id = l.unit_id
     WHERE l.status IN ${RUNNING} AND l.deleted_at IS NULL
       AND coalesce(u.location_id, ?) = ?
       AND l.id IN (SELECT lease_id FROM kos_lease_vehicles
         WHERE fee_code = ? AND deleted_at IS NULL AND (to_on IS NULL OR to_on >= ?))`,
    [resolveCurrentLocationId(db), location_id, code, today],
  )
  for (const lease of leases) {
    const from = nextPeriodStart(db, lease, today)
    const terms = termsInEffect(loadScheduleTerms(db, lease.schedule_id ?? ''), from)
    // A fee with this code in the terms of the coming period means that a price was agreed, so the
    // lease is left as it is.
    if (terms?.fees.some((fee) => fee.code === code)) continue
    // The price is read from the catalogue again in there, so it has to be stored before this
    // function runs.
    billParking(store, lease, code, from)
  }
}

/** Vehicles that come or go count from a whole period on; the days before are charged by themselves. */
function nextPeriodStart(db: LocalDb, { schedule_id, move_out_on }: KosLease, day: Day): Day {
  // The day itself is the answer wherever no period can be worked out: without a schedule, without
  // usable terms, or when the walk finds no later start.
  if (!schedule_id) return day
  const { start_on, end_on } = loadBillSchedule(db, schedule_id)
  const terms = termsInEffect(loadScheduleTerms(db, schedule_id), start_on)
  if (!terms || terms.missing) return day
  const stay = { startOn: start_on, endOn: end_on, moveOutOn: move_out_on }
  const periods = walkPeriods(stay, terms, addDays(day, LONGEST_WAIT))
  // A period that begins on the day itself qualifies: 2026-03-15 gives 2026-03-15, and 2026-03-16
  // gives 2026-04-15.
  return periods.find(({ from }) => from >= day)?.from ?? day
}

/**
 * In days. For a change on 2026-02-25 the periods are walked up to 2026-05-06, well past the next
 * start of a monthly one.
 */
const LONGEST_WAIT = 70

/** A booking has no bills yet. */
function billParking(store: StoreService, lease: KosLease, feeCode: string | null, from: Day) {
  const { db } = store
  if (!lease.schedule_id || lease.status === 'DIPESAN' || !feeCode) return
  const { location_id } = loadKosUnit(db, lease.unit_id)
  const fee = listFeeCatalog(db, location_id ?? resolveCurrentLocationId(db)).find(
    ({ code }) => code === feeCode,
  )
  // A function and not a finished list, since terms dated later than the change need the vehicles
  // of their own day.
  const count = (terms: TermsDocument, day: Day) =>
    withParking(terms, feeCode, fee, parkedPlates(db, lease.id, feeCode, day))
  addScheduleTerms(store, lease.schedule_id, from, count, 'Kendaraan berubah')
  replanLeaseInvoices(db, lease)
}

/**
 * Both ends are included, and a row without a last day still stands there. A missing plate becomes
 * "-", so that the vehicle is counted all the same, and the fixed order keeps the label from
 * changing between two counts.
 */
const parkedPlates = (db: LocalDb, leaseId: string, feeCode: string, day: Day) =>
  db
    .select<{ plate: string }>(
      `SELECT coalesce(plate, '-') AS plate FROM kos_lease_vehicles
       WHERE lease_id = ? AND fee_code = ? AND deleted_at IS NULL
         AND coalesce(from_on, '') <= ? AND (to_on IS NULL OR to_on >= ?)
       ORDER BY from_on, plate, id`,
      [leaseId, feeCode, day, day],
    )
    .map(({ plate }) => plate)

/** The fee keeps its place among the others. */
function withParking(
  terms: TermsDocument,
  feeCode: string,
  fee: FeeCatalogEntry | undefined,
  plates: readonly string[],
): TermsDocument {
  // Entries are kept as they are, even those that are no objects; terms without a list of fees
  // start from an empty one.
  const fees: unknown[] = Array.isArray(terms.fees) ? terms.fees : []
  const place = fees.findIndex((entry) => isObject(entry) && entry.code === feeCode)
  const parking =
    fee && fee.amount_idr > 0 && plates.length > 0
      ? [{ ...feeOf(fee, plates.length, ` (${plates.join(', ')})`), per: 'ITEM' }]
      : []
  // With nothing to charge, parking is an empty list, so the same splice that replaces the fee
  // also removes it. toSpliced makes a new list and leaves the given terms untouched.
  return {
    ...terms,
    fees: place < 0 ? [...fees, ...parking] : fees.toSpliced(place, 1, ...parking),
  }
}
