/*
 * Shows a ticket as a card whose row leads to the ticket's own page, in error colours when it is
 * late.
 */
import { Card } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import type { TicketRow } from '../ticket-list'
import { CategoryIcon } from './CategoryIcon'

interface TicketCardProps {
  ticket: TicketRow
  testId?: string
}

export const TicketCard = ({ ticket, testId = `ticket-${ticket.id}` }: TicketCardProps) => (
  <Card sx={ticket.isLate ? late : undefined}>
    <ListRow
      inItem
      leading={<CategoryIcon ticket={ticket} />}
      title={ticket.title}
      details={ticket.details}
      to={`/gangguan/${ticket.id}`}
      testId={testId}
    />
  </Card>
)

/**
 * The second line of a list item has a colour of its own, so it must be told to inherit the one
 * that suits this background.
 */
export const late = {
  bgcolor: 'errorContainer.main',
  color: 'errorContainer.contrastText',
  '.MuiListItemText-secondary': { color: 'inherit' },
}
