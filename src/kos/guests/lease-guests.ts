/*
 * Builds the guest section of a lease page: whether a guest can be added, and one row for each
 * stay with its texts and allowed actions. The stays come from all leases of the tenancy, narrowed
 * to those that touch this one. Permissions, the lease status and the unpaid amount then decide
 * which actions a row offers.
 */
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { periodRangeText } from '../charges/period-range-text'
import type { KosLease } from '../tenancies/lease-records'
import { isRunning } from '../tenancies/lease-statuses'
import { leasesOfTenancy } from '../tenancies/same-tenancy'
import { guestStayUnpaid } from './guest-payments'
import { type GuestStay, guestStayStatusLabel, isCalledOff } from './guest-records'

export type LeaseGuests = NonNullable<ReturnType<typeof leaseGuests>>

/** What the page of a lease shows; null: nobody lives there yet. */
export function leaseGuests(store: StoreService, lease: KosLease) {
  if (lease.status === 'DIPESAN') return null
  const canChange = store.hasPermission('services.operate')
  // Taking money needs both permissions; the one for sales alone is not enough.
  const canTakeMoney = canChange && store.hasPermission('sales.checkout')
  const tenancy = leasesOfTenancy(store.db, lease.id).map(({ id }) => id)
  // Both comparisons are strict. With a lease from 1 March, a guest of the earlier lease from 27
  // February to 2 March is shown here too, but one who left on 1 March is not.
  const stays = store.db.select<GuestStay>(
    // With those who came before a renewal and were still there after it.
    `SELECT * FROM kos_guest_stays
     WHERE lease_id IN (SELECT value FROM json_each(?1)) AND deleted_at IS NULL
       AND (lease_id = ?2 OR (from_on < ?3 AND to_on > ?3))
     ORDER BY from_on DESC, id DESC`,
    [JSON.stringify(tenancy), lease.id, lease.start_on],
  )
  return {
    canAdd: canChange && isRunning(lease.status),
    rows: stays.map((stay) => {
      const { id, number, guest_name: name, guest_count, from_on, to_on, nights } = stay
      // Decides both the text and `canPay`, so that the two agree.
      const isUnpaid = guestStayUnpaid(store.db, stay) > 0
      return {
        id,
        number,
        name,
        title: guest_count > 1 ? `${name} (${guest_count} orang)` : name,
        details: [
          periodRangeText(from_on, to_on),
          `${nights} malam`,
          ...costTexts(stay, isUnpaid),
        ].join(' · '),
        canPay: canTakeMoney && isUnpaid,
        canCancel: canChange && !isCalledOff(stay.status),
      }
    }),
  }
}

/**
 * The order matters: a stay that was called off shows no amount, and one that waits shows its
 * status before any word on payment. A free stay ends with the bare amount.
 */
function costTexts({ status, pay_mode, amount_idr }: GuestStay, isUnpaid: boolean): string[] {
  if (isCalledOff(status)) return [guestStayStatusLabel(status)]
  const amount = rupiahText(amount_idr)
  if (status === 'MENUNGGU') return [amount, guestStayStatusLabel(status).toLowerCase()]
  if (pay_mode === 'LANGSUNG') return [amount, isUnpaid ? 'belum dibayar' : 'dibayar langsung']
  return pay_mode === 'TAGIHAN' ? [amount, 'masuk tagihan berikutnya'] : [amount]
}
