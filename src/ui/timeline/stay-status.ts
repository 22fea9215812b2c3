/*
 * Gives the status of a stay its icon and a matching pair of colours. A table holds the statuses
 * with a look of their own; the rest share the look of a booking.
 */
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import HourglassEmpty from '@mui/icons-material/HourglassEmpty'
import Login from '@mui/icons-material/Login'
import Logout from '@mui/icons-material/Logout'
import Schedule from '@mui/icons-material/Schedule'
import type { SvgIcon } from '@mui/material'

interface StayStatusStyle {
  icon: typeof SvgIcon
  background: string
  color: string
}

/**
 * Background and text come from the same palette entry, so they change together with the theme.
 */
const paint = (container: string) => ({
  background: `var(--mui-palette-${container}-main)`,
  color: `var(--mui-palette-${container}-contrastText)`,
})

const styles: Record<string, StayStatusStyle> = {
  CHECKED_IN: { icon: Login, ...paint('primaryContainer') },
  CHECKED_OUT: { icon: Logout, ...paint('tertiaryContainer') },
  HELD: { icon: HourglassEmpty, ...paint('tertiaryContainer') },
  BLOCKED: { icon: BuildOutlined, ...paint('errorContainer') },
}
const booked: StayStatusStyle = { icon: Schedule, ...paint('secondaryContainer') }

/**
 * A status without an entry gets the booked look, so callers needn't handle undefined.
 */
export const petStayStatusStyle = (status: string) => styles[status] ?? booked
