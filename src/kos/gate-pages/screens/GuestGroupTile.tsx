/*
 * Shows one group of visitors who are inside and records their leaving. The group leaves as a
 * whole, by its eventId. With needsStay set, the card gets a warning border and a line of text,
 * and where a lease is known also a link to that lease's guest page.
 */
import HotelOutlined from '@mui/icons-material/HotelOutlined'
import Logout from '@mui/icons-material/Logout'
import { Button, Card, Typography } from '@mui/material'
import { Link } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { useAction } from '../../../ui/core'
import { fillPlaceholders } from '../../../values/texts'
import type { GuestsInside } from '../../gate/gate-visitors'

/** Visitors of a room, with the button for their leaving. */
export function GuestGroupTile({ group }: { group: GuestsInside }) {
  // The second function picks the message out of the answer. While the call runs, exit.busy
  // disables the button, so that a second tap doesn't record the same leaving again.
  const exit = useAction(
    (core) => core.gate.recordGuestExit,
    ({ message }) => message,
  )
  // The stay link is built from leaseId and night, so needsStay alone isn't enough for it. Name
  // and count travel in the router state, with '' for a missing name.
  const { eventId, unitCode, guestCount, sinceText, guestName, leaseId, needsStay, night } = group
  return (
    <Card
      data-testid={`guest-${eventId}`}
      sx={{ p: 2, ...(needsStay && { borderColor: 'warning.main', borderWidth: 2 }) }}
    >
      <Typography sx={{ fontWeight: 700 }}>
        Kamar {unitCode} · {guestCount} orang
      </Typography>
      <Typography color="textSecondary">
        masuk {sinceText}
        {guestName && ` · ${guestName}`}
      </Typography>
      {needsStay && (
        <Typography sx={{ pt: 0.5, fontWeight: 600 }} data-testid={`guest-late-${eventId}`}>
          {fillPlaceholders(gateTexts.guestNotLeft, { kamar: unitCode })}
        </Typography>
      )}
      <Button
        variant="outlined"
        fullWidth
        startIcon={<Logout />}
        disabled={exit.busy}
        onClick={() => exit.run(eventId)}
        data-testid={`guest-out-${eventId}`}
        sx={{ mt: 1.5, minHeight: 48 }}
      >
        {gateTexts.guestOut}
      </Button>
      {needsStay && leaseId && (
        <Button
          fullWidth
          startIcon={<HotelOutlined />}
          component={Link}
          to={`/kontrak/${leaseId}/tamu?malam=${night}`}
          state={{ guestName: guestName ?? '', guestCount }}
          data-testid={`guest-stay-${eventId}`}
        >
          {gateTexts.guestStay}
        </Button>
      )}
    </Card>
  )
}
