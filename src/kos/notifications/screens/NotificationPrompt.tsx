/*
 * Shows a card that offers to turn notifications on, for as long as the platform says that this
 * phone may still be asked. One button opens the permission question, the other stores a snooze
 * through the core. Only the first changes the card's own state; after a snooze it goes away when
 * its parent stops rendering it.
 */
import NotificationsActiveOutlined from '@mui/icons-material/NotificationsActiveOutlined'
import { Box, Button, Card, Typography } from '@mui/material'
import { useState } from 'react'
import { browserPagePhone } from '../../../platform/page-phone'
import { mayAskForNotifications } from '../../../platform/push'
import { useAction } from '../../../ui/core'

/** The browser's own question comes after a tap: who has not asked for it says no, and that is final. */
export function NotificationPrompt({
  news = 'gangguan, keadaan darurat, atau kabar dari penghuni',
}) {
  // Handed over as a function, so React asks the platform once, at the first render, and not at
  // every one.
  const [isOpen, setOpen] = useState(mayAskForNotifications)
  const snooze = useAction((core) => core.kosHome.snoozeNotificationPrompt)
  if (!isOpen) return null
  const ask = async () => {
    await browserPagePhone().push.requestPermission()
    // Asks the platform again instead of reading the answer: a question closed without a choice
    // may leave the card open.
    setOpen(mayAskForNotifications())
  }
  return (
    <Card sx={{ p: 2 }} data-testid="home-notifications">
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
        <NotificationsActiveOutlined color="primary" />
        <Typography component="h2" sx={{ fontWeight: 700 }}>
          Notifikasi belum menyala
        </Typography>
      </Box>
      <Typography variant="body2" color="textSecondary" sx={{ my: 1.5 }}>
        HP ini bisa memberi tahu saat ada {news}, juga ketika layar mati atau aplikasi ditutup.
      </Typography>
      <Box sx={{ display: 'flex', gap: 1 }}>
        <Button
          disabled={snooze.busy}
          onClick={() => snooze.run()}
          data-testid="home-notifications-later"
        >
          Nanti
        </Button>
        <Button
          variant="contained"
          onClick={ask}
          sx={{ flex: 1 }}
          data-testid="home-notifications-on"
        >
          Nyalakan notifikasi
        </Button>
      </Box>
    </Card>
  )
}
