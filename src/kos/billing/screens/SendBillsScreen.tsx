/*
 * Walks through a batch of bills and sends each one through its own WhatsApp chat. The ids come
 * with the navigation, the core turns them into bills plus a count of those it could not find, and
 * the queue shows progress, a row per bill and a button for the next unsent one. Rows and button
 * share one send action from `useSendBill`, which marks a bill as sent only when the chat opening
 * reports success.
 */
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import CheckCircle from '@mui/icons-material/CheckCircle'
import RadioButtonUnchecked from '@mui/icons-material/RadioButtonUnchecked'
import { Alert, Button, Card, ListItemIcon, Stack, Typography } from '@mui/material'
import { useLocation } from 'react-router'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { BottomBar, Page } from '../../../ui/Page'
import { VirtualList } from '../../../ui/VirtualList'
import type { BillToSend } from '../send-bills'
import { useSendBill } from './send-bill'

export function Component() {
  // The router's state is null when the page is opened by its address instead of from a list with
  // a selection. The ids then fall back to an empty list: the queue shows 0 of 0, leaves out the
  // card with rows and keeps its button disabled.
  const { ids = [] } = (useLocation().state ?? {}) as { ids?: string[] }
  const queue = useCore((core) => core.bills.toSend, ids)
  return (
    <Page title="Kirim tagihan" width={720}>
      <Loaded from={queue}>
        {({ bills, missing }) => <Queue bills={bills} missing={missing} />}
      </Loaded>
    </Page>
  )
}

/**
 * A row stays tappable after its bill was sent, so the same bill can be sent again from there,
 * while the bottom button offers unsent ones only. While one send runs, `send.busy` locks all rows
 * and the button, which keeps two chats from being opened at once.
 */
function Queue({ bills, missing }: { bills: BillToSend[]; missing: number }) {
  const send = useSendBill()
  // Takes the first unsent bill in list order, so one skipped earlier comes up again before later
  // ones. Undefined once all are sent, or when there are none.
  const next = bills.find(({ isSent }) => !isSent)
  return (
    <Stack component="section" sx={{ flex: 1 }}>
      <Card sx={{ p: 2, mb: 1.5 }}>
        <Typography sx={{ fontWeight: 700 }} data-testid="queue-progress">
          {bills.filter(({ isSent }) => isSent).length} dari {bills.length} sudah dikirim
        </Typography>
        <Typography variant="body2" color="textSecondary">
          Kirim satu per satu dan beri jeda beberapa detik. Kirim massal bisa membuat nomor diblokir
          WhatsApp.
        </Typography>
      </Card>
      {missing > 0 && (
        <Alert severity="warning" sx={{ mb: 1.5 }} data-testid="queue-missing">
          {missing} tagihan tidak ditemukan. Mungkin sudah dihapus di HP lain.
        </Alert>
      )}
      {bills.length > 0 && (
        <Card sx={{ mb: 2 }}>
          <VirtualList id="queue" items={bills} keyOf={({ id }) => id} height={() => 72}>
            {({ id, number, title, details, isSent }) => (
              <ListRow
                inItem
                leading={
                  <ListItemIcon>
                    {isSent ? (
                      <CheckCircle color="success" titleAccess="Sudah dikirim" />
                    ) : (
                      <RadioButtonUnchecked titleAccess="Belum dikirim" />
                    )}
                  </ListItemIcon>
                }
                title={title}
                details={details}
                onClick={() => send.run(id)}
                disabled={send.busy}
                trailing={null}
                testId={`queue-${number}`}
              />
            )}
          </VirtualList>
        </Card>
      )}
      <BottomBar>
        <Button
          variant="contained"
          fullWidth
          startIcon={<ChatOutlined />}
          disabled={!next || send.busy}
          onClick={() => next && send.run(next.id)}
          data-testid="queue-next"
        >
          {next ? `Berikutnya: ${next.title}` : 'Semua sudah dikirim'}
        </Button>
      </BottomBar>
    </Stack>
  )
}
