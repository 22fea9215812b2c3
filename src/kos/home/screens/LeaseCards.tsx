/*
 * Draws the three kinds of lease that need attention on the home: bookings past their date, leases
 * that have ended and leases about to end. Each row leads to its lease. The view has already
 * chosen and worded the entries, so no dates are compared here, and each part draws nothing when
 * it has no entries.
 */
import BookmarkRemoveOutlined from '@mui/icons-material/BookmarkRemoveOutlined'
import EventBusyOutlined from '@mui/icons-material/EventBusyOutlined'
import { Box, Button, Card, List, Typography } from '@mui/material'
import { useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import { ENDS_SOON_DAYS } from '../../tenancies/ends-soon'
import type { HouseToday } from '../home-view'

/**
 * Gives a bare list of cards without a wrapper, so a surrounding Stack spaces each card by itself
 * and an empty list leaves no gap. The lease is the key, since a room could come up twice.
 */
export const OverdueBookings = ({ bookings }: { bookings: HouseToday['overdueBookings'] }) =>
  bookings.map(({ leaseId, roomCode, tenantName, details }) => (
    <Card key={leaseId}>
      <ListRow
        inItem
        icon={BookmarkRemoveOutlined}
        title={`Tanda jadi lewat: ${roomCode} · ${tenantName}`}
        details={details}
        to={`/kontrak/${leaseId}`}
        testId={`home-overdue-${roomCode}`}
      />
    </Card>
  ))

const SHOWN_ENDED = 5

/** Somebody lives there for nothing, or waits for the deposit. */
export function EndedLeases({ leases }: { leases: HouseToday['endedLeases'] }) {
  // Must stay above the early return, because hooks have to run in the same order at each render.
  // There is no way back to the short list while the card stays mounted.
  const [areAllShown, setAllShown] = useState(false)
  if (leases.length === 0) return null
  // With 8 leases 5 rows and the button appear; a tap shows all 8 and the button goes, as 8 < 8 is
  // false. With 5 or fewer there is no button from the start. The heading counts them all either
  // way.
  const shown = areAllShown ? leases : leases.slice(0, SHOWN_ENDED)
  return (
    <Card data-testid="home-ended" sx={alarming}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, px: 2, pt: 1.5 }}>
        <EventBusyOutlined />
        <Typography component="h2" sx={{ fontWeight: 600 }}>
          Kontrak sudah habis ({leases.length})
        </Typography>
      </Box>
      <List disablePadding>
        {shown.map(({ id, title, details }) => (
          <ListRow key={id} title={title} details={details} to={`/kontrak/${id}`} />
        ))}
      </List>
      {shown.length < leases.length && (
        <Button color="inherit" fullWidth onClick={() => setAllShown(true)}>
          Tampilkan semua
        </Button>
      )}
    </Card>
  )
}

/**
 * Secondary text and icons bring their own colours, so they are named here to stay readable on the
 * coloured ground.
 */
const alarming = {
  bgcolor: 'errorContainer.main',
  '&, & .MuiListItemText-secondary, & .MuiSvgIcon-root': { color: 'errorContainer.contrastText' },
}

/**
 * The heading takes its number from count and the rows from first, so it can name more leases than
 * are listed. ENDS_SOON_DAYS only fills the text; nothing is filtered by it here.
 */
export function EndingLeases({ leases }: { leases: HouseToday['endingLeases'] }) {
  if (leases.count === 0) return null
  return (
    <Card data-testid="home-ending">
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, px: 2, pt: 1.5 }}>
        <EventBusyOutlined color="action" />
        <Typography component="h2" sx={{ fontWeight: 600 }}>
          Kontrak habis {ENDS_SOON_DAYS} hari lagi ({leases.count})
        </Typography>
      </Box>
      <List disablePadding>
        {leases.first.map(({ id, title, details }) => (
          <ListRow key={id} title={title} details={details} to={`/kontrak/${id}`} />
        ))}
      </List>
    </Card>
  )
}
