/*
 * Lets whoever may manage leases turn a booking into a contract or take one of the other booking
 * steps; for others, or once it is no booking, it shows nothing.
 */
import { Button, Stack } from '@mui/material'
import { Link } from 'react-router'
import type { LeasePage } from '../../lease-page'
import { BookingSteps } from '../BookingSteps'

/** What can become of a booking. */
export function BookingActions({ lease }: { lease: LeasePage }) {
  if (!lease.isBooking || !lease.canManage) return null
  // The form replaces this page in the history, so going back skips it.
  return (
    <Stack direction="row" useFlexGap spacing={1} sx={{ flexWrap: 'wrap' }}>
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
    </Stack>
  )
}
