/*
 * Builds the data for the page of one lease or booking, with texts ready to show and flags for
 * what the signed-in person may do. `leasePage` loads the lease bundle and the invoices once and
 * passes them on to helpers for the period, the vehicles, the deposit and the end of the lease.
 * Whether a renewal exists is found first, as the standing and the deposit depend on it. Status
 * and permissions together decide the flags, and parts that do not apply come back as null,
 * undefined or an empty list. Nothing is written here.
 */
import type { LocalDb } from '../../db/local-db'
import { businessToday, businessZone, localDateInZone } from '../../store/business-zone'
import { resolveCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { type Day, dayBefore, daysBetween, shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { leaseContract } from '../contracts/contract-agreement'
import { listFeeCatalog } from '../fees/fee-catalog'
import { leaseGuests } from '../guests/lease-guests'
import { moveInCheck } from '../inspections/move-in-check'
import { billCardsOf, listLeaseInvoices, payableBillId } from '../leases/lease-bills'
import { type LeaseBundle, loadLeaseBundle } from '../leases/lease-bundle'
import { leasePeriodLabel } from '../leases/lease-period-text'
import { leaseStanding } from '../leases/lease-standing'
import { billsProblemOf, leaseTermRows } from '../leases/lease-term-rows'
import { leaseStatusLabel } from '../leases/lease-texts'
import { roomTakenText, tenantInTheWay } from '../leases/room-availability'
import { leaseLinks } from '../link/lease-link'
import { leaseTenantLink } from '../messages/tenant-link'
import { unreadMeters } from '../meters/room-meters'
import { loadMoveOutOfLease } from '../move-out/move-out-notice'
import { oldContractPhotos } from '../old-contracts/old-contract-photos'
import { houseSince, mayHavePaidBefore } from '../rooms/house-since'
import {
  bookingMoneyHeld,
  type DepositMovementKind,
  depositLedger,
  depositStillUnpaid,
} from '../tenancies/held-money'
import { type KosLease, loadRenewalOf } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import { movedInAfter } from '../tenancies/who-lives-there'
import { proposedLastDay } from './proposed-last-day'

/**
 * Follows from what the function returns, so a changed field reaches the users of this type by
 * itself.
 */
export type LeasePage = ReturnType<typeof leasePage>

/**
 * Limits the bill cards alone. The standing and the payable bill are worked out from the full
 * list, so an unpaid bill beyond the first 24 still counts.
 */
const MOST_BILLS = 24

/** All that the page of a lease or booking shows. */
export function leasePage(store: StoreService, leaseId: string) {
  const { db } = store
  const bundle = loadLeaseBundle(store, leaseId)
  const { lease, unit, occupants } = bundle
  const bookingMoney = bookingMoneyHeld(db, leaseId)
  const isBooking = lease.status === 'DIPESAN'
  const invoices = listLeaseInvoices(store, leaseId)
  const today = businessToday(db)
  // Has to come before the object below, which reads `leaving?.renewal` for the standing and the
  // deposit. For a booking it is null, which counts as not renewed.
  const leaving = leavingOf(store, bundle)
  return {
    id: leaseId,
    number: lease.number,
    isBooking,
    title: `Kamar ${unit.code} · ${leaseStatusLabel(lease.status)}`,
    period: periodText(lease),
    ...leaseStanding(lease, { invoices, isRenewed: Boolean(leaving?.renewal), today }),
    terms: leaseTermRows(db, lease),
    unitId: unit.id,
    unreadMeters: unreadMeters(store, unit.id, leaseId),
    billsProblem: isRunning(lease.status) ? billsProblemOf(db, lease) : undefined,
    bookingMoney: bookingMoney > 0 ? rupiahText(bookingMoney) : null,
    bookedUntil: lease.booked_until,
    canManage: store.hasPermission('services.manage'),
    today,
    /** Whom the chats about the lease go to; null: none, or not for this person to see. */
    phone: occupants[0]?.phone ?? null,
    occupants: occupants.map(({ id, customer_id, name, role, phone }) => ({
      id,
      customerId: customer_id,
      name,
      details: [role === 'PENANGGUNG' ? 'Penanggung' : 'Penghuni tambahan', phone]
        .filter(Boolean)
        .join(' · '),
    })),
    canOpenTenants: store.hasPermission('customers.view'),
    tenantLink: leaseTenantLink(store, leaseId),
    vehicles: vehiclesOf(store, bundle),
    bills: billCardsOf(db, invoices.slice(0, MOST_BILLS)),
    payableBillId: payableBillId(store, invoices),
    guests: leaseGuests(store, lease),
    deposit: depositOf(store, bundle, Boolean(leaving?.renewal)),
    leaving,
    contract: leaseContract(store, leaseId),
    links: leaseLinks(store, bundle),
    oldContractPhotos: oldContractPhotos(store, leaseId),
  }
}

function periodText({ status, start_on, end_on, booked_until, period_months }: KosLease) {
  // A booking has no running period yet, so it shows until when it holds and the planned first
  // day.
  if (status === 'DIPESAN') {
    return `Dipesan sampai ${shortDateText(booked_until)} · rencana masuk ${shortDateText(start_on)}`
  }
  // A lease without an end shows just its length and start, as in "1 bulan · mulai" without the
  // second date: the part with "sampai" falls away.
  const until = end_on ? ` sampai ${shortDateText(end_on)}` : ''
  return `${leasePeriodLabel(period_months)} · ${shortDateText(start_on)}${until}`
}

const NO_PRICE_TEXT = 'Isi harga parkir dulu'

function vehiclesOf(store: StoreService, { lease, unit, vehicles }: LeaseBundle) {
  const { db } = store
  const canManage = store.hasPermission('services.manage')
  // Not the opposite of `isRunning`: a booking is neither over nor running, so no vehicle can be
  // added to it, but one it already has can still be stopped.
  const isOver = lease.status === 'SELESAI' || lease.status === 'BATAL'
  const canAdd = canManage && isRunning(lease.status)
  // Keeps inactive fees too, since a vehicle may still be on one. They are left out only further
  // down, where a fee is chosen for a new vehicle. A room without a location uses the current one.
  const parking = listFeeCatalog(db, unit.location_id ?? resolveCurrentLocationId(db)).filter(
    ({ needs_plate }) => needs_plate === 1,
  )
  // True only for a parking fee found with the price 0. A vehicle without a fee code, or with one
  // not in the list, raises no problem.
  const isUnpriced = (feeCode: string | null) =>
    parking.some(({ code, amount_idr }) => code === feeCode && amount_idr === 0)
  return {
    canAdd,
    rows: vehicles.map(({ id, kind, plate, from_on, to_on, fee_code }) => ({
      id,
      plate: plate ?? '-',
      isCar: kind === 'MOBIL',
      details: to_on ? `Berhenti ${shortDateText(to_on)}` : `Sejak ${shortDateText(from_on)}`,
      /** Of what nobody is asked to pay for yet. */
      problem: !to_on && !isOver && isUnpriced(fee_code) ? NO_PRICE_TEXT : undefined,
      canStop: canManage && !to_on && !isOver,
    })),
    parkingFees: canAdd
      ? parking
          .filter(({ active }) => active === 1)
          .map(({ code, label, amount_idr }) => ({
            value: code,
            label: amount_idr > 0 ? `${label} ${rupiahText(amount_idr)}` : label,
            problem: amount_idr > 0 ? undefined : NO_PRICE_TEXT,
            kind: code.includes('mobil') ? 'MOBIL' : 'MOTOR',
          }))
      : [],
  }
}

/**
 * The Record type demands a label for each kind of movement, so a new kind does not compile until
 * it has one here.
 */
const depositLabels: Record<DepositMovementKind, string> = {
  MASUK: 'Masuk',
  TAGIHAN: 'Dipakai untuk tagihan',
  GANTI_RUGI: 'Potongan',
  HANGUS: 'Hangus',
  KEMBALI: 'Dikembalikan',
  PINDAH: 'Pindah ke kontrak baru',
  LAIN: 'Lainnya',
}

/** null: there is none before a lease begins. */
function depositOf(store: StoreService, { lease, unit }: LeaseBundle, isRenewed: boolean) {
  if (lease.status === 'DIPESAN' || lease.status === 'BATAL') return null
  const { db } = store
  // The ledger gives the amount held, the movements listed below and the basis for what is still
  // unpaid.
  const ledger = depositLedger(db, lease.id)
  // Once a lease is over, what its deposit paid is not asked for again. A renewal asks for its own.
  const unpaidIdr = isRunning(lease.status) && !isRenewed ? depositStillUnpaid(ledger) : 0
  const zone = businessZone(db)
  // The stored times are moments, so the day depends on the zone: 22.30 UTC on 12 March is 13
  // March in Jakarta.
  const dayOf = (at: string) => localDateInZone(new Date(at), zone)
  // Goes by the first lease of the tenancy. With the dates of a renewal, which is entered about
  // when it starts, a tenant of many years would look like a new one.
  const { start_on, created_at } = firstLeaseOf(db, lease)
  const enteredOn = dayOf(created_at)
  return {
    held: rupiahText(ledger.heldIdr),
    unpaidIdr,
    canTake:
      unpaidIdr > 0 &&
      store.hasPermission('services.manage') &&
      store.hasPermission('sales.checkout'),
    /** They may have paid it before the app knew of them. */
    mayBeHeld: mayHavePaidBefore(start_on ?? enteredOn, enteredOn, houseSince(db, unit)),
    movements: ledger.movements.map(({ at, amountIdr, kind, note }, index) => ({
      id: index,
      isIn: amountIdr > 0,
      title: `${depositLabels[kind]} ${rupiahText(Math.abs(amountIdr))}`,
      details: `${shortDateText(dayOf(at))} · ${note}`,
    })),
  }
}

/** Of the tenant: this one may renew it. */
const firstLeaseOf = (db: LocalDb, lease: KosLease) => leasesOfTenancy(db, lease.id)[0] ?? lease

/**
 * In days since the lease was entered, not since it began: an old tenant may be typed in today,
 * and wrongly.
 */
const UNDO_DAYS = 60

/** How to undo what was typed wrongly: all goes back, so nobody is told who has lived there for long. */
function undoText({ start_on, prev_lease_id, created_at }: KosLease, today: Day) {
  // The first ten characters of the timestamp are its date. Day 60 still shows the hint and day 61
  // does not; without a start there is no day to name, so there is no hint either.
  if (!start_on || daysBetween(created_at.slice(0, 10), today) > UNDO_DAYS) return undefined
  // The day to fill in as the last one differs. A new lease takes its first day, while a renewal
  // takes the day before it starts: for a start on 1 May that is 30 April.
  const text = prev_lease_id
    ? `Tidak jadi diperpanjang, atau perpanjangan salah ketik? Isi hari sebelum mulai, ${shortDateText(dayBefore(start_on))}: perpanjangan ini tidak ditagih. Salah lama sewanya? Sesudah itu buat kontrak baru mulai ${shortDateText(start_on)}.`
    : `Tidak jadi tinggal, atau kontrak salah ketik? Isi hari pertama, ${shortDateText(start_on)}: tidak ada yang ditagih.`
  // Afterwards nobody can cancel it any more.
  return `${text} Sudah ada pembayaran? Batalkan dulu di tagihannya.`
}

function renewalText({ number, start_on, move_out_on }: KosLease) {
  // A last day before the first means that the renewal never began, for example a start on
  // 2026-05-01 with a move-out on 2026-04-30. Days are ISO texts, so comparing them as text
  // compares the dates.
  return move_out_on && start_on && move_out_on < start_on
    ? `Tidak jadi diperpanjang: kontrak ${number}`
    : `Diperpanjang: kontrak ${number} mulai ${shortDateText(start_on)}`
}

/** null: there is nothing to say or do yet. */
function leavingOf(store: StoreService, { lease, unit }: LeaseBundle) {
  if (lease.status === 'DIPESAN' || lease.status === 'BATAL') return null
  const { db } = store
  const renewal = loadRenewalOf(db, lease.id)
  // The basis of `canLeave`, `canStay` and `canRenew`: once a renewal exists, all three are off
  // here.
  const mayChange = store.hasPermission('services.manage') && isRunning(lease.status) && !renewal
  const isStaying = mayChange && lease.status !== 'AKAN_KELUAR'
  const today = businessToday(db)
  // Like `mayChange` but without the permission, so people who may not manage leases are still
  // told who has the room next.
  const isLast = isRunning(lease.status) && !renewal
  // Where a month fits in before them, the lease can still be renewed.
  const isInTheWay = isLast && tenantInTheWay(db, lease)
  // The tenant who blocks a renewal is named first. Failing that, it is one who moved in later,
  // and this too is looked up only for a running lease without a renewal.
  const next = isInTheWay || (isLast && movedInAfter(db, lease.id, today))
  // Counted from the first lease, so a renewal does not set `daysSinceFirst` back to 0. A start in
  // the future would give a negative number, which is raised to 0 below.
  const firstDay = firstLeaseOf(db, lease).start_on ?? today
  // A settlement keeps the move-out entry on the page even when the lease is no longer
  // AKAN_KELUAR. Once it is finished, the text changes and the notice can no longer be taken back.
  const settlement = loadMoveOutOfLease(db, lease.id)
  const isSettled = settlement?.status === 'SELESAI'
  // Renewing needs more than leaving does: the lease must have an end date, and nobody may be in
  // the way.
  return {
    moveInCheck: moveInCheck(store, lease),
    renewal: renewal && {
      id: renewal.id,
      text: renewalText(renewal),
    },
    // That of a lease that was renewed is on the page of the last one.
    moveOut: ((lease.status === 'AKAN_KELUAR' && !renewal) || settlement) && {
      text: isSettled ? 'Hitung keluar selesai' : 'Hitung keluar',
      details: lease.move_out_on && `Keluar ${shortDateText(lease.move_out_on)}`,
      canOpen: store.hasPermission('services.operate'),
    },
    canLeave: isStaying,
    lastDay: proposedLastDay(db, lease, today),
    daysSinceFirst: Math.max(0, daysBetween(firstDay, today)),
    undoText: undoText(lease, today),
    canStay: mayChange && lease.status === 'AKAN_KELUAR' && !isSettled,
    canRenew: isStaying && lease.end_on !== null && !isInTheWay,
    /** Who has the room after them; null: nobody yet. */
    taken: next ? roomTakenText(unit, next) : null,
  }
}
