/*
 * Shows one room of an announcement, coloured by its state, with buttons to call it or write to
 * it. Writing opens a chat with the share text of the page, and the room is then reported to the
 * parent.
 */
import CallOutlined from '@mui/icons-material/CallOutlined'
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import { Card, IconButton, ListItemText } from '@mui/material'
import { showSnack } from '../../../ui/snackbar'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { AnnouncementPage, AnsweringRoom } from '../announcement-page'

interface AnsweringRoomCardProps {
  room: AnsweringRoom
  page: AnnouncementPage
  /**
   * Called only after the chat has opened.
   */
  onTold: (unitId: string) => void
}

/** What was heard from a room, and two ways to reach it. */
export function AnsweringRoomCard({ room, page, onTold }: AnsweringRoomCardProps) {
  const { unitId, label, state, details, phone } = room
  const write = async () => {
    if (await openWhatsAppChat(phone, page.shareText)) onTold(unitId)
  }
  // Both buttons need a phone that is not null and a state; writing also needs canWrite.
  return (
    <Card
      sx={{ display: 'flex', alignItems: 'center', px: 2, minHeight: 64, ...toneOf(state) }}
      data-testid={`ack-room-${unitId}`}
    >
      <ListItemText primary={label} secondary={details} />
      {phone !== null && state && (
        <>
          <CallButton phone={phone} testId={`ack-call-${unitId}`} />
          {page.canWrite && (
            <IconButton
              color="inherit"
              aria-label="WA"
              onClick={write}
              edge="end"
              data-testid={`ack-wa-${unitId}`}
            >
              <ChatOutlined />
            </IconButton>
          )}
        </>
      )}
    </Card>
  )
}

function CallButton({ phone, testId }: { phone: string; testId: string }) {
  // Leaves digits and plus signs: '+62 812-000' becomes '+62812000'.
  const dialled = phone.replace(/[^0-9+]/g, '')
  // A phone without a digit or plus leaves nothing to dial, so the button explains this in place
  // of a link.
  const target = dialled
    ? { href: `tel:${dialled}` }
    : { onClick: () => showSnack('Nomor HP penghuni kamar ini belum tercatat') }
  return (
    <IconButton color="inherit" aria-label="Telepon" {...target} data-testid={testId}>
      <CallOutlined />
    </IconButton>
  )
}

/**
 * The details under the label have a colour of their own in MUI, so they are told to take that of
 * the card.
 */
const help = {
  bgcolor: 'errorContainer.main',
  color: 'errorContainer.contrastText',
  '.MuiListItemText-secondary': { color: 'inherit' },
}

const waiting = {
  bgcolor:
    'color-mix(in srgb, var(--mui-palette-warning-main) 12%, var(--mui-palette-background-paper))',
}

/**
 * NONE and PARTIAL share one tone, as somebody's answer is still awaited in both. Other states
 * give undefined, which adds nothing when spread into the styles.
 */
const toneOf = (state: AnsweringRoom['state']) => {
  if (state === 'HELP') return help
  return state === 'NONE' || state === 'PARTIAL' ? waiting : undefined
}
