/*
 * Collects reminders for the page of an open settlement: each has a text and the path where the
 * matter can be dealt with. Parcels come first, then guests, both looked up over the lease and the
 * other leases of the same tenancy. The result enters neither the totals nor the warnings, so an
 * entry here doesn't keep the settlement from being finished.
 */
import type { Row } from '../../db/schema/tables'
import type { StoreService } from '../../store/store-service'
import { rupiahText } from '../../values/money'
import { periodRangeText } from '../charges/period-range-text'
import { guestStayUnpaid } from '../guests/guest-payments'
import type { GuestStay } from '../guests/guest-records'
import type { MoveOutCalc } from './compute-move-out'

export interface LeftBehind {
  id: string
  text: string
  path: string
}

/**
 * Money that no settlement takes, since it is paid at the desk: what the house gave a courier for a
 * parcel that still lies here, and guests who haven't paid. Nobody waits for it.
 */
export const leftBehind = (store: StoreService, calc: MoveOutCalc): LeftBehind[] => [
  ...advancedParcels(store, calc),
  ...unpaidGuests(store, calc),
]

/** One without a name that came later is the next tenant's. */
function advancedParcels({ db }: StoreService, { lease, tenancy }: MoveOutCalc): LeftBehind[] {
  const leaseIds = JSON.stringify([lease.id, ...tenancy.map(({ leaseId }) => leaseId)])
  // A parcel with a customer counts if that customer is an occupant of one of the leases, whatever
  // its date. One without must be for this unit and no later than the last day: with 2026-03-14, a
  // parcel created on the 14th counts and one of the 15th doesn't. Without a last day, the date is
  // not checked. The test on cod_idr also drops null, which the text below relies on.
  return db
    .select<Row<'kos_packages'>>(
      `SELECT p.* FROM kos_units u JOIN kos_packages p ON p.location_id IS u.location_id
         AND p.status IN ('MENUNGGU', 'TERKUNCI')
       WHERE u.id = ?1 AND p.cod_idr > 0 AND p.cod_mode <> 'HUBUNGI' AND p.deleted_at IS NULL
         AND CASE WHEN p.customer_id IS NULL
           THEN p.unit_id = ?1 AND (?2 IS NULL OR substr(p.created_at, 1, 10) <= ?2)
           ELSE p.customer_id IN (SELECT customer_id FROM kos_lease_occupants
             WHERE lease_id IN (SELECT value FROM json_each(?3)) AND deleted_at IS NULL) END
       ORDER BY p.number, p.id`,
      [lease.unit_id, lease.move_out_on, leaseIds],
    )
    .map(({ id, number, cod_idr }) => ({
      id,
      text: `Paket ${number} masih di sini. Talangan COD ${rupiahText(cod_idr!)} belum kembali.`,
      path: `/paket/${id}`,
    }))
}

function unpaidGuests({ db }: StoreService, { lease, tenancy }: MoveOutCalc): LeftBehind[] {
  const leaseIds = [lease.id, ...tenancy.map(({ leaseId }) => leaseId)]
  return db
    .select<GuestStay>(
      `SELECT * FROM kos_guest_stays WHERE lease_id IN (SELECT value FROM json_each(?))
         AND pay_mode = 'LANGSUNG' AND status NOT IN ('MENUNGGU', 'DITOLAK', 'BATAL')
         AND amount_idr > 0 AND deleted_at IS NULL ORDER BY from_on, id`,
      [JSON.stringify(leaseIds)],
    )
    .flatMap((stay) => {
      // Worked out per stay, since the query knows only the price; a stay with nothing open drops
      // out through the empty list.
      const unpaidIdr = guestStayUnpaid(db, stay)
      if (unpaidIdr === 0) return []
      const nights = periodRangeText(stay.from_on, stay.to_on)
      const text = `Tamu ${stay.guest_name} (${nights}) belum membayar ${rupiahText(unpaidIdr)}.`
      return { id: stay.id, text, path: `/kontrak/${stay.lease_id}` }
    })
}
