/*
 * Holds a room for somebody until a day, with or without money, and words the message that
 * confirms it. `validateAndBook` checks permissions, amount, day and room first, then
 * `createBookingTx` writes the tenant, lease, money and statuses in one transaction, so a failure
 * halfway leaves no part of them. A booking is a row of `kos_leases` with the status DIPESAN,
 * which creating the lease later turns into the contract under the same id.
 */
import { nowIso } from '../../db/clock'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { writeAudit } from '../../store/audit'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import { type Day, shortDateText } from '../../values/days'
import { rupiahText } from '../../values/money'
import { cleanText } from '../../values/texts'
import { onlyCash, takesOnlyCash } from '../billing/payments/pay-kos-bills'
import { billingWaTemplate, fillWaTemplate } from '../messages/wa-templates'
import { prospectBooked } from '../prospects/prospect-progress'
import { loadKosUnit } from '../rooms/room-records'
import { refreshUnitStatus } from '../rooms/room-status'
import { effectiveKosSettings } from '../settings/effective-settings'
import { bookingMoneyHeld } from '../tenancies/held-money'
import { nextKosDocumentNumber } from './kos-document-numbers'
import { holderName, loadLeaseBundle } from './lease-bundle'
import { receiveHeldMoney } from './lease-money'
import { insertLeaseOccupant } from './lease-occupants'
import { ensureNotPast } from './open-booking'
import { checkUnitFree } from './room-availability'
import { type TenantForLease, tenantForNewLease } from './tenant-for-lease'

export interface BookingInput extends TenantForLease {
  unitId: string
  /** What holds the room; 0: nothing was paid. */
  amount: number
  /** "CASH", "TRANSFER" or "QRIS_STATIC" */
  method: string
  /**
   * Also taken as the first day of the lease until another one is agreed on.
   */
  bookedUntil: Day
  /**
   * The prospect this booking came from, whose progress is then updated; null if there was none.
   */
  prospectId: string | null
  note: string
}

/** Keeps a room for somebody until a day; gives the id of the booking. */
export function validateAndBook(store: StoreService, booking: BookingInput): string {
  const { db } = store
  const { amount, bookedUntil } = booking
  store.requirePermission('services.operate')
  // Whole rupiah, with 0 allowed; fractions, NaN and numbers too large to be exact are turned away
  // here.
  if (!Number.isSafeInteger(amount) || amount < 0) {
    throw new AppError('INVALID', 'Nominal tanda jadi tidak valid').at('amount')
  }
  // Taking money needs a further right. For a booking without money the method is not looked at,
  // so even an unknown one passes.
  if (amount > 0) {
    store.requirePermission('sales.checkout')
    if (booking.method !== 'CASH' && takesOnlyCash(store)) throw onlyCash()
  }
  const unit = loadKosUnit(db, booking.unitId)
  ensureNotPast(store, bookedUntil, 'bookedUntil')
  // Asked from the day the booking ends, because the tenant moves in then, and without an end,
  // because the length of the stay is not yet known.
  checkUnitFree(db, unit, { from: bookedUntil, to: null })
  return db.transaction(() => createBookingTx(store, booking))
}

function createBookingTx(store: StoreService, booking: BookingInput): string {
  const { db } = store
  const { amount, method, bookedUntil, prospectId } = booking
  const { id: unitId, code, location_id } = loadKosUnit(db, booking.unitId)
  const settings = effectiveKosSettings(db, location_id)
  // May add a new customer, which is why it runs inside the transaction: a later refusal takes the
  // customer back too.
  const customerId = tenantForNewLease(store, booking)
  const row = newRow()
  // Drawn inside the transaction, so a booking that fails gives its number back.
  const number = nextKosDocumentNumber(db, 'KS')
  insertRow(db, 'kos_leases', {
    ...row,
    number,
    unit_id: unitId,
    customer_id: customerId,
    status: 'DIPESAN',
    booked_until: bookedUntil,
    start_on: bookedUntil,
    booking_rule: settings.bookingRule ?? undefined,
    notice_days: settings.noticeDays ?? undefined,
    source: 'PETUGAS',
    show_bill_to_all: settings.showBillToAll === true ? 1 : 0,
  })
  insertLeaseOccupant(db, {
    leaseId: row.id,
    customerId,
    role: 'PENANGGUNG',
    fromOn: bookedUntil,
  })
  // Comes after the lease row, since the money refers to the booking by `row.id`. That link is how
  // `bookingMoneyHeld` can tell it from other credit of the tenant.
  if (amount > 0) {
    const note = `Tanda jadi ${number} kamar ${code}`
    const money = { amount, at: nowIso(), method, note }
    receiveHeldMoney(
      store,
      customerId,
      { ...money, refType: 'kos_booking', refId: row.id },
      cleanText(booking.note, 300) ?? note,
    )
  }
  if (prospectId) prospectBooked(db, prospectId, row.id)
  // Has to follow the insert, so that the room's status takes the new booking into account.
  refreshUnitStatus(db, unitId)
  const after = { unit: code, amount, method, until: bookedUntil }
  writeAudit(store, 'KOS_BOOKING', 'kos_leases', row.id, after)
  return row.id
}

/** The usual text thanks for money, and says when it is lost. */
const WITHOUT_MONEY = 'Halo {nama}, kamar {kamar} kami simpan sampai {jatuh_tempo}. Terima kasih.'

/** Confirms a booking to whoever made it. */
export function bookingWaText(store: StoreService, leaseId: string): string {
  const bundle = loadLeaseBundle(store, leaseId)
  // What is held now, not what was once paid: after the money was refunded or used, the text no
  // longer thanks for it.
  const heldIdr = bookingMoneyHeld(store.db, leaseId)
  const template = heldIdr > 0 ? billingWaTemplate(store.db, 'booking') : WITHOUT_MONEY
  return fillWaTemplate(template, {
    nama: holderName(bundle),
    kamar: bundle.unit.code,
    total: rupiahText(heldIdr),
    jatuh_tempo: shortDateText(bundle.lease.booked_until),
  })
}
