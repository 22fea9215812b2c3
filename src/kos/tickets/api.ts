import { signedIn } from '../../store/calls'
import { changeTicketStatus } from './change-status'
import { reportForm } from './report-form'
import { reportTicket } from './report-ticket'
import { ticketList } from './ticket-list'
import { addTicketNote, changeTicketUrgency } from './ticket-notes'
import { ticketPage } from './ticket-page'
import { readTicketPhoto, setAfterPhotoOnLink } from './ticket-photos'

export const ticketsApi = signedIn({
  list: ticketList,
  page: ticketPage,
  reportForm,
  report: reportTicket,
  changeStatus: changeTicketStatus,
  addNote: addTicketNote,
  changeUrgency: changeTicketUrgency,
  photo: readTicketPhoto,
  showAfterPhoto: setAfterPhotoOnLink,
})
