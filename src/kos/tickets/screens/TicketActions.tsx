/*
 * Shows a card with rows for a note, the assignment, the urgency and the cost, and one more for a
 * task message if a vendor has the ticket. The first four only choose which dialog or sheet is
 * open, and that one does the saving; the message row acts at once. Texts and rights come ready in
 * `actions`, so the card decides nothing about them itself.
 */
import EngineeringOutlined from '@mui/icons-material/EngineeringOutlined'
import NoteAddOutlined from '@mui/icons-material/NoteAddOutlined'
import PaymentsOutlined from '@mui/icons-material/PaymentsOutlined'
import PriorityHigh from '@mui/icons-material/PriorityHigh'
import SendOutlined from '@mui/icons-material/SendOutlined'
import { Card, List } from '@mui/material'
import { useState } from 'react'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { openWhatsAppChat } from '../../../ui/whatsapp-chat'
import type { TicketPage } from '../ticket-page'
import { AssignSheet } from './AssignSheet'
import { TicketCostDialog } from './TicketCostDialog'
import { TicketNoteDialog } from './TicketNoteDialog'
import { UrgencySheet } from './UrgencySheet'

interface TicketActionsProps {
  id: string
  /**
   * The page may have no actions; whoever renders the card has to rule that out first.
   */
  actions: NonNullable<TicketPage['actions']>
}

/** What can be done with a ticket while its status stays. */
export function TicketActions({ id, actions }: TicketActionsProps) {
  // One value for the four dialogs, so at most one is open; undefined means none.
  const [asked, setAsked] = useState<'note' | 'assign' | 'urgency' | 'cost'>()
  const close = () => setAsked(undefined)
  // Without canAdd the cost row gets no onClick, so it cannot open the dialog, and its details add
  // who records costs.
  const { costs } = actions
  return (
    <Card sx={{ mt: 1.5 }}>
      <List disablePadding>
        <ListRow
          icon={NoteAddOutlined}
          title="Tambah catatan"
          onClick={() => setAsked('note')}
          testId="ticket-note-add"
        />
        <ListRow
          icon={EngineeringOutlined}
          title="Tugaskan"
          details={actions.assignee}
          onClick={() => setAsked('assign')}
          testId="ticket-assign"
        />
        {actions.vendor && <SendTaskRow id={id} phone={actions.vendor.phone} />}
        <ListRow
          icon={PriorityHigh}
          title="Ubah tingkat"
          details={actions.urgency}
          onClick={() => setAsked('urgency')}
          testId="ticket-urgency"
        />
        <ListRow
          icon={PaymentsOutlined}
          title="Biaya perbaikan"
          {...(costs.canAdd
            ? { details: costs.text, onClick: () => setAsked('cost') }
            : { details: `${costs.text}\nDicatat oleh yang mengurus kas.` })}
          testId="ticket-cost"
        />
      </List>
      {asked === 'note' && (
        <TicketNoteDialog
          title="Catatan"
          draft={`ticket/${id}/note`}
          save={(core, notes) => core.tickets.addNote(id, notes)}
          onClose={close}
        />
      )}
      {asked === 'assign' && <AssignSheet id={id} onClose={close} />}
      {asked === 'cost' && <TicketCostDialog id={id} costs={costs} onClose={close} />}
      {asked === 'urgency' && (
        <UrgencySheet id={id} urgencies={actions.urgencies} onClose={close} />
      )}
    </Card>
  )
}

/** For a technician who has no app. */
function SendTaskRow({ id, phone }: { id: string; phone: string | null }) {
  // The text is fetched at the tap and awaited before the chat opens, so if fetching fails no chat
  // is opened. `phone` is passed on as it is, null included. The row is disabled while this runs,
  // which keeps a double tap from opening two chats.
  const send = useAction(
    (core) => async () => openWhatsAppChat(phone, await core.tickets.taskText(id)),
  )
  return (
    <ListRow
      icon={SendOutlined}
      title="Kirim tugas lewat WA"
      details="Kamar & masalah, tanpa nomor HP penghuni"
      onClick={() => send.run()}
      disabled={send.busy}
      testId="ticket-vendor-wa"
    />
  )
}
