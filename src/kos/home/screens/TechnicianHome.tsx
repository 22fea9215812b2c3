import { Stack } from '@mui/material'
import { PaddedSectionTitle } from '../../../ui/rows'
import { NoTickets } from '../../tickets/screens/NoTickets'
import { TicketCard } from '../../tickets/screens/TicketCard'
import type { TicketRow } from '../../tickets/ticket-list'

/** Own work first: a technician looks here between two rooms. */
export const TechnicianHome = ({ tickets }: { tickets: readonly TicketRow[] }) => (
  <div data-testid="home-teknisi">
    <PaddedSectionTitle>Tiket saya</PaddedSectionTitle>
    {tickets.length === 0 ? (
      <NoTickets
        title="Belum ada tugas"
        text="Gangguan yang ditugaskan kepada Anda muncul di sini."
      />
    ) : (
      <Stack spacing={1}>
        {tickets.map((ticket) => (
          <TicketCard key={ticket.id} ticket={ticket} testId={`tek-ticket-${ticket.id}`} />
        ))}
      </Stack>
    )}
  </div>
)
