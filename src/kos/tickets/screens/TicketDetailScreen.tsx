/*
 * Shows one ticket, found by the id in the address. Component asks the core for the page and
 * Loaded hands it to Ticket once it is there. Ticket then lays the parts under each other in a
 * fixed order, from the late notice down to the history, and leaves out those the ticket has no
 * data for. Nothing is kept in state here: the parts below are fed from the same TicketPage.
 */
import CampaignOutlined from '@mui/icons-material/CampaignOutlined'
import ChatOutlined from '@mui/icons-material/ChatOutlined'
import LockOutlined from '@mui/icons-material/LockOutlined'
import { Card, List, Typography } from '@mui/material'
import { useParams } from 'react-router'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import { LinkFiles } from '../../link-requests/screens/LinkFiles'
import type { TicketPage } from '../ticket-page'
import { AfterPhotos } from './AfterPhotos'
import { CategoryIcon } from './CategoryIcon'
import { GasAlarmButton } from './GasAlarmButton'
import { TicketActions } from './TicketActions'
import { late } from './TicketCard'
import { TicketMoves } from './TicketMoves'
import { TicketPhotoStrip } from './TicketPhotoStrip'

export function Component() {
  // The default is there for the type, as useParams may give undefined; the route gangguan/:id
  // does not match without an id.
  const { id = '' } = useParams()
  const ticket = useCore((core) => core.tickets.page, id)
  // Until the ticket is loaded the title is a general word, afterwards its number.
  return (
    <Page title={ticket.data?.number ?? 'Gangguan'} width={720}>
      <Loaded from={ticket}>{(loaded) => <Ticket ticket={loaded} />}</Loaded>
    </Page>
  )
}

function Ticket({ ticket }: { ticket: TicketPage }) {
  // This id is the ticket's; inside the history list the same name stands for the id of a history
  // row. The lists are tested with length > 0 because React would print a bare 0 on the page.
  // Without actions the whole action part is missing, while the moves are drawn by TicketMoves
  // apart from it.
  const { id, lateText, photos, linkFileIds, actions, history } = ticket
  return (
    <>
      {lateText && (
        <Card sx={{ ...late, p: 2, mb: 1 }} data-testid="ticket-late">
          <Typography>{lateText}</Typography>
        </Card>
      )}
      <Summary ticket={ticket} />
      {ticket.gasAlarm && <GasAlarmButton alarm={ticket.gasAlarm} />}
      {photos.ids.length > 0 && <TicketPhotoStrip photoIds={photos.ids} label={photos.label} />}
      {linkFileIds.length > 0 && <LinkFiles fileIds={linkFileIds} />}
      <AfterPhotos ticket={ticket} />
      <TicketMoves ticket={ticket} />
      {actions && <TicketActions id={id} actions={actions} />}
      <PaddedSectionTitle>Riwayat</PaddedSectionTitle>
      <List disablePadding data-testid="ticket-history">
        {history.map(({ id, title, details }) => (
          <ListRow key={id} title={title} details={details} />
        ))}
      </List>
    </>
  )
}

/**
 * The first row is there for every ticket. The tenant's words and the two notes each get a row
 * when they hold text, so an empty note leaves no heading behind.
 */
const Summary = ({ ticket }: { ticket: TicketPage }) => (
  <Card>
    <List disablePadding>
      <ListRow
        leading={<CategoryIcon ticket={ticket} />}
        title={
          <Typography variant="subtitle1" component="h2" sx={{ fontWeight: 600 }}>
            {ticket.title}
          </Typography>
        }
        details={ticket.details}
        testId="ticket-summary"
      />
      {ticket.tenantWords && (
        <ListRow
          icon={CampaignOutlined}
          title="Kata penghuni"
          details={ticket.tenantWords}
          testId="ticket-tenant-words"
        />
      )}
      {ticket.tenantNote && (
        <ListRow icon={ChatOutlined} title="Catatan untuk penghuni" details={ticket.tenantNote} />
      )}
      {ticket.internalNote && (
        <ListRow icon={LockOutlined} title="Catatan internal" details={ticket.internalNote} />
      )}
    </List>
  </Card>
)
