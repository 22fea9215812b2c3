/*
 * Draws a card with an icon and colours chosen by tone, then a title, optional details and any
 * urgent lines in bold. Empty details leave no blank line behind.
 */
import { Box, Card, Typography } from '@mui/material'
import { roomToneOf } from './room-tone'

interface StatusCardProps {
  tone: string
  title: string
  /**
   * An empty string hides this line.
   */
  details: string
  /** What needs somebody today or soon. */
  now?: readonly string[]
  testId: string
}

/** How things stand, in the colours of the room board. */
export function StatusCard({ tone, title, details, now = [], testId }: StatusCardProps) {
  // paint can be a single style or a list, hence the flattening below.
  const { icon: StatusIcon, paint } = roomToneOf(tone)
  return (
    <Card
      data-testid={testId}
      sx={[{ display: 'flex', alignItems: 'center', gap: 2, p: 2 }, ...[paint].flat()]}
    >
      <StatusIcon />
      <Box sx={{ minWidth: 0, overflowWrap: 'anywhere' }}>
        <Typography component="h2" sx={{ fontWeight: 700 }}>
          {title}
        </Typography>
        {details && <Typography variant="body2">{details}</Typography>}
        {now.map((text) => (
          <Typography key={text} sx={{ fontWeight: 700, mt: 0.5 }}>
            {text}
          </Typography>
        ))}
      </Box>
    </Card>
  )
}
