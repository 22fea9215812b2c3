/*
 * Records and cancels guests who stay the night with a tenant, and lists those of tonight.
 * Recording checks the form, prices the stay by the rules of the unit and stores the result, so
 * later changes of the rules leave the row as it is. Both changes run in one transaction with
 * their log entry and then refresh the bills of the lease and its renewals, since either may hold
 * the line. A stay that was already billed, or settled with an ended lease, can't be cancelled.
 */
import { moduleCatalog } from '../../catalog/module-catalog'
import { newRow } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow, findRow, insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { cleanPublicText, cleanText } from '../../values/texts'
import { refreshLeaseInvoices } from '../billing/refresh-invoices'
import { isBilled } from '../charges/billed-lines'
import { currentNight } from '../gate/gate-closing'
import { nextKosDocumentNumber } from '../leases/kos-document-numbers'
import { loadKosUnit } from '../rooms/room-records'
import { loadKosLease } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'
import { leaseWithRenewals } from '../tenancies/same-tenancy'
import { refundGuestOverpayment } from './guest-payments'
import { checkGuestStay, type PlannedStay } from './guest-quote'
import { type GuestStay, loadGuestStay } from './guest-records'
import { guestRulesForUnit, isGuestPayMode } from './guest-rules'

export interface GuestStayInput extends PlannedStay {
  /** Of the tenant whose guests they are. */
  leaseId: string
  guestName: string
  relation: string
  note: string
}

/** Gives the id of the stay. A form brings one along, under which it is recorded once. */
export function recordGuestStay(
  store: StoreService,
  stay: GuestStayInput,
  id: string = newRow().id,
): string {
  const { db, session } = store
  store.requirePermission('services.operate')
  // Runs before the look for a stored id, so a form that is sent again must still be valid.
  const guest_name = validateGuestStay(stay)
  return db.transaction(() => {
    if (findRow(db, 'kos_guest_stays', id)) return id
    const lease = loadKosLease(db, stay.leaseId)
    if (!isRunning(lease.status)) {
      throw new AppError('INVALID', 'Tamu menginap hanya untuk kamar yang terisi')
    }
    const unit = loadKosUnit(db, lease.unit_id)
    // A stay entered afterwards, even one that is over, is MENGINAP too; DILAPOR is for a first
    // night after today.
    const status = stay.fromOn <= businessToday(db) ? 'MENGINAP' : 'DILAPOR'
    // No `exceptId` is needed, as the row is not stored yet and can't count its own nights.
    const quote = checkGuestStay(db, unit, stay, { status })
    const { nights, freeNights, amountIdr, payMode, warnings } = quote
    // `id` stands after the spread and replaces the new one, otherwise a repeated form would not
    // find this row. The price per night is stored without the number of guests, while the amount
    // includes it where the price is per person.
    insertRow(db, 'kos_guest_stays', {
      ...newRow(),
      id,
      number: nextKosDocumentNumber(db, 'T'),
      location_id: unit.location_id,
      unit_id: unit.id,
      lease_id: lease.id,
      host_customer_id: lease.customer_id,
      guest_name,
      relation: stay.relation,
      guest_gender: stay.guestGender,
      guest_count: stay.guestCount,
      from_on: stay.fromOn,
      to_on: stay.toOn,
      nights,
      free_nights: freeNights,
      price_per_night_idr: guestRulesForUnit(db, unit).pricePerNightIdr,
      amount_idr: amountIdr,
      pay_mode: payMode,
      status,
      decided_by: session.userId,
      note: cleanText(stay.note, 300),
    })
    const after = { nights, amount: amountIdr, payMode, warnings }
    writeAudit(store, 'CREATE', 'kos_guest_stays', id, after)
    // A stay that costs nothing adds no line, so the bills can stay as they are.
    if (payMode === 'TAGIHAN' && amountIdr > 0) refreshGuestBills(store, lease.id)
    return id
  })
}

/** Gives the name as it is stored. */
function validateGuestStay(stay: GuestStayInput): string {
  const { guestCount, fromOn, toOn, relation, payMode } = stay
  // Bills show it, also on the tenant's web page.
  const name = cleanPublicText(stay.guestName, 120)
  if (!name) throw new AppError('INVALID', 'Isi nama tamu').at('guestName')
  if (!Number.isInteger(guestCount) || guestCount < 1 || guestCount > 10) {
    throw new AppError('INVALID', 'Jumlah tamu 1 sampai 10 orang')
  }
  // Days compare as text because the year comes first. Equal days are refused too, so a stored
  // stay has at least one night.
  if (toOn <= fromOn) {
    throw new AppError('INVALID', 'Tanggal pulang harus sesudah malam pertama').at('toOn')
  }
  if (!moduleCatalog.kos.guestRelations.some(({ code }) => code === relation)) {
    throw new AppError('INVALID', 'Hubungan tamu tidak dikenal')
  }
  if (payMode !== null && !isGuestPayMode(payMode)) {
    throw new AppError('INVALID', 'Cara bayar tamu tidak valid')
  }
  return name
}

/** What was paid at the desk becomes the host's credit. */
export function cancelGuestStay(store: StoreService, stayId: string) {
  const { db } = store
  store.requirePermission('services.operate')
  db.transaction(() => {
    // Read before the change: the check below needs the amount that the stay still had.
    const stay = loadGuestStay(db, stayId)
    if (isPaidWithRent(db, stay)) {
      throw new AppError('INVALID', 'Biaya tamu ini sudah ditagih. Ubah lewat tagihan.')
    }
    // On a second cancel nothing changes, so no second log entry is written.
    if (changeRow(db, 'kos_guest_stays', stay, { status: 'BATAL', amount_idr: 0 })) {
      writeAudit(store, 'KOS_GUEST_CANCEL', 'kos_guest_stays', stayId)
    }
    // Loaded again, because the refund must see the amount of 0 to treat what was paid as too
    // much.
    refundGuestOverpayment(store, loadGuestStay(db, stayId))
    if (stay.pay_mode === 'TAGIHAN' && stay.lease_id) refreshGuestBills(store, stay.lease_id)
  })
}

/** On a bill that went out, or settled when the tenant left. */
function isPaidWithRent(db: LocalDb, { id, lease_id, pay_mode, amount_idr }: GuestStay) {
  // Holds for any pay mode, as it asks for the line and not for how the stay was meant to be paid.
  if (db.selectOne(`SELECT 1 WHERE ${isBilled('?', 'FIXED')}`, [id])) return true
  // An amount of 0 has nothing to settle, which also lets a cancelled stay pass when it is
  // cancelled again.
  if (pay_mode !== 'TAGIHAN' || amount_idr === 0 || !lease_id) return false
  // The last renewal decides: while it runs, an ended lease before it does not stop the
  // cancelling.
  const last = findRow(db, 'kos_leases', leaseWithRenewals(db, lease_id).at(-1))
  return last?.status === 'SELESAI'
}

/** Around a renewal it is the next lease that bills what happened in the one before. */
export function refreshGuestBills(store: StoreService, leaseId: string) {
  for (const id of leaseWithRenewals(store.db, leaseId)) refreshLeaseInvoices(store, id)
}

export interface GuestTonight {
  id: string
  roomCode: string
  guestName: string
  guestCount: number
  /** The day on which they leave. */
  toOn: Day
}

/** Also who leaves in the morning, when the night has passed midnight. */
export function listGuestsTonight(store: StoreService): GuestTonight[] {
  const { db } = store
  store.requirePermission('services.operate')
  // Two dates are compared. When today is the 28th but the night of the 27th still runs, a guest
  // who leaves on the 28th is listed, and so is one who comes on the 28th.
  return db.select<GuestTonight>(
    `SELECT g.id, u.code AS roomCode, g.guest_name AS guestName, g.guest_count AS guestCount,
       g.to_on AS toOn
     FROM kos_guest_stays g JOIN kos_units u ON u.id = g.unit_id
     WHERE g.from_on <= ? AND g.to_on > ? AND g.deleted_at IS NULL
       AND g.status IN ('DILAPOR', 'MENGINAP')
     ORDER BY u.code, g.from_on, g.id`,
    [businessToday(db), currentNight(db)],
  )
}
