/*
 * Shows that the lease is saved and offers to send the tenant a welcome over WhatsApp. The button
 * runs one action that first asks core for the text and then opens the chat with it.
 */
import WhatsApp from '@mui/icons-material/WhatsApp'
import { Button, Card, Typography } from '@mui/material'
import { useAction } from '../../../../ui/core'
import { openWhatsAppChat } from '../../../../ui/whatsapp-chat'
import type { LeasePage } from '../../lease-page'

/** Right after a lease was made: what comes next. */
export function LeaseCreatedCard({ lease: { id, phone } }: { lease: LeasePage }) {
  // Fetching the text and opening the chat are one action, so the button stays disabled through
  // both. If the text can't be fetched, no chat opens.
  const welcome = useAction((core) => async () => {
    await openWhatsAppChat(phone, await core.leases.welcomeText(id))
  })
  return (
    <Card
      data-testid="lease-created"
      sx={{
        p: 2,
        bgcolor: 'secondaryContainer.main',
        color: 'secondaryContainer.contrastText',
      }}
    >
      <Typography>
        Kontrak tersimpan. Kirim sambutan & tautan pribadi ke penghuni, lalu cetak perjanjian.
      </Typography>
      <Button
        variant="contained"
        startIcon={<WhatsApp />}
        disabled={welcome.busy}
        onClick={() => welcome.run()}
        data-testid="lease-welcome"
        sx={{ mt: 1.5 }}
      >
        Kirim WA sambutan
      </Button>
    </Card>
  )
}
