import { Card } from '@mui/material'
import { ListRow } from '../../../ui/ListRow'
import type { TicketRow } from '../ticket-list'
import { CategoryIcon } from './CategoryIcon'

export const TicketCard = ({ ticket }: { ticket: TicketRow }) => (
  <Card sx={ticket.isLate ? late : undefined}>
    <ListRow
      inItem
      leading={<CategoryIcon ticket={ticket} />}
      title={ticket.title}
      details={ticket.details}
      to={`/gangguan/${ticket.id}`}
      testId={`ticket-${ticket.id}`}
    />
  </Card>
)

export const late = {
  bgcolor: 'errorContainer.main',
  color: 'errorContainer.contrastText',
  '.MuiListItemText-secondary': { color: 'inherit' },
}
