import { Box, Card, Typography } from '@mui/material'
import { unbroken } from '../../../ui/unbroken'
import { PayBillButton } from '../../billing/screens/PayBillButton'
import { roomToneOf } from './room-tone'

interface StatusCardProps {
  tone: string
  title: string
  details: string
  /** What needs somebody today or soon. */
  now?: readonly string[]
  /** null: nothing is owed, or not for this person to take. */
  payableBillId: string | null
  testId: string
}

/** How things stand, in the colours of the room board; late money can be taken at once. */
export function StatusCard(card: StatusCardProps) {
  const { tone, title, details, now = [], payableBillId, testId } = card
  const { icon: StatusIcon, paint } = roomToneOf(tone)
  return (
    <Card sx={[{ p: 2 }, ...[paint].flat()]}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 2 }} data-testid={testId}>
        <StatusIcon />
        <Box sx={{ minWidth: 0, overflowWrap: 'anywhere' }}>
          <Typography component="h2" sx={{ fontWeight: 700 }}>
            {title}
          </Typography>
          {details && <Typography variant="body2">{unbroken(details)}</Typography>}
          {now.map((text) => (
            <Typography key={text} sx={{ fontWeight: 700, mt: 0.5 }}>
              {text}
            </Typography>
          ))}
        </Box>
      </Box>
      {tone === 'TELAT' && payableBillId && (
        <Box sx={{ display: 'grid', mt: 1.5 }}>
          <PayBillButton billId={payableBillId} variant="contained" testId={`${testId}-pay`} />
        </Box>
      )}
    </Card>
  )
}
