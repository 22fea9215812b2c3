import { Alert, Box } from '@mui/material'
import { KeyValueRow } from '../../../../ui/rows'
import { MeterRows } from '../../../meters/screens/RoomMeterCard'
import { StatusCard } from '../../../room-pages/screens/StatusCard'
import type { LeasePage } from '../../lease-page'

/** Which room, for how long, what needs doing, and what it costs. */
export const LeaseSummary = ({ lease }: { lease: LeasePage }) => (
  <section>
    <StatusCard
      tone={lease.tone}
      title={lease.title}
      details={lease.period}
      now={lease.now}
      payableBillId={lease.payableBillId}
      testId="lease-status"
    />
    {lease.billsProblem && (
      <Alert severity="error" sx={{ mt: 1 }} data-testid="lease-bills-problem">
        {lease.billsProblem}
      </Alert>
    )}
    <Box sx={{ pt: 1 }}>
      {lease.terms.map(({ label, value }) => (
        <KeyValueRow key={label} label={label} value={value} />
      ))}
      {lease.bookingMoney && (
        <KeyValueRow label="Tanda jadi dipegang" value={lease.bookingMoney} strong />
      )}
    </Box>
    <MeterRows unitId={lease.unitId} meters={lease.unreadMeters} canOperate />
  </section>
)
