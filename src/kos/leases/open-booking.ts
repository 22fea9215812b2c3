/*
 * Extends or cancels a room booking as long as its status is DIPESAN. Both actions check a
 * permission, load the booking through the same status check, and then write the row and its audit
 * entry in one transaction. A cancellation first settles the money still held for the booking: a
 * forfeit turns it into a sale, a refund pays it out in cash. After that the lease becomes BATAL,
 * and the prospect and the room are brought up to date.
 */
import { postCustomerCredit } from '../../backoffice/customers/customer-credit'
import { moduleCatalog } from '../../catalog/module-catalog'
import { nowIso } from '../../db/clock'
import { withIdsOnce } from '../../db/deeds'
import { withIdsOfVersion } from '../../db/ids'
import type { LocalDb } from '../../db/local-db'
import { changeRow } from '../../db/rows'
import { kosEnsureCashShift } from '../../pos/cash/kos-cash'
import { saleFromLines } from '../../pos/checkout/sale-from-lines'
import { ensureServiceVariantBySku } from '../../pos/checkout/service-variants'
import { writeAudit } from '../../store/audit'
import { businessToday } from '../../store/business-zone'
import type { StoreService } from '../../store/store-service'
import { AppError } from '../../values/app-error'
import type { Day } from '../../values/days'
import { cleanText } from '../../values/texts'
import { prospectDroppedOut } from '../prospects/prospect-progress'
import { refreshUnitStatus } from '../rooms/room-status'
import { bookingMoneyHeld } from '../tenancies/held-money'
import { type KosLease, loadKosLease } from '../tenancies/lease-records'
import { kosCashOut } from './lease-money'

/** A booking that has neither become a lease nor been cancelled. */
export function loadOpenBooking(db: LocalDb, leaseId: string): KosLease {
  const lease = loadKosLease(db, leaseId)
  if (lease.status !== 'DIPESAN') {
    throw new AppError('INVALID', 'Kontrak ini sudah tidak dalam status dipesan')
  }
  return lease
}

/** The field is that of the form in which the day was chosen. */
export function ensureNotPast({ db }: StoreService, bookedUntil: Day, field: string) {
  // Days are compared as ISO text, which sorts by date. A hold until today still passes; one until
  // yesterday is refused.
  if (bookedUntil < businessToday(db)) {
    throw new AppError('INVALID', 'Tanggal dipesan sampai sudah lewat').at(field)
  }
}

/** Holds the room until another day. */
export function validateBookingExtend(store: StoreService, leaseId: string, bookedUntil: Day) {
  const { db } = store
  store.requirePermission('services.operate')
  const booking = loadOpenBooking(db, leaseId)
  ensureNotPast(store, bookedUntil, 'day')
  // Read before the row changes, because the comparison below and the audit entry both need the
  // old day.
  const { booked_until, start_on } = booking
  db.transaction(() => {
    // With hold and start both on 10 June, an extension to 15 June moves both. A start on 1 July
    // stays where it is.
    changeRow(db, 'kos_leases', booking, {
      booked_until: bookedUntil,
      // Who moves in when the hold ends does so after the new one.
      start_on: start_on === booked_until ? bookedUntil : start_on,
    })
    writeAudit(
      store,
      'KOS_BOOKING_EXTEND',
      'kos_leases',
      leaseId,
      { until: bookedUntil },
      { before: { until: booked_until } },
    )
  })
}

/** Frees the room; the booking money is the house's when it is forfeited, or else given back. */
export function validateBookingCancel(
  store: StoreService,
  leaseId: string,
  forfeit: boolean,
  typedReason: string,
) {
  store.requirePermission('services.manage')
  const reason = cleanText(typedReason, 200) ?? ''
  // The length counts after cleaning, and a null result has become an empty text, so it is refused
  // as too short.
  if (reason.length < 3) throw new AppError('INVALID', 'Alasan wajib diisi').at('text')
  const booking = loadOpenBooking(store.db, leaseId)
  store.db.transaction(() => cancelBookingTx(store, booking, forfeit, reason))
}

function cancelBookingTx(
  store: StoreService,
  booking: KosLease,
  forfeit: boolean,
  move_out_reason: string,
) {
  const { db } = store
  const { id, unit_id } = booking
  // Read once before any money moves: the same amount settles the booking and goes into the audit
  // entry.
  const amount = bookingMoneyHeld(db, id)
  if (amount > 0) {
    // The key names the booking alone, so refund and forfeit are the same deed; the choice and the
    // amount are passed as its version.
    withIdsOnce(db, `kos-booking-end|${id}`, () =>
      withIdsOfVersion([forfeit, amount], () => {
        if (forfeit) forfeitMoney(store, booking, amount, move_out_reason)
        else giveMoneyBack(store, booking, amount)
      }),
    )
  }
  // Also reached when no money was held: the block above is skipped and the audit entry shows
  // amount 0.
  changeRow(db, 'kos_leases', booking, { status: 'BATAL', move_out_reason })
  prospectDroppedOut(db, id)
  refreshUnitStatus(db, unit_id)
  const action = forfeit ? 'KOS_BOOKING_FORFEIT' : 'KOS_BOOKING_REFUND'
  const after = { amount, method: forfeit ? null : 'CASH' }
  writeAudit(store, action, 'kos_leases', id, after, { note: move_out_reason })
}

/** Sells the tenant nothing for the money, so that it counts as income. */
function forfeitMoney(store: StoreService, booking: KosLease, amount: number, reason: string) {
  const { id, number, customer_id: customerId } = booking
  const label = moduleCatalog.kos.saleLines.BOOKING_FORFEIT
  const variantId = ensureServiceVariantBySku(store, 'KOS-BOOKING-FORFEIT', label)
  const note = `${label} ${number}`
  kosEnsureCashShift(store)
  // A quantity of 1000 thousandths is one piece, so with 200,000 held the line and the payment are
  // both 200,000. The key is fixed for the booking, so a repeated call yields the earlier sale.
  const sale = saleFromLines(store, {
    customerId,
    idempotencyKey: `kos-booking-forfeit-${id}`,
    lines: [{ key: 'kos-forfeit', variantId, qtyMilli: 1000, unitPriceOverride: amount, note }],
    payments: [{ method: 'STORE_CREDIT', amount }],
    note: `${note}: ${reason}`,
  })
  // The pair of entries below went with the first sale; posting it again would take the held money
  // twice.
  if (sale.replayed) return
  // The sale was paid from the tenant's own balance: the held money takes its place there.
  const move = {
    customerId,
    kind: 'ADJUST',
    note: `${label} ${sale.number}`,
    at: nowIso(),
  } as const
  // The two entries add up to zero: 200,000 comes back to the free balance that paid the sale,
  // then 200,000 leaves the money held for the booking.
  postCustomerCredit(store, { ...move, amount })
  postCustomerCredit(store, { ...move, amount: -amount, refType: 'kos_booking', refId: id })
}

function giveMoneyBack(store: StoreService, booking: KosLease, amount: number) {
  const { id, number, customer_id: customerId } = booking
  const at = nowIso()
  const note = 'Tanda jadi dikembalikan'
  const ref = { refType: 'kos_booking', refId: id }
  // The drawer and the tenant's balance change by the same amount, under the same reference and
  // time, so the booking holds nothing afterwards.
  kosCashOut(store, { ...ref, amount, at, method: 'CASH', note: `${note} ${number}` })
  postCustomerCredit(store, { ...ref, customerId, amount: -amount, kind: 'ADJUST', note, at })
}
