/*
 * Draws the top of a bill's page: title, state, warnings and a link to the room. Everything comes
 * ready-made from the bill, and the only action here marks it as checked. The warnings have a card
 * of their own, which is drawn only when there is at least one.
 */
import MeetingRoomOutlined from '@mui/icons-material/MeetingRoomOutlined'
import WarningAmberRounded from '@mui/icons-material/WarningAmberRounded'
import { Alert, Box, Button, Card, Typography } from '@mui/material'
import { useAction } from '../../../ui/core'
import { invoiceStatusLook } from '../../../ui/InvoiceCard'
import { ListRow } from '../../../ui/ListRow'
import type { BillDetail } from '../bill-detail'

/** Whose bill it is, how it stands, and what to look at before it goes out. */
export function BillHeader({ bill }: { bill: BillDetail }) {
  // The color is set on the box around both icon and label, so the two match. The icon gets a
  // capitalised name because JSX would take a lowercase one for an HTML tag.
  const { color, icon: StatusIcon } = invoiceStatusLook(bill.status)
  return (
    <>
      <Typography variant="h6" component="h2">
        {bill.title}
      </Typography>
      <Typography variant="body2" color="textSecondary">
        {bill.subtitle}
      </Typography>
      <Box
        sx={{ display: 'flex', alignItems: 'center', gap: 0.75, my: 1, color }}
        data-testid="bill-state"
      >
        <StatusIcon />
        <Typography sx={{ fontWeight: 700 }}>{bill.statusLabel}</Typography>
      </Box>
      {bill.wasChanged && (
        <Alert severity="info" sx={{ mb: 1.5 }}>
          Tagihan ini sudah dikirim. Mengubahnya akan mengirim versi baru ke penghuni.
        </Alert>
      )}
      {bill.checks.length > 0 && <Checks bill={bill} />}
      <Card>
        <ListRow
          inItem
          icon={MeetingRoomOutlined}
          title={`Kamar ${bill.room.code}`}
          details={bill.room.period}
          to={`/kamar/${bill.room.id}`}
          testId="bill-room"
        />
      </Card>
    </>
  )
}

/**
 * The hint about the meter and the button are inside this card, so a bill without checks shows
 * neither, whatever isWaiting and canCheck say. Each text also serves as its React key, so two
 * equal texts on one bill would clash.
 */
function Checks({ bill: { id, checks, isWaiting, canCheck } }: { bill: BillDetail }) {
  const check = useAction((core) => core.payments.markInvoiceChecked, 'Tagihan sudah dicek')
  return (
    <Card sx={{ p: 2, mb: 1.5 }} data-testid="bill-flags">
      {checks.map((text) => (
        <Box key={text} sx={{ display: 'flex', gap: 1, py: 0.5 }}>
          <WarningAmberRounded color="warning" />
          <Typography>{text}</Typography>
        </Box>
      ))}
      {isWaiting && (
        <Typography variant="body2" color="textSecondary">
          Isi angka meteran dulu
        </Typography>
      )}
      {canCheck && (
        <Button
          variant="outlined"
          fullWidth
          disabled={check.busy}
          onClick={() => check.run(id)}
          sx={{ mt: 1 }}
          data-testid="bill-checked"
        >
          Sudah dicek
        </Button>
      )}
    </Card>
  )
}
