/*
 * Offers what can be done with a booking: a link to /kontrak/baru that passes the lease id as
 * pesanan, and BookingSteps. The link replaces the history entry, so going back from there doesn't
 * land on this booking again.
 */
import { Button } from '@mui/material'
import { Link } from 'react-router'
import { ActionRow } from '../../../../ui/ActionRow'
import type { LeasePage } from '../../lease-page'
import { BookingSteps } from '../BookingSteps'

/** What can become of a booking. */
export function BookingActions({ lease }: { lease: LeasePage }) {
  // Both conditions are needed, so a viewer who can't manage the lease gets no row at all.
  if (!lease.isBooking || !lease.canManage) return null
  return (
    <ActionRow>
      <Button
        component={Link}
        to={`/kontrak/baru?pesanan=${lease.id}`}
        replace
        variant="contained"
        data-testid="lease-convert"
      >
        Jadikan kontrak
      </Button>
      <BookingSteps
        leaseId={lease.id}
        bookedUntil={lease.bookedUntil ?? lease.today}
        hasMoney={lease.bookingMoney !== null}
      />
    </ActionRow>
  )
}
