import { Box, Typography } from '@mui/material'
import { KeyValueRow } from '../../../../ui/rows'
import type { LeasePage } from '../../lease-page'

/** Which room, for how long, and what it costs. */
export const LeaseSummary = ({ lease }: { lease: LeasePage }) => (
  <Box component="section">
    <Typography variant="h6" component="h2">
      {lease.title}
    </Typography>
    <Typography color="textSecondary" sx={{ pb: 1 }}>
      {lease.period}
    </Typography>
    {lease.terms.map(({ label, value }) => (
      <KeyValueRow key={label} label={label} value={value} />
    ))}
    {lease.bookingMoney && <KeyValueRow label="Tanda jadi dipegang" value={lease.bookingMoney} />}
  </Box>
)
