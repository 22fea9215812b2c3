/*
 * Lists today's reminders and the issued bills that still lack money, grouped by how long they
 * have been due. Reminders and unpaid bills are two separate reads from the core, joined into one
 * virtual list of mixed items. Each reminder goes out through a WhatsApp chat, from its own row or
 * from the button that takes the first one, and is then marked as sent. A link to late bills that
 * were never issued stands above the list, and what people who have left still owe stands below
 * it.
 */
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import LogoutOutlined from '@mui/icons-material/LogoutOutlined'
import NotificationsActiveOutlined from '@mui/icons-material/NotificationsActiveOutlined'
import SendOutlined from '@mui/icons-material/SendOutlined'
import { Button, Card, ListItemIcon, Stack, Typography } from '@mui/material'
import { useAction, useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { VirtualList } from '../../../ui/VirtualList'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { BillCard } from '../bill-list'
import type { KosReminder, ReminderSubject } from '../reminders'
import type { UnpaidBills } from '../unpaid-bills'
import { BillCardButton, billCardHeight } from './BillCardButton'

/**
 * `Unpaid` is mounted only after both reads have delivered, so it never has to deal with one half
 * missing. The reads are started side by side, not one after the other.
 */
export function Component() {
  const reminders = useCore((core) => core.bills.reminders)
  const unpaid = useCore((core) => core.bills.unpaid)
  return (
    <Page title="Belum bayar & pengingat" width={720}>
      <Loaded from={reminders}>
        {(list) => (
          <Loaded from={unpaid}>{(bills) => <Unpaid reminders={list} bills={bills} />}</Loaded>
        )}
      </Loaded>
    </Page>
  )
}

/** Opens the chat with the reminder in it. Only what went on its way counts as sent. */
const useSendReminder = () =>
  useAction((core) => async (subject: ReminderSubject) => {
    // The text is fetched once and used twice: it fills the chat and is handed to
    // `markReminderSent`, so what is noted is the text the chat was opened with. If the chat
    // doesn't open, nothing is noted.
    const { phone, text } = await core.bills.reminderMessage(subject)
    if (await openWhatsAppChat(phone, text)) await core.bills.markReminderSent(subject, text)
  })

/**
 * The kinds are told apart by which key is present, not by a tag: both the renderer and `heightOf`
 * test with `in`. A new kind needs its own key and a branch in each of them, or it is treated as a
 * label. The `id` is the list key and has to be unique across all kinds.
 */
type Item = { id: string } & ({ reminder: KosReminder } | { bill: BillCard } | { label: string })

/**
 * Id of the heading with the total. It lets the renderer tell this heading from the smaller ones
 * of the age groups, whose ids are the keys of `ageLabels`, so it must not equal one of those.
 */
const OWED = 'owed'

/**
 * One `send` serves the top button and all reminder rows, so a running send disables them
 * together. `next` is the first reminder, in the order in which the core lists them; with no
 * reminders it is undefined and a message takes the button's place.
 */
function Unpaid({ reminders, bills }: { reminders: KosReminder[]; bills: UnpaidBills }) {
  const send = useSendReminder()
  const [next] = reminders
  return (
    <>
      {bills.unissued && (
        <Card>
          <ListRow
            inItem
            leading={
              <ListItemIcon>
                <SendOutlined color="error" />
              </ListItemIcon>
            }
            title={bills.unissued.text}
            to={`/tagihan?bulan=${bills.unissued.month}`}
            testId="unpaid-unissued"
          />
        </Card>
      )}
      <PaddedSectionTitle>Hari ini perlu diingatkan ({reminders.length})</PaddedSectionTitle>
      {next ? (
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
      ) : (
        <EmptyMessage>Tidak ada pengingat hari ini.</EmptyMessage>
      )}
      <Typography variant="caption" component="p" color="textSecondary" sx={{ my: 1 }}>
        Dikirim satu per satu dari WhatsApp HP ini. HP lain melewati yang sudah dikirim.
      </Typography>
      <VirtualList
        id="unpaid-list"
        items={itemsOf(reminders, bills)}
        keyOf={({ id }) => id}
        height={heightOf}
        gap={8}
      >
        {(item) =>
          'reminder' in item ? (
            <Reminder
              reminder={item.reminder}
              busy={send.busy}
              onSend={() => send.run(item.reminder.subject)}
            />
          ) : 'bill' in item ? (
            <BillCardButton card={item.bill} />
          ) : item.id === OWED ? (
            <PaddedSectionTitle>{item.label}</PaddedSectionTitle>
          ) : (
            <Typography component="h3" variant="subtitle2">
              {item.label}
            </Typography>
          )
        }
      </VirtualList>
      {bills.ages.length === 0 && (
        <EmptyMessage>Semua tagihan yang terbit sudah lunas.</EmptyMessage>
      )}
      <Stack spacing={1} sx={{ mt: 1 }}>
        {bills.left.map(({ customerId, title, details, path }) => (
          <Card key={customerId}>
            <ListRow
              inItem
              icon={LogoutOutlined}
              title={title}
              details={details}
              to={path}
              testId={`unpaid-left-${customerId}`}
            />
          </Card>
        ))}
      </Stack>
    </>
  )
}

/** One list of all, as only one that nothing grows above can leave out what is out of sight. */
const itemsOf = (reminders: KosReminder[], { totalText, ages }: UnpaidBills): Item[] => [
  ...reminders.map((reminder) => ({ id: reminder.id, reminder })),
  { id: OWED, label: `Belum bayar · ${totalText}` },
  ...ages.flatMap(({ age, label, cards }) => [
    { id: age, label },
    ...cards.map((bill) => ({ id: bill.id, bill })),
  ]),
]

/**
 * The list takes its heights from here, so these numbers have to change along with the look of the
 * rows. Both kinds of heading count as 24; a bill card works out its own height, as that depends
 * on the card.
 */
function heightOf(item: Item) {
  if ('reminder' in item) return 92
  return 'bill' in item ? billCardHeight(item.bill) : 24
}

/**
 * The row doesn't send by itself. It gets `busy` and `onSend` from `Unpaid`, where the one shared
 * action lives.
 */
interface ReminderProps {
  reminder: KosReminder
  busy: boolean
  onSend: () => void
}

/**
 * The test id is made of title and details together, since one title alone may stand for several
 * reminders.
 */
const Reminder = ({ reminder: { title, details }, busy, onSend }: ReminderProps) => (
  <Card>
    <ListRow
      inItem
      icon={NotificationsActiveOutlined}
      title={title}
      details={details}
      onClick={onSend}
      disabled={busy}
      trailing={<ChatOutlined color="primary" titleAccess="Kirim WA" />}
      testId={`remind-${title}-${details}`}
    />
  </Card>
)
