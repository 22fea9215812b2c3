import { signedIn } from '../../store/calls'
import { ticketPage } from './ticket-page'

export const ticketsApi = signedIn({
  page: ticketPage,
})
