import ChatOutlined from '@mui/icons-material/ChatOutlined'
import NotificationsActiveOutlined from '@mui/icons-material/NotificationsActiveOutlined'
import { Box, Button, Card, List, Stack, Typography } from '@mui/material'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { KosReminder, ReminderSubject } from '../reminders'
import type { UnpaidBills } from '../unpaid-bills'
import { BillCardButton } from './BillCardButton'

export function Component() {
  const reminders = useCore((core) => core.bills.reminders)
  const unpaid = useCore((core) => core.bills.unpaid)
  return (
    <Page title="Belum bayar & pengingat" width={720}>
      <Box data-testid="unpaid-list">
        <Loaded from={reminders}>{(list) => <Reminders reminders={list} />}</Loaded>
        {!reminders.isError && <Loaded from={unpaid}>{(bills) => <Unpaid bills={bills} />}</Loaded>}
      </Box>
    </Page>
  )
}

/** Opens the chat with the reminder in it. Only what went on its way counts as sent. */
const useSendReminder = () =>
  useAction((core) => async (subject: ReminderSubject) => {
    const { phone, text } = await core.bills.reminderMessage(subject)
    if (await openWhatsAppChat(phone, text)) await core.bills.markReminderSent(subject, text)
  })

function Reminders({ reminders }: { reminders: KosReminder[] }) {
  const send = useSendReminder()
  const [next] = reminders
  return (
    <>
      <PaddedSectionTitle>Hari ini perlu diingatkan ({reminders.length})</PaddedSectionTitle>
      {next ? (
        <>
          <Button
            variant="contained"
            fullWidth
            startIcon={<ChatOutlined />}
            disabled={send.busy}
            onClick={() => send.run(next.subject)}
            data-testid="remind-next"
          >
            Kirim berikutnya: {next.title}
          </Button>
          <Card sx={{ mt: 1.5 }}>
            <List disablePadding>
              {reminders.map(({ id, subject, title, details }) => (
                <ListRow
                  key={id}
                  icon={NotificationsActiveOutlined}
                  title={title}
                  details={details}
                  onClick={() => send.run(subject)}
                  disabled={send.busy}
                  trailing={<ChatOutlined color="primary" titleAccess="Kirim WA" />}
                  testId={`remind-${title}-${details}`}
                />
              ))}
            </List>
          </Card>
        </>
      ) : (
        <EmptyMessage>Tidak ada pengingat hari ini.</EmptyMessage>
      )}
      <Typography variant="caption" component="p" color="textSecondary" sx={{ mt: 1 }}>
        Dikirim satu per satu dari WhatsApp HP ini. HP lain melewati yang sudah dikirim.
      </Typography>
    </>
  )
}

function Unpaid({ bills: { totalText, ages } }: { bills: UnpaidBills }) {
  return (
    <>
      <PaddedSectionTitle>Belum bayar · {totalText}</PaddedSectionTitle>
      {ages.length === 0 && <EmptyMessage>Semua tagihan yang terbit sudah lunas.</EmptyMessage>}
      {ages.map(({ age, label, cards }) => (
        <Stack key={age} spacing={1} sx={{ mb: 2 }}>
          <Typography component="h3" variant="subtitle2">
            {label}
          </Typography>
          {cards.map((card) => (
            <BillCardButton key={card.id} card={card} />
          ))}
        </Stack>
      ))}
    </>
  )
}
