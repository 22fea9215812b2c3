import NoteAddOutlined from '@mui/icons-material/NoteAddOutlined'
import PriorityHigh from '@mui/icons-material/PriorityHigh'
import { Card, List } from '@mui/material'
import { useState } from 'react'
import { ListRow } from '../../../ui/ListRow'
import type { TicketPage } from '../ticket-page'
import { TicketNoteDialog } from './TicketNoteDialog'
import { UrgencySheet } from './UrgencySheet'

interface TicketActionsProps {
  id: string
  actions: NonNullable<TicketPage['actions']>
}

/** What can be done with a ticket while its status stays. */
export function TicketActions({ id, actions }: TicketActionsProps) {
  const [asked, setAsked] = useState<'note' | 'urgency'>()
  const close = () => setAsked(undefined)
  return (
    <Card>
      <List disablePadding>
        <ListRow
          icon={NoteAddOutlined}
          title="Tambah catatan"
          onClick={() => setAsked('note')}
          testId="ticket-note-add"
        />
        <ListRow
          icon={PriorityHigh}
          title="Ubah tingkat"
          details={actions.urgency}
          onClick={() => setAsked('urgency')}
          testId="ticket-urgency"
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
      {asked === 'urgency' && (
        <UrgencySheet id={id} urgencies={actions.urgencies} onClose={close} />
      )}
    </Card>
  )
}
