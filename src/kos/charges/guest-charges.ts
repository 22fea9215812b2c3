/*
 * Turns overnight stays of guests into one-off charges for the tenant's bill. The query itself
 * leaves out stays that a bill in the scope already has, so the rows need no further check. A stay
 * is charged whole, dated by its first night, even if it runs into the next period.
 */
import type { LocalDb } from '../../db/local-db'
import type { Row } from '../../db/schema/tables'
import { type BillScope, isBilled } from './billed-lines'
import { type Charge, oneOff } from './charge-periods'
import { periodRangeText } from './period-range-text'

/**
 * `lease_id` can't be null here, since the query asks for rows whose lease is in the list.
 */
type GuestStay = Row<'kos_guest_stays'> & { lease_id: string }

/** Guests overnight that the tenant pays with the rent. */
export const guestCharges = (
  db: LocalDb,
  leaseIds: readonly string[],
  scope: BillScope,
): Charge[] =>
  db
    .select<GuestStay>(
      `SELECT * FROM kos_guest_stays g
       WHERE lease_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
         AND pay_mode = 'TAGIHAN' AND status NOT IN ('BATAL', 'DITOLAK', 'MENUNGGU')
         AND amount_idr > 0 AND NOT ${isBilled('g.id', scope)}
       ORDER BY from_on, id`,
      [JSON.stringify(leaseIds)],
    )
    .map((stay) => ({
      leaseId: stay.lease_id,
      on: stay.from_on,
      line: oneOff({
        kind: 'FEE',
        code: 'FEE:tamu_menginap',
        label: guestStayText(stay),
        amountIdr: stay.amount_idr,
        refType: 'kos_guest_stay',
        refId: stay.id,
      }),
    }))

const guestStayText = ({ guest_name, guest_count, nights, from_on, to_on }: GuestStay) => {
  // One guest is named without a count.
  const persons = guest_count >= 2 ? ` (${guest_count} orang)` : ''
  const range = periodRangeText(from_on, to_on)
  return `Tamu menginap: ${guest_name}${persons}, ${nights} malam (${range})`
}
